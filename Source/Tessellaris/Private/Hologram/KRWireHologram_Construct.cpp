/*
 * Decides whether a wire hologram may be built, and then builds the wire between the two
 * connections in mConnections. The checks never stop anything themselves, they only add
 * disqualifiers. Ends named by a message pass through TakeUpgradeTargetFromMessage, which takes
 * them from the upgraded wire if there is one and then tests them. Construct builds the children
 * before the wire, because a new pole supplies the second end.
 */
#include "Hologram/KRWireHologram.h"

#include "Buildables/KRBuildablePowerPole.h"
#include "Hologram/KRFactoryDisqualifiers.h"
#include "KRWireEnds.h"
#include "Power/KRCircuit.h"

// --- Checks ---

void AKRWireHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	if( !GetUpgradedActor() )
	{
		CheckValidSnap();
	}
	CheckLength();
}

void AKRWireHologram::CheckValidSnap()
{
	const bool HasStart = KRWireEnds::IsLive( mConnections[ 0 ] );
	const bool HasEnd = KRWireEnds::IsLive( mConnections[ 1 ] );
	// A start is needed at all times, but a missing end counts only once mCurrentConnection is
	// above 0.
	if( !HasStart || ( mCurrentConnection > 0 && !HasEnd ) )
	{
		AddConstructDisqualifier( UKRCDWireSnap::StaticClass() );
	}

	// Each wire of a split takes the place of the old wire at its far end.
	const auto IsFull = []( const UKRCircuitConnectionComponent* end ) { return end && end->GetNumFreeConnections() <= 0; };
	// A null end counts as not full here, and a wire with a parent hologram skips the test
	// altogether.
	if( !GetParentHologram() && ( IsFull( mConnections[ 0 ] ) || IsFull( mConnections[ 1 ] ) ) )
	{
		AddConstructDisqualifier( UKRCDWireTooManyConnections::StaticClass() );
	}

	if( HasStart && HasEnd && IsStartLinkedTo( *mConnections[ 1 ] ) )
	{
		AddConstructDisqualifier( UKRCDWireConnectionAlreadyExists::StaticClass() );
	}
}

void AKRWireHologram::CheckLength()
{
	// A wire of exactly the maximum length still passes.
	if( GetLength() > ( IsPowerTowerWire() ? mMaxPowerTowerLength : mMaxLength ) )
	{
		AddConstructDisqualifier( UKRCDWireTooLong::StaticClass() );
	}
}

void AKRWireHologram::CheckBlueprintCommingling()
{
	Super::CheckBlueprintCommingling();
	// The location of a connection does not tell. That of a bracket sticks out of the wall, and so may lie outside its designer, or in one beside it.
	if( mConnections[ 0 ] && mConnections[ 1 ] && mConnections[ 0 ]->GetOuterBlueprintDesigner() != mConnections[ 1 ]->GetOuterBlueprintDesigner() )
	{
		AddConstructDisqualifier( UKRCDDesignerWorldCommingling::StaticClass() );
	}
}

int32 AKRWireHologram::GetBaseCostMultiplier() const { return AKRBuildable::GetCostMultiplierForLength( GetLength(), mLengthPerCost ); }

// --- What a message has named ---

bool AKRWireHologram::TakeUpgradeTargetFromMessage( AActor* target )
{
	SetUpgradeTarget( AsUpgradeTarget( target ) );
	if( mUpgradeTarget )
	{
		// This comes before AreSentEndsValid, which reads the ends and the active pole.
		SetActiveAutomaticPoleHologram( nullptr );
		TakeEndsOf( mUpgradeTarget );
	}
	if( !AreSentEndsValid() )
	{
		AddConstructDisqualifier( UKRCDWireSnap::StaticClass() );
	}
	// Tells whether the target was taken as sent, not whether the ends are usable. An actor for
	// which AsUpgradeTarget returned null gives false, while a null target without an upgrade
	// gives true.
	return mUpgradeTarget == target;
}

bool AKRWireHologram::AreSentEndsValid() const
{
	const auto IsUsable = [ this ]( const UKRCircuitConnectionComponent* end )
	{ return KRWireEnds::IsLive( end ) && !end->IsHidden() && end->GetCircuitType() == mCircuitType; };
	if( !IsUsable( mConnections[ 0 ] ) || !IsUsable( mConnections[ 1 ] ) || mConnections[ 0 ] == mConnections[ 1 ] )
	{
		return false;
	}

	const AActor* const EndOwner = mConnections[ 1 ]->GetOwner();
	const bool IsEndBuilt = !EndOwner->IsA<AKRHologram>() || EndOwner == mActivePoleHologram || EndOwner == GetParentHologram();
	// Construct lets a pole built by the children replace the second end, so no enabled child
	// other than the active pole may be left over.
	const bool HasUnusedPole = mChildren.ContainsByPredicate(
		[ this ]( const AKRHologram* child ) { return IsValid( child ) && !child->IsDisabled() && child != mActivePoleHologram; } );
	return !mConnections[ 0 ]->GetOwner()->IsA<AKRHologram>() && IsEndBuilt && !HasUnusedPole;
}

// --- Construction ---

AActor* AKRWireHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	// A separate array keeps the loop to the actors of this call, whatever out_children already
	// holds.
	TArray<AActor*> Poles;
	ConstructChildren( Poles, constructionID );
	for( const AActor* const Built : Poles )
	{
		if( const AKRBuildablePowerPole* const Pole = Cast<AKRBuildablePowerPole>( Built ) )
		{
			// The connection that matches the start is preferred, with connection 0 as the
			// fallback. If the children yield several poles, the last one becomes the end.
			UKRPowerConnectionComponent* const Matching = FindConnectionMatchingStart( *Pole );
			mConnections[ 1 ] = Matching ? Matching : Pole->GetPowerConnection( 0 );
		}
	}
	out_children.Append( Poles );

	// The start decides the designer, even if mBlueprintDesigner already names another one. This
	// has to be settled before the wire is constructed.
	if( mConnections[ 0 ] && mConnections[ 0 ]->GetOuterBlueprintDesigner() != mBlueprintDesigner )
	{
		// A designer contains what lies in it. The hologram lies at the end of the wire, and the connection of a pole on the outer wall sticks out.
		SetActorLocation( mConnections[ 0 ]->GetOwner()->GetActorLocation() );
		mBlueprintDesigner = mConnections[ 0 ]->GetOuterBlueprintDesigner();
	}
	AKRBuildable* const Wire = ConstructBuildable( constructionID );
	// Ends that are null or do not belong to a power pole are skipped.
	for( const UKRCircuitConnectionComponent* const End : mConnections )
	{
		if( AKRBuildablePowerPole* const Pole = End ? Cast<AKRBuildablePowerPole>( End->GetOwner() ) : nullptr )
		{
			Pole->MarkConnectionsDirty();
		}
	}
	return Wire;
}

void AKRWireHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	// The ends are passed on without a null check, and CastChecked asserts that the buildable is a
	// wire.
	CastChecked<AKRBuildableWire>( inBuildable )->Connect( mConnections[ 0 ], mConnections[ 1 ] );
}
