#pragma once

#include "CoreMinimal.h"
#include "GameFramework/Actor.h"
#include "KRActorPlayerPerceptionInfo.generated.h"

/** An actor, usually a creature, that perceives a player. */
USTRUCT( BlueprintType )
struct FKRActorPlayerPerceptionInfo
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Perception" )
	TObjectPtr<AActor> Actor;

	/** The creature's aggro towards the player. */
	UPROPERTY( BlueprintReadOnly, Category = "Perception" )
	float AggroLevel = 0.f;

	/** Whether the character has broadcast the entry as added on this machine. */
	bool WasAnnounced = false;
};
