/*
 * Carries a player's use of a conveyor to the server, which checks the request before the conveyor
 * handles it.
 */
#include "Conveyors/KRConveyorUse.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "Character/KRCharacterPlayer.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "KRFiniteNumbers.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorUse )

void UKRConveyorRemoteCallObject::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( UKRConveyorRemoteCallObject, mForceNetField_UKRConveyorRemoteCallObject, COND_InitialOnly );
}

void UKRConveyorRemoteCallObject::Server_OnUse_Implementation(
	AKRBuildableConveyorBase* target, AKRCharacterPlayer* byCharacter, float itemOffset, uint16 desiredItemClassIdx )
{
	const AKRConveyorChainSubsystem* const Subsystem = AKRConveyorChainSubsystem::Get( GetWorld() );
	// The character must belong to the player who owns this object, so that one client cannot act
	// for another. A number that is not finite would spoil later arithmetic with the offset.
	if( !Subsystem || !IsInPlay( target ) || !byCharacter || byCharacter != GetOwnerPlayerCharacter() || !AreNumbersFinite( itemOffset ) )
	{
		return;
	}
	// An index that gives no item class ends the request without effect.
	if( const TSubclassOf<UKRItemDescriptor> ItemClass = Subsystem->GetItemDescriptor( desiredItemClassIdx ) )
	{
		target->OnUseServerRepInput( byCharacter, itemOffset, ItemClass );
	}
}
