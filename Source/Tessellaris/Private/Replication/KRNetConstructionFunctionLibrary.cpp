/*
 * Ties a construction request to the player who made it and carries object references from client
 * to server. The slot number, folded into an int8, identifies the requester. GetNetworkGUID names
 * an object on the client, and GetObjectFromNetGUID resolves such a GUID on the server through the
 * package map of the matching connection.
 */
#include "Replication/KRNetConstructionFunctionLibrary.h"

#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/World.h"
#include "Factory/KRNetConstructionID.h"
#include "GameFramework/PlayerController.h"
#include "Player/KRPlayerState.h"
#include "UObject/CoreNet.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRNetConstructionFunctionLibrary )

// Slots wrap at 128 to fit int8, so slots 5 and 133 share ID 5; without a player the ID is -1.
int8 UKRNetConstructionFunctionLibrary::GetNetPlayerID( const AKRPlayerState* player )
{
	constexpr int32 NumIDs = 128;
	return int8( player ? player->GetSlotNum() % NumIDs : INDEX_NONE );
}

int8 UKRNetConstructionFunctionLibrary::GetLocalNetPlayerID( const UWorld* world )
{
	const APlayerController* const Controller = world->GetFirstPlayerController();
	return GetNetPlayerID( Controller ? Controller->GetPlayerState<AKRPlayerState>() : nullptr );
}

bool UKRNetConstructionFunctionLibrary::IsRequestOf( const AActor* controller, const FNetConstructionID& constructionID )
{
	const APlayerController* const Player = Cast<APlayerController>( controller );
	return constructionID.IsValid() && Player && GetNetPlayerID( Player->GetPlayerState<AKRPlayerState>() ) == constructionID.NetPlayerID;
}

FNetworkGUID UKRNetConstructionFunctionLibrary::GetNetworkGUID( const UNetDriver* netDriver, const UObject* object )
{
	check( netDriver );
	// Only a client has a ServerConnection, so a server gets a default GUID, which is invalid.
	return netDriver->ServerConnection ? netDriver->ServerConnection->PackageMap->GetNetGUIDFromObject( object ) : FNetworkGUID();
}

UObject* UKRNetConstructionFunctionLibrary::GetObjectFromNetGUID(
	const UNetDriver* netDriver, const FNetConstructionID& constructionID, const FNetworkGUID& guid )
{
	check( netDriver );
	if( !guid.IsValid() )
	{
		return nullptr;
	}
	for( const UNetConnection* const Connection : netDriver->ClientConnections )
	{
		const AKRPlayerState* const State = Connection->PlayerController ? Connection->PlayerController->GetPlayerState<AKRPlayerState>() : nullptr;
		// Without the test of State, a connection lacking a player state would count as player -1.
		// Since IDs wrap, a match that cannot resolve the GUID does not end the search.
		const bool IsRequester = State && GetNetPlayerID( State ) == constructionID.NetPlayerID;
		if( UObject* const Object = IsRequester ? Connection->PackageMap->GetObjectFromNetGUID( guid, false ) : nullptr )
		{
			return Object;
		}
	}
	return nullptr;
}
