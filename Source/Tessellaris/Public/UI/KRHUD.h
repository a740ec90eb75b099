#pragma once

#include "GameFramework/HUD.h"
#include "KRHUD.generated.h"

/** What a player sees over the world. */
UCLASS()
class TESSELLARIS_API AKRHUD : public AHUD
{
	GENERATED_BODY()
};
