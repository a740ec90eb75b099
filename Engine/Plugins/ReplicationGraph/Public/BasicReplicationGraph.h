#pragma once

#include "ReplicationGraph.h"
#include "BasicReplicationGraph.generated.h"

/**
 * A replication graph for games that define none. It has a grid, a list of actors that are always relevant, and one for the
 * actors that only their owner gets.
 */
UCLASS(transient, config=Engine)
class REPLICATIONGRAPH_API UBasicReplicationGraph : public UReplicationGraph
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TObjectPtr<UReplicationGraphNode_GridSpatialization2D> GridNode;

	UPROPERTY()
	TObjectPtr<UReplicationGraphNode_ActorList> AlwaysRelevantNode;

	virtual void InitGlobalActorClassSettings() override;
	virtual void InitGlobalGraphNodes() override;
	virtual void InitConnectionGraphNodes(UNetReplicationGraphConnection* ConnectionManager) override;
	virtual void RemoveClientConnection(UNetConnection* NetConnection) override;
	virtual void RouteAddNetworkActorToNodes(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& GlobalInfo) override;
	virtual void RouteRemoveNetworkActorToNodes(const FNewReplicatedActorInfo& ActorInfo) override;
	virtual int32 ServerReplicateActors(float DeltaSeconds) override;

private:
	UReplicationGraphNode_ActorList* FindOwnerNode(AActor* Actor) const;

	/** Actors that only their owner gets, and whose owner has no connection yet. */
	TArray<TWeakObjectPtr<AActor>> ActorsWithoutNetConnection;
	TMap<UNetConnection*, UReplicationGraphNode_ActorList*> OwnerNodes;
};
