#pragma once

#include "GameFramework/Actor.h"
#include "KREquipment.generated.h"

/** What a player wears or holds. */
UCLASS( Abstract )
class TESSELLARIS_API AKREquipment : public AActor
{
	GENERATED_BODY()
};
