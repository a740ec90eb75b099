#include "Progression/KRTutorialIntroManager.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRTutorialIntroManager)

AKRTutorialIntroManager* AKRTutorialIntroManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mTutorialIntroManager ); }

AKRTutorialIntroManager* AKRTutorialIntroManager::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mTutorialIntroManager );
}
