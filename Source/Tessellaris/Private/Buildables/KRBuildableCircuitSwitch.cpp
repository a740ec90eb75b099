/*
 * Adds an on/off state and a text tag to a circuit bridge, and reports both to listeners. The
 * setters store a changed value, wake the actor from dormancy and call the matching OnRep function
 * themselves, so the server runs the same notifications that replication triggers on clients.
 * Switch state and bridge connection together give the production status, which is broadcast again
 * when either changes.
 */
#include "Buildables/KRBuildableCircuitSwitch.h"

#include "Buildables/KRBuildableFactory.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableCircuitSwitch )

AKRBuildableCircuitSwitch::AKRBuildableCircuitSwitch( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mInteractionRegisterPlayerWithCircuit = true;
}

void AKRBuildableCircuitSwitch::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableCircuitSwitch, mIsSwitchOn );
	DOREPLIFETIME( AKRBuildableCircuitSwitch, mHasBuildingTag );
	DOREPLIFETIME( AKRBuildableCircuitSwitch, mBuildingTag );
}

void AKRBuildableCircuitSwitch::BeginPlay()
{
	Super::BeginPlay();
	// The switch state may come from a save, so the subsystem has to look at the bridges again
	// once the switch is in play.
	MarkCircuitBridgesModified();
	BroadcastProductionStatus();
}

void AKRBuildableCircuitSwitch::SetSwitchOn( bool isSwitchOn )
{
	if( mIsSwitchOn != isSwitchOn )
	{
		mIsSwitchOn = isSwitchOn;
		// Follows the assignment, so that a rebuild of the circuit groups finds the new state.
		MarkCircuitBridgesModified();
		FlushNetDormancy();
		OnRep_IsSwitchOn();
	}
}

void AKRBuildableCircuitSwitch::OnRep_IsSwitchOn()
{
	OnIsSwitchOnChanged();
	mOnIsSwitchOnChanged.Broadcast();
	BroadcastProductionStatus();
}

void AKRBuildableCircuitSwitch::OnRep_IsBridgeConnected()
{
	OnIsSwitchConnectedChanged();
	mOnIsConnectedChanged.Broadcast();
	BroadcastProductionStatus();
}

void AKRBuildableCircuitSwitch::BroadcastProductionStatus() const
{
	const EProductionStatus StatusIfConnected = mIsSwitchOn ? EProductionStatus::IS_PRODUCING : EProductionStatus::IS_STANDBY;
	// A missing circuit outweighs the switch: an unconnected bridge reports an error even while it
	// is switched on.
	mOnProductionStatusChanged.Broadcast( IsBridgeConnected() ? StatusIfConnected : EProductionStatus::IS_ERROR );
}

void AKRBuildableCircuitSwitch::SetHasBuildingTag_Implementation( bool hasBuildingTag )
{
	if( mHasBuildingTag != hasBuildingTag )
	{
		mHasBuildingTag = hasBuildingTag;
		FlushNetDormancy();
		OnRep_HasBuildingTag();
	}
}

void AKRBuildableCircuitSwitch::SetBuildingTag_Implementation( const FString& buildingTag )
{
	// The comparison ignores case, so going from "main" to "MAIN" counts as no change.
	if( !mBuildingTag.Equals( buildingTag, ESearchCase::IgnoreCase ) )
	{
		mBuildingTag = buildingTag;
		FlushNetDormancy();
		OnRep_BuildingTag();
	}
}

void AKRBuildableCircuitSwitch::OnRep_BuildingTag()
{
	OnBuildingTagChanged( mHasBuildingTag, mBuildingTag );
	mOnBuildingTagChanged.Broadcast( mHasBuildingTag, mBuildingTag );
}
