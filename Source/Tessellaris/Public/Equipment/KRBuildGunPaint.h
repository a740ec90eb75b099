#pragma once

#include "Equipment/KRBuildGunState.h"
#include "Factory/KRCustomizationRecipe.h"

#include "KRBuildGunPaint.generated.h"

/** The state in which the build gun applies customizations. */
// TODO(Equipment): the active customization, its preview, and painting.
UCLASS()
class TESSELLARIS_API UKRBuildGunStatePaint : public UKRBuildGunState
{
	GENERATED_BODY()

public:
	void SetActiveRecipe( TSubclassOf<UKRCustomizationRecipe> customizationRecipe ) { mActiveRecipe = customizationRecipe; }
	TSubclassOf<UKRCustomizationRecipe> GetActiveRecipe() const { return mActiveRecipe; }
	void ClearAllCustomizations() {}

private:
	UPROPERTY()
	TSubclassOf<UKRCustomizationRecipe> mActiveRecipe;
};
