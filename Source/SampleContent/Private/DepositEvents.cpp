/*
 * Makes a deposit vanish by hiding its root component and disabling its collision, while the actor
 * itself remains.
 */
#include "DepositEvents.h"

#include "Components/SceneComponent.h"
#include "Resources/KRResourceDeposit.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( DepositEvents )

void UDepositEvents::Crumble( AKRResourceDeposit* deposit, TSubclassOf<UKRResourceDescriptor> descriptor )
{
	deposit->GetRootComponent()->SetVisibility( false );
	deposit->SetActorEnableCollision( false );
}
