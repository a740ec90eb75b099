/*
 * Reads the name, priority and icon of a category from its default object and sorts lists of
 * categories for menus. Both sort methods, one for classes and one for instances, share
 * ComesBefore, so the two kinds of list end up in the same order.
 */
#include "Resources/KRCategory.h"

#include "Algo/StableSort.h"
#include "Engine/Texture2D.h"
#include "Resources/DescriptorAccess.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCategory )

FText UKRCategory::GetCategoryName( TSubclassOf<UKRCategory> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>(
		inClass, &UKRCategory::mDisplayName, FText::AsCultureInvariant( TEXT( "N/A" ) ), TEXT( "KRCategory::GetCategoryName" ) );
}

float UKRCategory::GetMenuPriority( TSubclassOf<UKRCategory> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRCategory::mMenuPriority, 0.f, TEXT( "KRCategory::GetMenuPriority" ) );
}

FSlateBrush UKRCategory::GetCategoryIcon( TSubclassOf<UKRCategory> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRCategory::mCategoryIcon, FSlateBrush(), TEXT( "KRCategory::GetCategoryIcon" ) );
}

// The cast gives null when the brush holds some other resource than a texture, such as a material.
UTexture2D* UKRCategory::GetCategoryIconFromInstance() const { return Cast<UTexture2D>( mCategoryIcon.GetResourceObject() ); }

/** A strict order: equal ones are equal in both directions, and what is missing is behind everything else. */
static bool ComesBefore( const UKRCategory* a, const UKRCategory* b )
{
	// True only for a present a and a missing b. Two missing ones are equal, which the sort needs
	// for a valid order.
	if( !a || !b )
	{
		return a && !b;
	}
	// Lower numbers come first: priorities 2, missing, 1 are sorted to 1, 2, missing. The name
	// decides only between equal priorities.
	if( a->GetMenuPriorityFromInstance() != b->GetMenuPriorityFromInstance() )
	{
		return a->GetMenuPriorityFromInstance() < b->GetMenuPriorityFromInstance();
	}
	return a->GetCategoryNameFromInstanceAsString().Compare( b->GetCategoryNameFromInstanceAsString(), ESearchCase::CaseSensitive ) < 0;
}

void UKRCategory::SortByMenuPriority( TArray<TSubclassOf<UKRCategory>>& itemCategories )
{
	// The sort is stable, so categories with equal priority and equal name keep the order they had
	// in the array.
	Algo::StableSort( itemCategories,
		[]( const TSubclassOf<UKRCategory>& a, const TSubclassOf<UKRCategory>& b ) { return ComesBefore( a.GetDefaultObject(), b.GetDefaultObject() ); } );
}

void UKRCategory::SortInstancesByMenuPriority( TArray<UKRCategory*>& itemCategories )
{
	Algo::StableSort( itemCategories, []( const UKRCategory* a, const UKRCategory* b ) { return ComesBefore( a, b ); } );
}
