#include "PowerEvents.h"

#include "Buildables/KRBuildable.h"
#include "Power/KRPowerConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( PowerEvents )

void UPowerEvents::JoinTowerConnections( AKRBuildable* tower )
{
	const TInlineComponentArray<UKRPowerConnectionComponent*> Connections( tower );
	if( tower->HasAuthority() && !Connections[ 0 ]->HasHiddenConnection( Connections[ 1 ] ) )
	{
		Connections[ 0 ]->AddHiddenConnection( Connections[ 1 ] );
	}
}
