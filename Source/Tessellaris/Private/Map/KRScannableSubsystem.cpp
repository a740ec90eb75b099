#include "Map/KRScannableSubsystem.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRScannableSubsystem)

AKRScannableSubsystem* AKRScannableSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mScannableSubsystem ); }

AKRScannableSubsystem* AKRScannableSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mScannableSubsystem );
}
