/*
 * Moves a position in seconds along a sequence and broadcasts the changes of its status.
 * InitializePlayer has to set the length and the settings first; after that, Update moves the
 * position, but only while the status is Playing.
 */
#include "MovieSceneSequencePlayer.h"

void UMovieSceneSequencePlayer::InitializePlayer(float InDurationSeconds, FFrameRate InRate, const FMovieSceneSequencePlaybackSettings& InSettings)
{
	Duration = InDurationSeconds;
	Rate = InRate;
	Settings = InSettings;
	Position = FMath::Clamp<double>(Settings.StartTime, 0.0, Duration);
	if (Settings.bAutoPlay)
	{
		Play();
	}
}

void UMovieSceneSequencePlayer::Play()
{
	if (Status != EStatus::Playing)
	{
		// A player that was paused at its end starts over, as it would otherwise finish again in
		// the next Update.
		if (Position >= Duration)
		{
			Position = 0.0;
		}
		Status = EStatus::Playing;
		OnPlay.Broadcast();
	}
}

void UMovieSceneSequencePlayer::Pause()
{
	if (Status == EStatus::Playing)
	{
		Status = EStatus::Paused;
		OnPause.Broadcast();
	}
}

void UMovieSceneSequencePlayer::Stop()
{
	const bool bWasStopped = Status == EStatus::Stopped;
	Status = EStatus::Stopped;
	Position = 0.0;
	NumLoopsDone = 0;
	if (!bWasStopped)
	{
		OnStop.Broadcast();
	}
}

void UMovieSceneSequencePlayer::SetPlaybackPosition(FMovieSceneSequencePlaybackParams PlaybackParams)
{
	Position = FMath::Clamp<double>(PlaybackParams.Time, 0.0, Duration);
}

FQualifiedFrameTime UMovieSceneSequencePlayer::GetCurrentTime() const { return FQualifiedFrameTime(Rate.AsFrameTime(Position), Rate); }

FQualifiedFrameTime UMovieSceneSequencePlayer::GetDuration() const { return FQualifiedFrameTime(Rate.AsFrameTime(Duration), Rate); }

void UMovieSceneSequencePlayer::Update(float DeltaSeconds)
{
	if (Status != EStatus::Playing)
	{
		return;
	}
	Position += DeltaSeconds * Settings.PlayRate;
	// With a length of 10, a position of 23 and one repetition, this leaves 13, which is then cut
	// to 10 and ends the playback. Without the check for a positive length, endless repetition of
	// an empty sequence would never leave the loop.
	while (Position >= Duration && Duration > 0.0 && (Settings.LoopCount.Value < 0 || NumLoopsDone < Settings.LoopCount.Value))
	{
		Position -= Duration;
		++NumLoopsDone;
	}
	if (Position >= Duration)
	{
		Position = Duration;
		NumLoopsDone = 0;
		Status = Settings.bPauseAtEnd ? EStatus::Paused : EStatus::Stopped;
		if (Settings.bPauseAtEnd)
		{
			OnPause.Broadcast();
		}
		else
		{
			OnStop.Broadcast();
		}
		OnFinished.Broadcast();
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(MovieSceneSequencePlayer)
