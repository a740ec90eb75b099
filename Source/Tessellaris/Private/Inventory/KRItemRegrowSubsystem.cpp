#include "Inventory/KRItemRegrowSubsystem.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRItemRegrowSubsystem)

AKRItemRegrowSubsystem* AKRItemRegrowSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mItemRegrowSubsystem ); }

AKRItemRegrowSubsystem* AKRItemRegrowSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mItemRegrowSubsystem );
}
