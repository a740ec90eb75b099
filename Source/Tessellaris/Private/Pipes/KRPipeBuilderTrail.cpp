/*
 * Shows newly built pipelines one at a time. AddPipeline hides a pipeline and queues it; later
 * Tick takes the front one and plays its build effect, or StartSplineMovement takes it and starts
 * along its spline. Both take another pipeline only while mCurrentPipeline is not valid, so that
 * pointer is what holds the queue back.
 */
#include "Pipes/KRPipeBuilderTrail.h"

#include "Buildables/KRBuildablePipeline.h"
#include "Components/SplineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeBuilderTrail )

void AKRPipeBuilderTrail::Destroyed()
{
	// AddPipeline hid the pipelines that still wait here, so they must be shown before the trail
	// goes.
	for( AKRBuildablePipeline* const Pipeline : mPipesToTraverse )
	{
		if( IsValid( Pipeline ) )
		{
			Pipeline->SetActorHiddenInGame( false );
		}
	}
	mPipesToTraverse.Empty();
	Super::Destroyed();
}

void AKRPipeBuilderTrail::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( !IsValid( mCurrentPipeline ) && !mPipesToTraverse.IsEmpty() )
	{
		TakeNextPipeline();
		PlayBuildEffect();
	}
}

void AKRPipeBuilderTrail::AddPipeline( AKRBuildablePipeline* pipeline )
{
	if( IsValid( pipeline ) )
	{
		pipeline->SetActorHiddenInGame( true );
		mPipesToTraverse.Add( pipeline );
	}
}

void AKRPipeBuilderTrail::TakeNextPipeline()
{
	// The queue must not be empty. The entry may have become invalid while it waited, so callers
	// check mCurrentPipeline afterwards.
	mCurrentPipeline = mPipesToTraverse[ 0 ];
	mPipesToTraverse.RemoveAt( 0 );
}

void AKRPipeBuilderTrail::PlayBuildEffect()
{
	if( !IsValid( mCurrentPipeline ) )
	{
		return;
	}
	mCurrentPipeline->PlayBuildEffects( this );
	mCurrentPipeline->ExecutePlayBuildEffects();
	if( !mCurrentPipeline->IsPlayingBuildEffect() )
	{
		mCurrentPipeline->SetActorHiddenInGame( false ); // A dedicated server plays none.
	}
}

void AKRPipeBuilderTrail::StartSplineMovement()
{
	if( IsValid( mCurrentPipeline ) )
	{
		return;
	}
	if( mPipesToTraverse.IsEmpty() )
	{
		mIsFollowingSpline = false;
		return;
	}
	TakeNextPipeline();
	mSpline = IsValid( mCurrentPipeline ) ? mCurrentPipeline->GetSplineComponent() : nullptr;
	if( mSpline )
	{
		mIsFollowingSpline = true;
		mSplineLength = mSpline->GetSplineLength();
		mDistanceAlongSpline = 0.f;
	}
}
