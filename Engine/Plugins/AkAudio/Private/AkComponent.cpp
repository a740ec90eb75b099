/*
 * Keeps track of the events that a sound component plays and of its parameter values. ActiveEvents
 * and ActivePlayingIDs are parallel arrays, so each change must touch both at the same index. A
 * component with auto destroy removes itself by one timer, which PostAkEvent sets to the length of
 * the event and DestroyIfSilent shortens to the next tick once nothing is left.
 */
#include "AkComponent.h"

#include "AkAudioEvent.h"
#include "AkRtpc.h"
#include "AkSwitchValue.h"
#include "Engine/World.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AkAudioEvent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AkComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AkRtpc)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AkSwitchValue)

int32 UAkComponent::PostAkEvent(UAkAudioEvent* AkEvent, int32 CallbackMask)
{
	if (!AkEvent)
	{
		return 0;
	}
	// Counts over all components and starts at 1, which leaves 0 free to mean that nothing was
	// posted.
	static int32 LastPlayingId = 0;
	// Posting an event again replaces its entry, so an event is listed only once and only its
	// latest ID can stop it.
	if (const int32 Index = ActiveEvents.Find(AkEvent); Index != INDEX_NONE)
	{
		ActiveEvents.RemoveAt(Index);
		ActivePlayingIDs.RemoveAt(Index);
	}
	ActiveEvents.Add(AkEvent);
	ActivePlayingIDs.Add(++LastPlayingId);
	if (bAutoDestroy && GetWorld())
	{
		// Reusing the handle replaces a timer that is still running. The lower limit matters
		// because a rate of zero would clear the timer instead of setting it.
		GetWorld()->GetTimerManager().SetTimer(
			AutoDestroyTimer, FTimerDelegate::CreateWeakLambda(this, [this] { DestroyComponent(); }), FMath::Max(AkEvent->MaximumDuration, 0.01f), false);
	}
	return LastPlayingId;
}

void UAkComponent::Stop()
{
	ActiveEvents.Reset();
	ActivePlayingIDs.Reset();
	DestroyIfSilent();
}

void UAkComponent::StopActiveEvent(UAkAudioEvent* AkEvent, int32 PlayingID)
{
	const int32 Index = ActiveEvents.Find(AkEvent);
	// An ID of 0 stops the event whatever its ID is.
	if (Index != INDEX_NONE && (PlayingID == 0 || ActivePlayingIDs[Index] == PlayingID))
	{
		ActiveEvents.RemoveAt(Index);
		ActivePlayingIDs.RemoveAt(Index);
		DestroyIfSilent();
	}
}

void UAkComponent::DestroyIfSilent()
{
	// Only a component that has played something waits for its end. An event that is posted before the next frame replaces the timer.
	if (bAutoDestroy && ActiveEvents.IsEmpty() && AutoDestroyTimer.IsValid() && GetWorld())
	{
		// Without this, the old timer would run on, as the next line overwrites its only handle.
		GetWorld()->GetTimerManager().ClearTimer(AutoDestroyTimer);
		AutoDestroyTimer = GetWorld()->GetTimerManager().SetTimerForNextTick(FTimerDelegate::CreateWeakLambda(this, [this] { DestroyComponent(); }));
	}
}

int32 UAkComponent::PostAkEvent(UAkAudioEvent* AkEvent, int32 CallbackMask, const FOnAkPostEventCallback& PostEventCallback)
{
	const int32 PlayingId = PostAkEvent(AkEvent, CallbackMask);
	const bool bTellsEnd = CallbackMask & (1 << static_cast<int32>(EAkCallbackType::EndOfEvent));
	if (PlayingId != 0 && bTellsEnd && PostEventCallback.IsBound() && GetWorld())
	{
		// The timer belongs to the world and not to the component, which may destroy itself at the same moment.
		FTimerHandle Handle;
		// The end is derived from MaximumDuration at the time of posting.
		GetWorld()->GetTimerManager().SetTimer(Handle,
			FTimerDelegate::CreateLambda(
				[PostEventCallback, PlayingId]
				{
					// Created only when the timer fires, so nothing has to protect it from garbage
					// collection while waiting.
					UAkEventCallbackInfo* const Info = NewObject<UAkEventCallbackInfo>();
					Info->PlayingID = PlayingId;
					PostEventCallback.ExecuteIfBound(EAkCallbackType::EndOfEvent, Info);
				}),
			FMath::Max(AkEvent->MaximumDuration, 0.01f), false);
	}
	return PlayingId;
}

void UAkComponent::SetRTPCValue(const UAkRtpc* RTPCValue, float Value, int32 InterpolationTimeMs, const FString& RTPC)
{
	SetRTPCValue(RTPCValue ? RTPCValue->GetFName() : FName(*RTPC), Value, InterpolationTimeMs);
}

void UAkComponent::GetRTPCValue(
	const UAkRtpc* RTPCValue, ERTPCValueType InputValueType, float& Value, ERTPCValueType& OutputValueType, const FString& RTPC, int32 PlayingID) const
{
	// The asset takes precedence over the name in RTPC. A value set on this component wins, then
	// the default of the asset, then 0, and OutputValueType tells whether it was the component's
	// own.
	const float* const Own = Parameters.Find(RTPCValue ? RTPCValue->GetFName() : FName(*RTPC));
	Value = Own ? *Own : RTPCValue ? RTPCValue->DefaultValue : 0.f;
	OutputValueType = Own ? ERTPCValueType::GameObject : ERTPCValueType::Default;
}

int32 UAkAudioEvent::PostOnGameObjectID(AkGameObjectID InGameObjectID, const FOnAkPostEventCallback& PostEventCallback, int32 CallbackMask)
{
	IWwiseSoundEngineAPI* const SoundEngine = IWwiseSoundEngineAPI::Get();
	return SoundEngine ? SoundEngine->PostEvent(GetFName(), InGameObjectID) : 0;
}
