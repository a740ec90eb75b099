#pragma once

#include "Character/KRCharacterBase.h"
#include "KRCharacterPlayer.generated.h"

/** A player's character. It stays in the world when the player leaves. */
UCLASS()
class TESSELLARIS_API AKRCharacterPlayer : public AKRCharacterBase
{
	GENERATED_BODY()
};
