#pragma once

#include "GameFramework/Character.h"
#include "KRCharacterBase.generated.h"

/** The base class of player characters and creatures. */
UCLASS( Abstract )
class TESSELLARIS_API AKRCharacterBase : public ACharacter
{
	GENERATED_BODY()

public:
	// TODO(Character): health. Until there is any, a character lives for as long as it exists.
	UFUNCTION( BlueprintPure, Category = "Health" )
	bool IsAliveAndWell() const { return IsValid( this ); }
};
