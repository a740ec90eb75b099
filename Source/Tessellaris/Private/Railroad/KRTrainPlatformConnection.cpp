/*
 * Links one platform's connection to another's and finds the platform that owns it, looking the
 * owner up on first use and keeping it.
 */
#include "Railroad/KRTrainPlatformConnection.h"

#include "Buildables/KRBuildableTrainPlatform.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTrainPlatformConnection )

void UKRTrainPlatformConnection::AttachToConnection( UKRTrainPlatformConnection* toConnection )
{
	if( toConnection )
	{
		mConnectedTo = toConnection;
	}
}

bool UKRTrainPlatformConnection::IsConnected() const
{
	// Track that is connected is enough here, even when no other platform was ever attached.
	return IsValid( mConnectedTo ) || ( mRailroadTrackConnection && mRailroadTrackConnection->IsConnected() );
}

AKRBuildableTrainPlatform* UKRTrainPlatformConnection::GetPlatformOwner()
{
	if( !platformOwner )
	{
		platformOwner = CastChecked<AKRBuildableTrainPlatform>( GetOwner() );
	}
	return platformOwner;
}
