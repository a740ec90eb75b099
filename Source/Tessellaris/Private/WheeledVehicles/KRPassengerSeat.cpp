#include "WheeledVehicles/KRPassengerSeat.h"

#include "Animation/AnimSequence.h"
#include "Character/KRCharacterPlayer.h"
#include "GameFramework/Controller.h"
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
	if( IsValid( mDriver ) && mDriver->IsLocallyControlled() && Controller )
	{
		UpdateCamera();
	}
}
