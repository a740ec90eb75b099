#include "Progression/KRUnlockSubsystem.h"

#include "KRGameState.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRUnlockSubsystem)

AKRUnlockSubsystem* AKRUnlockSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mUnlockSubsystem ); }

AKRUnlockSubsystem* AKRUnlockSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mUnlockSubsystem );
}

void AKRUnlockSubsystem::Init() { UE_LOG( LogSchematics, Verbose, TEXT( "No schematic can be bought: the session unlocks nothing" ) ); }
