#pragma once

#include "GameFramework/Actor.h"
#include "KRWaterfall.generated.h"

/** The base of the waterfalls of the content. All that it adds to an actor is that it ticks. */
UCLASS()
class TESSELLARIS_API AKRWaterfall : public AActor
{
	GENERATED_BODY()

public:
	AKRWaterfall() { PrimaryActorTick.bCanEverTick = true; }
};
