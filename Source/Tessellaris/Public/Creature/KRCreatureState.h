#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KRCreatureState.generated.h"

/** What a creature is doing. It is in one state at a time; the values are bits, so that a mask can name several. */
UENUM( BlueprintType )
enum class ECreatureState : uint8
{
	CS_Default = 0,
	CS_Roam = 1,
	CS_Alert = 2,
	CS_Fight = 4,
	CS_Flee = 8,
	CS_Investigate = 16,
};
