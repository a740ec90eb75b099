/*
 * Keeps the tape, song, offset, flags and volume of a music player in mState, plays that state
 * through Wwise and reports it to listeners. A new state enters through ApplyStateLocally, which
 * stops the old sound, takes the state over, restarts playback if the flags allow it and then
 * notifies. mSongTimer runs alongside the sound and also where no sound is posted, as on a
 * dedicated server. The stored offset goes stale while a song runs, so code that needs the
 * position calls FetchCurrentSongOffsetMS first. When a song ends, the server chooses what follows
 * and multicasts it, while a client just stops at the end.
 */
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "AkRtpc.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "Equipment/KRBoomboxListenerInterface.h"
#include "Equipment/KRTimerOrNextTick.h"
#include "KRLogCategories.h"
#include "Wwise/API/WwiseSoundEngineAPI.h"

/** Returns seconds; 0 for a song without a sound. */
static float GetSongLength( const FSongData& song ) { return song.Song ? FMath::Max( song.Song->MaximumDuration, 0.f ) : 0.f; }

// ---------------------------------------------------------------------------------------------------------------------
// The state

FBoomBoxPlayerState AKRBoomBoxPlayer::GetState()
{
	// The offset in mState dates from the last fetch, so it is refreshed before the copy is handed
	// out.
	FetchCurrentSongOffsetMS();
	return mState;
}

void AKRBoomBoxPlayer::ApplyStateLocally( FBoomBoxPlayerState state )
{
	// Has to come before mState is replaced: stopping writes the offset of the old song into
	// mState, which would otherwise overwrite the offset that has just arrived.
	StopPlayingNoNotify();
	if( state.mCurrentTape != mState.mCurrentTape )
	{
		LoadTapeTexture( state.mCurrentTape );
	}
	const int32 OldPlaybackState = mState.mPlaybackState;
	mState = state;
	// Runs before playback starts, so that the song begins at the new volume. Listeners are not
	// told here because FullyNotifyListeners sends the volume below.
	SetAudioVolumeLocally( state.mVolume, false );
	if( mState.HasFlag( EBoomBoxPlaybackStateBitfield::MayActuallyPlay ) )
	{
		// Reads the tape from mState, so the assignment above must already have happened.
		StartPlayingNoNotify( mState.mCurrentSongIx, mState.mSongOffsetMS );
	}
	else
	{
		StopCameraShakesOfLocalHolder();
	}
	if( mState.mPlaybackState != OldPlaybackState )
	{
		OnPlaybackStateChanged( mState.mPlaybackState );
	}
	FullyNotifyListeners();
	UpdateTickFunction();
}

void AKRBoomBoxPlayer::SetPlaybackStateFlag( EBoomBoxPlaybackStateBitfield flag, bool set )
{
	const int32 OldPlaybackState = mState.mPlaybackState;
	mState.SetFlag( flag, set );
	// Setting a flag to the value it already has leaves the bitfield equal, and then nobody is
	// notified.
	if( mState.mPlaybackState != OldPlaybackState )
	{
		OnPlaybackStateChanged( mState.mPlaybackState );
		NotifyListeners( [ this ]( UObject* listener ) { IKRBoomboxListenerInterface::Execute_PlaybackStateChanged( listener, mState.mPlaybackState ); } );
	}
}

void AKRBoomBoxPlayer::SendPlaybackStateFlag( EBoomBoxPlaybackStateBitfield flag, bool set )
{
	if( mState.HasFlag( flag ) != set )
	{
		// GetState brings the offset up to date. With a bare copy of mState, a song stopped after
		// 40 seconds could be sent with the offset at which it had started.
		FBoomBoxPlayerState State = GetState();
		State.SetFlag( flag, set );
		Multicast_ApplyState( State );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The song

FSongData AKRBoomBoxPlayer::GetCurrentSong() const
{
	if( !mState.mCurrentTape )
	{
		return FSongData();
	}
	const TArray<FSongData> Playlist = UKRTapeData::GetPlaylist( mState.mCurrentTape );
	if( !Playlist.IsValidIndex( mState.mCurrentSongIx ) )
	{
		UE_LOG( LogGame, Error, TEXT( "AKRBoomBoxPlayer::GetCurrentSong: Invalid current song index was found: %d - for tape %s" ), mState.mCurrentSongIx,
			*mState.mCurrentTape->GetName() );
		return FSongData();
	}
	return Playlist[ mState.mCurrentSongIx ];
}

// Starts the song timer and, except on a dedicated server, the sound. An invalid index or a song
// without length leaves everything stopped. The caller must have stopped the previous song, since
// mPlayingId is overwritten here.
void AKRBoomBoxPlayer::StartPlayingNoNotify( int32 songIndex, int32 offsetMS )
{
	const TArray<FSongData> Playlist = UKRTapeData::GetPlaylist( mState.mCurrentTape );
	if( !Playlist.IsValidIndex( songIndex ) )
	{
		return;
	}
	const float Length = GetSongLength( Playlist[ songIndex ] );
	if( Length <= 0.f )
	{
		// Such a song would end as soon as it starts, and a tape that has no other would go round forever.
		return;
	}
	// The timer gets what is left of the song: with a length of 180 s, an offset of 30000 leaves
	// 150 s. An offset of 200000 is clamped to 180000 and leaves 0 s.
	mSongStartOffsetMS = FMath::Clamp( offsetMS, 0, static_cast<int32>( Length * 1000.f ) );
	KRTimerOrNextTick::Set( mSongTimer, this, &AKRBoomBoxPlayer::OnSongTimer, Length - static_cast<float>( mSongStartOffsetMS ) / 1000.f );

	if( GetNetMode() != NM_DedicatedServer )
	{
		mPlayingSong = Playlist[ songIndex ].Song;
		// Without AK_EnableGetSourcePlayPosition the sound engine could not report the position
		// that ComputeSongOffsetMS asks for.
		mPlayingId = mAkComponent->PostAkEvent( mPlayingSong, AK_EnableGetSourcePlayPosition );
		mAkComponent->SeekOnEvent( mPlayingSong, mSongStartOffsetMS, false, mPlayingId );
	}
}

void AKRBoomBoxPlayer::StopPlayingNoNotify()
{
	if( GetWorldTimerManager().TimerExists( mSongTimer ) )
	{
		// The offset must be fetched while the timer and the playing id still exist. Afterwards
		// ComputeSongOffsetMS could only return the old stored value, and the position reached
		// would be lost.
		FetchCurrentSongOffsetMS();
		GetWorldTimerManager().ClearTimer( mSongTimer );
	}
	if( mPlayingId != 0 )
	{
		// mPlayingSong is set together with mPlayingId, so a nonzero id means that there is an
		// event to stop.
		mPlayingSong->ExecuteAction( AkActionOnEventType::Stop, this, mPlayingId, 0 );
		mPlayingSong = nullptr;
		mPlayingId = 0;
	}
}

// Tries three sources in turn: the position reported by the sound engine, the time elapsed on the
// song timer, and the stored offset when no song is running.
int32 AKRBoomBoxPlayer::ComputeSongOffsetMS() const
{
	const IWwiseSoundEngineAPI* const SoundEngine = IWwiseSoundEngineAPI::Get();
	int32 SourcePosition = 0;
	if( SoundEngine && mPlayingId != 0 && IsPlaybackEnabled() && SoundEngine->GetSourcePlayPosition( mPlayingId, &SourcePosition ) == AK_Success )
	{
		return SourcePosition;
	}
	const FTimerManager& Timers = GetWorldTimerManager();
	if( !Timers.TimerExists( mSongTimer ) )
	{
		return mState.mSongOffsetMS;
	}
	// The timer counts from the moment playback started, not from the start of the song: an offset
	// of 30000 and 12.5 s elapsed give 42500.
	return mSongStartOffsetMS + FMath::FloorToInt32( FMath::Max( Timers.GetTimerElapsed( mSongTimer ), 0.f ) * 1000.f );
}

void AKRBoomBoxPlayer::FetchCurrentSongOffsetMS()
{
	mState.mSongOffsetMS = ComputeSongOffsetMS();
	FlushItemState();
}

void AKRBoomBoxPlayer::GetCurrentPlaybackPosition( float& out_position, float& out_duration )
{
	out_position = out_duration = 0.f;
	if( mState.mCurrentTape )
	{
		FetchCurrentSongOffsetMS();
		out_duration = GetSongLength( GetCurrentSong() );
		// A position without a duration would mean nothing to a progress display, so both stay 0
		// for a song without length.
		out_position = out_duration > 0.f ? static_cast<float>( mState.mSongOffsetMS ) / 1000.f : 0.f;
	}
}

void AKRBoomBoxPlayer::SongFinished( EAkCallbackType callbackType, UAkCallbackInfo* callbackInfo )
{
	const int32 NumSongs = UKRTapeData::GetPlaylist( mState.mCurrentTape ).Num();
	StopPlayingNoNotify();
	// A client does not choose the next song. It rests at the end of this one with playback
	// disabled until a state from the server arrives.
	if( !IsOnServer() )
	{
		const float Length = GetSongLength( GetCurrentSong() );
		mState.mSongOffsetMS = static_cast<int32>( Length * 1000.f );
		SetPlaybackStateFlag( EBoomBoxPlaybackStateBitfield::PlaybackEnabled, false );
		NotifyListeners( [ Length ]( UObject* listener ) { IKRBoomboxListenerInterface::Execute_PlaybackPositionUpdate( listener, Length, Length ); } );
		return;
	}

	// Copied after the stop above, which still writes the offset of the finished song into mState.
	// The copy then starts again from 0.
	FBoomBoxPlayerState State = mState;
	State.mSongOffsetMS = 0;
	if( NumSongs == 0 )
	{
		State.mCurrentSongIx = 0;
		State.SetFlag( EBoomBoxPlaybackStateBitfield::PlaybackEnabled, false );
	}
	else if( mRepeatMode == EBoomBoxRepeatMode::NoRepeat && State.mCurrentSongIx + 1 >= NumSongs )
	{
		// The index stays on the last song, so pressing play again repeats that song from its
		// start.
		State.SetFlag( EBoomBoxPlaybackStateBitfield::PlaybackEnabled, false );
	}
	else if( mRepeatMode != EBoomBoxRepeatMode::RepeatSong )
	{
		// Wraps at the end of the tape: with 5 songs, index 4 goes to 0. RepeatSong skips this
		// branch and keeps its index.
		State.mCurrentSongIx = ( State.mCurrentSongIx + 1 ) % NumSongs;
	}
	Multicast_ApplyState( State );
}

// ---------------------------------------------------------------------------------------------------------------------
// The volume

float AKRBoomBoxPlayer::GetAudioVolume()
{
	if( mVolumeRtpc )
	{
		ERTPCValueType ValueType = ERTPCValueType::GameObject;
		// The value is written straight into mState.mVolume, so this getter also brings the stored
		// volume in line with the sound engine.
		mAkComponent->GetRTPCValue( mVolumeRtpc, ERTPCValueType::GameObject, mState.mVolume, ValueType, FString() );
	}
	return mState.mVolume;
}

void AKRBoomBoxPlayer::SetAudioVolumeLocally( float volume, bool notify )
{
	constexpr float SmallestChange = 1e-8f;
	// Compares with the value the sound engine holds, if there is an RTPC, and not just with the
	// stored one. That way ApplyStateLocally, which has already stored the new volume, still gets
	// it through to Wwise.
	if( !FMath::IsFinite( volume ) || FMath::Abs( GetAudioVolume() - volume ) <= SmallestChange )
	{
		return;
	}
	mState.mVolume = FMath::Clamp( volume, 0.f, 1.f );
	FlushItemState();
	if( mVolumeRtpc )
	{
		mAkComponent->SetRTPCValue( mVolumeRtpc, mState.mVolume, 0, FString() );
	}
	if( notify )
	{
		NotifyListeners( [ this ]( UObject* listener ) { IKRBoomboxListenerInterface::Execute_AudioVolumeChanged( listener, mState.mVolume ); } );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The listeners

void AKRBoomBoxPlayer::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	float Position, Duration;
	GetCurrentPlaybackPosition( Position, Duration );
	NotifyListeners( [ & ]( UObject* listener ) { IKRBoomboxListenerInterface::Execute_PlaybackPositionUpdate( listener, Position, Duration ); } );
	// Checked again on each tick, so that ticking ends once the last listener has been destroyed
	// without unregistering.
	UpdateTickFunction();
}

void AKRBoomBoxPlayer::RegisterStateListener( TScriptInterface<IKRBoomboxListenerInterface> stateListener )
{
	if( UObject* const Listener = stateListener.GetObject(); IsValid( Listener ) )
	{
		// Registering twice leaves one entry but sends the current values again, so a new listener
		// need not wait for the next change.
		mStateListeners.AddUnique( stateListener );
		float Position, Duration;
		GetCurrentPlaybackPosition( Position, Duration );
		IKRBoomboxListenerInterface::Execute_CurrentTapeChanged( Listener, mState.mCurrentTape );
		IKRBoomboxListenerInterface::Execute_CurrentSongChanged( Listener, GetCurrentSong(), mState.mCurrentSongIx );
		IKRBoomboxListenerInterface::Execute_PlaybackPositionUpdate( Listener, Position, Duration );
		IKRBoomboxListenerInterface::Execute_PlaybackStateChanged( Listener, mState.mPlaybackState );
		IKRBoomboxListenerInterface::Execute_AudioVolumeChanged( Listener, GetAudioVolume() );
	}
	UpdateTickFunction();
}

void AKRBoomBoxPlayer::UnregisterStateListener( TScriptInterface<IKRBoomboxListenerInterface> stateListener )
{
	mStateListeners.Remove( stateListener );
	UpdateTickFunction();
}

void AKRBoomBoxPlayer::SanitizeListeners()
{
	mStateListeners.RemoveAll( []( const TScriptInterface<IKRBoomboxListenerInterface>& listener ) { return !IsValid( listener.GetObject() ); } );
}

void AKRBoomBoxPlayer::UpdateTickFunction()
{
	SanitizeListeners();
	// Ticking serves the position updates, so it is switched off while nobody listens.
	SetActorTickEnabled( IsPlaybackAllowedByEquippedStatus() && !mStateListeners.IsEmpty() );
}

void AKRBoomBoxPlayer::NotifyListeners( TFunctionRef<void( UObject* )> notify )
{
	SanitizeListeners();
	// Walks over a copy because a listener may register or unregister during its call, which would
	// change the array under the loop. Validity is tested again because an earlier listener may
	// have destroyed a later one.
	for( const TScriptInterface<IKRBoomboxListenerInterface>& Listener : TArray<TScriptInterface<IKRBoomboxListenerInterface>>( mStateListeners ) )
	{
		if( IsValid( Listener.GetObject() ) )
		{
			notify( Listener.GetObject() );
		}
	}
}

void AKRBoomBoxPlayer::FullyNotifyListeners()
{
	// Comes before the early return, so the stored offset is refreshed even when nobody listens.
	FetchCurrentSongOffsetMS();
	if( mStateListeners.IsEmpty() )
	{
		return;
	}
	float Position, Duration;
	GetCurrentPlaybackPosition( Position, Duration );
	// Song, position and volume are read once, so that the listeners all receive the same values.
	const FSongData Song = GetCurrentSong();
	const float Volume = GetAudioVolume();
	NotifyListeners(
		[ & ]( UObject* listener )
		{
			IKRBoomboxListenerInterface::Execute_CurrentTapeChanged( listener, mState.mCurrentTape );
			IKRBoomboxListenerInterface::Execute_PlaybackStateChanged( listener, mState.mPlaybackState );
			IKRBoomboxListenerInterface::Execute_CurrentSongChanged( listener, Song, mState.mCurrentSongIx );
			IKRBoomboxListenerInterface::Execute_PlaybackPositionUpdate( listener, Position, Duration );
			IKRBoomboxListenerInterface::Execute_AudioVolumeChanged( listener, Volume );
		} );
}
