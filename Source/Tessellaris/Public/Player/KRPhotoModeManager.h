#pragma once

#include "KRSubsystem.h"
#include "Player/KRSequence.h"
#include "KRPhotoModeManager.generated.h"

class AKRCharacterPlayer;
class AKRPlayerController;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnSequencePlayUpdated, float, seconds );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnSequencePlayStarted );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnSequencePlayEnded );

/**
 * Records a short camera flight of the local player, and plays it back. Every machine has its own manager, and nothing is saved.
 *
 * Without a local player, as on a dedicated server, the keys are not added, and nothing is played or evaluated.
 */
UCLASS()
class TESSELLARIS_API AKRPhotoModeManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	AKRPhotoModeManager();

	static AKRPhotoModeManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRPhotoModeManager* Get( const UObject* worldContext );

	void Tick( float deltaSeconds ) override;

	// --- The local player ---

	/** Returns null if there is none. */
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	AKRPlayerController* GetPlayerController();
	/** Returns the body of the local player, also while he sits in a vehicle; null if he has none. */
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	AKRCharacterPlayer* GetPlayer();

	UFUNCTION( BlueprintPure, Category = "Photo Mode" )
	bool IsAdvancedPhotoModeAvailable() const { return false; }
	/** Switches the player between his own view and the cinema camera. */
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	void ToggleAdvancedPhotoMode();
	/** Shows the state of the cinema camera and of the sequence on the screen, or hides it again. */
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	void Debug_ToggleDebug() { mIsDebugShown = !mIsDebugShown; }

	// --- Keys. One that is added replaces the key with exactly the same time ---

	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void AddCurrentPlayerLocation( FFrameTime frameTime );
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void AddCurrentPlayerRotation( FFrameTime frameTime );
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void AddCurrentPlayerFOV( FFrameTime frameTime );
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void AddCurrentPlayerLocAndRot( FFrameTime frameTime );
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void AddCurrentPlayerAllValues( FFrameTime frameTime );
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void AddPlayerLocation( FFrameTime frameTime, FVector location );
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void AddPlayerRotation( FFrameTime frameTime, FRotator rotation );
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void AddPlayerFOV( FFrameTime frameTime, float fov );
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void RemovePlayerLocation( FFrameTime frameTime ) { mSequence.RemoveLocationKey( frameTime ); }
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void RemovePlayerRotation( FFrameTime frameTime ) { mSequence.RemoveRotationKey( frameTime ); }
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void RemovePlayerFOV( FFrameTime frameTime ) { mSequence.RemoveFOVKey( frameTime ); }
	/** Ends a playback, removes all keys, and sets the first frame to 0 and the last one to 150. */
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void ClearSequence();

	// --- Playback ---

	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void PlaySequence();
	/** Moves the player and his view to where the sequence has them at that time, and outputs where that leaves them. */
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void EvaluateFrame( FFrameTime time, FVector& out_location, FRotator& out_rotation, float& out_fov );
	/** Outputs what EvaluateFrame would, and moves nothing. */
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void EvaluateFrameDry( FFrameTime time, FVector& out_location, FRotator& out_rotation, float& out_fov );

	// These three return the player's current value where the sequence has none.
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	FVector GetLocationAtFrame( FFrameTime time );
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	FRotator GetRotationAtFrame( FFrameTime time );
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	float GetFOVAtFrame( FFrameTime time );

	UFUNCTION( BlueprintPure, Category = "Sequence" )
	FKRSequence GetCurrentSequence() const { return mSequence; }
	UFUNCTION( BlueprintPure, Category = "Sequence" )
	FFrameTime GetCurrentSequenceStart() const { return mSequence.SequenceStart; }
	UFUNCTION( BlueprintPure, Category = "Sequence" )
	FFrameTime GetCurrentSequenceEnd() const { return mSequence.SequenceEnd; }
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void SetCurrentSequenceStart( FFrameTime frameTime ) { mSequence.SequenceStart = frameTime; }
	UFUNCTION( BlueprintCallable, Category = "Sequence" )
	void SetCurrentSequenceEnd( FFrameTime frameTime ) { mSequence.SequenceEnd = frameTime; }

	/** Broadcast in each frame of a playback, with its time. */
	UPROPERTY( BlueprintAssignable, Category = "Sequence" )
	FOnSequencePlayUpdated mOnSequencePlayUpdated;

	UPROPERTY( BlueprintAssignable, Category = "Sequence" )
	FOnSequencePlayStarted mOnSequencePlayStarted;

	UPROPERTY( BlueprintAssignable, Category = "Sequence" )
	FOnSequencePlayEnded mOnSequencePlayEnded;

private:
	void Debug_ShowInfo();
	void OnPlaybackEnded();

	UPROPERTY( Transient )
	TObjectPtr<AKRCharacterPlayer> mCachedPlayer;

	UPROPERTY( Transient )
	TObjectPtr<AKRPlayerController> mCachedPlayerController;

	FKRSequence mSequence;
	bool mIsDebugShown = false;
};
