#include "Buildables/KRFAnimInstanceFactory.h"

#include "AkComponent.h"
#include "Audio/KRAnimNotify_AutoAkEvent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFAnimInstanceFactory )

void UKRFAnimInstanceFactory::RegisterPlayingAudioEvent( UKRAnimNotify_AutoAkEvent* notify, const FPlayingAudioEventInfo& info )
{
	mPlayingAudioEvents.Add( notify, info );
}

void UKRFAnimInstanceFactory::AudioEventCallback( EAkCallbackType cbType, UAkCallbackInfo* cbInfo )
{
	const UAkEventCallbackInfo* const Info = Cast<UAkEventCallbackInfo>( cbInfo );
	if( cbType != EAkCallbackType::EndOfEvent || !Info )
	{
		return;
	}
	for( auto It = mPlayingAudioEvents.CreateIterator(); It; ++It )
	{
		if( It.Value().PlayingID == Info->PlayingID )
		{
			It.RemoveCurrent();
			return;
		}
	}
}
