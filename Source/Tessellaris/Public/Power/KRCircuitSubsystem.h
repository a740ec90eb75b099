#pragma once

#include "Engine/TimerHandle.h"
#include "KRSubsystem.h"
#include "Save/KRSaveInterface.h"
#include "KRCircuitSubsystem.generated.h"

class AKRBuildableCircuitBridge;
class AKRPlayerController;
class AKRPriorityPowerSwitchInfo;
class FDebugDisplayInfo;
class UCanvas;
class UKRCircuit;
class UKRCircuitConnectionComponent;
class UKRCircuitGroup;
class UKRPowerCircuit;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnStructuralChange );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPriorityPowerSwitchAdded, AKRPriorityPowerSwitchInfo*, switchInfo );

/** Watches a circuit whose fuse was just reset, to see whether it stays up. */
USTRUCT()
struct TESSELLARIS_API FPowerCircuitFuseStabilityData
{
	GENERATED_BODY()

	/** The player who reset the fuse, or null. */
	UPROPERTY()
	TWeakObjectPtr<AKRPlayerController> FuseResetInstigator;

	int32 CircuitID = INDEX_NONE;
	FTimerHandle StabilityTimerHandle;
};

/**
 * Owns the circuits of a world: forms them from the links that wires and connections report, gathers them into groups and ticks those.
 *
 * A new link takes effect at once. A lost link only marks its circuit, and the next tick splits it. All of this happens on the server's game thread;
 * a client only mirrors the registry and the list of priority switches.
 */
UCLASS()
class TESSELLARIS_API AKRCircuitSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRCircuitSubsystem();

	static AKRCircuitSubsystem* Get( UWorld* world );
	static AKRCircuitSubsystem* Get( const UObject* worldContext );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRCircuitSubsystem* GetCircuitSubsystem( const UObject* worldContext ) { return Get( worldContext ); }

	// AActor
	static void AddReferencedObjects( UObject* inThis, FReferenceCollector& collector );
	void Serialize( FArchive& ar ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void PreReplication( IRepChangedPropertyTracker& changedPropertyTracker ) override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaTime ) override;

	// IKRSaveInterface
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// Circuits

	/** Returns the circuit with this ID, or null. */
	UFUNCTION( BlueprintCallable, Category = "Circuit" )
	UKRCircuit* FindCircuit( int32 circuitID ) const { return mCircuits.FindRef( circuitID ); }
	const TMap<int32, TObjectPtr<UKRCircuit>>& GetCircuits() const { return mCircuits; }

	/** Records a new link between two connections of the same circuit type. Call it after both list the link. Does nothing on a client. */
	void ConnectComponents( UKRCircuitConnectionComponent* first, UKRCircuitConnectionComponent* second );
	/** Records that a link is gone. Call it after both connections have dropped the link. */
	void DisconnectComponents( UKRCircuitConnectionComponent* first, UKRCircuitConnectionComponent* second );
	/** Takes a connection that is being destroyed out of its circuit. */
	void RemoveComponent( UKRCircuitConnectionComponent* component );

	// Groups and bridges. On a client there are none, and these functions do nothing.

	void AddCircuitBridge( TWeakObjectPtr<AKRBuildableCircuitBridge> circuitBridge );
	void RemoveCircuitBridge( TWeakObjectPtr<AKRBuildableCircuitBridge> circuitBridge );
	/** Has the groups rebuilt before they tick next. */
	void SetCircuitBridgesModified();

	/** Returns the group with this index, or null. */
	UKRCircuitGroup* FindCircuitGroup( int32 groupIndex ) const
	{
		return mCircuitGroups.IsValidIndex( groupIndex ) ? mCircuitGroups[ groupIndex ].Get() : nullptr;
	}

	// Priority power switches

	/** Called by an info when it begins and when it ends play. */
	void PowerCircuit_RegisterPriorityPowerSwitchInfo( AKRPriorityPowerSwitchInfo* info );
	void PowerCircuit_UnregisterPriorityPowerSwitchInfo( AKRPriorityPowerSwitchInfo* info );

	/** Returns the infos of all priority switches of the world, also on a client. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	TArray<AKRPriorityPowerSwitchInfo*> PowerCircuit_GetPriorityPowerSwitchInfos() const;

	/** Sorts infos by their switch names, without regard to case. */
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void PowerCircuit_SortPriorityPowerSwitchInfos( UPARAM( ref ) TArray<AKRPriorityPowerSwitchInfo*>& infos ) const;

	/** Switches all switches of one priority on or off. Does nothing on a client or for a negative priority. */
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void PowerCircuit_SetPrioritySwitchGroupOn( int32 priority, bool on );

	// Events of the power simulation

	/** Called when the fuse of these circuits was reset. Starts to watch whether each of them stays up. The instigator may be null. */
	UFUNCTION( BlueprintNativeEvent, Category = "Power" )
	void PowerCircuit_OnFuseReset( const TArray<UKRPowerCircuit*>& circuits, AKRPlayerController* fuseResetInstigator );

	/** Called when the fuse of these circuits has blown. */
	UFUNCTION( BlueprintNativeEvent, Category = "Power" )
	void PowerCircuit_OnFuseSet( const TArray<UKRPowerCircuit*>& circuits );

	/** Called when the batteries of a group have lost this fraction of their capacity, which is more than mCriticalBatteryDepletionPercent. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void PowerCircuit_OnCriticalBatteryDepletion( float depletionPercent );

	/** Called when an overloaded group has turned off its switches of this priority. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void PowerCircuit_OnPrioritySwitchesTurnedOff( int32 priority );

	// Debugging

	/** Draws the circuits, groups and priority switches if the category "Circuits" is switched on. */
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;
	void Debug_DumpCircuitsToLog() const;
	/** Does nothing: circuits are rebuilt whenever they need it. */
	void DebugRebuildAll() {}

	/** Broadcast at the end of a tick in which circuits were rebuilt or changed. */
	UPROPERTY( BlueprintAssignable, Category = "Circuit" )
	FOnStructuralChange mOnCircuitsRebuiltDelegate;

	/** Broadcast at the end of a tick in which the groups were rebuilt. */
	UPROPERTY( BlueprintAssignable, Category = "Circuit" )
	FOnStructuralChange mOnCircuitGroupsRebuiltDelegate;

	/** Broadcast on every machine when the info of a priority switch begins play. */
	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnPriorityPowerSwitchAdded mOnPowerPrioritySwitchAddedDelegate;

	/** The fraction of their capacity that the batteries of a group may lose before this is reported. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mCriticalBatteryDepletionPercent = 0.25f;

	/** The shortest time between two such reports of one group, in minutes. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mMinimumBatteryWarningInterval = 10.f;

private:
	using FComponentList = TArray<UKRCircuitConnectionComponent*>;

	UFUNCTION()
	void OnRep_ReplicatedCircuits();
	void SerializeCircuits( FArchive& ar );

	// The steps of the tick.
	void RebuildMarkedCircuits();
	void UpdateChangedCircuits();
	void PreTickCircuitGroups( float deltaTime );

	// The registry.
	int32 GenerateUniqueCircuitID();
	/** Gives a new circuit an ID, registers it and returns the ID. */
	int32 RegisterCircuit( UKRCircuit& circuit );
	int32 CreateCircuit( TSubclassOf<UKRCircuit> circuitClass );
	/** Registers a sibling of the circuit and returns its ID, or -1 if the circuit's class makes none. */
	int32 SplitCircuit( const UKRCircuit* circuit );
	void RemoveCircuit( int32 circuitID );

	// Membership.
	/** With markForRebuildIfLinked, a newcomer that has further links has the circuit rebuilt, which pulls in what those lead to. */
	void AddComponentToCircuit( UKRCircuitConnectionComponent* component, int32 circuitID, bool markForRebuildIfLinked );
	void RemoveComponentFromCircuit( UKRCircuitConnectionComponent* component );
	/** Moves the members of the smaller circuit into the other one; at equal counts, those of the second. */
	void MergeCircuits( int32 firstID, int32 secondID );

	/** Keeps the largest network among the members of a circuit, and moves every other piece to a circuit of its own. Takes linear time. */
	void RebuildCircuit( int32 circuitID );
	/** Finds a home for a piece that has lost its links to the rest of the circuit. */
	void BreakOutPiece( UKRCircuit& circuit, const FComponentList& piece );
	/** Makes the piece the whole member list of the circuit. If its connections come from the circuit that is being rebuilt, that one still lists them. */
	void MovePieceToCircuit( const FComponentList& piece, UKRCircuit& target, const UKRCircuit& rebuiltCircuit );

	// Groups.
	void RebuildCircuitGroups();
	/** Gives all circuits that active bridges join a common group index, counting from 0 without gaps. Returns the number of indices used. */
	int32 AssignBridgedGroupIndices();
	/** Calls a member function on every registered bridge that still exists. */
	void NotifyCircuitBridges( void ( AKRBuildableCircuitBridge::*notify )() );

	// The watch after a fuse reset.
	void StableCircuitCallback( FPowerCircuitFuseStabilityData stabilityData );
	void OnPowerCircuitStable( AKRPlayerController* fuseResetInstigator ) const;
	void RemovePowerCircuitStabilityData( int32 circuitID );
	void ClearAllTimers();

	/** The registry of circuits by their IDs. Saved by Serialize, and kept alive by AddReferencedObjects. */
	TMap<int32, TObjectPtr<UKRCircuit>> mCircuits;

	/** Carries the registry to the clients. */
	UPROPERTY( ReplicatedUsing = OnRep_ReplicatedCircuits )
	TArray<TObjectPtr<UKRCircuit>> mReplicatedCircuits;

	UPROPERTY()
	TArray<TObjectPtr<UKRCircuitGroup>> mCircuitGroups;

	TSet<TWeakObjectPtr<AKRBuildableCircuitBridge>> mCircuitBridges;

	UPROPERTY( Replicated )
	TArray<TObjectPtr<AKRPriorityPowerSwitchInfo>> mPriorityPowerSwitchInfos;

	/** The running watches, by circuit ID. */
	UPROPERTY()
	TMap<int32, FPowerCircuitFuseStabilityData> mPowerCircuitStabilityData;

	/** How many seconds a circuit must stay up after a fuse reset for the reset to count as a success. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mPowerCircuitStabilityTimeRequirement = 3.f;

	/** The next candidate for a circuit ID. */
	int32 mIDCounter = 0;

	/** The groups must be rebuilt before they tick. */
	bool mCircuitGroupsDirty = false;
	// These two ask for the broadcasts at the end of the tick.
	bool mCircuitsChanged = false;
	bool mCircuitGroupsRebuilt = false;
};
