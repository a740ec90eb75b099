#include "Audio/KRAudioVolumeSubsystem.h"

#include "KRWorldSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRAudioVolumeSubsystem)

AKRAudioVolumeSubsystem* AKRAudioVolumeSubsystem::Get( UWorld* world )
{
	return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mAudioVolumeSubsystem );
}

AKRAudioVolumeSubsystem* AKRAudioVolumeSubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mAudioVolumeSubsystem );
}
