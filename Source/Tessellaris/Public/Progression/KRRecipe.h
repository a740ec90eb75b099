#pragma once

#include "Inventory/ItemAmount.h"
#include "UObject/SoftObjectPtr.h"
#include "World/KRSeasonalEvent.h"
#include "KRRecipe.generated.h"

class AKRCharacterPlayer;
class UKRCustomizationRecipe;
class UKRItemCategory;

/**
 * Says which items a producer turns into which other items, and how long that takes.
 *
 * Each recipe is a content class and is always referred to by its class; the static functions read the class default object. For a null or invalid
 * class, they log it and return a neutral value.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRRecipe : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	static FText GetRecipeName( TSubclassOf<UKRRecipe> inClass );
	/** Returns the recipe's own ingredients, followed by those of its material customization recipe. Equal items are not merged. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	static TArray<FItemAmount> GetIngredients( TSubclassOf<UKRRecipe> inClass );
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	static TArray<FItemAmount> GetProducts( TSubclassOf<UKRRecipe> inClass );
	/** Returns the item class of the first product, or null if the recipe has no products. */
	UFUNCTION( BlueprintCallable, Category = "Recipe" )
	static TSubclassOf<UKRItemDescriptor> GetDescriptorForRecipe( TSubclassOf<UKRRecipe> inClass );
	/** Returns the overridden category, or else the item category of the first product, or else null. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	static TSubclassOf<UKRItemCategory> GetCategory( TSubclassOf<UKRRecipe> inClass );
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	static float GetManufacturingMenuPriority( TSubclassOf<UKRRecipe> inClass );

	/** Returns the seconds that one cycle takes in a machine. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	static float GetManufacturingDuration( TSubclassOf<UKRRecipe> inClass );
	/** Returns the seconds that one cycle takes by hand. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	static float GetManualManufacturingDuration( TSubclassOf<UKRRecipe> inClass );

	/** Returns the producer classes that are in memory. Never loads one. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	static TArray<TSubclassOf<UObject>> GetProducedIn( TSubclassOf<UKRRecipe> inClass );
	/** Returns whether the recipe lists any producer, whether that is in memory or not. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	static bool HasAnyProducers( TSubclassOf<UKRRecipe> inClass );
	/** Returns whether the producer is one of the recipe's producer classes or derives from one. */
	static bool IsProducedIn( TSubclassOf<UKRRecipe> inClass, TSubclassOf<UObject> producer );

	UFUNCTION( BlueprintCallable, Category = "Recipe" )
	static TSubclassOf<UKRCustomizationRecipe> GetMaterialCustomizationRecipe( TSubclassOf<UKRRecipe> inClass );
	/** Returns the seasonal events that the recipe belongs to. A recipe without any is always relevant. */
	UFUNCTION( BlueprintPure, Category = "Recipe" )
	static TArray<EEvents> GetRelevantEvents( TSubclassOf<UKRRecipe> inClass );

	/** Returns whether the player's inventory and central storage together hold every ingredient. */
	UFUNCTION( BlueprintCallable, Category = "Recipe" )
	static bool IsRecipeAffordable( AKRCharacterPlayer* player, TSubclassOf<UKRRecipe> inClass );

	/** Sorts by name, ignoring case. Recipes with equal names end up in no particular order. */
	UFUNCTION( BlueprintCallable, Category = "Recipe" )
	static void SortByName( UPARAM( ref ) TArray<TSubclassOf<UKRRecipe>>& recipes );
	/** Sorts by ascending menu priority. Recipes with equal priorities end up in no particular order. */
	UFUNCTION( BlueprintCallable, Category = "Recipe" )
	static void SortByManufacturingMenuPriority( UPARAM( ref ) TArray<TSubclassOf<UKRRecipe>>& recipes );

	/** Returns the overriding name, or else the name of the first product, or else "N/A". */
	virtual FText GetDisplayName() const;
	/** Appends the producer classes that are in memory. */
	void GetProducedIn( TArray<TSubclassOf<UObject>>& out_producedIn ) const;

	// These read the class default object without copying anything, for code that runs in every tick.
	const TArray<FItemAmount>& GetOwnIngredients() const { return mIngredients; }
	const TArray<FItemAmount>& GetProducts() const { return mProduct; }
	float GetManufacturingDuration() const { return mManufactoringDuration; }
	float GetPowerConsumptionConstant() const { return mVariablePowerConsumptionConstant; }
	float GetPowerConsumptionFactor() const { return mVariablePowerConsumptionFactor; }

protected:
	/** Names the recipe by mDisplayName instead of by its first product. */
	UPROPERTY( EditDefaultsOnly, Category = "Recipe" )
	bool mDisplayNameOverride = false;

	UPROPERTY( EditDefaultsOnly, Category = "Recipe" )
	FText mDisplayName;

	/** The items that one cycle consumes. */
	UPROPERTY( EditDefaultsOnly, Category = "Recipe" )
	TArray<FItemAmount> mIngredients;

	/** The items that one cycle produces. The first one names and classifies the recipe. */
	UPROPERTY( EditDefaultsOnly, Category = "Recipe" )
	TArray<FItemAmount> mProduct;

	/** The category to list the recipe under instead of the category of its first product. */
	UPROPERTY( EditDefaultsOnly, Category = "Recipe" )
	TSubclassOf<UKRItemCategory> mOverriddenCategory;

	/** The sort key in production menus; lower values come first. */
	UPROPERTY( EditDefaultsOnly, Category = "Recipe" )
	float mManufacturingMenuPriority = 0.f;

	/** The length of one cycle, in seconds. */
	UPROPERTY( EditDefaultsOnly, Category = "Recipe" )
	float mManufactoringDuration = 1.f;

	/** Multiplies the duration when the recipe is crafted by hand. */
	UPROPERTY( EditDefaultsOnly, Category = "Recipe" )
	float mManualManufacturingMultiplier = 1.f;

	/** The building, equipment or component classes that may run the recipe. */
	UPROPERTY( EditDefaultsOnly, Category = "Recipe" )
	TArray<TSoftClassPtr<UObject>> mProducedIn;

	/** The material that this recipe builds with. Its ingredients are paid on top of the recipe's own. */
	UPROPERTY( EditDefaultsOnly, Category = "Recipe" )
	TSubclassOf<UKRCustomizationRecipe> mMaterialCustomizationRecipe;

	UPROPERTY( EditDefaultsOnly, Category = "Events" )
	TArray<EEvents> mRelevantEvents;

	/** The megawatts that a manufacturer with variable power adds to the value of its curve, after applying the factor. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mVariablePowerConsumptionConstant = 0.f;

	/** The factor by which a manufacturer with variable power multiplies the value of its curve. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mVariablePowerConsumptionFactor = 1.f;
};
