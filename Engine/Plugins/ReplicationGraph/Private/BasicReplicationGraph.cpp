/*
 * Sorts replicated actors into a spatial grid, one list for all connections, or a list of the
 * connection that owns them. Owner-only actors first wait in ActorsWithoutNetConnection, and each
 * frame ServerReplicateActors moves those whose connection has a list by then, before the base
 * class gathers.
 */
#include "BasicReplicationGraph.h"

#include "Engine/NetConnection.h"

void UBasicReplicationGraph::InitGlobalActorClassSettings() { Super::InitGlobalActorClassSettings(); }

void UBasicReplicationGraph::InitGlobalGraphNodes()
{
	GridNode = CreateNewNode<UReplicationGraphNode_GridSpatialization2D>();
	GridNode->CellSize = 10000.f;
	AddGlobalGraphNode(GridNode);
	AlwaysRelevantNode = CreateNewNode<UReplicationGraphNode_ActorList>();
	AddGlobalGraphNode(AlwaysRelevantNode);
}

void UBasicReplicationGraph::InitConnectionGraphNodes(UNetReplicationGraphConnection* ConnectionManager)
{
	Super::InitConnectionGraphNodes(ConnectionManager);
	UReplicationGraphNode_AlwaysRelevant_ForConnection* Viewers = CreateNewNode<UReplicationGraphNode_AlwaysRelevant_ForConnection>();
	AddConnectionGraphNode(Viewers, ConnectionManager);
	UReplicationGraphNode_ActorList* Owned = CreateNewNode<UReplicationGraphNode_ActorList>();
	AddConnectionGraphNode(Owned, ConnectionManager);
	// The base class gets here from ServerReplicateActors once the connection is ready, after this
	// frame's waiting actors were checked, so they reach this list in the next frame at the
	// earliest.
	OwnerNodes.Add(ConnectionManager->NetConnection, Owned);
}

void UBasicReplicationGraph::RemoveClientConnection(UNetConnection* NetConnection)
{
	OwnerNodes.Remove(NetConnection);
	Super::RemoveClientConnection(NetConnection);
}

UReplicationGraphNode_ActorList* UBasicReplicationGraph::FindOwnerNode(AActor* Actor) const
{
	UNetConnection* Connection = Actor->GetNetConnection();
	// Also null for a connection that has no list yet.
	return Connection ? OwnerNodes.FindRef(Connection) : nullptr;
}

void UBasicReplicationGraph::RouteAddNetworkActorToNodes(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& GlobalInfo)
{
	// This test comes first, so an actor with both flags goes to all connections.
	if (ActorInfo.Actor->bAlwaysRelevant)
	{
		AlwaysRelevantNode->NotifyAddNetworkActor(ActorInfo);
	}
	else if (ActorInfo.Actor->bOnlyRelevantToOwner)
	{
		ActorsWithoutNetConnection.Add(ActorInfo.Actor);
	}
	else
	{
		GridNode->AddActor_Dormancy(ActorInfo, GlobalInfo);
	}
}

void UBasicReplicationGraph::RouteRemoveNetworkActorToNodes(const FNewReplicatedActorInfo& ActorInfo)
{
	// The actor is removed from all nodes, because its relevance may have changed since it was added.
	GridNode->RemoveActor_Dormancy(ActorInfo);
	AlwaysRelevantNode->NotifyRemoveNetworkActor(ActorInfo, false);
	ActorsWithoutNetConnection.Remove(ActorInfo.Actor);
	// The owner may have changed too, so searching only the current connection's list could leave
	// a stale entry elsewhere.
	for (const TPair<UNetConnection*, UReplicationGraphNode_ActorList*>& Pair : OwnerNodes)
	{
		Pair.Value->NotifyRemoveNetworkActor(ActorInfo, false);
	}
}

int32 UBasicReplicationGraph::ServerReplicateActors(float DeltaSeconds)
{
	// Runs backwards because RemoveAtSwap fills the gap with the last entry: of five, removing
	// index 2 moves entry 4 there, which was already checked.
	for (int32 Index = ActorsWithoutNetConnection.Num() - 1; Index >= 0; --Index)
	{
		AActor* Actor = ActorsWithoutNetConnection[Index].Get();
		UReplicationGraphNode_ActorList* Node = Actor ? FindOwnerNode(Actor) : nullptr;
		if (Node)
		{
			Node->NotifyAddNetworkActor(FNewReplicatedActorInfo(Actor));
		}
		if (Node || !Actor)
		{
			ActorsWithoutNetConnection.RemoveAtSwap(Index);
		}
	}
	return Super::ServerReplicateActors(DeltaSeconds);
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(BasicReplicationGraph)
