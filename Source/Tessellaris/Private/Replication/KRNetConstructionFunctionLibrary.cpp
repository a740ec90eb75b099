#include "Replication/KRNetConstructionFunctionLibrary.h"

#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Factory/KRNetConstructionID.h"
#include "GameFramework/PlayerController.h"
#include "Player/KRPlayerState.h"
#include "UObject/CoreNet.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRNetConstructionFunctionLibrary )

FNetworkGUID UKRNetConstructionFunctionLibrary::GetNetworkGUID( const UNetDriver* netDriver, const UObject* object )
{
	check( netDriver );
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
		const bool IsRequester = State && State->GetSlotNum() % 128 == constructionID.NetPlayerID;
		if( UObject* const Object = IsRequester ? Connection->PackageMap->GetObjectFromNetGUID( guid, false ) : nullptr )
		{
			return Object;
		}
	}
	return nullptr;
}
