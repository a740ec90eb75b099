#pragma once

#include "ReplicationGraph.h"
#include "KRReplicationGraphNodes.generated.h"

class UKRReplicationGraph;

/** Holds the actors that every connection gets. Those that are dormant wait in a dormancy node, so that they cost nothing in a frame. */
UCLASS()
class TESSELLARIS_API UKRReplicationGraphNode_AlwaysRelevantWithDormancy : public UReplicationGraphNode_ActorList
{
	GENERATED_BODY()

public:
	/** These two do nothing: the graph feeds this node through AddActor and RemoveActor. */
	void NotifyAddNetworkActor( const FNewReplicatedActorInfo& actorInfo ) override {}
	bool NotifyRemoveNetworkActor( const FNewReplicatedActorInfo& actorInfo, bool warnIfNotFound = true ) override { return false; }

	void AddActor( const FNewReplicatedActorInfo& actorInfo, FGlobalActorReplicationInfo& globalInfo );
	void RemoveActor( const FNewReplicatedActorInfo& actorInfo );

	/** Returns the node of the dormant actors, creating it on the first call. */
	UReplicationGraphNode_DormancyNode* GetDormancyNode();

private:
	void OnActorDormancyChanged( FActorRepListType actor, FGlobalActorReplicationInfo& globalInfo, ENetDormancy newValue, ENetDormancy oldValue );
	void AddToList( const FNewReplicatedActorInfo& actorInfo, FGlobalActorReplicationInfo& globalInfo, bool isDormant );
	void RemoveFromList( const FNewReplicatedActorInfo& actorInfo, FGlobalActorReplicationInfo& globalInfo, bool isDormant );

	UPROPERTY()
	TObjectPtr<UReplicationGraphNode_DormancyNode> mDormancyNode;
};

/** Offers each of its actors to the connections for whose viewers the actor's own IsNetRelevantFor says yes. */
UCLASS()
class TESSELLARIS_API UKRReplicationGraphNode_ConditionallyAlwaysRelevant : public UReplicationGraphNode_ActorList
{
	GENERATED_BODY()

public:
	void GatherActorListsForConnection( const FConnectionGatherActorListParameters& params ) override;
	void NotifyAddNetworkActor( const FNewReplicatedActorInfo& actorInfo ) override;
	/** Returns false only if the actor was not found and the caller asked for a warning. */
	bool NotifyRemoveNetworkActor( const FNewReplicatedActorInfo& actorInfo, bool warnIfNotFound = true ) override;
	void NotifyResetAllNetworkActors() override;

private:
	TArray<AActor*> mConditionalActors;
};

/** Offers the player states in rotation, one in each frame, so that their cost does not grow with the square of the number of players. */
UCLASS()
class TESSELLARIS_API UKRReplicationGraphNode_PlayerStateFrequencyLimiter : public UReplicationGraphNode
{
	GENERATED_BODY()

public:
	UKRReplicationGraphNode_PlayerStateFrequencyLimiter();

	/** These two do nothing: the node finds the player states in the world. */
	void NotifyAddNetworkActor( const FNewReplicatedActorInfo& actorInfo ) override {}
	bool NotifyRemoveNetworkActor( const FNewReplicatedActorInfo& actorInfo, bool warnIfNotFound = true ) override { return false; }

	void PrepareForReplication() override;
	void GatherActorListsForConnection( const FConnectionGatherActorListParameters& params ) override;
	void LogNode( FReplicationGraphDebugInfo& debugInfo, const FString& nodeName ) const override;

private:
	int32 mPlayerStatesPerList = 1;
	/** The lists of this frame. PrepareForReplication always leaves at least one. */
	TArray<FActorRepListRefView> mPlayerStateLists;
};

/** Offers one connection its own viewers, view targets and player state, and the always-relevant actors of the streaming levels that its client sees. */
UCLASS()
class TESSELLARIS_API UKRReplicationGraphNode_AlwaysRelevant_ForConnection : public UReplicationGraphNode_AlwaysRelevant_ForConnection
{
	GENERATED_BODY()

public:
	void GatherActorListsForConnection( const FConnectionGatherActorListParameters& params ) override;

	void OnLevelVisibilityAdd( FName levelName, UWorld* world ) { mVisibleAlwaysRelevantLevels.Add( levelName ); }
	void OnLevelVisibilityRemove( FName levelName ) { mVisibleAlwaysRelevantLevels.Remove( levelName ); }
	/** Gathers a level that the client sees again, after it was dropped for having nothing to send. */
	void ResumeGatheringLevel( FName levelName ) { mVisibleAlwaysRelevantLevels.AddUnique( levelName ); }
	void ResetWorldGameWorldState() { mVisibleAlwaysRelevantLevels.Reset(); }

private:
	void AddIfGatherable( AActor* actor );
	void GatherOwnPlayerState( const FConnectionGatherActorListParameters& params, const FNetViewer& viewer );
	void GatherVisibleLevels( const UKRReplicationGraph& graph, UNetReplicationGraphConnection& connectionManager, const FNetViewer& viewer );

	/** The streaming levels that the client has reported as visible, and that may still have always-relevant actors to send. */
	TArray<FName, TInlineAllocator<64>> mVisibleAlwaysRelevantLevels;

	/** Whether the player's own state has been given its replication period on this connection. */
	bool mPlayerStatePeriodSet = false;
};
