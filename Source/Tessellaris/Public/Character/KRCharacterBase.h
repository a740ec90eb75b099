#pragma once

#include "GameFramework/Character.h"
#include "KRCharacterBase.generated.h"

/** The base class of player characters and creatures. */
UCLASS( Abstract )
class TESSELLARIS_API AKRCharacterBase : public ACharacter
{
	GENERATED_BODY()
};
