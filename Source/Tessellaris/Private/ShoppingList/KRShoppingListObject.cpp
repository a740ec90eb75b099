/*
 * Holds the wanted amount of one class or one blueprint and works out what that amount costs. A
 * change of the amount ends in Native_OnAmountUpdated, which reports to the component that is the
 * object's outer, and the component reads the new amount back. For the cost, the component passes
 * one map through its objects, and each adds its share.
 */
#include "ShoppingList/KRShoppingListObject.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRSchematic.h"
#include "ShoppingList/KRShoppingListComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRShoppingListObject )

static int32 SaturateToInt32( int64 value ) { return int32( FMath::Clamp<int64>( value, MIN_int32, MAX_int32 ) ); }

void UKRShoppingListObject::SetAmount( int32 totalAmount )
{
	// An unchanged amount is not reported, so setting it again causes no broadcast or server call.
	if( totalAmount != mAmount )
	{
		mAmount = totalAmount;
		Native_OnAmountUpdated();
	}
}

void UKRShoppingListObject::IncreaseAmount( int32 amountToAdd )
{
	if( amountToAdd > 0 )
	{
		// The sum is made in 64 bits and then clamped, so adding 1 to MAX_int32 leaves MAX_int32
		// instead of wrapping to a negative amount.
		mAmount = SaturateToInt32( int64( mAmount ) + amountToAdd );
		Native_OnAmountUpdated();
	}
}

void UKRShoppingListObject::DecreaseAmount( int32 amountToRemove )
{
	if( amountToRemove > 0 )
	{
		mAmount = mAmount > amountToRemove ? mAmount - amountToRemove : 0;
		Native_OnAmountUpdated();
	}
}

void UKRShoppingListObject::ClearAmount()
{
	mAmount = 0;
	Native_OnAmountUpdated();
}

void UKRShoppingListObject::AddCostOfEach( const TArray<FItemAmount>& costOfOne, TMap<TSubclassOf<UKRItemDescriptor>, int32>& costs ) const
{
	for( const FItemAmount& Cost : costOfOne )
	{
		int32& Total = costs.FindOrAdd( Cost.ItemClass );
		// With an amount of 3, a cost of 2 for one and a total of 4 so far, the new total is 4 + 3
		// * 2 = 10. The product is taken in 64 bits, and the total is clamped after each step.
		Total = SaturateToInt32( Total + int64( mAmount ) * Cost.Amount );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Classes

void UKRShoppingListObject_Class::Init( TSubclassOf<UObject> subclass, int32 amount )
{
	mSubclass = subclass;
	mAmount = amount;
	// The class and the amount must be set before this call, because the component reads both from
	// the object.
	Native_OnAmountUpdated();
}

void UKRShoppingListObject_Class::Native_OnAmountUpdated()
{
	if( UKRShoppingListComponent* const List = Cast<UKRShoppingListComponent>( GetOuter() ) )
	{
		List->UpdateShoppingListObjectClass( this );
	}
}

UObject* UKRShoppingListObject_Class::GetIdentifierObject() const { return IsValid( mSubclass.Get() ) ? mSubclass.Get() : nullptr; }

void UKRShoppingListObject_Class::AddCost( TMap<TSubclassOf<UKRItemDescriptor>, int32>& costs ) const
{
	// A TSubclassOf made from a class of another kind tests as null, so a class that is neither a
	// recipe nor a schematic adds no cost.
	if( const TSubclassOf<UKRRecipe> Recipe = mSubclass.Get() )
	{
		AddCostOfEach( UKRRecipe::GetIngredients( Recipe ), costs );
	}
	else if( const TSubclassOf<UKRSchematic> Schematic = mSubclass.Get() )
	{
		AddCostOfEach( UKRSchematic::GetCost( Schematic ), costs );
	}
}

FText UKRShoppingListObject_Class::Internal_GetShoppingListName() const
{
	const TSubclassOf<UKRRecipe> Recipe = mSubclass.Get();
	return Recipe ? UKRRecipe::GetRecipeName( Recipe ) : FText::GetEmpty();
}

// ---------------------------------------------------------------------------------------------------------------------
// Blueprints

void UKRShoppingListObject_Object::Init( UObject* object, int32 amount )
{
	mObject = object;
	mAmount = amount;
	Native_OnAmountUpdated();
}

void UKRShoppingListObject_Object::Native_OnAmountUpdated()
{
	if( UKRShoppingListComponent* const List = Cast<UKRShoppingListComponent>( GetOuter() ) )
	{
		List->UpdateShoppingListObjectBlueprint( this );
	}
}

void UKRShoppingListObject_Object::AddCost( TMap<TSubclassOf<UKRItemDescriptor>, int32>& costs ) const
{
	if( const UKRBlueprintDescriptor* const Blueprint = Cast<UKRBlueprintDescriptor>( mObject ) )
	{
		TArray<FItemAmount> Cost;
		Blueprint->GetBlueprintCost( Cost );
		AddCostOfEach( Cost, costs );
	}
}

FText UKRShoppingListObject_Object::Internal_GetShoppingListName() const
{
	const UKRBlueprintDescriptor* const Blueprint = Cast<UKRBlueprintDescriptor>( mObject );
	return Blueprint ? Blueprint->GetItemNameFromInstance() : FText::FromString( TEXT( "No support for object type" ) );
}
