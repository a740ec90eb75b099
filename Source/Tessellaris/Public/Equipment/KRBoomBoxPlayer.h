#pragma once

#include "AkGameplayTypes.h"
#include "Character/KRUseableInterface.h"
#include "Engine/TimerHandle.h"
#include "Equipment/KRBoomBoxTypes.h"
#include "Equipment/KRFirstPersonMaterials.h"
#include "GameFramework/Actor.h"
#include "KRDynamicStruct.h"
#include "Resources/KRTapeData.h"
#include "Save/KRSaveInterface.h"
#include "UObject/ScriptInterface.h"
#include "KRBoomBoxPlayer.generated.h"

class AKRCharacterPlayer;
class AKREquipmentBoomBox;
class IKRBoomboxListenerInterface;
class UAkAudioEvent;
class UAkComponent;
class UAkRtpc;
class UBoxComponent;
class UKRBoomBoxRemoteCallObject;
class UKRNoise;
class UKRPointDamageType;
class UMaterialInstance;
class UMaterialInstanceDynamic;
class UMaterialInterface;
class USkeletalMeshComponent;

/**
 * A portable music player, which plays tapes.
 *
 * While a character carries it, it belongs to the equipment of its item, which keeps its state in that item. Once it has been put down, it stands in
 * the world by itself and is saved there.
 *
 * The server owns the playback state and multicasts every change of it. Each machine runs a timer for the current song. When it ends, the server
 * goes on to the next song, and a client waits for the server's next state. A client that joins late asks for the state.
 *
 * A request takes the character that acts. On a client it travels through the remote call object of that character's player. A player's button first
 * begins a sequence, which every machine plays; at its end, the acting player's machine makes the "Now" request.
 */
UCLASS()
class TESSELLARIS_API AKRBoomBoxPlayer : public AActor, public IKRSaveInterface, public IKRUseableInterface
{
	GENERATED_BODY()

public:
	AKRBoomBoxPlayer();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	/** Tells the listeners the position in the song. The actor ticks only while there are any. */
	void Tick( float deltaSeconds ) override;

	// IKRSaveInterface
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override { FetchCurrentSongOffsetMS(); }
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return true; }

	// IKRUseableInterface
	bool IsUseable_Implementation() const override { return !IsInEquipmentMode(); }
	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;

	// --- KRBoomBoxPlayer_Requests.cpp: what players ask for ---

	/** Loads mNextTape, stopped at its first song. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void LoadTapeNow( AKRCharacterPlayer* character );
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void EjectTapeNow( AKRCharacterPlayer* character );
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void PlayNow( AKRCharacterPlayer* character );
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void StopNow( AKRCharacterPlayer* character );
	/** These two go round the playlist. They do nothing without a tape that has songs. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void NextNow( AKRCharacterPlayer* character );
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void PrevNow( AKRCharacterPlayer* character );
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void TogglePlaybackNow( AKRCharacterPlayer* character );
	/** Fires the turbo bass, whether or not CanFireTurboBass. Only acts on the machine that controls the character. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void FireTurboBassNow( AKRCharacterPlayer* character );
	/** Clamps the volume to the range from 0 to 1. Ignores one that is not finite. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void SetVolumeNormalized( float volume, AKRCharacterPlayer* character );
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void SetRepeatMode( EBoomBoxRepeatMode repeatMode, AKRCharacterPlayer* character );
	/** Takes the music player out of its carrier's equipment slot and leaves it standing in the world. The scale does not count. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void PutDown( const FTransform& transform );

	/** Loads a tape, or exchanges the loaded one for it. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void BeginChangeTapeSequence( TSubclassOf<UKRTapeData> newTape, AKRCharacterPlayer* character );
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void BeginPlaySequence( AKRCharacterPlayer* character );
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void BeginStopSequence( AKRCharacterPlayer* character );
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void BeginNextSongSequence( AKRCharacterPlayer* character );
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void BeginPreviousSongSequence( AKRCharacterPlayer* character );
	/** Does nothing while the mesh plays a montage, or if CanFireTurboBass returns false. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void BeginTurboBassSequence( AKRCharacterPlayer* character );

	UFUNCTION( NetMulticast, Reliable )
	void Multicast_ApplyState( const FBoomBoxPlayerState& boomBoxState );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_SetAudioVolume( float normalizedVolume );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_PutDown( const FTransform& transform );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_FireTurboBassNow( AKRCharacterPlayer* character );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_BeginLoadTapeSequence( TSubclassOf<UKRTapeData> newTape, AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_BeginSwitchTapeSequence( TSubclassOf<UKRTapeData> newTape, AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_BeginPlaySequence( AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_BeginStopSequence( AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_BeginNextSongSequence( AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_BeginPreviousSongSequence( AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_BeginTurboBassSequence( AKRCharacterPlayer* instigatorPlayer );

	// Content plays these on every machine. A sequence ends in its "Now" request, on the machine that controls the instigator and on no other.
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void PlayLoadTapeSequence( AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void PlaySwitchTapeSequence( AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void PlayPlaySequence( AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void PlayStopSequence( AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void PlayNextSongSequence( AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void PlayPrevSongSequence( AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void PlayTurboBassSequence( AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void PlayTurboBassEffects( AKRCharacterPlayer* instigatorPlayer );
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void PlayEquipEffects( AKRCharacterPlayer* character );
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void PlayStingerEffects( AKRCharacterPlayer* character );
	/** The state is a combination of EBoomBoxPlaybackStateBitfield. */
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void OnPlaybackStateChanged( int32 playbackState );

	// --- KRBoomBoxPlayer_Playback.cpp: the state, the songs and the listeners ---

	/** Replaces the state on this machine only, and starts or stops the music accordingly. */
	void ApplyStateLocally( FBoomBoxPlayerState state );
	/** Refreshes the position in the song and returns the state. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	FBoomBoxPlayerState GetState();
	UFUNCTION( BlueprintPure, Category = "BoomBox" )
	TSubclassOf<UKRTapeData> GetCurrentTape() const { return mState.mCurrentTape; }
	UFUNCTION( BlueprintPure, Category = "BoomBox" )
	EBoomBoxRepeatMode GetRepeatMode() const { return mRepeatMode; }
	/** Returns an empty song without a tape, and for an index that its playlist does not have. */
	UFUNCTION( BlueprintPure, Category = "BoomBox" )
	FSongData GetCurrentSong() const;
	/** Both are in seconds, and 0 without a song. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void GetCurrentPlaybackPosition( float& out_position, float& out_duration );
	/** Reads the volume from the sound component. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	float GetAudioVolume();

	UFUNCTION( BlueprintPure, Category = "BoomBox" )
	bool IsPlaybackEnabled() const { return mState.HasFlag( EBoomBoxPlaybackStateBitfield::PlaybackEnabled ); }
	/** The same as IsPlaybackEnabled. */
	UFUNCTION( BlueprintPure, Category = "BoomBox" )
	bool IsCurrentlyPlaying() const { return IsPlaybackEnabled(); }
	UFUNCTION( BlueprintPure, Category = "BoomBox" )
	bool IsPlaybackAllowedByEquippedStatus() const { return mState.HasFlag( EBoomBoxPlaybackStateBitfield::PlaybackAllowedByEquipmentStatus ); }
	/** The same as IsPlaybackAllowedByEquippedStatus. */
	UFUNCTION( BlueprintPure, Category = "BoomBox" )
	bool IsPlaybackEffectivelyAllowed() const { return IsPlaybackAllowedByEquippedStatus(); }
	UFUNCTION( BlueprintPure, Category = "BoomBox" )
	bool IsPlaybackAllowedByPossessedStatus() const { return mState.HasFlag( EBoomBoxPlaybackStateBitfield::PlaybackAllowedByPawnPossessedStatus ); }
	/** Returns whether a song sounds on this machine. It never does on a dedicated server. */
	UFUNCTION( BlueprintPure, Category = "BoomBox" )
	bool IsEffectivelyPlaying() const { return mPlayingId != 0; }

	/** Adds a listener, unless it is there already, and tells it the whole state in any case. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void RegisterStateListener( TScriptInterface<IKRBoomboxListenerInterface> stateListener );
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void UnregisterStateListener( TScriptInterface<IKRBoomboxListenerInterface> stateListener );

	/** Ends the current song. The song's timer calls it, and the arguments make no difference. */
	void SongFinished( EAkCallbackType callbackType, UAkCallbackInfo* callbackInfo );

	// --- KRBoomBoxPlayer.cpp: the mode, the carrier and the item state ---

	UFUNCTION( BlueprintPure, Category = "BoomBox" )
	bool IsInEquipmentMode() const { return mMode == EBoomBoxMode::EquippedVisible || mMode == EBoomBoxMode::EquippedHidden; }
	/** Returns whether the player stands in the world by itself, linked to no equipment. */
	bool IsPutDown() const { return mMode == EBoomBoxMode::Static && !mEquipmentActor; }
	/** Returns whether a player has a free hand slot. */
	UFUNCTION( BlueprintPure, Category = "BoomBox" )
	bool CanBePickedUp( AKRCharacterPlayer* byPlayer ) const;
	UFUNCTION( BlueprintPure, Category = "BoomBox" )
	EBoomBoxPickupButtonState GetPickupButtonState( AKRCharacterPlayer* player ) const;

	void SetMode( EBoomBoxMode mode );
	UFUNCTION( BlueprintNativeEvent, Category = "BoomBox" )
	void OnModeChanged();
	void SetEquipmentActor( AKREquipmentBoomBox* equipment ) { mEquipmentActor = equipment; }
	/** Makes a character, or nobody, the carrier. Server only. */
	void SetOwningCharacter( AKRCharacterPlayer* character );
	/** Server only. */
	void SetPlaybackAllowedByEquipStatus( bool allowed );
	/** Server only. */
	void SetPlaybackAllowedByPossessedStatus( bool allowed );

	/** Returns an FKRBoomBoxItemState. */
	FKRDynamicStruct SaveToItemState() const;
	/** Takes an FKRBoomBoxItemState over. Whether the music plays stays as it is. */
	void LoadFromItemState( const FKRDynamicStruct& itemState );
	/** Writes the state into the item of the equipment that carries the player. */
	void FlushItemState();

	/** Lets the box hide the outlines behind it on its owner's own machine, and on no other. Does nothing without an owner. */
	void UpdateOutlineOcclusion();
	USkeletalMeshComponent* GetMesh() const { return mMesh; }

	// --- KRBoomBoxPlayer_TurboBass.cpp: the blast, and the places for putting down ---

	/** Returns whether the music plays, and the last blast has faded. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	bool CanFireTurboBass() const;
	/** Damages and pushes the characters around. The one that fires may be null; it is lifted, but not hurt. Server only. */
	void ApplyTurboBassGameplayEffects( AKRCharacterPlayer* character );

	/** These two find a place for putting the player down, so that it faces its carrier. They return false if there is none. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	bool GetCharacterLookAtTransform( FTransform& out_Transform ) const;
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	bool GetCharacterNearbyTransform( FTransform& out_Transform ) const;

	// --- KRBoomBoxPlayer_Materials.cpp ---

	/** Shows the cover of mNextTape. The sequence that switches tapes calls this. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void SwitchToNextTapeTexture();
	UFUNCTION()
	void TapeTextureLoadedAsync( UTexture2D* texture );
	/** Returns the material that the class gives the tape. */
	UFUNCTION( BlueprintPure, Category = "BoomBox" )
	UMaterialInterface* GetDefaultTapeMaterial() const;
	/** Gives the meshes their first-person materials, on the carrier's own machine only. */
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void UpdateMaterialsFromCameraMode();
	UFUNCTION( BlueprintCallable, Category = "BoomBox" )
	void RestoreThirdPersonMaterials();

	/** The character that carries the player, or null. */
	UPROPERTY( SaveGame, Replicated, BlueprintReadOnly, Category = "BoomBox" )
	TObjectPtr<AKRCharacterPlayer> mOwningCharacter;

	/** The tape that the next load or switch takes. */
	UPROPERTY( BlueprintReadWrite, Category = "BoomBox" )
	TSubclassOf<UKRTapeData> mNextTape;

protected:
	/** The volume of the music. */
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkRtpc> mVolumeRtpc;

	/** The sound engine measures the loudness of the turbo bass in this parameter, in decibels. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Turbo Bass" )
	TObjectPtr<UAkRtpc> mTurboBassOutputRTPC;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Turbo Bass" )
	TObjectPtr<UAkRtpc> mTurboBassRTPC;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Turbo Bass" )
	TObjectPtr<UAkAudioEvent> mTurboBassAudioEvent;

	/** A new blast is possible once the output has faded to this. */
	UPROPERTY( EditDefaultsOnly, Category = "Turbo Bass" )
	float mTurboBassBlockingThreshold = -48.f;

	/** The texture parameter of the tape's material that shows the cover. */
	UPROPERTY( EditDefaultsOnly, Category = "Materials" )
	FName mTapeTextureParameter = TEXT( "Albedo" );

	/** The material slot of the tape on mMesh. */
	UPROPERTY( EditDefaultsOnly, Category = "Materials" )
	int32 mTapeMaterialIndex = 0;

	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "BoomBox" )
	TObjectPtr<UAkComponent> mAkComponent;

	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "BoomBox" )
	TObjectPtr<USkeletalMeshComponent> mMesh;

	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "BoomBox" )
	TObjectPtr<USceneComponent> mSceneRoot;

	/** The collision of a player that has been put down. */
	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "BoomBox" )
	TObjectPtr<UBoxComponent> mBoxCollision;

	/** The relative transforms of mMesh while the player is carried, and while it stands by itself. */
	UPROPERTY( EditDefaultsOnly, Category = "BoomBox" )
	FTransform mBaseTransformEquipped;

	UPROPERTY( EditDefaultsOnly, Category = "BoomBox" )
	FTransform mBaseTransformFreeActor;

	UPROPERTY( EditDefaultsOnly, Category = "Turbo Bass" )
	float mImpulseRadius = 3000.f;

	/** The horizontal and the vertical speed that a blast adds. */
	UPROPERTY( EditDefaultsOnly, Category = "Turbo Bass" )
	float mImpulseStrength = 500.f;

	UPROPERTY( EditDefaultsOnly, Category = "Turbo Bass" )
	float mVerticalImpulseStrength = 250.f;

	UPROPERTY( EditDefaultsOnly, Category = "Turbo Bass" )
	float mTurboBassBaseDamage = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Turbo Bass" )
	TSubclassOf<UKRPointDamageType> mImpulseDamageType;

	/** What creatures hear of a blast. */
	UPROPERTY( EditDefaultsOnly, Category = "Turbo Bass" )
	TSubclassOf<UKRNoise> mTurboBassNoise;

	/** Multiplies both speeds for a player near the top of a jump. */
	UPROPERTY( EditDefaultsOnly, Category = "Turbo Bass" )
	float mBoostJumpMultiplier = 5.f;

	/** The vertical speed below which a falling player counts as near the top of a jump. */
	UPROPERTY( EditDefaultsOnly, Category = "Turbo Bass" )
	float mBoostJumpVelocityRange = 100.f;

	UPROPERTY( EditDefaultsOnly, Category = "Materials" )
	TObjectPtr<UMaterialInstance> mFirstPersonTapeMaterial;

	/** Both maps are keyed by the name of the mesh component. */
	UPROPERTY( EditDefaultsOnly, Category = "Materials" )
	TMap<FName, FFirstPersonMaterialArray> mComponentNameToFirstPersonMaterials;

	/** The meshes' own materials, recorded when play begins. */
	UPROPERTY( Transient )
	TMap<FName, FFirstPersonMaterialArray> mOriginalMaterials;

	/** The materials of the tape with the cover, for others and for the carrier himself. */
	UPROPERTY( Transient )
	TObjectPtr<UMaterialInstanceDynamic> mCachedMaterialInstance;

	UPROPERTY( Transient )
	TObjectPtr<UMaterialInstanceDynamic> mCachedMaterialInstance1p;

private:
	/** Unlike HasAuthority, this is false for a player that a client has spawned for itself. */
	bool IsOnServer() const;
	/** Returns the remote call object of a character's player, or null. */
	static UKRBoomBoxRemoteCallObject* FindRemoteCalls( const AKRCharacterPlayer* character );
	/** Like FindRemoteCalls, but only for a character that is controlled on this machine; logs a warning otherwise. */
	UKRBoomBoxRemoteCallObject* FindLocalRemoteCalls( const AKRCharacterPlayer* character, const TCHAR* operation ) const;
	static void LogIgnoredInteraction( const TCHAR* operation );

	/** Puts a tape in, stopped at its first song. Null leaves the player empty. */
	void InsertTape( TSubclassOf<UKRTapeData> tape );
	/** Goes a number of songs forwards or backwards, round the playlist. */
	void SkipSongs( int32 num );
	/** Returns the position in the current song in milliseconds. */
	int32 ComputeSongOffsetMS() const;
	/** Refreshes mSongOffsetMS in the state. */
	void FetchCurrentSongOffsetMS();
	void StartPlayingNoNotify( int32 songIndex, int32 offsetMS );
	void StopPlayingNoNotify();
	void OnSongTimer() { SongFinished( EAkCallbackType::EndOfEvent, nullptr ); }
	/** Sets or clears a flag on this machine only, and tells the content and the listeners if that changes the state. */
	void SetPlaybackStateFlag( EBoomBoxPlaybackStateBitfield flag, bool set );
	/** Sets or clears a flag on all machines. */
	void SendPlaybackStateFlag( EBoomBoxPlaybackStateBitfield flag, bool set );
	void SetAudioVolumeLocally( float volume, bool notify );

	/** Calls a function with each live listener. The listeners may register and unregister meanwhile. */
	void NotifyListeners( TFunctionRef<void( UObject* )> notify );
	void FullyNotifyListeners();
	void SanitizeListeners();
	void UpdateTickFunction();

	/** Asks the server for the state, as soon as the player has his remote call object. */
	UFUNCTION()
	void OnceClientSubsystemsAreReady();
	void OnPawnPossessed( APawn* pawn, AController* controller );
	void UpdatePlaybackAllowedByPossessedStatus();
	/** Stops the shaking of the camera, if the instigator looks through it on this machine. */
	void StopCameraShakesOfLocalHolder() const;
	void StopMontages() const;

	UFUNCTION()
	void OnRep_RepeatMode();

	void LoadTapeTexture( TSubclassOf<UKRTapeData> tape );
	void RecordOriginalMaterials();
	void SetMaterialsOfMeshes( const TMap<FName, FFirstPersonMaterialArray>& materials );
	/** Returns a transform at a hit that faces the instigator's eyes. */
	static FTransform FaceEyes( const FVector& location, const FVector& eyes );
	void BlastTarget( AActor& target, AKRCharacterPlayer* character );

	UPROPERTY( Transient )
	TArray<TScriptInterface<IKRBoomboxListenerInterface>> mStateListeners;

	/** The sound engine's id of the song that sounds; 0 if none does. */
	uint32 mPlayingId = 0;

	UPROPERTY( Transient )
	TObjectPtr<UAkAudioEvent> mPlayingSong;

	/** Fires at the end of the current song. It exists only while a song plays. */
	FTimerHandle mSongTimer;
	/** The position in the song at which mSongTimer was started. */
	int32 mSongStartOffsetMS = 0;

	FDelegateHandle mPawnControllerChangedHandle;

	UPROPERTY( SaveGame )
	FBoomBoxPlayerState mState;

	UPROPERTY( SaveGame, ReplicatedUsing=OnModeChanged )
	EBoomBoxMode mMode = EBoomBoxMode::Undefined;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_RepeatMode )
	EBoomBoxRepeatMode mRepeatMode = EBoomBoxRepeatMode::RepeatTape;

	/** The equipment that carries the player, unless it has been put down. */
	UPROPERTY( Transient )
	TObjectPtr<AKREquipmentBoomBox> mEquipmentActor;
};
