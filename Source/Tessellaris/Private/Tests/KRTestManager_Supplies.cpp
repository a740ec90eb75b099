#include "Tests/KRTestManager.h"

#include "Buildables/KRBuildableGeneratorNuclear.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Inventory/KRInventoryComponent.h"
#include "Progression/KRRecipe.h"
#include "Resources/KRItemDescriptor.h"

namespace
{
	/** Replaces the building's own record, or else one whose building is gone. Appends the record if there is neither. */
	template<class T> void RegisterTestBuildable( TArray<T>& records, const T& record )
	{
		check( record.Buildable );
		T* Place = records.FindByPredicate( [ &record ]( const T& other ) { return other.Buildable == record.Buildable; } );
		if( !Place )
		{
			Place = records.FindByPredicate( []( const T& other ) { return !IsValid( other.Buildable ); } );
		}
		if( Place )
		{
			*Place = record;
		}
		else
		{
			records.Add( record );
		}
	}
}

void AKRTestManager::RegisterTestManufacturer( const FKRTestBuildableDescriptor_Manufacturer& manufacturerData )
{
	RegisterTestBuildable( mTestManufacturers, manufacturerData );
}

void AKRTestManager::RegisterTestGenerator( const FKRTestBuildableDescriptor_GeneratorFuel& generatorData )
{
	RegisterTestBuildable( mTestGenerators, generatorData );
}

void AKRTestManager::TickTestGenerators()
{
	for( const FKRTestBuildableDescriptor_GeneratorFuel& Record : mTestGenerators )
	{
		if( !IsValid( Record.Buildable ) )
		{
			continue;
		}
		const AKRBuildableGeneratorFuel& Generator = *Record.Buildable;
		const AKRBuildableGeneratorNuclear* const Nuclear = Cast<AKRBuildableGeneratorNuclear>( &Generator );
		if( Record.AutoConsumeOutputs && Nuclear && Nuclear->GetWasteInventory() )
		{
			Nuclear->GetWasteInventory()->Empty();
		}
		if( Record.AutoSaturateSupplementalResource && Generator.GetSupplementalResourceClass() )
		{
			SaturateInventorySlot( Generator.GetFuelInventory(), Generator.GetSupplementalInventoryIndex(), Generator.GetSupplementalResourceClass() );
		}
		if( Record.FuelItemDescriptor )
		{
			SaturateInventorySlot( Generator.GetFuelInventory(), Generator.GetFuelInventoryIndex(), Record.FuelItemDescriptor );
		}
	}
}

void AKRTestManager::TickTestManufacturers()
{
	for( const FKRTestBuildableDescriptor_Manufacturer& Record : mTestManufacturers )
	{
		if( !IsValid( Record.Buildable ) )
		{
			continue;
		}
		if( Record.AutoConsumeOutputs && Record.Buildable->GetOutputInventory() )
		{
			Record.Buildable->GetOutputInventory()->Empty();
		}
		UKRInventoryComponent* const Inputs = Record.Buildable->GetInputInventory();
		if( Record.AutoSaturateInputs && Inputs && Record.Buildable->GetCurrentRecipe() )
		{
			const TArray<FItemAmount> Ingredients = UKRRecipe::GetIngredients( Record.Buildable->GetCurrentRecipe() );
			for( int32 Slot = 0; Slot < FMath::Min( Ingredients.Num(), Inputs->GetSizeLinear() ); ++Slot )
			{
				SaturateInventorySlot( Inputs, Slot, Ingredients[ Slot ].ItemClass );
			}
		}
	}
}

void AKRTestManager::SaturateInventorySlot( UKRInventoryComponent* inventory, int32 slot, TSubclassOf<UKRItemDescriptor> item )
{
	FInventoryStack Stack;
	if( !inventory || inventory->IsLocked() || !inventory->GetStackFromIndex( slot, Stack ) )
	{
		return;
	}
	if( Stack.HasItems() && Stack.Item.ItemClass != item )
	{
		inventory->RemoveAllFromIndex( slot );
		Stack = FInventoryStack();
	}
	const int32 NumMissing = inventory->GetSlotSize( slot, item ) - Stack.NumItems;
	if( NumMissing > 0 && item && inventory->IsItemAllowed( item, slot ) )
	{
		// Other slots stay as they are: water for a boiler would take the place of its fuel.
		inventory->AddStackToIndex( slot, FInventoryStack( NumMissing, item ), true );
	}
}
