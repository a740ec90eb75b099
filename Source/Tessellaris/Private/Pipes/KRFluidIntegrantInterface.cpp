/*
 * Answers for a building from its pipe connections: its network is that of the first connection,
 * or INDEX_NONE without connections, and it is an open end if exactly one connection is connected.
 */
#include "Pipes/KRFluidIntegrantInterface.h"

#include "Algo/Count.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFluidIntegrantInterface )

int32 IKRFluidIntegrantInterface::GetIntegrantNetworkID()
{
	const TArray<UKRPipeConnectionComponent*> Connections = GetPipeConnections();
	return Connections.IsEmpty() ? INDEX_NONE : Connections[ 0 ]->GetPipeNetworkID();
}

bool IKRFluidIntegrantInterface::IsOpenEndOfNetwork()
{
	return Algo::CountIf( GetPipeConnections(), []( const UKRPipeConnectionComponent* connection ) { return connection->IsConnected(); } ) == 1;
}
