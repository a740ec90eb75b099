/*
 * Carries the requests of a client to the server and the state of a music player back to that
 * client. The server functions first check the player with IsInWorld and then call its method of
 * the same purpose, which takes its authority branch there and multicasts the result.
 * Synchronization is a round trip: the client sends its own time, the server returns it with the
 * state, and the client corrects the song offset by the estimated delay before applying it.
 */
#include "Equipment/KRBoomBoxRemoteCallObject.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Resources/KRTapeData.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBoomBoxRemoteCallObject )

void UKRBoomBoxRemoteCallObject::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRBoomBoxRemoteCallObject, mForceNetField_UKRBoomBoxRemoteCallObject );
}

// A reference sent by a client can arrive as null if the actor no longer exists on the server, and
// an actor that has not begun play is not ready for requests.
bool UKRBoomBoxRemoteCallObject::IsInWorld( const AKRBoomBoxPlayer* player ) { return IsValid( player ) && player->HasActorBegunPlay(); }

AKRCharacterPlayer* UKRBoomBoxRemoteCallObject::GetOwnerPawn() const
{
	const AKRPlayerController* const Controller = GetOwnerPlayerController();
	// The cast gives null while the controller has no pawn or possesses one of another class, so
	// the methods called with it must cope with null.
	return Controller ? Cast<AKRCharacterPlayer>( Controller->GetPawn() ) : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// The state of a music player

void UKRBoomBoxRemoteCallObject::SyncPlayerStateReqest( AKRBoomBoxPlayer* player )
{
	if( IsValid( player ) )
	{
		// The time is the client's own and comes back unchanged, so the clocks of client and
		// server need not agree.
		Server_SyncPlayerStateRequest( player, static_cast<float>( GetWorld()->GetTimeSeconds() ) );
	}
}

void UKRBoomBoxRemoteCallObject::Server_SyncPlayerStateRequest_Implementation( AKRBoomBoxPlayer* player, float clientTimestamp )
{
	if( IsInWorld( player ) )
	{
		// GetState refreshes the offset, so the answer holds the position at the moment of
		// sending.
		Client_SyncPlayerState( player, player->GetState(), clientTimestamp );
	}
}

void UKRBoomBoxRemoteCallObject::Client_SyncPlayerState_Implementation( AKRBoomBoxPlayer* player, const FBoomBoxPlayerState& state, float timestamp )
{
	constexpr float MaxRoundTrip = 1.f;
	if( !IsValid( player ) )
	{
		return;
	}
	const float RoundTrip = static_cast<float>( GetWorld()->GetTimeSeconds() ) - timestamp;
	// Written as a negated range so that NaN, for which both comparisons are false, is refused as
	// well. A negative time is refused too.
	if( !( RoundTrip >= 0.f && RoundTrip <= MaxRoundTrip ) )
	{
		UE_LOG( LogGame, Log, TEXT( "Boombox state synchronization roundtrip tooke more than %f seconds. Trying again." ), MaxRoundTrip );
		// Asks again with a new timestamp, since a long delay makes the estimate below too rough.
		// This repeats until an answer arrives in time.
		SyncPlayerStateReqest( player );
		return;
	}
	FBoomBoxPlayerState Current = state;
	// Half of the round trip stands for the way back from the server: 0.2 s adds 100 ms, so 42500
	// becomes 42600. An offset past the end of the song is clamped when playback starts.
	Current.mSongOffsetMS += static_cast<int32>( RoundTrip * 0.5f * 1000.f );
	// Applied locally and not by multicast, because the other machines did not ask for it.
	player->ApplyStateLocally( Current );
}

// ---------------------------------------------------------------------------------------------------------------------
// Requests

void UKRBoomBoxRemoteCallObject::Server_SetRepeatMode_Implementation( AKRBoomBoxPlayer* player, EBoomBoxRepeatMode repeatMode )
{
	if( IsInWorld( player ) )
	{
		// Values outside the enumeration are refused by SetRepeatMode itself.
		player->SetRepeatMode( repeatMode, GetOwnerPawn() );
	}
}

void UKRBoomBoxRemoteCallObject::Server_FireTurboBassNow_Implementation( AKRBoomBoxPlayer* player )
{
	if( IsInWorld( player ) )
	{
		// The multicast shows the effects on the machines it reaches; the call after it does the
		// gameplay part, which requires authority and therefore happens here.
		player->Multicast_FireTurboBassNow( GetOwnerPawn() );
		player->ApplyTurboBassGameplayEffects( GetOwnerPawn() );
	}
}

void UKRBoomBoxRemoteCallObject::Server_PrevNow_Implementation( AKRBoomBoxPlayer* player )
{
	if( IsInWorld( player ) )
	{
		player->PrevNow( GetOwnerPawn() );
	}
}

void UKRBoomBoxRemoteCallObject::Server_NextNow_Implementation( AKRBoomBoxPlayer* player )
{
	if( IsInWorld( player ) )
	{
		player->NextNow( GetOwnerPawn() );
	}
}

void UKRBoomBoxRemoteCallObject::Server_StopNow_Implementation( AKRBoomBoxPlayer* player )
{
	if( IsInWorld( player ) )
	{
		player->StopNow( GetOwnerPawn() );
	}
}

void UKRBoomBoxRemoteCallObject::Server_PlayNow_Implementation( AKRBoomBoxPlayer* player )
{
	if( IsInWorld( player ) )
	{
		player->PlayNow( GetOwnerPawn() );
	}
}

void UKRBoomBoxRemoteCallObject::Server_EjectTapeNow_Implementation( AKRBoomBoxPlayer* player )
{
	if( IsInWorld( player ) )
	{
		player->EjectTapeNow( GetOwnerPawn() );
	}
}

void UKRBoomBoxRemoteCallObject::Server_LoadTapeNow_Implementation( AKRBoomBoxPlayer* player )
{
	if( IsInWorld( player ) )
	{
		// Needs no tape as an argument, because the server kept it in mNextTape when the sequence
		// began.
		player->LoadTapeNow( GetOwnerPawn() );
	}
}

void UKRBoomBoxRemoteCallObject::Server_PutBoomBoxDown_Implementation( AKRBoomBoxPlayer* player, const FTransform& transform )
{
	const AKRCharacterPlayer* const Character = GetOwnerPlayerCharacter();
	// Stricter than the other requests: just the character who carries the player may put it down,
	// so a client cannot move one that is held by somebody else or already standing.
	if( IsInWorld( player ) && IsValid( Character ) && player->GetInstigator() == Character )
	{
		player->PutDown( transform );
	}
}

void UKRBoomBoxRemoteCallObject::Server_SetVolumeNormalized_Implementation( AKRBoomBoxPlayer* player, float volume )
{
	if( IsInWorld( player ) )
	{
		// The player drops a volume that is not finite and clamps the rest to the range from 0 to
		// 1.
		player->SetVolumeNormalized( volume, GetOwnerPawn() );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Sequences

void UKRBoomBoxRemoteCallObject::Server_BeginTurboBassSequence_Implementation( AKRBoomBoxPlayer* player )
{
	if( IsInWorld( player ) )
	{
		// The server tests montages, loudness and playback again, so a request based on an
		// outdated view of the client has no effect.
		player->BeginTurboBassSequence( GetOwnerPlayerCharacter() );
	}
}

void UKRBoomBoxRemoteCallObject::Server_BeginStopSequence_Implementation( AKRBoomBoxPlayer* player )
{
	if( IsInWorld( player ) )
	{
		player->BeginStopSequence( GetOwnerPlayerCharacter() );
	}
}

void UKRBoomBoxRemoteCallObject::Server_BeginPlaySequence_Implementation( AKRBoomBoxPlayer* player )
{
	if( IsInWorld( player ) )
	{
		// Ends without a sequence if the server's copy of the player holds no tape.
		player->BeginPlaySequence( GetOwnerPlayerCharacter() );
	}
}

void UKRBoomBoxRemoteCallObject::Server_BeginPreviousSongSequence_Implementation( AKRBoomBoxPlayer* player )
{
	if( IsInWorld( player ) )
	{
		player->BeginPreviousSongSequence( GetOwnerPlayerCharacter() );
	}
}

void UKRBoomBoxRemoteCallObject::Server_BeginNextSongSequence_Implementation( AKRBoomBoxPlayer* player )
{
	if( IsInWorld( player ) )
	{
		player->BeginNextSongSequence( GetOwnerPlayerCharacter() );
	}
}

void UKRBoomBoxRemoteCallObject::Server_BeginChangeTapeSequence_Implementation( AKRBoomBoxPlayer* player, TSubclassOf<UKRTapeData> newTape )
{
	if( IsInWorld( player ) )
	{
		// The server remembers newTape even if that tape is already inside; in that case no
		// sequence follows.
		player->BeginChangeTapeSequence( newTape, GetOwnerPlayerCharacter() );
	}
}
