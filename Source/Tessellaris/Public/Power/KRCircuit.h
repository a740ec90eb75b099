#pragma once

#include "Replication/KRConditionalPropertyReplicator.h"
#include "Replication/KRConditionalReplicationInterface.h"
#include "Save/KRSaveInterface.h"
#include "UObject/Object.h"
#include "KRCircuit.generated.h"

class AKRCharacterPlayer;
class AKRCircuitSubsystem;
class FDebugDisplayInfo;
class UCanvas;
class UKRCircuitConnectionComponent;
class UKRCircuitGroup;

/**
 * The connections that wires and hidden connections join into one network.
 *
 * The circuit subsystem creates every circuit, is its outer and decides its members. A client receives the ID and what a subclass replicates, but
 * no members. Game thread only.
 */
UCLASS()
class TESSELLARIS_API UKRCircuit : public UObject, public IKRSaveInterface, public IKRConditionalReplicationInterface
{
	GENERATED_BODY()

public:
	// UObject
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	bool IsSupportedForNetworking() const override { return true; }
	bool IsNameStableForNetworking() const override { return false; }
	UWorld* GetWorld() const override;
	void BeginDestroy() override;

	// IKRSaveInterface
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	/** Drops the members that are missing, doubled or claimed by another circuit, and gives the others this circuit's ID. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Returns whether the connection's pawn is one of the interacting players. */
	bool IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const override;

	UFUNCTION( BlueprintPure, Category = "Circuit" )
	int32 GetCircuitID() const { return mCircuitID; }
	/** Returns the index of the circuit's group in the subsystem, or -1 before the groups were first built with it. Server only. */
	int32 GetCircuitGroupIndex() const { return mCircuitGroupIndex; }
	/** Returns the members in the order in which they joined. Server only. */
	const TArray<TObjectPtr<UKRCircuitConnectionComponent>>& GetComponents() const { return mComponents; }

	bool HasAuthority() const;
	AKRCircuitSubsystem* GetOwningCircuitSubsystem() const;

	/** Has the subsystem call OnCircuitChanged in its next tick. */
	void MarkAsChanged();
	/** Has the subsystem check in its next tick that the members still form exactly one network. */
	void MarkForFullRebuild();

	/** Starts sending the conditional properties to the player. */
	void RegisterInteractingPlayer( AKRCharacterPlayer* player );
	/** Stops sending the conditional properties to the player, however often the player was registered. */
	void UnregisterInteractingPlayer( AKRCharacterPlayer* player );

	/** Returns whether the circuit has nothing to simulate, so that the subsystem can remove it. A circuit that touches a bridge is never trivial. */
	virtual bool IsTrivial() const;
	/** Called once, after the subsystem has removed the circuit and its members. */
	virtual void OnRemoved() {}
	/** Called by the circuit's group in every tick. */
	virtual void TickCircuit( float deltaTime ) {}
	/** Called in the subsystem's tick after the members have changed. */
	virtual void OnCircuitChanged() {}
	/** Returns a new, unregistered circuit without members, for a piece that breaks away from this one. The base class returns null. */
	virtual UKRCircuit* SplitCircuit( AKRCircuitSubsystem* subsystem ) const { return nullptr; }
	virtual void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos, float indent );
	/** Returns a new, empty group of the kind that simulates this circuit. The base class returns null. */
	virtual UKRCircuitGroup* CreateCircuitGroup( AKRCircuitSubsystem* subsystem ) const { return nullptr; }

	/** Writes the ID and the members to the log. */
	void Debug_LogState() const;

protected:
	/** -1 until the subsystem has registered the circuit. */
	UPROPERTY( SaveGame, Replicated )
	int32 mCircuitID = INDEX_NONE;

	/** A rebuild starts its walk at the first member. */
	UPROPERTY( SaveGame )
	TArray<TObjectPtr<UKRCircuitConnectionComponent>> mComponents;

	UPROPERTY( Replicated, Transient )
	FKRConditionalPropertyReplicator mPropertyReplicator;

private:
	friend class AKRCircuitSubsystem;

	// The steps of PostLoadGame.
	void DropDuplicateMembers();
	void DropMembersOfOtherCircuits();

	UPROPERTY()
	bool mNeedFullRebuild = true;

	UPROPERTY()
	bool mHasChanged = false;

	/** The players who receive the conditional properties. A player may be listed more than once. */
	UPROPERTY()
	TArray<TObjectPtr<AKRCharacterPlayer>> mInteractingPlayers;

	int32 mCircuitGroupIndex = INDEX_NONE;
};
