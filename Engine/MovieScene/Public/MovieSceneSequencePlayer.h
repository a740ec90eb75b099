#pragma once

#include "CoreMinimal.h"
#include "Misc/QualifiedFrameTime.h"
#include "UObject/Object.h"
#include "UObject/ScriptDelegates.h"
#include "MovieSceneSequencePlayer.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE(FOnMovieSceneSequencePlayerEvent);

UENUM(BlueprintType)
enum class EUpdatePositionMethod : uint8
{
	Play, // acts as if the sequence had been played up to the new position
	Jump,
	Scrub,
};

/** The number of repetitions of a sequence; -1 repeats it forever. */
USTRUCT(BlueprintType)
struct FMovieSceneSequenceLoopCount
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Playback)
	int32 Value = 0;
};

/** The settings with which a sequence is played. */
USTRUCT(BlueprintType)
struct FMovieSceneSequencePlaybackSettings
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Playback)
	uint8 bAutoPlay : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Playback)
	uint8 bPauseAtEnd : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Playback)
	FMovieSceneSequenceLoopCount LoopCount;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Playback)
	float PlayRate = 1.f;

	/** The position at which it starts, in seconds. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Playback)
	float StartTime = 0.f;

	FMovieSceneSequencePlaybackSettings()
		: bAutoPlay(false)
		, bPauseAtEnd(false)
	{}
};

/** The position to which SetPlaybackPosition moves. */
USTRUCT(BlueprintType)
struct FMovieSceneSequencePlaybackParams
{
	GENERATED_BODY()

	/** The position in seconds. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Playback)
	float Time = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Playback)
	EUpdatePositionMethod UpdateMethod = EUpdatePositionMethod::Play;

	FMovieSceneSequencePlaybackParams() = default;
	FMovieSceneSequencePlaybackParams(float InTime, EUpdatePositionMethod InUpdateMethod)
		: Time(InTime)
		, UpdateMethod(InUpdateMethod)
	{}
};

/** Advances the position of a sequence, and broadcasts when it ends. It shows nothing. */
UCLASS(Abstract, BlueprintType)
class MOVIESCENE_API UMovieSceneSequencePlayer : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(BlueprintAssignable, Category="Sequencer|Player")
	FOnMovieSceneSequencePlayerEvent OnPlay;

	UPROPERTY(BlueprintAssignable, Category="Sequencer|Player")
	FOnMovieSceneSequencePlayerEvent OnStop;

	UPROPERTY(BlueprintAssignable, Category="Sequencer|Player")
	FOnMovieSceneSequencePlayerEvent OnPause;

	/** Broadcast when the sequence has reached its end, but not when it is stopped. */
	UPROPERTY(BlueprintAssignable, Category="Sequencer|Player")
	FOnMovieSceneSequencePlayerEvent OnFinished;

	UFUNCTION(BlueprintCallable, Category="Sequencer|Player")
	void Play();
	UFUNCTION(BlueprintCallable, Category="Sequencer|Player")
	void Pause();
	/** Stops the sequence, and returns to its start. */
	UFUNCTION(BlueprintCallable, Category="Sequencer|Player")
	void Stop();
	void SetPlaybackPosition(FMovieSceneSequencePlaybackParams PlaybackParams);
	void SetPlayRate(float NewPlayRate) { Settings.PlayRate = NewPlayRate; }

	bool IsPlaying() const { return Status == EStatus::Playing; }
	bool IsPaused() const { return Status == EStatus::Paused; }
	FQualifiedFrameTime GetCurrentTime() const;
	FQualifiedFrameTime GetDuration() const;

	void Update(float DeltaSeconds);

protected:
	void InitializePlayer(float InDurationSeconds, FFrameRate InRate, const FMovieSceneSequencePlaybackSettings& InSettings);

private:
	enum class EStatus : uint8
	{
		Stopped,
		Playing,
		Paused,
	};

	FMovieSceneSequencePlaybackSettings Settings;
	FFrameRate Rate = FFrameRate(30, 1);
	double Duration = 0.0;
	double Position = 0.0;
	int32 NumLoopsDone = 0;
	EStatus Status = EStatus::Stopped;
};
