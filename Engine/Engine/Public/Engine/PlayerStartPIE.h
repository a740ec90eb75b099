#pragma once

#include "GameFramework/PlayerStart.h"
#include "PlayerStartPIE.generated.h"

/** A temporary player start for trying out a map. It is preferred to all others. */
UCLASS(notplaceable)
class ENGINE_API APlayerStartPIE : public APlayerStart
{
	GENERATED_BODY()
};
