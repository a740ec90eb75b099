/*
 * Places the lever of a railroad switch at the track connection it controls, usually as the child
 * of a track hologram, which chooses that connection and calls
 * SetHologramLocationAndRotationFromConnection.
 */
#include "Hologram/KRRailroadSwitchControlHologram.h"

#include "Buildables/KRBuildableRailroadSwitchControl.h"
#include "Hologram/KRTrackEnds.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadSwitchControlHologram )

AKRRailroadSwitchControlHologram::AKRRailroadSwitchControlHologram() { mDisableGuidelines = true; }

void AKRRailroadSwitchControlHologram::SetHologramLocationAndRotationFromConnection( UKRRailroadTrackConnectionComponent* controlledConnection )
{
	check( IsValid( controlledConnection ) );
	mControlledConnection = controlledConnection;
	SetActorLocationAndRotation( controlledConnection->GetComponentLocation(), controlledConnection->GetComponentQuat() );
}

void AKRRailroadSwitchControlHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();

	// The connection may belong to the parent hologram, when the new track's own end becomes the
	// switch. Such an end is not part of a built track yet, so it is accepted by its owner.
	const bool IsOfParent = IsValid( mControlledConnection ) && GetParentHologram() && mControlledConnection->GetOwner() == GetParentHologram();
	// The order matters: the first half is true for a missing connection, so the second half never
	// dereferences null.
	if( !( IsOfParent || KRTrackEnds::IsStanding( mControlledConnection ) ) || IsValid( mControlledConnection->GetSwitchControl() ) )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
}

void AKRRailroadSwitchControlHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	CastChecked<AKRBuildableRailroadSwitchControl>( inBuildable )->SetControlledConnection( mControlledConnection );
}
