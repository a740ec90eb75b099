/*
 * Supplies the Wwise events for entering and leaving the outer and inner zone of an ambient
 * volume, and posts them on the component that the caller passes in. The methods are const and
 * keep no playing state, so the caller must track which zone the listener is in.
 */
#include "Audio/KRAmbientSettings.h"

#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "AkRtpc.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAmbientSettings )

UAkAudioEvent* UKRAmbientSettings::GetEnterOuterVolumeEvent_Implementation() const { return mOnEnterOuterVolumeEvent; }

UAkAudioEvent* UKRAmbientSettings::GetEnterInnerVolumeEvent_Implementation() const { return mOnEnterInnerVolumeEvent; }

bool UKRAmbientSettings::ShouldIgnoreListenerRotation_Implementation() const { return mIgnoreListenerRotation; }

void UKRAmbientSettings::OnEnterOuterVolume_Implementation( UAkComponent* ambientComponent ) const
{
	check( ambientComponent );
	if( mOnEnterOuterVolumeEvent )
	{
		ambientComponent->PostAkEvent( mOnEnterOuterVolumeEvent );
	}
}

void UKRAmbientSettings::OnExitOuterVolume_Implementation( UAkComponent* ambientComponent ) const
{
	check( ambientComponent );
	if( mOnExitOuterVolumeEvent )
	{
		ambientComponent->PostAkEvent( mOnExitOuterVolumeEvent );
	}
}

void UKRAmbientSettings::OnEnterInnerVolume_Implementation( UAkComponent* ambientComponent ) const
{
	check( ambientComponent );
	PostInnerEvent( *ambientComponent, mOnEnterInnerVolumeEvent, mCaveRTPCValue );
}

void UKRAmbientSettings::OnExitInnerVolume_Implementation( UAkComponent* ambientComponent ) const
{
	check( ambientComponent );
	// Leaving sets the cave value back to 0.
	PostInnerEvent( *ambientComponent, mOnExitInnerVolumeEvent, 0.f );
}

// The parameter is set before the event is posted, so the sound starts with the right value.
// Without an event the parameter stays untouched as well.
void UKRAmbientSettings::PostInnerEvent( UAkComponent& ambientComponent, UAkAudioEvent* event, float caveValue ) const
{
	if( !event )
	{
		return;
	}
	if( mCaveRTPC )
	{
		ambientComponent.SetRTPCValue( mCaveRTPC, caveValue, 0, FString() );
	}
	ambientComponent.PostAkEvent( event );
}
