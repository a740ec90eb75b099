#pragma once

#include "CoreMinimal.h"
#include "Styling/SlateBrush.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRCategory.generated.h"

class UTexture2D;

/**
 * The base of every category. Categories are told apart by class; the default object holds the values.
 *
 * The static functions answer a neutral value for a class that is none, and log it.
 */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRCategory : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Category" )
	static FText GetCategoryName( TSubclassOf<UKRCategory> inClass );
	/** Lower ones come first in menus. */
	UFUNCTION( BlueprintPure, Category = "Category" )
	static float GetMenuPriority( TSubclassOf<UKRCategory> inClass );
	UFUNCTION( BlueprintPure, Category = "Category" )
	static FSlateBrush GetCategoryIcon( TSubclassOf<UKRCategory> inClass );

	/** The order of menus: by priority, then by name. What is no category comes last. */
	UFUNCTION( BlueprintCallable, Category = "Category" )
	static void SortByMenuPriority( UPARAM( ref ) TArray<TSubclassOf<UKRCategory>>& itemCategories );
	/** The same for objects; null ones come last. */
	UFUNCTION( BlueprintCallable, Category = "Category" )
	static void SortInstancesByMenuPriority( UPARAM( ref ) TArray<UKRCategory*>& itemCategories );

	UFUNCTION( BlueprintPure, Category = "Category" )
	FText GetCategoryNameFromInstance() const { return mDisplayName; }
	UFUNCTION( BlueprintPure, Category = "Category" )
	FString GetCategoryNameFromInstanceAsString() const { return mDisplayName.ToString(); }
	UFUNCTION( BlueprintPure, Category = "Category" )
	float GetMenuPriorityFromInstance() const { return mMenuPriority; }
	/** Null when the icon is no texture. */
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
