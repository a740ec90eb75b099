/*
 * Answers whether a debug display or category is on, from two name lists copied at construction.
 */
#pragma once

#include "CoreMinimal.h"

/** The categories of debug information that are switched on. */
class FDebugDisplayInfo
{
public:
	FDebugDisplayInfo(const TArray<FName>& InDisplayNames, const TArray<FName>& InToggledCategories)
		: DisplayNames(InDisplayNames)
		, ToggledCategories(InToggledCategories)
	{}

	bool IsDisplayOn(FName DisplayName) const { return DisplayNames.Contains(DisplayName); }
	/* Being listed flips the default: with a default of true, a listed category is off and an
	   unlisted one is on. */
	bool IsCategoryToggledOn(FName Category, bool bDefaultsToOn) const { return ToggledCategories.Contains(Category) != bDefaultsToOn; }

private:
	TArray<FName> DisplayNames;
	TArray<FName> ToggledCategories;
};
