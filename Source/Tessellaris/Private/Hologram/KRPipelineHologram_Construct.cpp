/*
 * Judges whether a planned pipe may be built, carries it through an upgrade or a construct
 * message, and writes it into the finished buildable. The state is kept per end: slots indexed by
 * StartEnd and FarEnd hold the neighbour's connection and the floor hole. CheckValidPlacement
 * reads these slots and the spline, and reports through disqualifiers. BeginUpgrade and
 * PostConstructMessageDeserialization refill the slots from an old pipeline or from the message.
 * ConfigureActor then hands over spline and holes, and ConfigureComponents makes the links.
 */
#include "Hologram/KRPipelineHologram.h"

#include "Buildables/KRBuildablePassthrough.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRPipeDisqualifiers.h"
#include "Hologram/KRPipeSnapping.h"
#include "Resources/KRItemDescriptor.h"

/** Returns the fluid that a connection would bring into a pipe; null if it brings none. */
static TSubclassOf<UKRItemDescriptor> GetFluidAtPipeConnection( const UKRPipeConnectionComponentBase* connection )
{
	// A snap-only connection counts as bringing no fluid, so it can't cause a mismatch in
	// ValidateFluidRequirements.
	const UKRPipeConnectionComponent* const FluidConnection = Cast<UKRPipeConnectionComponent>( connection );
	return FluidConnection && !KRPipeSnapping::IsSnapOnly( FluidConnection ) ? FluidConnection->GetFluidDescriptor() : nullptr;
}

// --- Checks and cost ---

int32 AKRPipelineHologram::GetBaseCostMultiplier() const
{
	return AKRBuildable::GetCostMultiplierForLength( GetSplineLength(), mPipeMeshLength * AKRBuildablePipeBase::PIPE_COST_LENGTH_MULTIPLIER );
}

void AKRPipelineHologram::GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const
{
	Super::GetIgnoredClearanceActors( out_ignoredActors );
	// The ends of the pipe meet these actors, so their clearance must not count against it. Both
	// ends may snap to the same actor, hence AddUnique.
	for( const UKRPipeConnectionComponentBase* const Snapped : mSnappedConnectionComponents )
	{
		if( IsValid( Snapped ) )
		{
			out_ignoredActors.AddUnique( Snapped->GetOwner() );
		}
	}
}

void AKRPipelineHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();

	// An upgrade keeps the route and the links of a pipeline that stands already.
	if( !mUpgradedPipeline )
	{
		CheckEnds();
		CheckShape();
	}
}

void AKRPipelineHologram::CheckEnds()
{
	// What the player has aimed at may be gone when the server reads his request.
	const int32 LastEnd = mIsPlacedByMessage ? FarEnd : GetActiveEnd();
	// While the player still aims the start, the far end is not asked for a hold. A pipe from a
	// message is tested at both ends, whatever step this hologram is in.
	for( int32 End = StartEnd; End <= LastEnd; ++End )
	{
		if( !FindPoleSnapConnection( End ) && !GetSnappedPassthrough( End ) && !IsConnectionSnapped( End == FarEnd ) )
		{
			AddConstructDisqualifier( IsPastFirstStep() ? UKRCDInvalidPlacement::StaticClass() : UKRCDPipeMustSnap::StaticClass() );
		}
	}
	if( !ValidateFluidRequirements() )
	{
		AddConstructDisqualifier( UKRCDPipeFluidTypeMismatch::StaticClass() );
	}
	for( const int32 End : { StartEnd, FarEnd } )
	{
		const UKRPipeConnectionComponentBase* const Snapped = mSnappedConnectionComponents[ End ];
		const bool IsConnectionTaken = Snapped && !KRPipeSnapping::IsAvailableTo( mConnectionComponents[ End ], Snapped );
		// At a hole the snapped connection belongs to the pipe on the other side of the floor, so
		// the distance is measured to the hole instead.
		const bool CanReachEnd = GetSnappedPassthrough( End ) ? CanEnterPassthrough( End )
															  : FHologramHelpers::IsWithinLinkReach( *mConnectionComponents[ End ], Snapped );
		if( IsConnectionTaken || !CanReachEnd )
		{
			AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
		}
	}
}

bool AKRPipelineHologram::IsOnTopOfPassthrough( int32 end ) const
{
	// The end must have a passthrough, since the pointer is not tested here. Equal heights count
	// as the bottom side.
	return mConnectionComponents[ end ]->GetComponentLocation().Z > GetSnappedPassthrough( end )->GetActorLocation().Z;
}

bool AKRPipelineHologram::CanEnterPassthrough( int32 end ) const
{
	const AKRBuildablePassthrough* const Hole = GetSnappedPassthrough( end );
	if( !Hole )
	{
		return false;
	}
	const UKRConnectionComponent* const Occupant = IsOnTopOfPassthrough( end ) ? Hole->GetTopSnappedConnection() : Hole->GetBottomSnappedConnection();
	// The side that the pipe would use must be free, and 1 - end is the other end, so one pipe
	// can't fill both sides of the same hole. The thickness goes into the reach test because the
	// pipe ends near a face of the floor, not at the middle of the hole.
	return !IsValid( Occupant ) && !Hole->GetIsDismantled() && Hole != GetSnappedPassthrough( 1 - end )
		&& Hole->GetConnectionComponentClass() == mConnectionComponents[ end ]->GetClass()
		&& FHologramHelpers::IsWithinLinkReach( *mConnectionComponents[ end ], Hole->GetRootComponent(), Hole->GetSnappedBuildingThickness() );
}

void AKRPipelineHologram::CheckShape()
{
	if( GetSplineLength() > mMaxSplineLength )
	{
		AddConstructDisqualifier( UKRCDPipeTooLong::StaticClass() );
	}
	if( !ValidateMinLength() )
	{
		AddConstructDisqualifier( UKRCDPipeTooShort::StaticClass() );
	}
	else if( GetSplineLength() <= mMaxSplineLength && IsPastFirstStep() && ValidateCurvatureAndReturnFaultyPosition() > 0.f )
	{
		AddConstructDisqualifier( UKRCDPipeInvalidShape::StaticClass() );
	}
}

bool AKRPipelineHologram::ValidateMinLength() const
{
	// The route needs at least two points. Straight distances are summed until they exceed half a
	// mesh: with a mesh of 200 and points at 0, 60 and 120, the sum 60 is not enough and 120 is.
	// Exactly 100 would fail.
	check( mSplineData.Num() >= 2 );

	double Length = 0.0;
	for( int32 Index = 1; Index < mSplineData.Num(); ++Index )
	{
		Length += FVector::Dist( mSplineData[ Index - 1 ].Location, mSplineData[ Index ].Location );
		if( Length > 0.5 * mPipeMeshLength )
		{
			return true;
		}
	}
	return false;
}

bool AKRPipelineHologram::ValidateFluidRequirements() const
{
	const TSubclassOf<UKRItemDescriptor> StartFluid = GetFluidAtPipeConnection( mSnappedConnectionComponents[ StartEnd ] );
	const TSubclassOf<UKRItemDescriptor> EndFluid = GetFluidAtPipeConnection( mSnappedConnectionComponents[ FarEnd ] );
	// An end without a fluid fits any other, so only two different known fluids are refused.
	return !StartFluid || !EndFluid || StartFluid == EndFluid;
}

float AKRPipelineHologram::ValidateCurvatureAndReturnFaultyPosition() const
{
	// The limit is 5 percent wider than mMinBendRadius. With a radius of 200 and a length of 1000
	// there are 10 steps of 100, and a step may turn by 100 / 210, about 0.476 radians. A bend of
	// radius 200 turns by 0.5 and is a fault. The result is the middle of the first faulty step,
	// 350 for the fourth, or -1 if there is none.
	const float MinRadius = 1.05f * mMinBendRadius;
	const int32 NumSteps = FMath::RoundToInt32( GetSplineLength() / ( 0.5f * mMinBendRadius ) );
	// A spline shorter than a quarter of mMinBendRadius rounds to no steps. The Max avoids a
	// division by zero, and the loop then finds no fault.
	const float Step = GetSplineLength() / FMath::Max( NumSteps, 1 );
	const auto GetDirection = [ this, Step ]( int32 index )
	{ return mSplineComponent->GetTangentAtDistanceAlongSpline( index * Step, ESplineCoordinateSpace::Local ).GetSafeNormal(); };

	FVector Before = GetDirection( 0 );
	for( int32 Index = 0; Index < NumSteps; ++Index )
	{
		const FVector After = GetDirection( Index + 1 );
		// Angle times radius is the length that the turn needs at the limit; a bend is too tight
		// if the step is shorter than that.
		if( FMath::Acos( FMath::Clamp( Before | After, -1.0, 1.0 ) ) * MinRadius > Step )
		{
			return ( Index + 0.5f ) * Step;
		}
		Before = After;
	}
	return -1.f;
}

void AKRPipelineHologram::CheckBlueprintCommingling()
{
	Super::CheckBlueprintCommingling();
	CheckEndsForCommingling( mConnectionComponents, mSnappedConnectionComponents, IsPastFirstStep() );
}

// --- Upgrades ---

AActor* AKRPipelineHologram::GetUpgradedActor() const { return mUpgradedPipeline; }

bool AKRPipelineHologram::CanUpgrade( const AActor* actor ) const
{
	return CanReplace( Cast<AKRBuildablePipeline>( actor ) ) && mBuildClass->IsChildOf<AKRBuildablePipeline>();
}

bool AKRPipelineHologram::TryUpgrade( const FHitResult& hitResult )
{
	// Ending the old upgrade first drops the links taken from the last pipeline, also when the aim
	// has moved off it.
	EndUpgrade();
	if( mBuildStep != ESplineHologramBuildStep::SHBS_FindStart || !CanUpgrade( hitResult.GetActor() ) )
	{
		return false;
	}
	BeginUpgrade( *CastChecked<AKRBuildablePipeline>( hitResult.GetActor() ) );
	return true;
}

bool AKRPipelineHologram::TakeUpgradeTargetFromMessage( AActor* target )
{
	// A plain reset, because EndUpgrade would clear the snapped ends too. A null target that
	// CanUpgrade turns down yields true, as both sides of the final comparison are null; a refused
	// actor yields false.
	mUpgradedPipeline = nullptr;
	if( CanUpgrade( target ) )
	{
		BeginUpgrade( *CastChecked<AKRBuildablePipeline>( target ) );
	}
	return mUpgradedPipeline == target;
}

void AKRPipelineHologram::BeginUpgrade( AKRBuildablePipeline& pipeline )
{
	// Set first because TakeUpgradedLinks reads it. The spline points are relative to the actor,
	// so the transform has to be copied along with them.
	mUpgradedPipeline = &pipeline;
	mSnappedBuilding = nullptr;
	mSplineData = pipeline.GetSplinePointData();
	SetActorTransform( pipeline.GetActorTransform() );
	TakeUpgradedLinks();
	UpdateSplineComponent();

	for( const int32 End : { StartEnd, FarEnd } )
	{
		UseOnlyPole( End, nullptr );
		PlaceConnectionAtSplineEnd( End );
	}
}

void AKRPipelineHologram::TakeUpgradedLinks()
{
	for( const int32 End : { StartEnd, FarEnd } )
	{
		const UKRPipeConnectionComponentBase* const OldEnd = mUpgradedPipeline->GetConnectionAt( End );
		// The new pipe takes over the neighbour of the old one; ConfigureComponents later moves
		// the link.
		mSnappedConnectionComponents[ End ] = OldEnd->IsConnected() ? OldEnd->GetConnection() : nullptr;
		mSnappedPassthroughs[ End ] = mUpgradedPipeline->GetSnappedPassthrough( End );
	}
}

void AKRPipelineHologram::EndUpgrade()
{
	// Without an upgrade this must do nothing, since it runs on ordinary aiming too and would wipe
	// a normal snap.
	if( mUpgradedPipeline )
	{
		mUpgradedPipeline = nullptr;
		ClearSnappedEnd( StartEnd );
		ClearSnappedEnd( FarEnd );
	}
}

// --- The construct message ---

bool AKRPipelineHologram::AreConstructMessageValuesValid() const { return Super::AreConstructMessageValuesValid() && mSnappedPassthroughs.Num() == 2; }

void AKRPipelineHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	LimitHugeSpline( mMaxSplineLength );
	// Other methods index this array by end without a test, so it must have two entries; a missing
	// one becomes null.
	mSnappedPassthroughs.SetNum( 2 );

	// The message may have added or replaced children.
	FindPoles();
}

void AKRPipelineHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	mIsPlacedByMessage = true;
	UpdateClearanceData();

	for( const int32 End : { StartEnd, FarEnd } )
	{
		// The connection has to stand at its end first, because IsOnTopOfPassthrough compares its
		// height with that of the hole.
		PlaceConnectionAtSplineEnd( End );

		// Another pipe may have entered the other side of the hole since the client aimed at it.
		if( const AKRBuildablePassthrough* const Hole = GetSnappedPassthrough( End ) )
		{
			UKRConnectionComponent* const OtherSide = IsOnTopOfPassthrough( End ) ? Hole->GetBottomSnappedConnection() : Hole->GetTopSnappedConnection();
			mSnappedConnectionComponents[ End ] = IsValid( OtherSide ) ? Cast<UKRPipeConnectionComponentBase>( OtherSide ) : nullptr;
		}
		if( !KRPipeSnapping::TakeNewNeighbour( *mConnectionComponents[ End ], mSnappedConnectionComponents[ End ] ) )
		{
			AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
		}
	}
}

// --- Construction ---

void AKRPipelineHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );

	AKRBuildablePipeBase& Pipe = *CastChecked<AKRBuildablePipeBase>( inBuildable );
	*Pipe.GetMutableSplinePointData() = mSplineData;

	for( const int32 End : { StartEnd, FarEnd } )
	{
		AKRBuildablePassthrough* const Hole = GetSnappedPassthrough( End );
		// Null is written as well, so an end without a hole holds none.
		Pipe.SetSnappedPassthrough( End, Hole );
		if( !Hole )
		{
			continue;
		}

		UKRPipeConnectionComponentBase* const Connection = Pipe.GetConnectionAt( End );
		if( IsValid( mUpgradedPipeline ) )
		{
			// The old pipe still fills its side of the hole, so its entry is exchanged and no side
			// is chosen by height.
			Hole->ReplaceSnappedConnection( mUpgradedPipeline->GetConnectionAt( End ), Connection );
		}
		else if( IsOnTopOfPassthrough( End ) )
		{
			Hole->SetTopSnappedConnection( Connection );
		}
		else
		{
			Hole->SetBottomSnappedConnection( Connection );
		}
	}
}

void AKRPipelineHologram::ConfigureComponents( AKRBuildable* inBuildable ) const
{
	const AKRBuildablePipeBase& Pipe = *CastChecked<AKRBuildablePipeBase>( inBuildable );
	for( const int32 End : { StartEnd, FarEnd } )
	{
		UKRPipeConnectionComponentBase* const Snapped = mSnappedConnectionComponents[ End ];
		// In an upgrade the neighbour is still linked to the old pipe, and that link has to go
		// before the new one is tried.
		if( Snapped && mUpgradedPipeline )
		{
			Snapped->ClearConnection();
		}

		UKRPipeConnectionComponentBase* const Connection = Pipe.GetConnectionAt( End );
		Connection->SetPipeConnectionType( EPipeConnectionType::PCT_ANY );
		// An end that fails this test stays unconnected, and nothing is reported here.
		if( Connection->CanConnectTo( Snapped ) )
		{
			Connection->SetConnection( Snapped );
		}
	}
}
