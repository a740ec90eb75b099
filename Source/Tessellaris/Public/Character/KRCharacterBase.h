#pragma once

#include "GameFramework/Character.h"
#include "KRCharacterBase.generated.h"

/** What players and creatures have in common. */
UCLASS( Abstract )
class TESSELLARIS_API AKRCharacterBase : public ACharacter
{
	GENERATED_BODY()
};
