/*
 * Implements a replicated building whose properties are push-based, and a replication graph that
 * files such buildings in its grid as static actors. A building that is always relevant takes the
 * graph's ordinary route instead. Adding and removing make the same test, so bAlwaysRelevant must
 * not change while a building is in the graph.
 */
#include "NetworkTypes.h"

#include "Components/SceneComponent.h"
#include "Net/UnrealNetwork.h"

bool AReplicatedBuilding::bSeenFromEverywhere = false;

AReplicatedBuilding::AReplicatedBuilding()
{
	bReplicates = true;
	// Read once for each building, so the flag must be set before the buildings are spawned.
	bAlwaysRelevant = bSeenFromEverywhere;
	RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("Root"));
}

void AReplicatedBuilding::SetContents(int32 NewContents)
{
	Contents = NewContents;
	// A push-based property is compared and sent only after it has been marked; a write to Power
	// needs the same.
	MARK_PROPERTY_DIRTY_FROM_NAME(AReplicatedBuilding, Contents, this);
}

void AReplicatedBuilding::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME_WITH_PARAMS(AReplicatedBuilding, Contents, (FDoRepLifetimeParams{ COND_None, REPNOTIFY_OnChanged, true }));
	DOREPLIFETIME_WITH_PARAMS(AReplicatedBuilding, Power, (FDoRepLifetimeParams{ COND_None, REPNOTIFY_OnChanged, true }));
}

void UBuildingGraph::RouteAddNetworkActorToNodes(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& GlobalInfo)
{
	if (ActorInfo.Actor->IsA<AReplicatedBuilding>() && !ActorInfo.Actor->bAlwaysRelevant)
	{
		GridNode->AddActor_Static(ActorInfo, GlobalInfo);
	}
	else
	{
		Super::RouteAddNetworkActorToNodes(ActorInfo, GlobalInfo);
	}
}

void UBuildingGraph::RouteRemoveNetworkActorToNodes(const FNewReplicatedActorInfo& ActorInfo)
{
	if (ActorInfo.Actor->IsA<AReplicatedBuilding>() && !ActorInfo.Actor->bAlwaysRelevant)
	{
		GridNode->RemoveActor_Static(ActorInfo);
	}
	else
	{
		Super::RouteRemoveNetworkActorToNodes(ActorInfo);
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(NetworkTypes)
