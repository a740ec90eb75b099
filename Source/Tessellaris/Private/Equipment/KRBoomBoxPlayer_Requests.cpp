/*
 * Takes the requests of players and turns them into changes that the server spreads by multicast.
 * With authority a method acts directly; on a client it passes the request to the remote call
 * object of the character's controller, whose server function calls the same method again on the
 * server. Methods ending in Now change the state at once, while the Begin methods start a sequence
 * on the machines that the multicast reaches. A tape change spans both: BeginChangeTapeSequence
 * stores mNextTape, and LoadTapeNow inserts it later.
 */
#include "Animation/AnimInstance.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "EngineDefines.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "Equipment/KRBoomBoxRemoteCallObject.h"
#include "Equipment/KRBoomboxListenerInterface.h"
#include "Equipment/KREquipmentBoomBox.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "KRFiniteNumbers.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"

void AKRBoomBoxPlayer::LogIgnoredInteraction( const TCHAR* operation )
{
	UE_LOG( LogFactory, Warning, TEXT( "%s: Non locally controlled client BoomBox interaction ignored" ), operation );
}

// Returns null for an invalid character as well as for one without a controller. Callers rely on
// this: a result that is not null means that the character may be dereferenced.
UKRBoomBoxRemoteCallObject* AKRBoomBoxPlayer::FindRemoteCalls( const AKRCharacterPlayer* character )
{
	const AKRPlayerController* const Controller = IsValid( character ) ? character->GetKRPlayerController() : nullptr;
	return Controller ? Controller->GetRemoteCallObjectOfClass<UKRBoomBoxRemoteCallObject>() : nullptr;
}

// Sequences run on several machines, each with its own copy of the character. Letting just the
// locally controlled one through keeps a single action from reaching the server several times.
UKRBoomBoxRemoteCallObject* AKRBoomBoxPlayer::FindLocalRemoteCalls( const AKRCharacterPlayer* character, const TCHAR* operation ) const
{
	if( !IsValid( character ) || !character->IsLocallyControlled() )
	{
		LogIgnoredInteraction( operation );
		return nullptr;
	}
	return FindRemoteCalls( character );
}

// ---------------------------------------------------------------------------------------------------------------------
// Requests that take effect at once

void AKRBoomBoxPlayer::LoadTapeNow( AKRCharacterPlayer* character )
{
	if( HasAuthority() )
	{
		// Inserts the tape that the server itself remembered in BeginChangeTapeSequence; the
		// request carries none.
		InsertTape( mNextTape );
	}
	else if( UKRBoomBoxRemoteCallObject* const RemoteCalls = FindLocalRemoteCalls( character, TEXT( "LoadTapeNow" ) ) )
	{
		RemoteCalls->Server_LoadTapeNow( this );
	}
}

void AKRBoomBoxPlayer::EjectTapeNow( AKRCharacterPlayer* character )
{
	if( HasAuthority() )
	{
		InsertTape( nullptr );
	}
	else if( UKRBoomBoxRemoteCallObject* const RemoteCalls = FindLocalRemoteCalls( character, TEXT( "EjectTapeNow" ) ) )
	{
		RemoteCalls->Server_EjectTapeNow( this );
	}
}

// Puts in a tape, or takes it out when given null. The new tape starts at song 0, offset 0 and
// with playback disabled, because the old index and offset belong to another playlist.
void AKRBoomBoxPlayer::InsertTape( TSubclassOf<UKRTapeData> tape )
{
	FBoomBoxPlayerState State = mState;
	State.mCurrentTape = tape;
	State.mCurrentSongIx = State.mSongOffsetMS = 0;
	State.SetFlag( EBoomBoxPlaybackStateBitfield::PlaybackEnabled, false );
	Multicast_ApplyState( State );
}

void AKRBoomBoxPlayer::PlayNow( AKRCharacterPlayer* character )
{
	if( HasAuthority() )
	{
		// Does nothing if playback is already enabled, so a repeated request does not make the
		// song restart.
		SendPlaybackStateFlag( EBoomBoxPlaybackStateBitfield::PlaybackEnabled, true );
	}
	else if( UKRBoomBoxRemoteCallObject* const RemoteCalls = FindLocalRemoteCalls( character, TEXT( "PlayNow" ) ) )
	{
		RemoteCalls->Server_PlayNow( this );
	}
}

void AKRBoomBoxPlayer::StopNow( AKRCharacterPlayer* character )
{
	if( HasAuthority() )
	{
		SendPlaybackStateFlag( EBoomBoxPlaybackStateBitfield::PlaybackEnabled, false );
	}
	else if( UKRBoomBoxRemoteCallObject* const RemoteCalls = FindLocalRemoteCalls( character, TEXT( "StopNow" ) ) )
	{
		RemoteCalls->Server_StopNow( this );
	}
}

void AKRBoomBoxPlayer::NextNow( AKRCharacterPlayer* character )
{
	if( HasAuthority() )
	{
		SkipSongs( 1 );
	}
	else if( UKRBoomBoxRemoteCallObject* const RemoteCalls = FindLocalRemoteCalls( character, TEXT( "NextNow" ) ) )
	{
		RemoteCalls->Server_NextNow( this );
	}
}

void AKRBoomBoxPlayer::PrevNow( AKRCharacterPlayer* character )
{
	if( HasAuthority() )
	{
		SkipSongs( -1 );
	}
	else if( UKRBoomBoxRemoteCallObject* const RemoteCalls = FindLocalRemoteCalls( character, TEXT( "PrevNow" ) ) )
	{
		RemoteCalls->Server_PrevNow( this );
	}
}

// Moves by num songs and wraps at both ends. The added NumSongs keeps the dividend from going
// negative: with 5 songs, going back from 0 gives ( 0 - 1 + 5 ) % 5 = 4, and going on from 4 gives
// ( 4 + 1 + 5 ) % 5 = 0. A stored index of 9 counts as 4. The flags are kept, so a playing tape
// goes on playing. An empty playlist changes nothing.
void AKRBoomBoxPlayer::SkipSongs( int32 num )
{
	const int32 NumSongs = UKRTapeData::GetPlaylist( mState.mCurrentTape ).Num();
	if( NumSongs > 0 )
	{
		FBoomBoxPlayerState State = mState;
		// A saved index may lie outside the playlist.
		State.mCurrentSongIx = ( FMath::Clamp( State.mCurrentSongIx, 0, NumSongs - 1 ) + num + NumSongs ) % NumSongs;
		State.mSongOffsetMS = 0;
		Multicast_ApplyState( State );
	}
}

void AKRBoomBoxPlayer::TogglePlaybackNow( AKRCharacterPlayer* character )
{
	// Tested before the branch, so that an ignored call is logged once under its own name and not
	// as PlayNow or StopNow.
	if( !HasAuthority() && !FindLocalRemoteCalls( character, TEXT( "TogglePlaybackNow" ) ) )
	{
		return;
	}
	// A client decides by its own copy of the state and sends an explicit play or stop. Two
	// toggles that cross on the way therefore cannot cancel each other on the server.
	if( IsPlaybackEnabled() )
	{
		StopNow( character );
	}
	else
	{
		PlayNow( character );
	}
}

void AKRBoomBoxPlayer::FireTurboBassNow( AKRCharacterPlayer* character )
{
	// Has no branch for authority: a host also goes through the remote call object, whose server
	// function runs in place there and adds damage and impulses to the multicast effects.
	UKRBoomBoxRemoteCallObject* const RemoteCalls = FindRemoteCalls( character );
	if( RemoteCalls && character->IsLocallyControlled() )
	{
		RemoteCalls->Server_FireTurboBassNow( this );
	}
}

void AKRBoomBoxPlayer::SetVolumeNormalized( float volume, AKRCharacterPlayer* character )
{
	// Clamping is no defence against NaN, so such a volume is dropped before it can reach the
	// other machines.
	if( !AreNumbersFinite( volume ) )
	{
		return;
	}
	if( HasAuthority() )
	{
		Multicast_SetAudioVolume( FMath::Clamp( volume, 0.f, 1.f ) );
	}
	else if( UKRBoomBoxRemoteCallObject* const RemoteCalls = FindRemoteCalls( character ) )
	{
		// Sent as it is; the server clamps it when this method runs there.
		RemoteCalls->Server_SetVolumeNormalized( this, volume );
	}
}

void AKRBoomBoxPlayer::SetRepeatMode( EBoomBoxRepeatMode repeatMode, AKRCharacterPlayer* character )
{
	// The mode may have come over the network as a number beyond the last enumerator, which is
	// refused here.
	if( repeatMode == mRepeatMode || repeatMode > EBoomBoxRepeatMode::RepeatSong )
	{
		return;
	}
	if( HasAuthority() )
	{
		mRepeatMode = repeatMode;
		FlushItemState();
		// The engine calls a C++ OnRep function just on clients, so the server has to call it to
		// inform its own listeners.
		OnRep_RepeatMode();
	}
	else if( UKRBoomBoxRemoteCallObject* const RemoteCalls = FindRemoteCalls( character ) )
	{
		RemoteCalls->Server_SetRepeatMode( this, repeatMode );
	}
}

void AKRBoomBoxPlayer::OnRep_RepeatMode()
{
	NotifyListeners( [ this ]( UObject* listener ) { IKRBoomboxListenerInterface::Execute_RepeatModeChanged( listener, mRepeatMode ); } );
}

// Runs on the server too, so the server changes its own state by the same path as the clients.
void AKRBoomBoxPlayer::Multicast_ApplyState_Implementation( const FBoomBoxPlayerState& boomBoxState ) { ApplyStateLocally( boomBoxState ); }

void AKRBoomBoxPlayer::Multicast_SetAudioVolume_Implementation( float normalizedVolume ) { SetAudioVolumeLocally( normalizedVolume, true ); }

// ---------------------------------------------------------------------------------------------------------------------
// Putting down

void AKRBoomBoxPlayer::PutDown( const FTransform& transform )
{
	// The instigator is the carrier. Multicast_PutDown clears it, so a second request for a player
	// already put down ends here.
	AKRCharacterPlayer* const Carrier = Cast<AKRCharacterPlayer>( GetInstigator() );
	if( !IsValid( Carrier ) || !AreNumbersFinite( transform ) )
	{
		return;
	}
	const bool IsLocalCarrier = Carrier->IsLocallyControlled();
	if( HasAuthority() )
	{
		UKRInventoryComponentEquipment* const Slots = IsValid( mEquipmentActor ) ? Carrier->GetEquipmentSlot( mEquipmentActor->mEquipmentSlot ) : nullptr;
		// Looked up before the multicast, which sets mEquipmentActor to null. Equipment that is in
		// no slot cannot be put down.
		const int32 Index = Slots ? Slots->FindSlotForSlottedInEquipment( mEquipmentActor ) : INDEX_NONE;
		if( Index == INDEX_NONE )
		{
			return;
		}
		// A client may have sent this transform.
		Multicast_PutDown( FTransform( transform.GetRotation().GetNormalized(), transform.GetLocation().BoundToCube( HALF_WORLD_MAX ) ) );
		// The multicast has already run on the server by now, so the equipment actor was told to
		// release this player before its item leaves the slot. In the opposite order the item
		// would go while the two were still connected.
		Slots->RemoveAllFromIndex( Index );
	}
	else
	{
		UKRBoomBoxRemoteCallObject* const RemoteCalls = IsLocalCarrier ? FindRemoteCalls( Carrier ) : nullptr;
		if( !RemoteCalls )
		{
			return;
		}
		// The transform goes out unchanged; the server normalizes the rotation and bounds the
		// location.
		RemoteCalls->Server_PutBoomBoxDown( this, transform );
	}
	if( IsLocalCarrier )
	{
		// A client gets here without waiting for the server's answer.
		RestoreThirdPersonMaterials();
	}
}

void AKRBoomBoxPlayer::Multicast_PutDown_Implementation( const FTransform& transform )
{
	if( IsValid( mEquipmentActor ) )
	{
		// Must happen while mEquipmentActor still points to the actor, hence before it is cleared.
		mEquipmentActor->ReleaseBoomBoxPlayer();
	}
	mEquipmentActor = nullptr;
	StopCameraShakesOfLocalHolder();
	SetMode( EBoomBoxMode::Static );
	SetInstigator( nullptr );
	SetActorTransform( transform );
	StopMontages();
}

// ---------------------------------------------------------------------------------------------------------------------
// Sequences

void AKRBoomBoxPlayer::BeginChangeTapeSequence( TSubclassOf<UKRTapeData> newTape, AKRCharacterPlayer* character )
{
	if( !HasAuthority() )
	{
		if( UKRBoomBoxRemoteCallObject* const RemoteCalls = FindRemoteCalls( character ) )
		{
			RemoteCalls->Server_BeginChangeTapeSequence( this, newTape );
		}
		return;
	}
	// Stored before the comparison below, so that asking for the tape already inside also replaces
	// an earlier choice that is still waiting for LoadTapeNow.
	mNextTape = newTape;
	if( mState.mCurrentTape == newTape )
	{
		return;
	}
	// A tape that is already inside has to come out first, which calls for a different sequence
	// than loading into an empty player.
	if( mState.mCurrentTape )
	{
		Multicast_BeginSwitchTapeSequence( newTape, character );
	}
	else
	{
		Multicast_BeginLoadTapeSequence( newTape, character );
	}
}

void AKRBoomBoxPlayer::BeginPlaySequence( AKRCharacterPlayer* character )
{
	if( !HasAuthority() )
	{
		UKRBoomBoxRemoteCallObject* const RemoteCalls = FindRemoteCalls( character );
		// The character is dereferenced just after FindRemoteCalls has returned an object, which
		// it does not do for an invalid character.
		if( RemoteCalls && character->IsLocallyControlled() )
		{
			RemoteCalls->Server_BeginPlaySequence( this );
		}
	}
	else if( mState.mCurrentTape )
	{
		// Without a tape there is nothing to play, so the request ends on the server and no
		// sequence starts.
		Multicast_BeginPlaySequence( character );
	}
}

void AKRBoomBoxPlayer::BeginStopSequence( AKRCharacterPlayer* character )
{
	if( HasAuthority() )
	{
		Multicast_BeginStopSequence( character );
	}
	else if( UKRBoomBoxRemoteCallObject* const RemoteCalls = FindRemoteCalls( character ) )
	{
		RemoteCalls->Server_BeginStopSequence( this );
	}
}

void AKRBoomBoxPlayer::BeginNextSongSequence( AKRCharacterPlayer* character )
{
	if( HasAuthority() )
	{
		Multicast_BeginNextSongSequence( character );
	}
	else if( UKRBoomBoxRemoteCallObject* const RemoteCalls = FindRemoteCalls( character ) )
	{
		RemoteCalls->Server_BeginNextSongSequence( this );
	}
}

void AKRBoomBoxPlayer::BeginPreviousSongSequence( AKRCharacterPlayer* character )
{
	if( HasAuthority() )
	{
		Multicast_BeginPreviousSongSequence( character );
	}
	else if( UKRBoomBoxRemoteCallObject* const RemoteCalls = FindRemoteCalls( character ) )
	{
		RemoteCalls->Server_BeginPreviousSongSequence( this );
	}
}

void AKRBoomBoxPlayer::BeginTurboBassSequence( AKRCharacterPlayer* character )
{
	const UAnimInstance* const Animation = mMesh->GetAnimInstance();
	// Applies on the client and again on the server, so a montage that runs on either side blocks
	// the request.
	if( Animation && Animation->IsAnyMontagePlaying() )
	{
		return;
	}
	if( !HasAuthority() )
	{
		UKRBoomBoxRemoteCallObject* const RemoteCalls = FindRemoteCalls( character );
		if( RemoteCalls && character->IsLocallyControlled() )
		{
			RemoteCalls->Server_BeginTurboBassSequence( this );
		}
	}
	else if( CanFireTurboBass() )
	{
		Multicast_BeginTurboBassSequence( character );
	}
}

void AKRBoomBoxPlayer::Multicast_BeginLoadTapeSequence_Implementation( TSubclassOf<UKRTapeData> newTape, AKRCharacterPlayer* instigatorPlayer )
{
	// Clients learn the chosen tape here, before the sequence that shows it begins.
	mNextTape = newTape;
	PlayLoadTapeSequence( instigatorPlayer );
}

void AKRBoomBoxPlayer::Multicast_BeginSwitchTapeSequence_Implementation( TSubclassOf<UKRTapeData> newTape, AKRCharacterPlayer* instigatorPlayer )
{
	mNextTape = newTape;
	PlaySwitchTapeSequence( instigatorPlayer );
}

void AKRBoomBoxPlayer::Multicast_BeginPlaySequence_Implementation( AKRCharacterPlayer* instigatorPlayer ) { PlayPlaySequence( instigatorPlayer ); }

void AKRBoomBoxPlayer::Multicast_BeginStopSequence_Implementation( AKRCharacterPlayer* instigatorPlayer ) { PlayStopSequence( instigatorPlayer ); }

void AKRBoomBoxPlayer::Multicast_BeginNextSongSequence_Implementation( AKRCharacterPlayer* instigatorPlayer ) { PlayNextSongSequence( instigatorPlayer ); }

void AKRBoomBoxPlayer::Multicast_BeginPreviousSongSequence_Implementation( AKRCharacterPlayer* instigatorPlayer ) { PlayPrevSongSequence( instigatorPlayer ); }

void AKRBoomBoxPlayer::Multicast_BeginTurboBassSequence_Implementation( AKRCharacterPlayer* instigatorPlayer ) { PlayTurboBassSequence( instigatorPlayer ); }

// Plays the effects and nothing more. Noise, damage and impulses come from
// ApplyTurboBassGameplayEffects on the server.
void AKRBoomBoxPlayer::Multicast_FireTurboBassNow_Implementation( AKRCharacterPlayer* character ) { PlayTurboBassEffects( character ); }
