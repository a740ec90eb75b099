/*
 * Saves and loads an inventory item across save formats. Older saves keep the item's state in an
 * actor, which is read first and later converted to ItemState, then destroyed.
 */
#include "Inventory/InventoryStack.h"

#include "GameFramework/Actor.h"
#include "Inventory/KRLegacyItemStateActorInterface.h"
#include "Save/KRCustomVersions.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( InventoryStack )

const FInventoryItem FInventoryItem::NullInventoryItem;

bool FInventoryItem::Serialize( FArchive& ar )
{
	constexpr int32 FirstVersionWithItems = 2;
	constexpr int32 FirstSaveWithItemStates = 43;

	ar.UsingCustomVersion( FTessellarisCustomVersion::GUID );
	ar.UsingCustomVersion( FSaveCustomVersion::GUID );
	if( ar.CustomVer( FTessellarisCustomVersion::GUID ) < FirstVersionWithItems )
	{
		// Such old data holds nothing to read here, so the item keeps its values and counts as
		// handled.
		return true;
	}

	UObject* Class = ItemClass.Get();
	ar << Class;
	if( ar.IsLoading() )
	{
		ItemClass = Cast<UClass>( Class ); // A damaged save may name an object that is no class.
	}
	if( ar.CustomVer( FSaveCustomVersion::GUID ) < FirstSaveWithItemStates )
	{
		UObject* Actor = LegacyItemStateActor;
		ar << Actor;
		LegacyItemStateActor = Cast<AActor>( Actor );
	}
	else
	{
		ItemState.Serialize( ar );
	}
	return true;
}

void FInventoryItem::Internal_ConvertLegacyItemState()
{
	AActor* const Actor = LegacyItemStateActor;
	if( !Actor )
	{
		return;
	}
	if( const IKRLegacyItemStateActorInterface* const Holder = Cast<IKRLegacyItemStateActorInterface>( Actor ) )
	{
		ItemState = Holder->ConvertToItemState( ItemClass );
	}
	// Destroyed even if it does not implement the interface; ItemState then stays as it was.
	Actor->Destroy();
}
