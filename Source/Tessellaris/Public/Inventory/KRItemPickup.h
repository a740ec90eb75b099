#pragma once

#include "GameFramework/Actor.h"
#include "KRItemPickup.generated.h"

/** Items that lie in the world. */
UCLASS( Abstract )
class TESSELLARIS_API AKRItemPickup : public AActor
{
	GENERATED_BODY()
};
