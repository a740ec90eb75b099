#pragma once

#include "UObject/ObjectMacros.h"
#include "KRHitFeedbackType.generated.h"

/** What a player is shown when he has hit a character. */
UENUM( BlueprintType )
enum class EHitFeedbackType : uint8
{
	Normal,
	WeakSpot,
	Armor,
};
