/*
 * Tests whether the actors of an environment query are pickups whose item class is in the food
 * list of the creature that owns the query. The constructor limits the test to actor items with a
 * yes or no result, and RunTest scores them one by one.
 */
#include "AI/KREnvQueryTest_CreatureFood.h"

#include "Creature/KRCreature.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREnvQueryTest_CreatureFood )

UKREnvQueryTest_CreatureFood::UKREnvQueryTest_CreatureFood()
{
	ValidItemType = UEnvQueryItemType_ActorBase::StaticClass();
	SetWorkOnFloatValues( false );
}

void UKREnvQueryTest_CreatureFood::RunTest( FEnvQueryInstance& queryInstance ) const
{
	const AKRCreature* const Creature = Cast<AKRCreature>( queryInstance.Owner.Get() );
	if( !Creature )
	{
		UE_LOG( LogTemp, Error, TEXT( "Creature Food Query Test Owner is not an AKRCreature. Filtering all tests!" ) );
	}
	for( FEnvQueryInstance::ItemIterator It( this, queryInstance ); It; ++It )
	{
		// Without a creature there is no food list to compare with, so the item is failed outright
		// and gets no score.
		if( !Creature )
		{
			It.ForceItemState( EEnvItemStatus::Failed );
			continue;
		}
		const AKRItemPickup_Spawnable* const Pickup = Cast<AKRItemPickup_Spawnable>( GetItemActor( queryInstance, *It ) );
		const TSubclassOf<UKRItemDescriptor> Item = Pickup ? Pickup->GetPickupItems().Item.ItemClass : nullptr;
		// An actor that is not such a pickup, or a pickup without an item class, counts as no
		// food.
		It.SetScore( TestPurpose, FilterType, Item && Creature->GetCreatureFood().Contains( Item ), true );
	}
}

FText UKREnvQueryTest_CreatureFood::GetDescriptionDetails() const { return DescribeBoolTestParams( TEXT( "Is Creature Food" ) ); }
