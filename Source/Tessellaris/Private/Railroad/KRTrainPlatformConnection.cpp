#include "Railroad/KRTrainPlatformConnection.h"

#include "Buildables/KRBuildableTrainPlatform.h"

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
	// TODO(Railroad): a track that is joined to the platform's own track counts too.
	return IsValid( mConnectedTo );
}

AKRBuildableTrainPlatform* UKRTrainPlatformConnection::GetPlatformOwner()
{
	if( !platformOwner )
	{
		platformOwner = CastChecked<AKRBuildableTrainPlatform>( GetOwner() );
	}
	return platformOwner;
}
