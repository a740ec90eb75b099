#pragma once

#include "GameFramework/Actor.h"
#include "KRFallingGiftBundle.generated.h"

/** A gift that falls from the sky during a seasonal event. */
// TODO(World): the fall, the use, saving and replication.
UCLASS()
class TESSELLARIS_API AKRFallingGiftBundle : public AActor
{
	GENERATED_BODY()
};
