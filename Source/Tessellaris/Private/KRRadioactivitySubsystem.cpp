/*
 * Finds the radioactivity subsystem from a world or a context object, both times through the game
 * state's mRadioactivitySubsystem member.
 */
#include "KRRadioactivitySubsystem.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRRadioactivitySubsystem)

AKRRadioactivitySubsystem* AKRRadioactivitySubsystem::Get( UWorld* world )
{
	return AKRGameState::FindSubsystem( world, &AKRGameState::mRadioactivitySubsystem );
}

AKRRadioactivitySubsystem* AKRRadioactivitySubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mRadioactivitySubsystem );
}
