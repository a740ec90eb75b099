/*
 * Carries marker messages between the server and one player: the client returns each numbered
 * message at once, and the server passes the number to the map manager under this object's owner.
 */
#include "Map/KRMapRemoteCallObject.h"

#include "Map/KRMapManager.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMapRemoteCallObject )

void UKRMapRemoteCallObject::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRMapRemoteCallObject, mForceNetField_UKRMapRemoteCallObject );
}

void UKRMapRemoteCallObject::Client_ConfirmMarkerMessage_Implementation( int32 message ) { Server_ConfirmMarkerMessage( message ); }

void UKRMapRemoteCallObject::Client_OnMarkerMoved_Implementation( uint8 oldSlot, uint8 newSlot )
{
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		MapManager->OnOwnMarkerMoved( oldSlot, newSlot );
	}
}

void UKRMapRemoteCallObject::Server_ConfirmMarkerMessage_Implementation( int32 message )
{
	// A confirmation that finds no manager is dropped. The next one makes up for it, since a
	// number also covers the lower ones.
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		MapManager->ConfirmMarkerMessage( GetOwnerPlayerController(), message );
	}
}
