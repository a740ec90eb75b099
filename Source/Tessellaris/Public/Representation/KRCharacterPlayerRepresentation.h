#pragma once

#include "Representation/KRActorRepresentation.h"
#include "KRCharacterPlayerRepresentation.generated.h"

/** The representation of a player's character. Its colour is the compass material's primary one. */
UCLASS()
class TESSELLARIS_API UKRCharacterPlayerRepresentation : public UKRActorRepresentation
{
	GENERATED_BODY()

public:
	UKRCharacterPlayerRepresentation() { mBackgroundIsPrimaryColor = false; }
};
