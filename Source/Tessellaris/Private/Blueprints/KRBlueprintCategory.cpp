/*
 * Holds the two levels of the blueprint menu: categories with subcategories, and subcategories
 * with blueprint descriptors. Replacing a whole list drops null entries and numbers the menu
 * priorities by position, while adding or removing single entries leaves the priorities alone.
 */
#include "Blueprints/KRBlueprintCategory.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Engine/Texture2D.h"
#include "Map/KRIconDatabaseSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintCategory )

/** Replaces a list by the entries that are not null, and numbers their menu priorities from 0. */
template<class T> static void SetListWithPriorities( TArray<TObjectPtr<T>>& list, const TArray<T*>& entries )
{
	// Nulls go first, since the loop below dereferences every entry and the numbers should have no
	// gaps. From A, null, B the list becomes A with priority 0 and B with 1.
	list = entries.FilterByPredicate( []( const T* entry ) { return entry != nullptr; } );
	for( int32 Index = 0; Index < list.Num(); ++Index )
	{
		list[ Index ]->SetPriorityOnInstance( static_cast<float>( Index ) );
	}
}

void UKRBlueprintSubCategory::InitializeData( const FText& categoryName, float menuPriority, uint8 isUndefined )
{
	mDisplayName = categoryName;
	mMenuPriority = menuPriority;
	mIsUndefined = isUndefined;
}

void UKRBlueprintSubCategory::SetBlueprintDescriptors( const TArray<UKRBlueprintDescriptor*>& descriptors )
{
	SetListWithPriorities( mBlueprintDescriptors, descriptors );
}

void UKRBlueprintSubCategory::InsertBlueprintDescriptor( UKRBlueprintDescriptor* descriptor, int32 index )
{
	// An index outside the list, such as -1, appends the descriptor instead of failing the range
	// check of Insert.
	mBlueprintDescriptors.Insert( descriptor, mBlueprintDescriptors.IsValidIndex( index ) ? index : mBlueprintDescriptors.Num() );
}

bool UKRBlueprintSubCategory::RemoveBlueprintDescriptor( const UKRBlueprintDescriptor* descriptor )
{
	// Removes every occurrence, and returns false if the descriptor was not listed.
	return mBlueprintDescriptors.RemoveAll( [ descriptor ]( const UKRBlueprintDescriptor* listed ) { return listed == descriptor; } ) > 0;
}

void UKRBlueprintCategory::InitializeData( const FText& categoryName, float menuPriority, int32 iconID, uint8 isUndefined )
{
	mDisplayName = categoryName;
	mMenuPriority = menuPriority;
	mIconID = iconID;
	if( const AKRIconDatabaseSubsystem* const Icons = AKRIconDatabaseSubsystem::Get( this ) )
	{
		// A fresh brush drops the settings of the previous icon. Without the icon subsystem the
		// old brush stays, though the icon ID has already changed.
		mCategoryIcon = FSlateBrush();
		mCategoryIcon.SetResourceObject( Cast<UTexture2D>( Icons->GetIconTextureFromIconID( iconID ) ) );
	}
	mIsUndefined = isUndefined;
}

void UKRBlueprintCategory::SetSubCategories( const TArray<UKRBlueprintSubCategory*>& subCategories ) { SetListWithPriorities( mSubCategories, subCategories ); }

void UKRBlueprintCategory::AddSubCategory( UKRBlueprintSubCategory* subCategory )
{
	// Adding the same subcategory twice leaves one entry. The pointer must not be null, because
	// the next line calls it.
	mSubCategories.AddUnique( subCategory );
	subCategory->SetParentCategory( this );
}
