/*
 * Lets tests see what happened to an actor by reading static counters and a stored causer. The
 * counters belong to the class and not to a world, so they keep their value when a world closes.
 */
#pragma once

#include "GameFramework/Actor.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "World/KRExplosiveDestroyableInterface.h"
#include "World/KRSporeFlower.h"
#include "FindsTypes.generated.h"

/** A heap that explosives destroy. It stands in their way. */
UCLASS()
class APowderHeap : public AActor, public IKRExplosiveDestroyableInterface
{
	GENERATED_BODY()

public:
	APowderHeap();

	virtual void SetDestructionInfo_Implementation(AActor* DmgCauser, FVector Location) override { Causer = DmgCauser; }
	/* Counts before comparing, so the first call already returns true. */
	virtual bool NotifyExploded_Implementation() override { return ++NumExploded > 0; }

	UPROPERTY()
	TObjectPtr<AActor> Causer;

	inline static int32 NumExploded = 0;
};

/** Answers the events of spore flowers. */
UCLASS()
class UFlowerEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void Die(AKRSporeFlower* Flower) { ++NumDied; }

	inline static int32 NumDied = 0;
};
