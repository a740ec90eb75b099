/*
 * Decides whether a routed belt may be built and what it costs, and turns the hologram's spline
 * and snapped ports into a real belt. The placement checks reject a belt by adding disqualifiers.
 * An upgrade borrows the spline, transform and neighbours of an existing belt and skips the checks
 * on ends, length and slope. Values from a construct message are limited, and its upgrade target
 * and neighbours are worked out again here. ConfigureActor and ConfigureComponents both ask
 * IsRoutedBackwards, so that points and links agree on the direction of flow.
 */
#include "Hologram/KRConveyorBeltHologram.h"

#include "Buildables/KRBuildableConveyorBelt.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRConveyorDisqualifiers.h"
#include "KRConveyorEnds.h"

// --- Validation and cost ---

void AKRConveyorBeltHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	if( mUpgradedConveyorBelt )
	{
		return;
	}

	// What the player has aimed at may be gone when the server reads his request.
	for( int32 End = StartEnd; End <= GetActiveEnd(); ++End )
	{
		// Each end needs a usable pole or a snapped port. While the start is still active the loop
		// stops there, because the far end has not been chosen yet.
		if( !FindUsablePole( End ) && !mSnappedConnectionComponents[ End ] )
		{
			const bool IsFindingStart = mBuildStep == ESplineHologramBuildStep::SHBS_FindStart;
			AddConstructDisqualifier( IsFindingStart ? UKRCDBeltMustSnap::StaticClass() : UKRCDInvalidPlacement::StaticClass() );
		}
	}
	if( mSplineComponent->GetSplineLength() > mMaxSplineLength )
	{
		AddConstructDisqualifier( UKRCDConveyorTooLong::StaticClass() );
	}
	if( !ValidateMinLength() )
	{
		AddConstructDisqualifier( UKRCDConveyorTooShort::StaticClass() );
	}
	if( !ValidateIncline() )
	{
		AddConstructDisqualifier( UKRCDConveyorTooSteep::StaticClass() );
	}
	const auto IsEndInReach = [ this ]( int32 end )
	{ return FHologramHelpers::IsWithinLinkReach( *mConnectionComponents[ end ], mSnappedConnectionComponents[ end ] ); };
	if( KRConveyorEnds::IsAnyTaken( mSnappedConnectionComponents ) || !IsEndInReach( StartEnd ) || !IsEndInReach( FarEnd ) )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
}

// Adds up the straight distances between neighbouring points, not the length of the curve that the
// upper limit uses. The sum must exceed just over half a mesh: with a mesh length of 200 the limit
// is 100.02, so 100 fails and 101 passes.
bool AKRConveyorBeltHologram::ValidateMinLength() const
{
	check( mSplineData.Num() >= 2 );

	float Length = 0.f;
	for( int32 Index = 1; Index < mSplineData.Num(); ++Index )
	{
		Length += static_cast<float>( FVector::Dist( mSplineData[ Index - 1 ].Location, mSplineData[ Index ].Location ) );
	}
	return Length > 0.5001f * mBeltMeshLength;
}

bool AKRConveyorBeltHologram::ValidateIncline() const
{
	check( mSplineData.Num() >= 2 );

	for( int32 Index = 1; Index < mSplineData.Num(); ++Index )
	{
		// One steep section is enough to reject the belt. Two points in the same place give a zero
		// vector, which counts as level.
		if( IsTooSteep( ( mSplineData[ Index ].Location - mSplineData[ Index - 1 ].Location ).GetSafeNormal() ) )
		{
			return false;
		}
	}
	return true;
}

bool AKRConveyorBeltHologram::IsTooSteep( const FVector& direction ) const
{
	// The Z of a unit vector is the sine of its slope, so a rise equal to the run gives 0.707 and
	// 45 degrees. Abs treats climbing and falling alike, and the clamp keeps rounding from pushing
	// Asin out of its range.
	return FMath::Abs( FMath::Asin( FMath::Clamp( direction.Z, -1.0, 1.0 ) ) ) > FMath::DegreesToRadians( mMaxIncline );
}

void AKRConveyorBeltHologram::CheckBlueprintCommingling()
{
	Super::CheckBlueprintCommingling();
	CheckEndsForCommingling( mConnectionComponents, mSnappedConnectionComponents, mBuildStep != ESplineHologramBuildStep::SHBS_FindStart );
}

void AKRConveyorBeltHologram::GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const
{
	Super::GetIgnoredClearanceActors( out_ignoredActors );
	KRConveyorEnds::AddOwners( mSnappedConnectionComponents, out_ignoredActors );
}

int32 AKRConveyorBeltHologram::GetBaseCostMultiplier() const
{
	int32 Multiplier = AKRBuildable::GetCostMultiplierForLength( mSplineComponent->GetSplineLength(), mBeltMeshLength );
	if( mUpgradedConveyorBelt )
	{
		const float Speed = GetDefaultBuildable<AKRBuildableConveyorBelt>()->GetSpeed();
		for( const AKRBuildableConveyorBelt* const Hidden : mUpgradedConveyorBelt->FindHiddenBelts( Speed ) )
		{
			// Each hidden belt is costed by its own length and then added, rather than costing the
			// joined length once.
			Multiplier += AKRBuildable::GetCostMultiplierForLength( Hidden->GetLength(), mBeltMeshLength );
		}
	}
	return Multiplier;
}

// --- Upgrading ---

AActor* AKRConveyorBeltHologram::GetUpgradedActor() const { return mUpgradedConveyorBelt; }

bool AKRConveyorBeltHologram::TryUpgrade( const FHitResult& hitResult )
{
	// Passing null after the first step makes BeginUpgrade clear any earlier target, so a belt
	// under the aim cannot hijack a placement already begun.
	return BeginUpgrade( mBuildStep == ESplineHologramBuildStep::SHBS_FindStart ? hitResult.GetActor() : nullptr );
}

bool AKRConveyorBeltHologram::BeginUpgrade( AActor* target )
{
	AKRBuildableConveyorBelt* const Belt = Cast<AKRBuildableConveyorBelt>( target );
	mUpgradedConveyorBelt = CanReplace( Belt ) ? Belt : nullptr;
	if( !mUpgradedConveyorBelt )
	{
		return false;
	}

	UseOnlyPole( StartEnd, nullptr );
	UseOnlyPole( FarEnd, nullptr );
	mSplineData = Belt->GetSplinePointData();
	// The spline points are local to the belt, so the hologram must take over its transform for
	// them to lie in the same place.
	SetActorTransform( Belt->GetActorTransform() );
	UpdateSplineComponent();
	return true;
}

// Needs mUpgradedConveyorBelt to be set. It stores the neighbours at the old belt's ports, not
// those ports themselves, so that the new belt can be linked to them.
void AKRConveyorBeltHologram::TakeUpgradedLinks()
{
	for( const int32 End : { StartEnd, FarEnd } )
	{
		const UKRFactoryConnectionComponent& OldPort = *( End == StartEnd ? mUpgradedConveyorBelt->GetConnection0() : mUpgradedConveyorBelt->GetConnection1() );
		mSnappedConnectionComponents[ End ] = OldPort.GetConnection();
		mConnectionComponents[ End ]->SetDirection( OldPort.GetDirection() );
	}
}

// --- The construct message ---

void AKRConveyorBeltHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	LimitHugeSpline( mMaxSplineLength );
}

void AKRConveyorBeltHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	if( GetActiveEnd() == StartEnd )
	{
		// A belt from a message is past its first step. Left in SHBS_FindStart, its snapped ports
		// would be ignored by checks that ask for the step.
		mBuildStep = ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding;
	}

	// The message may have replaced a child, and the clearance boxes were made before the hologram was moved.
	CachePoleSnapConnections();
	UpdateClearanceData();
	if( !KRConveyorEnds::TakeNewNeighbours( mConnectionComponents, mSnappedConnectionComponents ) )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
}

bool AKRConveyorBeltHologram::TakeUpgradeTargetFromMessage( AActor* target )
{
	if( !BeginUpgrade( target ) )
	{
		// No target means an ordinary placement and succeeds. A target that was named but cannot
		// be replaced fails.
		return target == nullptr;
	}

	// An upgrade skips the rules, so nothing of it may come from the message. It is complete in the first step.
	TakeUpgradedLinks();
	mSnappedBuilding = nullptr;
	ResetBuildSteps();
	return true;
}

// --- Construction ---

void AKRConveyorBeltHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );

	// A belt always runs from its input to its output.
	if( IsRoutedBackwards() )
	{
		// Reversing first lets the loop below copy the points, with their tangents, already in
		// order of flow.
		mSplineComponent->ReverseSpline();
	}

	TArray<FSplinePointData>& Points = *CastChecked<AKRBuildableConveyorBelt>( inBuildable )->GetMutableSplinePointData();
	constexpr ESplineCoordinateSpace::Type Local = ESplineCoordinateSpace::Local;
	for( int32 Index = 0; Index < mSplineComponent->GetNumberOfSplinePoints(); ++Index )
	{
		Points.Emplace( mSplineComponent->GetLocationAtSplinePoint( Index, Local ), mSplineComponent->GetArriveTangentAtSplinePoint( Index, Local ),
			mSplineComponent->GetLeaveTangentAtSplinePoint( Index, Local ) );
	}
}

void AKRConveyorBeltHologram::ConfigureComponents( AKRBuildable* inBuildable ) const
{
	// The belt's ports take their directions from its spline, so that a message cannot ask for two inputs or two outputs.
	AKRBuildableConveyorBelt* const Belt = CastChecked<AKRBuildableConveyorBelt>( inBuildable );
	Belt->SetupConnections();

	const bool IsUpgrade = mUpgradedConveyorBelt != nullptr;
	const bool IsBackwards = IsRoutedBackwards();
	// Port 0 lies at the first spline point. For a belt routed backwards that is the far end, so
	// the neighbours are swapped to match the reversal in ConfigureActor.
	KRConveyorEnds::Link( *Belt->GetConnection0(), mSnappedConnectionComponents[ IsBackwards ? FarEnd : StartEnd ], IsUpgrade );
	KRConveyorEnds::Link( *Belt->GetConnection1(), mSnappedConnectionComponents[ IsBackwards ? StartEnd : FarEnd ], IsUpgrade );
}
