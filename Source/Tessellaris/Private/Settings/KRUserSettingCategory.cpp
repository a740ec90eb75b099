/*
 * Sorts category mappings for the menu by ascending priority; a mapping without a category counts
 * as 0, so it lands between negative and positive priorities.
 */
#include "Settings/KRUserSettingCategory.h"

#include "Blueprint/UserWidget.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUserSettingCategory )

void UKRUserSettingCategory::SortByCategoryPriority( TArray<FUserSettingCategoryMapping>& mappings )
{
	const auto GetPriority = []( const FUserSettingCategoryMapping& mapping ) { return mapping.Category ? GetMenuPriority( mapping.Category ) : 0.f; };
	// The sort is not stable, so mappings of equal priority may change places.
	mappings.Sort( [ & ]( const FUserSettingCategoryMapping& a, const FUserSettingCategoryMapping& b ) { return GetPriority( a ) < GetPriority( b ); } );
}
