/*
 * Mirrors the name, priority, state and circuit groups of a priority power switch in a replicated
 * actor. Init ties it to the switch, BeginPlay subscribes to its changes, and each handler stores
 * the new value and runs the matching OnRep function. Changes requested through the setters go to
 * the switch and come back by the same path.
 */
#include "Power/KRPriorityPowerSwitchInfo.h"

#include "Buildables/KRBuildablePriorityPowerSwitch.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRCircuit.h"
#include "Power/KRCircuitSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPriorityPowerSwitchInfo )

AKRPriorityPowerSwitchInfo::AKRPriorityPowerSwitchInfo()
{
	bReplicates = true;
	// Distance does not matter for sending, so clients also know of switches far away from their
	// players.
	bAlwaysRelevant = true;
}

void AKRPriorityPowerSwitchInfo::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPriorityPowerSwitchInfo, mSwitchName );
	DOREPLIFETIME( AKRPriorityPowerSwitchInfo, mSwitchPriority );
	DOREPLIFETIME( AKRPriorityPowerSwitchInfo, mIsSwitchOn );
	DOREPLIFETIME( AKRPriorityPowerSwitchInfo, mCircuitGroupID0 );
	DOREPLIFETIME( AKRPriorityPowerSwitchInfo, mCircuitGroupID1 );
}

void AKRPriorityPowerSwitchInfo::Init( AKRBuildablePriorityPowerSwitch* prioritySwitch )
{
	check( prioritySwitch );
	// BeginPlay reads mPrioritySwitch once to bind the handlers; a switch set later would not be
	// listened to.
	check( !HasActorBegunPlay() );
	mPrioritySwitch = prioritySwitch;
}

void AKRPriorityPowerSwitchInfo::BeginPlay()
{
	Super::BeginPlay();
	if( AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() ) )
	{
		Subsystem->PowerCircuit_RegisterPriorityPowerSwitchInfo( this );
	}

	// The pointer is not among the replicated properties, so an actor without Init skips this and
	// gets its values by replication.
	if( AKRBuildablePriorityPowerSwitch* const Switch = mPrioritySwitch.Get() )
	{
		Switch->mOnBuildingTagChanged.AddDynamic( this, &AKRPriorityPowerSwitchInfo::OnSwitchBuildingTagChanged );
		Switch->mOnIsSwitchOnChanged.AddDynamic( this, &AKRPriorityPowerSwitchInfo::OnIsSwitchOnChanged );
		Switch->mOnPriorityChanged.AddDynamic( this, &AKRPriorityPowerSwitchInfo::OnSwitchPriorityChanged );
		Switch->mOnCircuitsChanged.AddDynamic( this, &AKRPriorityPowerSwitchInfo::OnCircuitsChanged );

		// The delegates tell only of later changes, so the present values are fetched once by
		// hand.
		OnSwitchBuildingTagChanged( IKRBuildingTagInterface::Execute_HasBuildingTag( Switch ), IKRBuildingTagInterface::Execute_GetBuildingTag( Switch ) );
		OnIsSwitchOnChanged();
		OnSwitchPriorityChanged( Switch->GetPriority() );
	}
}

void AKRPriorityPowerSwitchInfo::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() ) )
	{
		Subsystem->PowerCircuit_UnregisterPriorityPowerSwitchInfo( this );
	}
	Super::EndPlay( endPlayReason );
}

// Only passes the request on; mSwitchPriority follows when the switch announces the change.
// Without a switch nothing happens.
void AKRPriorityPowerSwitchInfo::SetPriority( int32 priority )
{
	if( mPrioritySwitch.IsValid() )
	{
		mPrioritySwitch->SetPriority( priority );
	}
}

void AKRPriorityPowerSwitchInfo::SetSwitchOn( bool isSwitchOn )
{
	if( mPrioritySwitch.IsValid() )
	{
		mPrioritySwitch->SetSwitchOn( isSwitchOn );
	}
}

void AKRPriorityPowerSwitchInfo::OnSwitchBuildingTagChanged( bool hasTag, const FString& tag )
{
	mSwitchName = hasTag ? tag : FString();
	// The engine runs C++ OnRep functions only where a value is received, so the side that sets it
	// calls them itself.
	OnRep_SwitchName();
}

void AKRPriorityPowerSwitchInfo::OnIsSwitchOnChanged()
{
	// This delegate carries no value, so the state is read from the switch; if that is gone, the
	// last state stays.
	if( mPrioritySwitch.IsValid() )
	{
		mIsSwitchOn = mPrioritySwitch->IsSwitchOn();
	}
	OnRep_IsSwitchOn();
}

void AKRPriorityPowerSwitchInfo::OnSwitchPriorityChanged( int32 priority )
{
	mSwitchPriority = priority;
	OnRep_SwitchPriority();
}

void AKRPriorityPowerSwitchInfo::OnCircuitsChanged()
{
	// INDEX_NONE remains for a side whose circuit is not found, and for both without a switch or
	// subsystem.
	mCircuitGroupID0 = mCircuitGroupID1 = INDEX_NONE;
	const AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() );
	if( Subsystem && mPrioritySwitch.IsValid() )
	{
		const auto GetGroupIndex = [ Subsystem ]( int32 circuitID )
		{
			const UKRCircuit* const Circuit = Subsystem->FindCircuit( circuitID );
			return Circuit ? Circuit->GetCircuitGroupIndex() : static_cast<int32>( INDEX_NONE );
		};
		mCircuitGroupID0 = GetGroupIndex( mPrioritySwitch->GetCircuitID0() );
		mCircuitGroupID1 = GetGroupIndex( mPrioritySwitch->GetCircuitID1() );
	}
	OnRep_GroupIDX();
}
