#pragma once

#include "GameFramework/HUD.h"
#include "KRHUD.generated.h"

/** The player's heads-up display. */
UCLASS()
class TESSELLARIS_API AKRHUD : public AHUD
{
	GENERATED_BODY()
};
