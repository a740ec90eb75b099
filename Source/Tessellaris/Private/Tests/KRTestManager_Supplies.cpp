/*
 * Keeps buildings under test supplied and drained without a player. The two register methods fill
 * one descriptor list for manufacturers and one for fuel generators, with at most one entry for a
 * building, and the two tick methods walk these lists and act on each building as its descriptor
 * asks. Both ticks empty outputs first and then top up inputs through SaturateInventorySlot, which
 * works on a single slot.
 */
#include "Tests/KRTestManager.h"

#include "Buildables/KRBuildableGeneratorNuclear.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Inventory/KRInventoryComponent.h"
#include "Progression/KRRecipe.h"
#include "Resources/KRItemDescriptor.h"

namespace
{
	/** Replaces the building's own descriptor, or else one whose building is gone. Appends the descriptor if there is neither. */
	template<class T> void RegisterTestBuildable( TArray<T>& descriptors, const T& descriptor )
	{
		check( descriptor.Buildable );
		T* Place = descriptors.FindByPredicate( [ &descriptor ]( const T& other ) { return other.Buildable == descriptor.Buildable; } );
		if( !Place )
		{
			// Taking over a dead entry keeps the list from growing as test buildings are destroyed
			// and built again.
			Place = descriptors.FindByPredicate( []( const T& other ) { return !IsValid( other.Buildable ); } );
		}
		if( Place )
		{
			*Place = descriptor;
		}
		else
		{
			descriptors.Add( descriptor );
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
	for( const FKRTestBuildableDescriptor_GeneratorFuel& Descriptor : mTestGenerators )
	{
		// A destroyed building leaves its descriptor behind until a later registration takes its
		// place.
		if( !IsValid( Descriptor.Buildable ) )
		{
			continue;
		}
		const AKRBuildableGeneratorFuel& Generator = *Descriptor.Buildable;
		const AKRBuildableGeneratorNuclear* const Nuclear = Cast<AKRBuildableGeneratorNuclear>( &Generator );
		// The cast gives null for a generator that is not nuclear, so AutoConsumeOutputs has no
		// effect on it.
		if( Descriptor.AutoConsumeOutputs && Nuclear && Nuclear->GetWasteInventory() )
		{
			Nuclear->GetWasteInventory()->Empty();
		}
		if( Descriptor.AutoSaturateSupplementalResource && Generator.GetSupplementalResourceClass() )
		{
			SaturateInventorySlot( Generator.GetFuelInventory(), Generator.GetSupplementalInventoryIndex(), Generator.GetSupplementalResourceClass() );
		}
		if( Descriptor.FuelItemDescriptor )
		{
			SaturateInventorySlot( Generator.GetFuelInventory(), Generator.GetFuelInventoryIndex(), Descriptor.FuelItemDescriptor );
		}
	}
}

void AKRTestManager::TickTestManufacturers()
{
	for( const FKRTestBuildableDescriptor_Manufacturer& Descriptor : mTestManufacturers )
	{
		if( !IsValid( Descriptor.Buildable ) )
		{
			continue;
		}
		if( Descriptor.AutoConsumeOutputs && Descriptor.Buildable->GetOutputInventory() )
		{
			Descriptor.Buildable->GetOutputInventory()->Empty();
		}
		UKRInventoryComponent* const Inputs = Descriptor.Buildable->GetInputInventory();
		if( Descriptor.AutoSaturateInputs && Inputs && Descriptor.Buildable->GetCurrentRecipe() )
		{
			const TArray<FItemAmount> Ingredients = UKRRecipe::GetIngredients( Descriptor.Buildable->GetCurrentRecipe() );
			// The ingredient's index is also its slot. With 4 ingredients and 3 slots, the fourth
			// ingredient is left out.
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
	// A foreign item would block the slot. The local stack is reset too, so that the count below
	// starts from an empty slot.
	if( Stack.HasItems() && Stack.Item.ItemClass != item )
	{
		inventory->RemoveAllFromIndex( slot );
		Stack = FInventoryStack();
	}
	// A slot of size 100 that holds 30 gets 70 more; a full one gives 0 and is left alone.
	const int32 NumMissing = inventory->GetSlotSize( slot, item ) - Stack.NumItems;
	if( NumMissing > 0 && item && inventory->IsItemAllowed( item, slot ) )
	{
		// Other slots stay as they are: water for a boiler would take the place of its fuel.
		inventory->AddStackToIndex( slot, FInventoryStack( NumMissing, item ), true );
	}
}
