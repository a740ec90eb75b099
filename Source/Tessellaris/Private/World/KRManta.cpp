/*
 * Moves the actor along a spline at an even pace, so that one pass takes mSecondsPerLoop.
 * BeginPlay looks up the spline and the mesh once; from then on Tick advances mCurrentTime, turns
 * it into a share of the loop and lets UpdateManta place the actor there. The time is replicated,
 * and Tick advances it on clients too, which keeps them moving between updates.
 */
#include "World/KRManta.h"

#include "Components/SkeletalMeshComponent.h"
#include "Components/SplineComponent.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KRSplinePath.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRManta )

AKRManta::AKRManta()
{
	PrimaryActorTick.bCanEverTick = true;
	bReplicates = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
}

void AKRManta::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRManta, mCurrentTime );
}

void AKRManta::BeginPlay()
{
	Super::BeginPlay();

	mCachedSpline = mSplinePath ? mSplinePath->mSpline.Get() : nullptr;
	if( IsValid( mCachedSpline ) )
	{
		mCachedSpline->SetClosedLoop( mIsClosedSplineLoop );
	}
	mCachedMesh = FindComponentByClass<USkeletalMeshComponent>();
	if( HasAuthority() )
	{
		// A random start spreads several actors over their paths; only the server draws it, and
		// clients receive it through replication.
		mCurrentTime = FMath::FRand() * mSecondsPerLoop;
	}
	UKRBlueprintFunctionLibrary::AddGainSignificanceObjectToSignificanceManager( this, this, GetSignificanceRange() );
}

void AKRManta::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveGainSignificanceObjectFromSignificanceManager( this, this );
	Super::EndPlay( endPlayReason );
}

void AKRManta::GainedSignificance_Native()
{
	if( !mIsSignificant )
	{
		Execute_GainedSignificance( this );
	}
}

void AKRManta::LostSignificance_Native()
{
	if( mIsSignificant )
	{
		Execute_LostSignificance( this );
	}
}

void AKRManta::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );

	mCurrentTime += deltaSeconds;
	if( mCurrentTime > mSecondsPerLoop )
	{
		mCurrentTime = 0.f;
	}
	if( FMath::IsNearlyZero( mSecondsPerLoop ) )
	{
		// A loop time of 0 cannot be a divisor. The time was just set back to 0, so 0 >= 0 gives 1
		// and the actor rests at the end of the spline.
		mLoopProgress = mCurrentTime >= mSecondsPerLoop ? 1.f : 0.f;
	}
	else
	{
		mLoopProgress = mCurrentTime / mSecondsPerLoop;
	}
	UpdateManta();
}

void AKRManta::UpdateManta()
{
	if( mTickTransform && IsValid( mCachedSpline ) && IsValid( mCachedMesh ) )
	{
		const float Distance = mLoopProgress * mCachedSpline->GetSplineLength();
		SetActorLocationAndRotation( mCachedSpline->GetLocationAtDistanceAlongSpline( Distance, ESplineCoordinateSpace::World ),
			mCachedSpline->GetRotationAtDistanceAlongSpline( Distance, ESplineCoordinateSpace::World ) );
	}
}
