#include "Drones/KRDroneSubsystem.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRDroneSubsystem)

AKRDroneSubsystem* AKRDroneSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mDroneSubsystem ); }

AKRDroneSubsystem* AKRDroneSubsystem::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mDroneSubsystem ); }
