/*
 * Records camera keys for location, rotation and field of view from the local player, and plays or
 * evaluates the sequence they form. The manager finds the controller and the character itself and
 * caches both, and the key and playback methods do nothing without the one they need. Tick
 * advances a running sequence and reports its progress, and a playback ends through
 * OnPlaybackEnded, which also gives the camera its normal field of view back outside photo mode.
 */
#include "Player/KRPhotoModeManager.h"

#include "Camera/PlayerCameraManager.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRCineCameraComponent.h"
#include "Engine/Engine.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "KRWorldSettings.h"
#include "Player/KRPlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPhotoModeManager )

AKRPhotoModeManager::AKRPhotoModeManager()
{
	// Playback and debug text depend on the tick. A dedicated server has no view to drive, and
	// each machine keeps its own sequence, so nothing is replicated.
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bAllowTickOnDedicatedServer = false;
	bReplicates = false;
}

AKRPhotoModeManager* AKRPhotoModeManager::Get( UWorld* world ) { return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mPhotoModeManager ); }

AKRPhotoModeManager* AKRPhotoModeManager::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mPhotoModeManager );
}

void AKRPhotoModeManager::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( mIsDebugShown )
	{
		Debug_ShowInfo();
	}
	if( mSequence.bIsPlaying )
	{
		// Advance can end the playback itself, so the flag is read again after it. Listeners get
		// the last update before the end event.
		mOnSequencePlayUpdated.Broadcast( mSequence.Advance( deltaSeconds ) );
		if( !mSequence.bIsPlaying )
		{
			OnPlaybackEnded();
		}
	}
}

void AKRPhotoModeManager::Debug_ShowInfo()
{
	TArray<FString> Lines;
	const AKRCharacterPlayer* const Character = GetPlayer();
	const UKRCineCameraComponent* const Camera = Character ? Character->GetCinematicCameraComponent() : nullptr;
	// The camera component describes itself only while active, but the sequence adds its lines in
	// either case.
	if( IsValid( Camera ) && Camera->IsActive() )
	{
		Camera->GetDebugStrings( Lines );
	}
	else
	{
		Lines.Add( TEXT( "Advanced photomode is disabled\n" ) );
	}
	mSequence.GetDebugStrings( Lines );

	// With the manager as the key, each frame's text replaces that of the last one.
	constexpr float DisplayTime = 1.f;
	GEngine->AddOnScreenDebugMessage( uint64( reinterpret_cast<UPTRINT>( this ) ), DisplayTime, FColor::White, FString::Join( Lines, TEXT( "" ) ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// The local player

AKRPlayerController* AKRPhotoModeManager::GetPlayerController()
{
	// The cache is filled at the first use and again once the controller is gone. On a server the
	// first controller can belong to a remote player, hence the test for a local one. A failed
	// search is not remembered, so the next call tries again.
	if( !IsValid( mCachedPlayerController ) )
	{
		AKRPlayerController* const First = Cast<AKRPlayerController>( GetWorld()->GetFirstPlayerController() );
		mCachedPlayerController = First && First->IsLocalController() ? First : nullptr;
	}
	return mCachedPlayerController;
}

// Prefers the pawn the controller has now. When that is no player character, or there is none, the
// last known character is returned as long as it is valid, so the sequence keeps its subject while
// the controller is elsewhere.
AKRCharacterPlayer* AKRPhotoModeManager::GetPlayer()
{
	const AKRPlayerController* const Controller = GetPlayerController();
	if( AKRCharacterPlayer* const Current = Controller ? Controller->GetPawn<AKRCharacterPlayer>() : nullptr )
	{
		mCachedPlayer = Current;
	}
	else if( !IsValid( mCachedPlayer ) )
	{
		mCachedPlayer = nullptr;
	}
	return mCachedPlayer;
}

void AKRPhotoModeManager::ToggleAdvancedPhotoMode()
{
	if( AKRCharacterPlayer* const Character = GetPlayer() )
	{
		Character->Photo_ToggleAdvancedPhotoMode();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Keys

void AKRPhotoModeManager::AddCurrentPlayerLocation( FFrameTime frameTime )
{
	if( const AKRCharacterPlayer* const Character = GetPlayer() )
	{
		mSequence.AddLocationKey( frameTime, Character->GetActorLocation() );
	}
}

void AKRPhotoModeManager::AddCurrentPlayerRotation( FFrameTime frameTime )
{
	if( const AKRPlayerController* const Controller = GetPlayerController() )
	{
		// The control rotation is where the player looks. The body of the character can face
		// another way, so its rotation would give a wrong view.
		mSequence.AddRotationKey( frameTime, Controller->GetControlRotation() );
	}
}

void AKRPhotoModeManager::AddCurrentPlayerFOV( FFrameTime frameTime )
{
	const AKRPlayerController* const Controller = GetPlayerController();
	if( Controller && Controller->PlayerCameraManager )
	{
		// This is the angle in use at the moment, with any lock on it included.
		mSequence.AddFOVKey( frameTime, Controller->PlayerCameraManager->GetFOVAngle() );
	}
}

void AKRPhotoModeManager::AddCurrentPlayerLocAndRot( FFrameTime frameTime )
{
	AddCurrentPlayerLocation( frameTime );
	AddCurrentPlayerRotation( frameTime );
}

// Writes up to three keys at the same time. Each is checked by itself, so without a camera manager
// the location and rotation keys are still added.
void AKRPhotoModeManager::AddCurrentPlayerAllValues( FFrameTime frameTime )
{
	AddCurrentPlayerLocAndRot( frameTime );
	AddCurrentPlayerFOV( frameTime );
}

void AKRPhotoModeManager::AddPlayerLocation( FFrameTime frameTime, FVector location )
{
	// The given location needs no player, yet without one the key is dropped without a message, as
	// in the methods that read the player's own values.
	if( GetPlayer() )
	{
		mSequence.AddLocationKey( frameTime, location );
	}
}

void AKRPhotoModeManager::AddPlayerRotation( FFrameTime frameTime, FRotator rotation )
{
	if( GetPlayerController() )
	{
		mSequence.AddRotationKey( frameTime, rotation );
	}
}

void AKRPhotoModeManager::AddPlayerFOV( FFrameTime frameTime, float fov )
{
	if( GetPlayerController() )
	{
		mSequence.AddFOVKey( frameTime, fov );
	}
}

void AKRPhotoModeManager::ClearSequence()
{
	// The flag must be read before the sequence is stopped and replaced. Read afterwards, a
	// running playback would seem to have been idle, and neither the field of view nor the
	// listeners would hear of its end.
	const bool WasPlaying = mSequence.bIsPlaying;
	mSequence.Stop();
	mSequence = FKRSequence();
	if( WasPlaying )
	{
		OnPlaybackEnded();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Playback

void AKRPhotoModeManager::PlaySequence()
{
	if( AKRCharacterPlayer* const Character = GetPlayer() )
	{
		mSequence.Play( Character );
		// The start is reported even if Play found nothing, and the end then follows at once, so
		// listeners that count on a pair always get both.
		mOnSequencePlayStarted.Broadcast();
		if( !mSequence.bIsPlaying )
		{
			mOnSequencePlayEnded.Broadcast(); // There was nothing to play.
		}
	}
}

void AKRPhotoModeManager::OnPlaybackEnded()
{
	// In photo mode, the player keeps the last field of view until he leaves it. A playback may go on after that, or start without photo mode.
	const AKRPlayerController* const Controller = GetPlayerController();
	if( Controller && Controller->PlayerCameraManager && !Controller->GetIsPhotoMode() )
	{
		Controller->PlayerCameraManager->UnlockFOV();
	}
	mOnSequencePlayEnded.Broadcast();
}

void AKRPhotoModeManager::EvaluateFrame( FFrameTime time, FVector& out_location, FRotator& out_rotation, float& out_fov )
{
	// Without a character the three outputs are left as they came in, so the caller should fill
	// them beforehand.
	if( AKRCharacterPlayer* const Character = GetPlayer() )
	{
		mSequence.EvaluateFrame( Character, time, out_location, out_rotation, out_fov );
	}
}

void AKRPhotoModeManager::EvaluateFrameDry( FFrameTime time, FVector& out_location, FRotator& out_rotation, float& out_fov )
{
	if( AKRCharacterPlayer* const Character = GetPlayer() )
	{
		mSequence.EvaluateFrameDry( Character, time, out_location, out_rotation, out_fov );
	}
}

FVector AKRPhotoModeManager::GetLocationAtFrame( FFrameTime time )
{
	// The track answers first. If it cannot, the character's present location stands in, and the
	// zero vector with a logged error is left for the case that there is no character either.
	// Rotation and field of view below follow the same order.
	if( FVector Location; mSequence.EvaluateLocation( FKRSequence::ToSeconds( time ), Location ) )
	{
		return Location;
	}
	const AKRCharacterPlayer* const Character = GetPlayer();
	UE_CLOG( !Character, LogGame, Error, TEXT( "AKRPhotoModeManager::GetLocationAtFrame No valid location track or valid player character found" ) );
	return Character ? Character->GetActorLocation() : FVector::ZeroVector;
}

FRotator AKRPhotoModeManager::GetRotationAtFrame( FFrameTime time )
{
	if( FRotator Rotation; mSequence.EvaluateRotation( FKRSequence::ToSeconds( time ), Rotation ) )
	{
		return Rotation;
	}
	const AKRPlayerController* const Controller = GetPlayerController();
	UE_CLOG( !Controller, LogGame, Error, TEXT( "AKRPhotoModeManager::GetRotationAtFrame No valid rotation track or valid player controller found" ) );
	return Controller ? Controller->GetControlRotation() : FRotator::ZeroRotator;
}

float AKRPhotoModeManager::GetFOVAtFrame( FFrameTime time )
{
	if( float FOV; mSequence.EvaluateFOV( FKRSequence::ToSeconds( time ), FOV ) )
	{
		return FOV;
	}
	const AKRPlayerController* const Controller = GetPlayerController();
	const APlayerCameraManager* const Camera = Controller ? Controller->PlayerCameraManager.Get() : nullptr;
	UE_CLOG( !Camera, LogGame, Error, TEXT( "AKRPhotoModeManager::GetFOVAtFrame No valid FOV track or valid player controller found" ) );
	// The 0 is not a usable angle but the sign that neither a track nor a camera was found.
	return Camera ? Camera->GetFOVAngle() : 0.f;
}
