/*
 * Carries fluid between two connections along a spline and owns the gauge that displays it.
 * BeginPlay joins the pipe network, sizes the fluid box and, on the server, tries to place a gauge
 * if there is none yet. From then on the server's Factory_Tick writes flow and content into the
 * replicated indicator data, and the gauge reads them back through SmoothValues. Colour, aiming
 * and dismantling are passed on to the gauge, which may be missing, so these methods check it
 * first.
 */
#include "Buildables/KRBuildablePipeline.h"

#include "Buildables/KRBuildablePipelineFlowIndicator.h"
#include "AbstractInstanceManager.h"
#include "Engine/NetDriver.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRSwatchGroup.h"
#include "Hologram/KRHologram.h"
#include "KRGameThread.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Pipes/KRPipeSubsystem.h"
#include "AkAudioEvent.h"
#include "Audio/KRSoundSplineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePipeline )

// The names tell the two ends apart: an attachment that is dismantled takes the pipeline whose
// mConnectionName1 touches it as the first of the two to merge.
const FName AKRBuildablePipeline::mConnectionName0( TEXT( "PipelineConnection0" ) );
const FName AKRBuildablePipeline::mConnectionName1( TEXT( "PipelineConnection1" ) );

AKRBuildablePipeline::AKRBuildablePipeline()
{
	for( const FName Name : { mConnectionName0, mConnectionName1 } )
	{
		UKRPipeConnectionComponent* const Connection = CreateDefaultSubobject<UKRPipeConnectionComponent>( Name );
		Connection->SetMobility( EComponentMobility::Static );
		Connection->SetupAttachment( RootComponent );
		mPipeConnections.Add( Connection );
	}
	mConnection0 = mPipeConnections[ 0 ];
	mConnection1 = mPipeConnections[ 1 ];

	mSwatchGroup = UKRSwatchGroup_Pipeline::StaticClass();
	mFactoryTickFunction.bCanEverTick = true;
}

void AKRBuildablePipeline::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePipeline, mIndicatorData );
	DOREPLIFETIME( AKRBuildablePipeline, mFlowIndicator );
}

void AKRBuildablePipeline::BeginPlay()
{
	Super::BeginPlay();

	JoinPipeNetwork();
	SetupFluidBox();
	// A gauge that is already here, for example one that arrived by replication, only has to be
	// linked. Clients never spawn one themselves.
	if( mFlowIndicator )
	{
		mFlowIndicator->SetPipeline( this );
	}
	else if( HasAuthority() )
	{
		SpawnFlowIndicator();
	}
	// The list matters only to the search for a gauge position, which is over by now.
	mIgnoreActorsForIndicator.Empty();
}

void AKRBuildablePipeline::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	AKRPipeSubsystem::OnBuildableEndPlay( *this, endPlayReason );
}

void AKRBuildablePipeline::JoinPipeNetwork()
{
	AKRPipeSubsystem* const Subsystem = AKRPipeSubsystem::GetForSimulating( *this );
	if( !Subsystem )
	{
		return;
	}
	// Two ends without a network ID mean a pipe that has yet to be registered. If either end
	// already has an ID, the pipe is verified on the next tick instead.
	if( GetPipeConnection0()->GetPipeNetworkID() == INDEX_NONE && GetPipeConnection1()->GetPipeNetworkID() == INDEX_NONE )
	{
		Subsystem->RegisterFluidIntegrant( this );
	}
	else
	{
		Subsystem->VerifyFluidIntegrantOnNextTick( this );
	}
}

void AKRBuildablePipeline::SetupFluidBox()
{
	const FVector End0 = mConnection0->GetComponentLocation();
	const FVector End1 = mConnection1->GetComponentLocation();
	mFluidBox.SetTubeGeometry( End0, End1, mRadius );

	// The capacity comes from the straight distance, however the pipe winds between its ends.
	const float Distance = static_cast<float>( FVector::Dist( End0, End1 ) ) / 100.f;
	// Lengths are divided by 100 to get metres. Ends 10 m apart with a radius of 65 give pi * 0.65
	// * 0.65 * 10, about 13.3 m3; anything below MinVolume is raised to it.
	mFluidBox.MaxContent = FMath::Max( UE_PI * FMath::Square( mRadius / 100.f ) * Distance, FFluidBox::MinVolume );
	mFluidBox.FlowLimit = mFlowLimit;
}

TSubclassOf<UKRItemDescriptor> AKRBuildablePipeline::GetFluidDescriptor() const { return GetPipeConnection0()->GetFluidDescriptor(); }

void AKRBuildablePipeline::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );

	if( HasAuthority() )
	{
		mIndicatorData.SetFlowPct( mFluidBox.FlowThrough / mFluidBox.FlowLimit );
		mIndicatorData.SetContentPct( mFluidBox.GetContent_Threadsafe() / mFluidBox.MaxContent );
		WakeIfIndicatorChanged( dt );
	}
	// The gauge is refreshed in the first substep only, and not at all once it has gone undrawn
	// for a second. UpdateVisuals changes a rendered component, so it is posted to the game
	// thread.
	if( AKRBuildableSubsystem::IsFirstSubStep() && IsValid( mFlowIndicator ) && mFlowIndicator->WasSeenRecently() )
	{
		KRGameThread::Post( mFlowIndicator.Get(), [ dt ]( AKRBuildablePipelineFlowIndicator& indicator ) { indicator.UpdateVisuals( dt ); } );
	}
}

void AKRBuildablePipeline::WakeIfIndicatorChanged( float dt )
{
	// Clients smooth the bytes over about two seconds, so they would not see more frequent updates.
	constexpr float MinSecondsBetweenWakes = 0.25f;

	mTimeSinceIndicatorSent += dt;
	// The timer keeps running while the data is unchanged, so the first change after a quiet spell
	// goes out at once. With a dt of 0.1, continuous changes go out on every third call.
	if( mTimeSinceIndicatorSent < MinSecondsBetweenWakes || mIndicatorData == mSentIndicatorData )
	{
		return;
	}
	mTimeSinceIndicatorSent = 0.f;
	const UNetDriver* const Driver = GetWorld()->GetNetDriver();
	// Without clients nothing is recorded as sent, so a difference that remains is still flushed
	// once somebody has joined.
	if( Driver && !Driver->ClientConnections.IsEmpty() )
	{
		mSentIndicatorData = mIndicatorData;
		KRGameThread::Post( this, &AKRBuildablePipeline::FlushNetDormancy );
	}
}

void AKRBuildablePipeline::GetRawValues( float& out_flowPct, float& out_contentPct ) const
{
	out_flowPct = GetIndicatorFlowPct();
	out_contentPct = GetIndicatorContentPct();
}

void AKRBuildablePipeline::SmoothValues( float& flowPct, float& contentPct, float dt ) const
{
	// The caller owns the smoothed values and passes them back in for each step.
	KRPipeIndicator::Smooth( flowPct, GetIndicatorFlowPct(), dt );
	KRPipeIndicator::Smooth( contentPct, GetIndicatorContentPct(), dt );
}

void AKRBuildablePipeline::PreUpgrade_Implementation()
{
	Super::PreUpgrade_Implementation();
	// IsStretchClear ignores actors whose collision is off, so the old pipe does not block the
	// gauge of its replacement.
	SetActorEnableCollision( false );
	if( IsValid( mFlowIndicator ) )
	{
		mFlowIndicator->SetActorEnableCollision( false ); // The new pipeline places its gauge while this one still stands.
	}
}

void AKRBuildablePipeline::Upgrade_Implementation( AActor* newActor )
{
	Super::Upgrade_Implementation( newActor );
	if( AKRBuildablePipeline* const NewPipeline = Cast<AKRBuildablePipeline>( newActor ) )
	{
		// The volume is carried over, not the fill fraction: 5 m3 stay 5 m3 in a pipe of another
		// capacity.
		NewPipeline->mFluidBox.Content = mFluidBox.Content;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The gauge

void AKRBuildablePipeline::SpawnFlowIndicator()
{
	FTransform Placement;
	if( !mFlowIndicatorClass || mLength <= mFlowIndicatorMinimumPipeLength || !FindBestInidicatorPlacement( Placement ) )
	{
		return;
	}
	// Spawning is deferred so that the gauge has its customization before its BeginPlay runs. The
	// owner passed here is what that BeginPlay uses to find its pipeline.
	mFlowIndicator = GetWorld()->SpawnActorDeferred<AKRBuildablePipelineFlowIndicator>(
		mFlowIndicatorClass, Placement, this, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn );
	check( mFlowIndicator );
	mFlowIndicator->SetCustomizationData_Native( mCustomizationData, false );
	mFlowIndicator->FinishSpawning( Placement );
	OnFluidDescriptorSet();
}

// Searches from the middle outwards in steps of 100. A length of 1000 has its middle at 500 and a
// LastStep of 2, so the centres are 500, then 400 or 600, then 300 or 700. Below a length of 550
// LastStep is negative and no place is found.
bool AKRBuildablePipeline::FindBestInidicatorPlacement( FTransform& out_transform ) const
{
	constexpr float HalfFootprint = 147.5f;
	constexpr float MinDistanceFromEnd = 275.f;
	constexpr float SearchStep = 100.f;

	const float Middle = mLength / 2.f;
	const int32 LastStep = FMath::FloorToInt( ( Middle - MinDistanceFromEnd ) / SearchStep );
	for( int32 Step = 0; Step <= LastStep; ++Step )
	{
		const float Before = Middle - SearchStep * Step;
		const float After = Middle + SearchStep * Step;
		const float TurnBefore = GetBendBetween( Before - HalfFootprint, Before + HalfFootprint );
		const float TurnAfter = GetBendBetween( After - HalfFootprint, After + HalfFootprint );

		// Only the straighter side is tried in each step. Testing its halves rules out an S-bend, whose ends are parallel.
		const float Centre = TurnAfter < TurnBefore ? After : Before;
		const bool IsStraight = FMath::Min( TurnBefore, TurnAfter ) < mMaxIndicatorTurnAngle
			&& GetBendBetween( Centre - HalfFootprint, Centre ) < mMaxIndicatorTurnAngle / 2.f
			&& GetBendBetween( Centre, Centre + HalfFootprint ) < mMaxIndicatorTurnAngle / 2.f;
		if( IsStraight && IsStretchClear( Centre - HalfFootprint, Centre + HalfFootprint ) )
		{
			out_transform = mSplineComponent->GetTransformAtDistanceAlongSpline( Centre, ESplineCoordinateSpace::World );
			return true;
		}
	}
	return false;
}

// Compares only the directions at the two offsets and returns degrees from 0 to 180. A quarter
// turn gives 90, and a stretch that bends away and back again gives 0.
float AKRBuildablePipeline::GetBendBetween( float offset0, float offset1 ) const
{
	FVector Location, Direction0, Direction1;
	GetLocationAndDirectionAtOffset( offset0, Location, Direction0 );
	GetLocationAndDirectionAtOffset( offset1, Location, Direction1 );
	return static_cast<float>( FMath::RadiansToDegrees( FMath::Acos( FMath::Clamp( Direction0.GetSafeNormal() | Direction1.GetSafeNormal(), -1.0, 1.0 ) ) ) );
}

bool AKRBuildablePipeline::IsStretchClear( float startOffset, float endOffset ) const
{
	constexpr float GaugeRadius = 75.f;

	FVector Start, End, Direction;
	GetLocationAndDirectionAtOffset( startOffset, Start, Direction );
	GetLocationAndDirectionAtOffset( endOffset, End, Direction );
	TArray<FHitResult> Hits;
	// The sphere reaches 75 units past both offsets as well, so the space checked is longer than
	// the stretch itself.
	GetWorld()->SweepMultiByProfile( Hits, Start, End, FQuat::Identity, TEXT( "Clearance" ), FCollisionShape::MakeSphere( GaugeRadius ) );

	return !Hits.ContainsByPredicate(
		[ this ]( const FHitResult& hit )
		{
			// The meshes of pipes and gauges are instances. A sweep reports them as the instance manager, even while the collision of their actor is off.
			FInstanceHandle Instance;
			AActor* const Actor = AAbstractInstanceManager::ResolveHit( hit, Instance ) ? Instance.GetOwner() : hit.GetActor();
			return IsValid( Actor ) && Actor != this && Actor->GetActorEnableCollision() && !Actor->IsA<AKRHologram>()
				&& !mIgnoreActorsForIndicator.Contains( Actor );
		} );
}

void AKRBuildablePipeline::SetCustomizationData_Native( const FFactoryCustomizationData& customizationData, bool replaceAll )
{
	Super::SetCustomizationData_Native( customizationData, false );
	if( IsValid( mFlowIndicator ) )
	{
		mFlowIndicator->SetCustomizationData_Native( customizationData, false );
	}
}

void AKRBuildablePipeline::ApplyCustomizationData_Native( const FFactoryCustomizationData& customizationData )
{
	Super::ApplyCustomizationData_Native( customizationData );
	if( IsValid( mFlowIndicator ) )
	{
		mFlowIndicator->ApplyCustomizationData_Native( customizationData );
		mFlowIndicator->ApplyHasPowerCustomData(); // The customization tells whether the pipeline has power, not whether the gauge is lit.
	}
}

void AKRBuildablePipeline::StartIsAimedAtForColor_Implementation( AKRCharacterPlayer* byCharacter, bool isValid )
{
	Super::StartIsAimedAtForColor_Implementation( byCharacter, isValid );
	if( IsValid( mFlowIndicator ) )
	{
		mFlowIndicator->StartIsAimedAtForColor_Implementation( byCharacter, isValid );
	}
}

void AKRBuildablePipeline::StopIsAimedAtForColor_Implementation( AKRCharacterPlayer* byCharacter )
{
	Super::StopIsAimedAtForColor_Implementation( byCharacter );
	if( IsValid( mFlowIndicator ) )
	{
		mFlowIndicator->StopIsAimedAtForColor_Implementation( byCharacter );
	}
}

void AKRBuildablePipeline::GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const
{
	Super::GetChildDismantleActors_Implementation( out_childDismantleActors );
	if( IsValid( mFlowIndicator ) )
	{
		out_childDismantleActors.Add( mFlowIndicator );
	}
}
