/*
 * Each notification appends a short word or number and a space to one string, so that a test can
 * compare the kind, order and number of calls in a single text. Take hands out that text and
 * starts a new one, so a Take whose result is ignored drops everything written before it.
 */
#pragma once

#include "Equipment/KRBoomboxListenerInterface.h"
#include "MusicListener.generated.h"

/** Writes down what a music player tells it. */
UCLASS()
class UMusicListener : public UObject, public IKRBoomboxListenerInterface
{
	GENERATED_BODY()

public:
	virtual void AudioVolumeChanged_Implementation(float Volume) override { Calls += FString::Printf(TEXT("volume %g "), Volume); }
	virtual void BoomBoxModeChanged_Implementation(EBoomBoxMode NewMode) override { Calls += FString::Printf(TEXT("mode %d "), int32(NewMode)); }
	virtual void CurrentSongChanged_Implementation(const FSongData& Song, int32 Index) override { Calls += FString::Printf(TEXT("song %d "), Index); }
	virtual void CurrentTapeChanged_Implementation(TSubclassOf<UKRTapeData> Tape) override { Calls += Tape ? TEXT("tape ") : TEXT("empty "); }
	virtual void PlaybackPositionUpdate_Implementation(float Position, float Duration) override
	{
		/* Both numbers are rounded to whole ones, so that small differences in tick length do not
		   show. */
		Calls += FString::Printf(TEXT("%.0f/%.0f "), Position, Duration);
	}
	virtual void PlaybackStateChanged_Implementation(int32 State) override { Calls += FString::Printf(TEXT("state %d "), State); }
	virtual void RepeatModeChanged_Implementation(EBoomBoxRepeatMode Mode) override { Calls += FString::Printf(TEXT("repeat %d "), int32(Mode)); }

	/** Returns what has been written since the last call. */
	FString Take()
	{
		const FString Result = Calls.TrimEnd();
		Calls.Empty();
		return Result;
	}

private:
	FString Calls;
};
