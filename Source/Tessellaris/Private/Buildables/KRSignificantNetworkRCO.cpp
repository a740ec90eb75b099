/*
 * Runs on the server when a client wants the significant components of a buildable's decorator
 * created or removed. Both calls check the buildable, then pass on the controller that owns this
 * object, not the one in the argument.
 */
#include "Buildables/KRSignificantNetworkRCO.h"

#include "Buildables/KRBuildable.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignificantNetworkRCO )

void UKRSignificantNetworkRCO::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The condition sends this property only with the first replication of the object, so later
	// changes do not reach the client.
	DOREPLIFETIME_CONDITION( UKRSignificantNetworkRCO, mForceNetField_UKRSignificantNetworkRemoteCallObject, COND_InitialOnly );
}

void UKRSignificantNetworkRCO::Server_RequestDecoratorSignificantComponents_Implementation( AKRBuildable* buildable, AKRPlayerController* controller )
{
	// IsValid comes first because the second test calls the buildable. A class default object
	// belongs to no world and fails that one.
	if( !IsValid( buildable ) || buildable->GetWorld() != GetWorld() )
	{
		UE_LOG( LogTemp, Warning, TEXT( "Server_RequestDecoratorSignificantComponents_Implementation Missing buildable actor " ) );
		return;
	}
	buildable->CreateDecoratorSignificantComponents( GetOwnerPlayerController() );
}

void UKRSignificantNetworkRCO::Server_RemoveDecoratorSignificantComponents_Implementation( AKRBuildable* buildable, AKRPlayerController* controller )
{
	if( !IsValid( buildable ) || buildable->GetWorld() != GetWorld() )
	{
		UE_LOG( LogTemp, Warning, TEXT( "Server_RemoveDecoratorSignificantComponents_Implementation Missing buildable actor " ) );
		return;
	}
	buildable->TryRemoveDecoratorSignificantComponents( GetOwnerPlayerController() );
}
