#pragma once

#include "AkGameplayTypes.h"
#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "Wwise/API/WwiseSoundEngineAPI.h"
#include "AkAudioEvent.generated.h"

class AActor;

/** A sound asset. The audio engine knows it by its name. */
UCLASS(BlueprintType, hidecategories=Object)
class AKAUDIO_API UAkAudioEvent : public UObject
{
	GENERATED_BODY()

public:
	/** The distance beyond which the sound cannot be heard. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=AkAudioEvent)
	float MaxAttenuationRadius = 0.f;

	/** The seconds after which the sound has ended at the latest. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=AkAudioEvent)
	float MaximumDuration = 1.f;

	/**
	 * Posts the event on a game object of the sound engine, and returns the playing id; 0 without a sound engine.
	 * The only callback that ever comes is EndOfEvent, which needs a component; see UAkComponent::PostAkEvent.
	 */
	int32 PostOnGameObjectID(AkGameObjectID InGameObjectID, const FOnAkPostEventCallback& PostEventCallback, int32 CallbackMask);

	/** Stops this event on the components of an actor. With a playing id, it stops only that post. */
	void ExecuteAction(AkActionOnEventType ActionType, const AActor* Actor, int32 PlayingID, int32 TransitionDuration = 0);
};
