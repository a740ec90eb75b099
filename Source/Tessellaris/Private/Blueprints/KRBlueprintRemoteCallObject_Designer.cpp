// What players ask of a designer.

#include "Blueprints/KRBlueprintCategory.h"
#include "Blueprints/KRBlueprintRemoteCallObject.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"

/** Returns the category that a client's record describes, or null. */
static UKRBlueprintCategory* FindDescribedCategory( const AKRBlueprintSubsystem& blueprints, const FBlueprintCategoryRecord& record )
{
	TArray<UKRBlueprintCategory*> Categories;
	blueprints.GetAllBlueprintCategories( Categories );
	const auto IsDescribed = [ &record ]( const UKRBlueprintCategory* category )
	{
		// For an undefined category the flag alone decides, and the record's name and priority are
		// ignored. Otherwise both must agree: a record with the name 'Walls' and priority 2 does
		// not match a category 'Walls' with priority 3.
		return record.IsUndefined
			? category->IsUndefined()
			: category->GetCategoryNameFromInstanceAsString() == record.CategoryName && category->GetMenuPriorityFromInstance() == record.MenuPriority;
	};
	UKRBlueprintCategory* const* const Found = Categories.FindByPredicate( IsDescribed );
	UE_LOG( LogFactoryBlueprint, Log, TEXT( "%s" ), Found ? *( *Found )->GetFullName() : TEXT( "None" ) );
	// The search yields the address of an element in the local array, so the element itself is
	// returned and not that address.
	return Found ? *Found : nullptr;
}

// Searches within one category only, by name and priority together, and returns null without a
// match. It has no case for an undefined record, so the caller must handle that before.
static UKRBlueprintSubCategory* FindDescribedSubCategory( const UKRBlueprintCategory& category, const FBlueprintSubCategoryRecord& record )
{
	const TArray<UKRBlueprintSubCategory*> SubCategories = category.GetSubCategories();
	UKRBlueprintSubCategory* const* const Found = SubCategories.FindByPredicate(
		[ &record ]( const UKRBlueprintSubCategory* subCategory )
		{
			return subCategory->GetCategoryNameFromInstanceAsString() == record.SubCategoryName
				&& subCategory->GetMenuPriorityFromInstance() == record.MenuPriority;
		} );
	return Found ? *Found : nullptr;
}

bool UKRBlueprintRemoteCallObject::CanActOnDesigner( const AKRBuildableBlueprintDesigner* designer, const AKRPlayerController* controller ) const
{
	// Both pointers are arguments of a remote call. Comparing the controller with the owner of
	// this object keeps a player from acting in the name of another, and the separate null test
	// refuses a null controller even when there is no owner.
	return IsInPlay( designer ) && controller && controller == GetOwnerPlayerController();
}

void UKRBlueprintRemoteCallObject::Server_SaveBlueprintInDesigner_Implementation( AKRBuildableBlueprintDesigner* designer, AKRPlayerController* controller,
	const FBlueprintRecord& record, const FBlueprintCategoryRecord& categoryRecord, const FBlueprintSubCategoryRecord& subCategoryRecord )
{
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	if( !CanActOnDesigner( designer, controller ) || !Blueprints || !AKRBlueprintSubsystem::IsRecordFromClientAllowed( record ) )
	{
		return;
	}

	// The record is copied because its category and subcategory are replaced by the server's own
	// objects, found by description.
	FBlueprintRecord Record = record;
	// Without a match the category stays null, and the blueprint is still handed to the designer
	// for saving.
	Record.Category = FindDescribedCategory( *Blueprints, categoryRecord );
	if( subCategoryRecord.IsUndefined )
	{
		// An undefined subcategory does not depend on the category, so it is set even if no
		// category was found. A described one can only be found inside its category.
		Record.SubCategory = Blueprints->GetSubCategoryForUndefined();
	}
	else
	{
		Record.SubCategory = Record.Category ? FindDescribedSubCategory( *Record.Category, subCategoryRecord ) : nullptr;
	}
	designer->SaveBlueprint( Record, controller );
}

void UKRBlueprintRemoteCallObject::Server_LoadBlueprintInDesigner_Implementation(
	AKRBuildableBlueprintDesigner* designer, AKRPlayerController* controller, const FString& blueprintName )
{
	const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	if( CanActOnDesigner( designer, controller ) && Blueprints )
	{
		// An unknown name reaches the designer as a null descriptor.
		designer->LoadBlueprintIntoDesigner( Blueprints->FindBlueprintDescriptor( blueprintName ), controller );
	}
}

void UKRBlueprintRemoteCallObject::Server_ClearBlueprintDesigner_Implementation( AKRBuildableBlueprintDesigner* designer, AKRPlayerController* controller )
{
	if( CanActOnDesigner( designer, controller ) )
	{
		designer->DismantleCurrentBuildables( controller );
	}
}
