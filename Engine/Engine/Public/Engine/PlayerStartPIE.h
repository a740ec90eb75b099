#pragma once

#include "GameFramework/PlayerStart.h"
#include "PlayerStartPIE.generated.h"

/** A start that somebody placed for trying out a map; it is preferred to all others. */
UCLASS(notplaceable)
class ENGINE_API APlayerStartPIE : public APlayerStart
{
	GENERATED_BODY()
};
