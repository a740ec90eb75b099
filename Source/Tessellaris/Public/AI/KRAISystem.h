#pragma once

#include "AISystem.h"
#include "KRAISystem.generated.h"

/** The AI system of the game's worlds. The engine's configuration names it. */
UCLASS( Config = Engine )
class TESSELLARIS_API UKRAISystem : public UAISystem
{
	GENERATED_BODY()
};
