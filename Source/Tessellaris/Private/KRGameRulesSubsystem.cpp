#include "KRGameRulesSubsystem.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRGameRulesSubsystem)

AKRGameRulesSubsystem* AKRGameRulesSubsystem::Get( UWorld* world )
{
	return AKRGameState::FindSubsystem( world, &AKRGameState::mGameRulesSubsystem );
}

AKRGameRulesSubsystem* AKRGameRulesSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mGameRulesSubsystem );
}
