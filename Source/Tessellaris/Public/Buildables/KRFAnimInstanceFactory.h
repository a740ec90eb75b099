#pragma once

#include "AkGameplayTypes.h"
#include "Animation/AnimInstance.h"
#include "KRFAnimInstanceFactory.generated.h"

class UAkComponent;
class UKRAnimNotify_AutoAkEvent;

/** A sound that a notify of an animation has started. */
USTRUCT()
struct FPlayingAudioEventInfo
{
	GENERATED_BODY()

	int32 PlayingID = 0;

	/** The world time at which the sound has started, in seconds. */
	float StartTime = 0.f;

	UPROPERTY()
	TObjectPtr<UAkComponent> Component;
};

/** Animates a factory machine, and knows the sounds that its animation plays. */
// TODO(Buildables): the proxy that reads the machine, the sound speed, and stopping and resuming the animation with its sounds.
UCLASS()
class TESSELLARIS_API UKRFAnimInstanceFactory : public UAnimInstance
{
	GENERATED_BODY()

public:
	/** Remembers the sound that a notify has started, in place of its earlier one. */
	void RegisterPlayingAudioEvent( UKRAnimNotify_AutoAkEvent* notify, const FPlayingAudioEventInfo& info );

	/** Forgets a sound that has ended. */
	UFUNCTION()
	void AudioEventCallback( EAkCallbackType cbType, UAkCallbackInfo* cbInfo );

	const TMap<TObjectPtr<UKRAnimNotify_AutoAkEvent>, FPlayingAudioEventInfo>& GetPlayingAudioEvents() const { return mPlayingAudioEvents; }

private:
	UPROPERTY( Transient )
	TMap<TObjectPtr<UKRAnimNotify_AutoAkEvent>, FPlayingAudioEventInfo> mPlayingAudioEvents;
};
