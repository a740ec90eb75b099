/*
 * Takes a lift hologram from validation to the finished building, both for new lifts and for
 * upgrades. The values of a construct message are limited first, and
 * PostConstructMessageDeserialization then looks up the ports at the holes and supports anew,
 * because the world may have changed since the client aimed. ConfigureActor gives the building its
 * flow, height and holes, on which ConfigureComponents depends when it sets up and links the
 * ports. An upgrade instead copies its place and links from the lift it replaces.
 */
#include "Hologram/KRConveyorLiftHologram.h"

#include "Buildables/KRBuildableConveyorLift.h"
#include "Buildables/KRBuildablePassthrough.h"
#include "Conveyors/KRConveyorLiftColumn.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRConveyorDisqualifiers.h"
#include "KRConveyorEnds.h"
#include "KRLogCategories.h"

// --- Validation and cost ---

void AKRConveyorLiftHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	// An upgrade stands where its target stands and takes over ports that are still linked to it,
	// so the rules below would refuse it.
	if( mUpgradedConveyorLift )
	{
		return;
	}

	constexpr float MinLength = 1.f;
	// The height is negative for a lift that runs down, so the length is compared without its
	// sign.
	if( FMath::Abs( FConveyorLiftColumn::GetLengthBetweenHoles( GetSignedHeight(), GetHole( BottomEnd ), GetHole( TopEnd ) ) ) <= MinLength )
	{
		AddConstructDisqualifier( UKRCDConveyorTooShort::StaticClass() );
	}
	// An end in a hole is placed by the hole, and takes its partner from there.
	const auto IsEndUsable = [ this ]( int32 end )
	{
		return GetHole( end ) ? IsHoleUsable( end ) : FHologramHelpers::IsWithinLinkReach( *mConnectionComponents[ end ], mSnappedConnectionComponents[ end ] );
	};
	if( !IsEndUsable( BottomEnd ) || !IsEndUsable( TopEnd ) || ( mPlacementStep == TopEnd && KRConveyorEnds::IsAnyTaken( mSnappedConnectionComponents ) ) )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
}

bool AKRConveyorLiftHologram::IsHoleUsable( int32 end ) const
{
	const AKRBuildablePassthrough* const Hole = GetHole( end );
	// An end without a hole passes. The bottom end needs no axis test, because the lift's axis
	// starts there. The face that the end would take must not hold a port already.
	return !Hole || ( FitsIntoHole( Hole ) && ( end == BottomEnd || IsOnAxis( *Hole ) ) && !GetPortInFace( *Hole, TakesUpperFace( end ) ) );
}

void AKRConveyorLiftHologram::CheckValidFloor()
{
	// A bottom end that is snapped to a connection needs no floor.
	if( !mSnappedConnectionComponents[ BottomEnd ] )
	{
		Super::CheckValidFloor();
	}
}

void AKRConveyorLiftHologram::CheckBlueprintCommingling()
{
	Super::CheckBlueprintCommingling();
	CheckEndsForCommingling( mConnectionComponents, mSnappedConnectionComponents, mPlacementStep == TopEnd );
}

int32 AKRConveyorLiftHologram::GetBaseCostMultiplier() const
{
	// The sign is dropped, so a lift of -800 costs as much as one of 800.
	return AKRBuildable::GetCostMultiplierForLength( static_cast<float>( FMath::Abs( GetSignedHeight() ) ), mLiftMeshHeight );
}

// --- Upgrading ---

AActor* AKRConveyorLiftHologram::GetUpgradedActor() const { return mUpgradedConveyorLift; }

bool AKRConveyorLiftHologram::TryUpgrade( const FHitResult& hitResult )
{
	// Only the first step can pick a target. In the second, null is passed, which also clears an
	// earlier one.
	return BeginUpgradeOf( mPlacementStep == BottomEnd ? hitResult.GetActor() : nullptr );
}

bool AKRConveyorLiftHologram::BeginUpgradeOf( AActor* target )
{
	AKRBuildableConveyorLift* const Lift = Cast<AKRBuildableConveyorLift>( target );
	// Assigned in either case, so that the old target is dropped once the player aims elsewhere.
	// The cast yields null for anything but a lift, and CanReplace has to refuse that.
	mUpgradedConveyorLift = CanReplace( Lift ) ? Lift : nullptr;
	if( !mUpgradedConveyorLift )
	{
		return false;
	}

	SetActorTransform( Lift->GetActorTransform() );
	mTopTransform = Lift->GetTopTransform();
	for( const int32 End : { BottomEnd, TopEnd } )
	{
		mSnappedPassthroughs[ End ] = Lift->GetSnappedPassthrough( End );
	}
	// Called after the loop, because the column is shaped by the holes as well as by the top.
	OnRep_TopTransform();
	return true;
}

// Reads the neighbours while the old lift is still linked, since Link later clears those
// connections. An open end yields null, which Link skips. The flow comes from the old lift too,
// whatever the build mode.
void AKRConveyorLiftHologram::TakeLinksOfUpgradedLift()
{
	for( const int32 End : { BottomEnd, TopEnd } )
	{
		const UKRFactoryConnectionComponent& OldPort = *mUpgradedConveyorLift->GetConnectionAtEnd( End );
		mSnappedConnectionComponents[ End ] = OldPort.GetConnection();
		mConnectionComponents[ End ]->SetDirection( OldPort.GetDirection() );
	}
}

// --- The construct message ---

bool AKRConveyorLiftHologram::AreConstructMessageValuesValid() const { return Super::AreConstructMessageValuesValid() && mSnappedPassthroughs.Num() == 2; }

void AKRConveyorLiftHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	mSnappedPassthroughs.SetNum( 2 );

	// The grid of a lift that starts in a hole lies up to one step further out.
	const double Limit = mMaxHeight + 100.0;
	const double Yaw = mTopTransform.GetRotation().GetNormalized().Rotator().Yaw;
	// Rebuilds the transform from yaw and height alone, which drops any tilt, scale or sideways
	// offset in the message. With a maximum height of 4800 the limit is 4900, so a height of -6000
	// becomes -4900.
	mTopTransform = FTransform( FRotator( 0.0, Yaw, 0.0 ), FVector::UpVector * FMath::Clamp( GetSignedHeight(), -Limit, Limit ) );
}

void AKRConveyorLiftHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	// A message describes a finished placement. CheckValidPlacement looks for taken ports only in
	// this step.
	mPlacementStep = TopEnd;

	// The bottom goes into its hole first, because the axis on which the top hole must lie runs
	// through the actor's location.
	if( FitsIntoHole( GetHole( BottomEnd ) ) )
	{
		SetActorLocation( GetHole( BottomEnd )->GetActorLocation() );
	}
	if( FitsIntoHole( GetHole( TopEnd ) ) && IsOnAxis( *GetHole( TopEnd ) ) )
	{
		MoveTopInto( *GetHole( TopEnd ) );
	}

	// Another player may have put a lift into the other face of a hole since the client looked.
	for( const int32 End : { BottomEnd, TopEnd } )
	{
		if( FitsIntoHole( GetHole( End ) ) )
		{
			// The partner sits in the opposite face, hence the negation: an end in the upper face
			// joins the port in the lower one. If that face is empty, the null replaces whatever
			// the message named.
			mSnappedConnectionComponents[ End ] = GetPortInFace( *GetHole( End ), !TakesUpperFace( End ) );
		}
	}
	// Moves the top port to its final place, from which the search for neighbours below starts.
	OnRep_TopTransform();
	if( !KRConveyorEnds::TakeNewNeighbours( mConnectionComponents, mSnappedConnectionComponents ) )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
}

bool AKRConveyorLiftHologram::TakeUpgradeTargetFromMessage( AActor* target )
{
	if( !BeginUpgradeOf( target ) )
	{
		// No target means an ordinary new lift and is accepted. A target that cannot be replaced
		// makes the message fail.
		return target == nullptr;
	}

	// An upgrade skips the rules, so nothing of it may come from the message.
	TakeLinksOfUpgradedLift();
	mSnappedBuilding = nullptr;
	return true;
}

// --- Construction ---

void AKRConveyorLiftHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );

	AKRBuildableConveyorLift* const Lift = CastChecked<AKRBuildableConveyorLift>( inBuildable );
	// A lift counts as reversed if items leave at its bottom end. This and the top must be set
	// before ConfigureComponents, where SetupConnections reads the directions from them.
	Lift->SetIsReversed( mConnectionComponents[ BottomEnd ]->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT );
	Lift->SetTopTransform( mTopTransform );
	for( const int32 End : { BottomEnd, TopEnd } )
	{
		AKRBuildablePassthrough* const Hole = GetHole( End );
		Lift->SetSnappedPassthrough( End, Hole );
		// A hole keeps one connection for each face. Each end writes only the face it takes, so a
		// lift on the other side of the hole keeps its entry.
		if( Hole && TakesUpperFace( End ) )
		{
			Hole->SetTopSnappedConnection( Lift->GetConnectionAtEnd( End ) );
		}
		else if( Hole )
		{
			Hole->SetBottomSnappedConnection( Lift->GetConnectionAtEnd( End ) );
		}
	}
}

void AKRConveyorLiftHologram::ConfigureComponents( AKRBuildable* inBuildable ) const
{
	UE_LOG( LogTemp, Log, TEXT( "AKRConveyorLiftHologram::ConfigureComponents" ) );

	// The lift's ports take their directions from its shape, so that a message cannot ask for two inputs or two outputs.
	AKRBuildableConveyorLift* const Lift = CastChecked<AKRBuildableConveyorLift>( inBuildable );
	// Has to come before the loop, so that Link compares ports that already have their directions.
	Lift->SetupConnections();
	for( const int32 End : { BottomEnd, TopEnd } )
	{
		KRConveyorEnds::Link( *Lift->GetConnectionAtEnd( End ), mSnappedConnectionComponents[ End ], mUpgradedConveyorLift != nullptr );
	}
}
