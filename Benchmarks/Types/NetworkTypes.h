#pragma once

#include "BasicReplicationGraph.h"
#include "GameFramework/Actor.h"
#include "NetworkTypes.generated.h"

/** A building as the network sees it: it stands still, and tells when something about it changes. */
UCLASS()
class AReplicatedBuilding : public AActor
{
	GENERATED_BODY()

public:
	AReplicatedBuilding();

	UPROPERTY(Replicated)
	int32 Contents = 0;

	UPROPERTY(Replicated)
	float Power = 0.f;

	static bool bSeenFromEverywhere;

	void SetContents(int32 NewContents);
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;
};

/** Knows that buildings never move. */
UCLASS()
class UBuildingGraph : public UBasicReplicationGraph
{
	GENERATED_BODY()

public:
	virtual void RouteAddNetworkActorToNodes(const FNewReplicatedActorInfo& ActorInfo, FGlobalActorReplicationInfo& GlobalInfo) override;
	virtual void RouteRemoveNetworkActorToNodes(const FNewReplicatedActorInfo& ActorInfo) override;
};
