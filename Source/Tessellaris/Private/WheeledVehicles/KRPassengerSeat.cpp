/*
 * Replicates mOuterVehicle and updates the camera each tick on the machine whose own player sits
 * in the seat.
 */
#include "WheeledVehicles/KRPassengerSeat.h"

#include "Animation/AnimSequence.h"
#include "Camera/PlayerCameraManager.h"
#include "Character/KRCharacterPlayer.h"
#include "GameFramework/PlayerController.h"
#include "Net/UnrealNetwork.h"
#include "WheeledVehicles/KRVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPassengerSeat )

void AKRPassengerSeat::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPassengerSeat, mOuterVehicle );
}

void AKRPassengerSeat::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	// The controller of a seated character controls the seat in his place.
	const APlayerController* const Player = IsValid( mDriver ) && IsLocallyControlled() ? GetController<APlayerController>() : nullptr;
	if( !Player )
	{
		return;
	}
	UpdateCamera();
	// Only a network client has to report its camera to the server. The camera manager clears the
	// flag once it has sent an update, so it is set again each tick.
	if( Player->PlayerCameraManager && GetNetMode() == NM_Client )
	{
		Player->PlayerCameraManager->bShouldSendClientSideCameraUpdate = true;
	}
}
