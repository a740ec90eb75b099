#pragma once

#include "GameFramework/GameMode.h"
#include "KRGameMode.generated.h"

/** The authority over a session: who may play, with which save, by which rules. */
UCLASS( config=Game )
class TESSELLARIS_API AKRGameMode : public AGameMode
{
	GENERATED_BODY()
};
