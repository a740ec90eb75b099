/*
 * Carries a player's request to put a train back on the rails to the server, where the train does
 * the work.
 */
#include "Railroad/KRRailroadRemoteCallObject.h"

#include "Net/UnrealNetwork.h"
#include "Railroad/KRTrain.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadRemoteCallObject )

void UKRRailroadRemoteCallObject::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRRailroadRemoteCallObject, mForceNetField_UKRRailroadRemoteCallObject );
}

bool UKRRailroadRemoteCallObject::Server_RerailTrain_Validate( AKRTrain* train ) { return true; }

void UKRRailroadRemoteCallObject::Server_RerailTrain_Implementation( AKRTrain* train )
{
	// A train that was removed while the call was on its way arrives as null.
	if( train )
	{
		train->Rerail();
	}
}
