/*
 * Links two circuits through a building with two wire connections, and keeps track of whether both
 * sides lie in existing circuits. On the server, BeginPlay registers the bridge with the circuit
 * subsystem and computes the first state; a change of state is replicated and tells the subsystem
 * that its bridges were modified. OnCircuitGroupCreated then lets the group that holds both
 * circuits visit the bridge.
 */
#include "Buildables/KRBuildableCircuitBridge.h"

#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRCircuit.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Power/KRCircuitGroup.h"
#include "Power/KRCircuitSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableCircuitBridge )

void AKRBuildableCircuitBridge::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableCircuitBridge, mIsBridgeConnected );
}

void AKRBuildableCircuitBridge::BeginPlay()
{
	Super::BeginPlay();
	mConnections.Append( TInlineComponentArray<UKRCircuitConnectionComponent*>( this ) );
	constexpr int32 NumNeeded = 2;
	UE_CLOG( mConnections.Num() != NumNeeded, LogPower, Error, TEXT( "%s needs %d connections for wires, and its class gives it %d" ), *GetName(), NumNeeded,
		mConnections.Num() );
	// Fills up with null or cuts off the surplus, so that CalculateBridgeConnected can count on
	// two entries. The ID getters test for null and then return INDEX_NONE, which leaves a bridge
	// with too few connections unconnected.
	mConnections.SetNum( NumNeeded );

	if( HasAuthority() )
	{
		if( AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() ) )
		{
			Subsystem->AddCircuitBridge( this );
		}
		CalculateBridgeConnected();
	}
}

void AKRBuildableCircuitBridge::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() ) )
	{
		Subsystem->RemoveCircuitBridge( this );
	}
}

int32 AKRBuildableCircuitBridge::GetCircuitID0() const { return GetConnection0() ? GetConnection0()->GetCircuitID() : INDEX_NONE; }

int32 AKRBuildableCircuitBridge::GetCircuitID1() const { return GetConnection1() ? GetConnection1()->GetCircuitID() : INDEX_NONE; }

bool AKRBuildableCircuitBridge::CalculateBridgeConnected()
{
	check( mConnections.Num() == 2 );
	// The ID alone does not tell: a damaged save may leave a connection in a circuit that does not exist.
	const AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() );
	const bool IsConnected = Subsystem && Subsystem->FindCircuit( GetCircuitID0() ) && Subsystem->FindCircuit( GetCircuitID1() );
	if( mIsBridgeConnected != IsConnected )
	{
		// The new state must be stored before the subsystem and the listeners hear of it, since
		// they may read it back.
		mIsBridgeConnected = IsConnected;
		MarkCircuitBridgesModified();
		// A dormant actor does not replicate, so the change would not reach the clients without
		// this.
		FlushNetDormancy();
		// The engine calls a C++ OnRep function on clients alone, so the server calls it by hand
		// to run the same reaction.
		OnRep_IsBridgeConnected();
	}
	return IsConnected;
}

void AKRBuildableCircuitBridge::MarkCircuitBridgesModified() const
{
	if( AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() ) )
	{
		Subsystem->SetCircuitBridgesModified();
	}
}

void AKRBuildableCircuitBridge::OnCircuitGroupCreated()
{
	const AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() );
	if( Subsystem && IsBridgeConnected() && IsBridgeActive() )
	{
		const UKRCircuit* const FirstCircuit = Subsystem->FindCircuit( GetCircuitID0() );
		const UKRCircuit* const SecondCircuit = Subsystem->FindCircuit( GetCircuitID1() );
		check( FirstCircuit && SecondCircuit );
		// A connected and active bridge makes both circuits part of one group, so the index of the
		// first circuit is enough to find it.
		check( FirstCircuit->GetCircuitGroupIndex() == SecondCircuit->GetCircuitGroupIndex() );

		UKRCircuitGroup* const CircuitGroup = Subsystem->FindCircuitGroup( FirstCircuit->GetCircuitGroupIndex() );
		check( CircuitGroup );
		CircuitGroup->VisitCircuitBridge( this );
	}
	// Listeners are told even if the bridge is open or lacks a circuit on one side.
	mOnCircuitsChanged.Broadcast();
}
