#include "Audio/KRVoiceChatAudioMeterSubsystem.h"

#include "KRWorldSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRVoiceChatAudioMeterSubsystem)

AKRVoiceChatAudioMeterSubsystem* AKRVoiceChatAudioMeterSubsystem::Get( UWorld* world )
{
	return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mVoiceChatAudioMeterSubsystem );
}

AKRVoiceChatAudioMeterSubsystem* AKRVoiceChatAudioMeterSubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mVoiceChatAudioMeterSubsystem );
}
