#include "Player/KRPhotoModeManager.h"

#include "KRWorldSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRPhotoModeManager)

AKRPhotoModeManager* AKRPhotoModeManager::Get( UWorld* world ) { return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mPhotoModeManager ); }

AKRPhotoModeManager* AKRPhotoModeManager::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mPhotoModeManager );
}
