#pragma once

#include "Resources/KRCategory.h"
#include "KRUserSettingCategory.generated.h"

class UKRUserSettingCategory;
class UUserWidget;

/** The rows of a sub-category. */
USTRUCT( BlueprintType )
struct FUserSettingSubCategoryMapping
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadWrite, Category = "Option" )
	TSubclassOf<UKRUserSettingCategory> SubCategory;

	UPROPERTY( BlueprintReadWrite, Category = "Option" )
	TArray<TObjectPtr<UUserWidget>> SettingWidgets;
};

/** The rows of a category. */
USTRUCT( BlueprintType )
struct FUserSettingCategoryMapping
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadWrite, Category = "Option" )
	TSubclassOf<UKRUserSettingCategory> Category;

	UPROPERTY( BlueprintReadWrite, Category = "Option" )
	TArray<FUserSettingSubCategoryMapping> SubCategories;
};

/** A group of settings in the options menu, or a group within one. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRUserSettingCategory : public UKRCategory
{
	GENERATED_BODY()

public:
	/** Sorts the categories by their menu priority. Sub-categories keep their order. */
	UFUNCTION( BlueprintCallable, Category = "Option" )
	static void SortByCategoryPriority( UPARAM( ref ) TArray<FUserSettingCategoryMapping>& mappings );
};
