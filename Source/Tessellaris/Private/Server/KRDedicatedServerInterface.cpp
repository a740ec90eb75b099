/*
 * Ties a component to the AKRGameMode that must be its outer object: the game mode and the world
 * are both reached through it.
 */
#include "Server/KRDedicatedServerInterface.h"

#include "KRGameMode.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDedicatedServerInterface )

AKRGameMode* UKRDedicatedServerGameModeComponentInterface::GetOwnerGameMode() const { return CastChecked<AKRGameMode>( GetOuter() ); }

UWorld* UKRDedicatedServerGameModeComponentInterface::GetWorld() const
{
	// The default object has no game mode.
	return HasAnyFlags( RF_ClassDefaultObject ) ? nullptr : GetOuter()->GetWorld();
}
