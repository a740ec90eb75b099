#pragma once

#include "AkGameplayTypes.h"
#include "Components/SceneComponent.h"
#include "Engine/TimerHandle.h"
#include "AkComponent.generated.h"

class UAkAudioEvent;
class UAkRtpc;
class UAkSwitchValue;

/** The callbacks that a caller can request for an event. */
enum AkCallbackType
{
	AK_EnableGetSourcePlayPosition = 0x100000,
};

/** How the positions of one sound are mixed. */
enum class AkMultiPositionType : uint8
{
	SingleSource,
	MultiSources, // Each position is a source of its own, so the volumes add up.
	MultiDirections, // One source is heard from all positions.
};

/** Plays sounds at a place. This is a shell: it makes no sound, and keeps the events and parameters that it was given. */
UCLASS(ClassGroup=Audio, meta=(BlueprintSpawnableComponent))
class AKAUDIO_API UAkComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	/** The event that PostAssociatedAkEvent posts. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=AkEvent)
	TObjectPtr<UAkAudioEvent> AkAudioEvent;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=AkEvent)
	bool StopWhenOwnerDestroyed = true;

	/** Seconds between two tests for obstacles towards the listener; 0 for no tests. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=AkComponent)
	float OcclusionRefreshInterval = 0.2f;

	/** Starts an event, which counts as active until Stop. @return its playing id, or 0 for no event. */
	UFUNCTION(BlueprintCallable, Category=AkComponent)
	int32 PostAkEvent(UAkAudioEvent* AkEvent, int32 CallbackMask = 0);
	/** Like the other PostAkEvent. If the mask asks for EndOfEvent, the callback comes after the event's longest duration, also if it was stopped before. */
	int32 PostAkEvent(UAkAudioEvent* AkEvent, int32 CallbackMask, const FOnAkPostEventCallback& PostEventCallback);
	UFUNCTION(BlueprintCallable, Category=AkComponent)
	int32 PostAssociatedAkEvent() { return PostAkEvent(AkAudioEvent); }
	UFUNCTION(BlueprintCallable, Category=AkComponent)
	void Stop();
	bool HasActiveEvents() const { return !ActiveEvents.IsEmpty(); }
	/** Stops a single event. With a playing id, it stops only if that is the event's latest post. */
	void StopActiveEvent(UAkAudioEvent* AkEvent, int32 PlayingID = 0);

	/** Makes the component destroy itself when the sound that was posted last has ended, or in the frame after its last event was stopped. */
	void SetAutoDestroy(bool bInAutoDestroy) { bAutoDestroy = bInAutoDestroy; }

	/** Multiplies the distance over which the sounds fade. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=AkComponent)
	float AttenuationScalingFactor = 1.f;
	void SetAttenuationScalingFactor(float Value) { AttenuationScalingFactor = Value; }

	void SetSwitch(UAkSwitchValue* Value) {}

	void SetRTPCValue(FName Name, float Value, int32 InterpolationTimeMs = 0) { Parameters.Add(Name, Value); }
	/** Sets a parameter, which is named by the asset or, without one, by the text. */
	void SetRTPCValue(const UAkRtpc* RTPCValue, float Value, int32 InterpolationTimeMs, const FString& RTPC);
	/**
	 * Reads a parameter, which is named like in SetRTPCValue. Without a value of its own, the component has the parameter's default value.
	 * Only ERTPCValueType::GameObject can be asked for. Values are kept without an audio device too.
	 */
	void GetRTPCValue(
		const UAkRtpc* RTPCValue, ERTPCValueType InputValueType, float& Value, ERTPCValueType& OutputValueType, const FString& RTPC, int32 PlayingID = 0) const;
	/** Sets a switch by the names of its group and its state. */
	void SetSwitch(FName SwitchGroup, FName SwitchState) { NamedSwitches.Add(SwitchGroup, SwitchState); }
	const TMap<FName, FName>& GetNamedSwitches() const { return NamedSwitches; }

	/** Makes an event that is playing go on from the given position. A playing id limits that to one post of the event. */
	void SeekOnEvent(const UAkAudioEvent* AkEvent, int32 PositionMs, bool bSeekToNearestMarker = false, int32 PlayingId = 0)
	{
		LastSeekPositionMs = PositionMs;
	}
	int32 GetLastSeekPositionMs() const { return LastSeekPositionMs; }

	/** Returns each event posted since the last Stop once, the latest last. */
	const TArray<TObjectPtr<UAkAudioEvent>>& GetActiveEvents() const { return ActiveEvents; }
	const TMap<FName, float>& GetParameters() const { return Parameters; }

	/** Makes the component sound from several places at once. They are only stored. */
	void SetMultiplePositions(const TArray<FVector>& InPositions, AkMultiPositionType Type)
	{
		Positions = InPositions;
		MultiPositionType = Type;
	}
	const TArray<FVector>& GetMultiplePositions() const { return Positions; }
	/** Moves the sound to the component's place. The shell has nothing to do here, because it reads the place when it is asked for it. */
	virtual void UpdateGameObjectPosition() {}
	AkMultiPositionType GetMultiPositionType() const { return MultiPositionType; }

private:
	void DestroyIfSilent();

	TArray<FVector> Positions;
	AkMultiPositionType MultiPositionType = AkMultiPositionType::SingleSource;

	UPROPERTY(Transient)
	TArray<TObjectPtr<UAkAudioEvent>> ActiveEvents;
	TArray<int32> ActivePlayingIDs; // One for each active event.

	TMap<FName, float> Parameters;
	TMap<FName, FName> NamedSwitches;
	int32 LastSeekPositionMs = 0;
	bool bAutoDestroy = false;
	FTimerHandle AutoDestroyTimer;
};
