#pragma once

#include "GameFramework/Actor.h"
#include "KRTrainScheduler.generated.h"

/** Sends the trains that drive by themselves from stop to stop. */
UCLASS()
class TESSELLARIS_API AKRTrainScheduler : public AActor
{
	GENERATED_BODY()
};
