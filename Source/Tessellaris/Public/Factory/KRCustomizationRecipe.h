#pragma once

#include "Progression/KRRecipe.h"
#include "KRCustomizationRecipe.generated.h"

class UKRFactoryCustomizationDescriptor;

/** A recipe that unlocks a customization. Its ingredients are what applying the customization costs. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRCustomizationRecipe : public UKRRecipe
{
	GENERATED_BODY()

public:
	/** Returns the recipe's customization; null for a null class. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	static TSubclassOf<UKRFactoryCustomizationDescriptor> GetCustomizationDescriptor( TSubclassOf<UKRCustomizationRecipe> inClass );

	/** Returns the menu priority of the recipe's customization; 0 if there is none. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	static float GetCustomizationDescMenuPriority( TSubclassOf<UKRCustomizationRecipe> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Recipe" )
	TSubclassOf<UKRFactoryCustomizationDescriptor> mCustomizationDesc;
};
