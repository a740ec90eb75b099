#pragma once

#include "CoreMinimal.h"
#include "Styling/SlateBrush.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRCategory.generated.h"

class UTexture2D;

/**
 * The base class of all categories. Each category is a subclass whose default object holds the values.
 * 
 * For a null or invalid class, the static functions log it and return a neutral value.
 */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRCategory : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Category" )
	static FText GetCategoryName( TSubclassOf<UKRCategory> inClass );
	/** Returns the menu priority; lower values come first. */
	UFUNCTION( BlueprintPure, Category = "Category" )
	static float GetMenuPriority( TSubclassOf<UKRCategory> inClass );
	UFUNCTION( BlueprintPure, Category = "Category" )
	static FSlateBrush GetCategoryIcon( TSubclassOf<UKRCategory> inClass );

	/** Sorts categories by menu priority, then by name. Invalid classes come last. */
	UFUNCTION( BlueprintCallable, Category = "Category" )
	static void SortByMenuPriority( UPARAM( ref ) TArray<TSubclassOf<UKRCategory>>& itemCategories );
	/** Sorts category objects like SortByMenuPriority. Null entries come last. */
	UFUNCTION( BlueprintCallable, Category = "Category" )
	static void SortInstancesByMenuPriority( UPARAM( ref ) TArray<UKRCategory*>& itemCategories );

	UFUNCTION( BlueprintPure, Category = "Category" )
	FText GetCategoryNameFromInstance() const { return mDisplayName; }
	UFUNCTION( BlueprintPure, Category = "Category" )
	FString GetCategoryNameFromInstanceAsString() const { return mDisplayName.ToString(); }
	UFUNCTION( BlueprintPure, Category = "Category" )
	float GetMenuPriorityFromInstance() const { return mMenuPriority; }
	/** Returns the icon's texture, or null if the icon is not a texture. */
	UFUNCTION( BlueprintPure, Category = "Category" )
	UTexture2D* GetCategoryIconFromInstance() const;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Category" )
	FText mDisplayName;

	UPROPERTY( EditDefaultsOnly, Category = "Category" )
	float mMenuPriority = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Category" )
	FSlateBrush mCategoryIcon;
};
