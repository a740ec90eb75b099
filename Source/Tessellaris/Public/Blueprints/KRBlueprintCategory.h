#pragma once

#include "Resources/KRCategory.h"
#include "KRBlueprintCategory.generated.h"

class UKRBlueprintCategory;
class UKRBlueprintDescriptor;

/** A list of blueprints within a category. It is an instance, which the blueprint subsystem creates from a record. */
UCLASS()
class TESSELLARIS_API UKRBlueprintSubCategory : public UKRCategory
{
	GENERATED_BODY()

public:
	void InitializeData( const FText& categoryName, float menuPriority, uint8 isUndefined );

	/** Replaces the list by its entries that are not null, and numbers their menu priorities from 0. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint Category" )
	void SetBlueprintDescriptors( const TArray<UKRBlueprintDescriptor*>& descriptors );
	void AddBlueprintDescriptor( UKRBlueprintDescriptor* descriptor ) { mBlueprintDescriptors.Add( descriptor ); }
	/** Inserts the descriptor at the index, or appends it if the list has no such index. */
	void InsertBlueprintDescriptor( UKRBlueprintDescriptor* descriptor, int32 index );
	/** Removes every occurrence of the descriptor. Returns whether there was one. */
	bool RemoveBlueprintDescriptor( const UKRBlueprintDescriptor* descriptor );
	UFUNCTION( BlueprintPure, Category = "Blueprint Category" )
	TArray<UKRBlueprintDescriptor*> GetBlueprintDescriptors() const { return TArray<UKRBlueprintDescriptor*>( mBlueprintDescriptors ); }
	bool ContainsBlueprintDescriptor( const UKRBlueprintDescriptor* descriptor ) const { return mBlueprintDescriptors.Contains( descriptor ); }

	UFUNCTION( BlueprintPure, Category = "Blueprint Category" )
	UKRBlueprintCategory* GetParentCategory() const { return mParentCategory; }
	void SetParentCategory( UKRBlueprintCategory* category ) { mParentCategory = category; }

	/** Returns whether this sub-category receives the blueprints that no record lists. */
	UFUNCTION( BlueprintPure, Category = "Blueprint Category" )
	bool IsUndefined() const { return mIsUndefined != 0; }

	UFUNCTION( BlueprintCallable, Category = "Blueprint Category" )
	void SetDisplayNameOnInstance( FText displayName ) { mDisplayName = displayName; }
	UFUNCTION( BlueprintCallable, Category = "Blueprint Category" )
	void SetPriorityOnInstance( float priority ) { mMenuPriority = priority; }

private:
	UPROPERTY()
	TObjectPtr<UKRBlueprintCategory> mParentCategory;

	/** In menu order. */
	UPROPERTY()
	TArray<TObjectPtr<UKRBlueprintDescriptor>> mBlueprintDescriptors;

	UPROPERTY()
	uint8 mIsUndefined = 0;
};

/** A category of the blueprint menu. It is an instance, which the blueprint subsystem creates from a record. */
UCLASS()
class TESSELLARIS_API UKRBlueprintCategory : public UKRCategory
{
	GENERATED_BODY()

public:
	/** @param iconID a local icon id of the icon database; -1 for none. */
	void InitializeData( const FText& categoryName, float menuPriority, int32 iconID, uint8 isUndefined );

	/** Replaces the list by its entries that are not null, and numbers their menu priorities from 0. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint Category" )
	void SetSubCategories( const TArray<UKRBlueprintSubCategory*>& subCategories );
	/** Adds the sub-category unless it is listed already, and becomes its parent. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint Category" )
	void AddSubCategory( UKRBlueprintSubCategory* subCategory );
	UFUNCTION( BlueprintPure, Category = "Blueprint Category" )
	TArray<UKRBlueprintSubCategory*> GetSubCategories() const { return TArray<UKRBlueprintSubCategory*>( mSubCategories ); }

	UFUNCTION( BlueprintPure, Category = "Blueprint Category" )
	int32 GetIconIdFromInstance() const { return mIconID; }
	/** Returns whether this category holds the sub-category of the blueprints that no record lists. */
	UFUNCTION( BlueprintPure, Category = "Blueprint Category" )
	bool IsUndefined() const { return mIsUndefined != 0; }

	UFUNCTION( BlueprintCallable, Category = "Blueprint Category" )
	void SetDisplayNameOnInstance( FText displayName ) { mDisplayName = displayName; }
	UFUNCTION( BlueprintCallable, Category = "Blueprint Category" )
	void SetIconIdOnInstance( int32 iconID ) { mIconID = iconID; }
	UFUNCTION( BlueprintCallable, Category = "Blueprint Category" )
	void SetPriorityOnInstance( float priority ) { mMenuPriority = priority; }

private:
	UPROPERTY()
	int32 mIconID = INDEX_NONE;

	UPROPERTY()
	uint8 mIsUndefined = 0;

	/** In menu order. */
	UPROPERTY()
	TArray<TObjectPtr<UKRBlueprintSubCategory>> mSubCategories;
};
