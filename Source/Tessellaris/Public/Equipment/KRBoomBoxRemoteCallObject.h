#pragma once

#include "Equipment/KRBoomBoxTypes.h"
#include "KRRemoteCallObject.h"
#include "KRBoomBoxRemoteCallObject.generated.h"

class AKRBoomBoxPlayer;
class UKRTapeData;

/**
 * Carries a client's requests to music players, which no client owns, and brings it their state.
 *
 * The acting character of a request is always the one of the player who owns this object. A client can name any music player. Only its carrier
 * can put it down, but anybody can operate it.
 */
UCLASS()
class TESSELLARIS_API UKRBoomBoxRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Asks the server for the state of a music player. */
	void SyncPlayerStateReqest( AKRBoomBoxPlayer* player );

	/** Brings the state that the server had when it answered. The timestamp is that of the request. */
	UFUNCTION( Client, Reliable )
	void Client_SyncPlayerState( AKRBoomBoxPlayer* player, const FBoomBoxPlayerState& state, float timestamp );
	/** The timestamp is the client's world time in seconds. The answer repeats it. */
	UFUNCTION( Server, Reliable )
	void Server_SyncPlayerStateRequest( AKRBoomBoxPlayer* player, float clientTimestamp );

	// Each of these makes the request of the same name on the music player.
	UFUNCTION( Server, Reliable )
	void Server_SetRepeatMode( AKRBoomBoxPlayer* player, EBoomBoxRepeatMode repeatMode );
	UFUNCTION( Server, Reliable )
	void Server_FireTurboBassNow( AKRBoomBoxPlayer* player );
	UFUNCTION( Server, Reliable )
	void Server_PrevNow( AKRBoomBoxPlayer* player );
	UFUNCTION( Server, Reliable )
	void Server_NextNow( AKRBoomBoxPlayer* player );
	UFUNCTION( Server, Reliable )
	void Server_StopNow( AKRBoomBoxPlayer* player );
	UFUNCTION( Server, Reliable )
	void Server_PlayNow( AKRBoomBoxPlayer* player );
	UFUNCTION( Server, Reliable )
	void Server_EjectTapeNow( AKRBoomBoxPlayer* player );
	UFUNCTION( Server, Reliable )
	void Server_LoadTapeNow( AKRBoomBoxPlayer* player );
	/** Is ignored unless the acting character carries the music player. */
	UFUNCTION( Server, Reliable )
	void Server_PutBoomBoxDown( AKRBoomBoxPlayer* player, const FTransform& transform );
	UFUNCTION( Server, Reliable )
	void Server_SetVolumeNormalized( AKRBoomBoxPlayer* player, float volume );
	UFUNCTION( Server, Reliable )
	void Server_BeginTurboBassSequence( AKRBoomBoxPlayer* player );
	UFUNCTION( Server, Reliable )
	void Server_BeginStopSequence( AKRBoomBoxPlayer* player );
	UFUNCTION( Server, Reliable )
	void Server_BeginPlaySequence( AKRBoomBoxPlayer* player );
	UFUNCTION( Server, Reliable )
	void Server_BeginPreviousSongSequence( AKRBoomBoxPlayer* player );
	UFUNCTION( Server, Reliable )
	void Server_BeginNextSongSequence( AKRBoomBoxPlayer* player );
	UFUNCTION( Server, Reliable )
	void Server_BeginChangeTapeSequence( AKRBoomBoxPlayer* player, TSubclassOf<UKRTapeData> newTape );

private:
	/** Returns whether a call may act on a music player. A client can also name a class default object. */
	static bool IsInWorld( const AKRBoomBoxPlayer* player );
	/** Returns the pawn of this object's owner, if it is a player character. Returns null while he drives. */
	AKRCharacterPlayer* GetOwnerPawn() const;

	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRBoomBoxRemoteCallObject = false;
};
