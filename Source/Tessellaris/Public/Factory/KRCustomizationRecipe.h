#pragma once

#include "Progression/KRRecipe.h"
#include "KRCustomizationRecipe.generated.h"

/** A recipe that unlocks one customization of buildings and says what applying it costs. */
UCLASS()
class TESSELLARIS_API UKRCustomizationRecipe : public UKRRecipe
{
	GENERATED_BODY()

	// TODO(Factory): the customization descriptor and its accessors.
};
