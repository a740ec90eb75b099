/*
 * Tests whether the actors of an environment query are pickups that hold one configured item
 * class.
 */
#include "AI/KREnvQueryTest_ItemDescription.h"

#include "Inventory/KRItemPickup_Spawnable.h"
#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREnvQueryTest_ItemDescription )

UKREnvQueryTest_ItemDescription::UKREnvQueryTest_ItemDescription()
{
	ValidItemType = UEnvQueryItemType_ActorBase::StaticClass();
	SetWorkOnFloatValues( false );
}

void UKREnvQueryTest_ItemDescription::RunTest( FEnvQueryInstance& queryInstance ) const
{
	for( FEnvQueryInstance::ItemIterator It( this, queryInstance ); It; ++It )
	{
		const AKRItemPickup_Spawnable* const Pickup = Cast<AKRItemPickup_Spawnable>( GetItemActor( queryInstance, *It ) );
		// The classes must be equal, so a pickup with a subclass of mItemDescriptorClass does not
		// match. Neither does an actor that is no pickup of this kind.
		It.SetScore( TestPurpose, FilterType, Pickup && Pickup->GetPickupItems().Item.ItemClass == mItemDescriptorClass, true );
	}
}
