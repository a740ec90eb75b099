#pragma once

#include "Equipment/KREquipment.h"
#include "KRResourceMiner.generated.h"

class AKRResourceNode;

/**
 * The tool with which a player mines a resource node by hand. Every player character has one.
 *
 * The owner's machine finds the node and reports each finished cycle. The server looks for the node around the player, gives the items, and ends the
 * mining when a report comes sooner than a cycle can take. Using a node puts the miner into the hands until the mining ends.
 */
UCLASS()
class TESSELLARIS_API AKRResourceMiner : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRResourceMiner();

	// AKREquipment
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Tick( float deltaSeconds ) override;
	void UnEquip() override;

	/** Takes the miner into the hands and mines the node. Does the opposite if the node is being mined already. Called on the owner's machine. */
	UFUNCTION( BlueprintCallable, Category = "Resource Miner" )
	void AttemptAutoEquipAndStartMining( AKRResourceNode* resourceNode ) { Server_AttemptAutoEquipAndStartMining( resourceNode ); }
	UFUNCTION( BlueprintCallable, Category = "Resource Miner" )
	void ForceStopMining();
	/** Ends the mining, unless it began so recently that the key counts as tapped. */
	UFUNCTION( BlueprintCallable, Category = "Resource Miner" )
	void StopMiningIfNotToggleBased();
	/** Reports a finished cycle. Content calls it on the owner's machine, once in each cycle. */
	UFUNCTION( BlueprintCallable, Category = "Resource Miner" )
	void LocalCompleteMiningCycle();

	/** Returns the node that is being mined, or null. */
	UFUNCTION( BlueprintPure, Category = "Resource Miner" )
	AKRResourceNode* GetMiningResourceNode() const { return mActiveResourceNode; }
	UFUNCTION( BlueprintPure, Category = "Resource Miner" )
	bool IsMining() const { return mActiveResourceNode != nullptr; }

	UFUNCTION( Server, Reliable )
	void Server_AttemptAutoEquipAndStartMining( AKRResourceNode* resourceNode );
	UFUNCTION( Server, Reliable )
	void Server_ClientStartedMining( AKRResourceNode* resourceNode );
	UFUNCTION( Server, Reliable )
	void Server_MiningCycleCompleted();

protected:
	void HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent ) override;

	/** These three are raised on every machine. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Resource Miner", meta = ( DisplayName = "OnStartedMining" ) )
	void K2_OnStartedMining();
	UFUNCTION( BlueprintImplementableEvent, Category = "Resource Miner", meta = ( DisplayName = "OnStoppedMining" ) )
	void K2_OnStoppedMining( AKRResourceNode* oldResourceNode );
	UFUNCTION( BlueprintImplementableEvent, Category = "Resource Miner", meta = ( DisplayName = "OnMiningCycleCompleted" ) )
	void K2_OnMiningCycleCompleted();

	/** Outlines the node that the owner points at. */
	UFUNCTION( BlueprintNativeEvent, Category = "Resource Miner" )
	void OnPendingResourceNodeChanged( AKRResourceNode* oldResourceNode );
	/** Gives the player what one cycle yields, and ends the mining when there is no room for another one. */
	UFUNCTION( BlueprintNativeEvent, Category = "Resource Miner" )
	void Server_GiveMiningRewards();

	/** The seconds of one cycle. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Resource Miner" )
	float mMiningCycleDuration = 3.f;

	/** A press that is released sooner than this, in seconds, switches mining on or off. A longer one mines until its release. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource Miner" )
	float mMaximumHoldDurationToToggle = 0.f;

	/** Whether using a node shows the miner in place of the equipment in the hands, and not from a slot. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource Miner" )
	bool mOverrideEquipment = true;

	/** The node that the miner points at. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Resource Miner" )
	TObjectPtr<AKRResourceNode> mPendingResourceNode;

	/** The node that is being mined. */
	UPROPERTY( ReplicatedUsing = OnRep_ActiveResourceNode )
	TObjectPtr<AKRResourceNode> mActiveResourceNode;

private:
	UFUNCTION()
	void OnRep_ActiveResourceNode( AKRResourceNode* oldResourceNode );

	/** Lets the owner begin what the server has begun for him. */
	UFUNCTION( Client, Reliable )
	void Client_StartServerGuidedMining( AKRResourceNode* resourceNode );
	UFUNCTION( Client, Reliable )
	void Client_ForceStopMining();
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_MiningCycleCompleted();

	/** Returns the character that holds the miner, or else the one that owns it. */
	AKRCharacterPlayer* FindMiningCharacter() const;
	/** Returns whether the owner plays at another machine. */
	bool IsOwnerRemote() const { return HasAuthority() && !IsLocalInstigator(); }
	bool IsPressLong() const;

	/** Points the miner at the node in view. On the server, it is one within reach, and the preferred one if possible. */
	void UpdatePendingResourceNode( AKRResourceNode* preferredNode );
	AKRResourceNode* TraceForResourceNode( const AKRCharacterPlayer& character ) const;
	AKRResourceNode* OverlapForResourceNode( const AKRCharacterPlayer& character, const AKRResourceNode* preferredNode ) const;

	/** Advances the cycle, begins mining the pending node if the player wants to, or ends it. */
	void UpdateActiveMining( float deltaSeconds );
	/** Ends the mining here and at the owner's machine, but not the player's wish to mine. */
	void ClearActiveResourceNode();

	float mMiningProgress = 0.f; // The seconds mined since the cycle credit was last cleared. They outlast a pause.
	uint8 mWantsToMine : 1 = false;
	uint8 mIsCycleCredited : 1 = false; // A cycle was reported or rewarded, and the cycle's time has not run out since.
	uint8 mIsLeavingHands : 1 = false; // The owner has asked the server to put the miner away.
	double mPressTime = 0.0; // When the player began, in world time.
	double mRewardTime = 0.0; // When the server last gave a reward, in world time.
};
