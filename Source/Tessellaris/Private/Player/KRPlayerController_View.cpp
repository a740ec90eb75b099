/*
 * Runs the controller's per-frame view work and answers questions about what the player sees. The
 * tick settles possession first, then derives speed, stationary time and the wind sound from the
 * pawn, and last reports the view point. Photo mode swaps input mapping, input gates and field of
 * view together, and goes through one method to reach the camera manager. The screen-size helpers
 * share one conversion from pixels to angle, so they stay inverses of each other. The UI queries
 * go through GetGameUI and treat a missing HUD as nothing being open.
 */
#include "Player/KRPlayerController.h"

#include "AkComponent.h"
#include "Camera/PlayerCameraManager.h"
#include "CameraAnimationCameraModifier.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRCharacterBase.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Engine/GameViewportClient.h"
#include "Engine/LocalPlayer.h"
#include "Engine/World.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "KRGameState.h"
#include "KRGameplayEventTags.h"
#include "KRLogCategories.h"
#include "Misc/CoreDelegates.h"
#include "Player/KRPlayerHotbar.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"
#include "WheeledVehicles/KRDriveablePawn.h"
#include "WorldPartition/WorldPartitionStreamingSource.h"

void AKRPlayerController::PlayerTick( float deltaTime )
{
	Super::PlayerTick( deltaTime );
	// The steps below read the pawn, so they come after this one and work with the pawn it leaves
	// in place.
	TickPossession( deltaTime );
	UpdatePawnSpeed( deltaTime );
	UpdateMovementWind( deltaTime );
	if( UKRPlayerHotbar* const Hotbar = GetActiveHotbar() )
	{
		Hotbar->UpdateActiveHotbar( this );
	}

	FVector ViewLocation;
	FRotator ViewRotation;
	GetPlayerViewPoint( ViewLocation, ViewRotation );
	FCoreDelegates::QVT_PlayerLocationChanged.Broadcast( ViewLocation, ViewRotation ); // For the engine's own tools, which know no game class.

	if( mIsInMapMarkerMode )
	{
		UpdateHoveredMapMarker();
	}
	// Counts down to zero and stops there, so a long frame cannot leave a negative time.
	mLookInputFadeTime = FMath::Max( mLookInputFadeTime - deltaTime, 0.f );
}

void AKRPlayerController::UpdatePawnSpeed( float deltaTime )
{
	// Without a pawn the last speed and the stationary time keep their values, and the next pawn
	// is compared with that old speed.
	if( !GetPawn() )
	{
		return;
	}
	const float Speed = static_cast<float>( GetPawn()->GetVelocity().Size() );
	// Fires on the upward crossing only. With a target of 500, speeds of 490, 510 and 520 in three
	// ticks dispatch once, at 510; the pawn must drop below 500 before it can fire again.
	if( Speed >= mSpeedToReachForAchievement && mLastPawnSpeed < mSpeedToReachForAchievement )
	{
		KRGameplayEventTags::Dispatch( GetWorld(), KRGameplayEventTags::SpeedTargetReachedForAchievement, this, FMath::TruncToInt( Speed ) );
	}
	mLastPawnSpeed = Speed;
	// Below one unit per second counts as standing still, which absorbs tiny residual movement. A
	// single faster tick starts the count again from zero.
	mStationaryTime = Speed < 1.f ? mStationaryTime + deltaTime : 0.f;
}

// Moves the wind emitter ahead of the pawn and feeds it a speed smoothed in two stages: a quick
// one on the velocity and a slow one on its length. The gap between the two becomes a gust, so
// acceleration is louder than the same speed held steady.
void AKRPlayerController::UpdateMovementWind( float deltaTime )
{
	constexpr float AirTimeBeforeAmplifying = 1.2f;
	constexpr float MaxAmplification = 2.f;
	constexpr float VelocitySmoothingRate = 8.f;
	constexpr float SpeedSmoothingRate = 0.5f;
	constexpr double DistanceAhead = 180.0;
	constexpr int32 InterpolationMilliseconds = 50;

	const APawn* const MovingPawn = GetPawn();
	if( !MovingPawn || !mMovementWindComp )
	{
		mSmoothedWindVelocity = FVector::ZeroVector;
		// Stops the sound once, when events are still playing, and remembers it. The flag makes
		// the next tick with a pawn post the event again; a sound that was not stopped here is not
		// restarted here.
		if( mMovementWindComp && mMovementWindComp->HasActiveEvents() )
		{
			mMovementWindComp->Stop();
			mHasStoppedMovementWind = true;
		}
		return;
	}
	if( mHasStoppedMovementWind )
	{
		mMovementWindComp->PostAssociatedAkEvent();
		mHasStoppedMovementWind = false;
	}

	FVector Velocity = MovingPawn->GetVelocity();
	// The air time doubles as the multiplier: nothing changes up to 1.2 seconds, after 1.5 seconds
	// the velocity counts 1.5 times, and from 2 seconds on it stays doubled. The value comes from
	// the previous tick, as it is updated further down.
	if( mWindAirTime > AirTimeBeforeAmplifying )
	{
		mWindAirTime = FMath::Min( mWindAirTime, MaxAmplification );
		Velocity *= mWindAirTime;
	}
	// The cap of 1 keeps a frame longer than 0.125 seconds from overshooting the target velocity.
	mSmoothedWindVelocity += ( Velocity - mSmoothedWindVelocity ) * FMath::Min( deltaTime * VelocitySmoothingRate, 1.f );

	FVector Direction;
	double Length;
	mSmoothedWindVelocity.ToDirectionAndLength( Direction, Length );
	const float WindSpeed = static_cast<float>( Length );
	mSmoothedWindSpeed += ( WindSpeed - mSmoothedWindSpeed ) * SpeedSmoothingRate * deltaTime;
	// With a wind speed of 1000 and a slow average of 600 the gust is 399, so 1399 is sent. While
	// slowing down the difference is negative and the gust is zero.
	const float Gust = FMath::Max( WindSpeed - mSmoothedWindSpeed - 1.f, 0.f );

	const UCharacterMovementComponent* const Movement = Cast<UCharacterMovementComponent>( MovingPawn->GetMovementComponent() );
	// Pawns without a character movement component, such as vehicles driven by other means, get no
	// air time and so no amplification.
	mWindAirTime = Movement && ( Movement->IsFalling() || Movement->IsFlying() ) ? mWindAirTime + deltaTime : 0.f;

	mMovementWindComp->SetWorldLocation( MovingPawn->GetActorLocation() + Direction * DistanceAhead );
	mMovementWindComp->SetRTPCValue( TEXT( "MoveWindSpeed" ), WindSpeed + Gust, InterpolationMilliseconds );
}

// Logs a warning on each call without a HUD, so code that polls this or the two queries below can
// fill the log.
UKRGameUI* AKRPlayerController::GetGameUI() const
{
	const AKRHUD* const HUD = GetHUD<AKRHUD>();
	UE_CLOG( !HUD, LogGame, Warning, TEXT( "AKRPlayerController::GetGameUI - Can't get the HUD!" ) );
	return HUD ? HUD->GetGameUI() : nullptr;
}

bool AKRPlayerController::IsPauseMenuOpen() const
{
	const UKRGameUI* const GameUI = GetGameUI();
	return GameUI && GameUI->IsPauseMenuOpen();
}

UKRInteractWidget* AKRPlayerController::FindOpenWidget( TSubclassOf<UKRInteractWidget> widgetClass ) const
{
	const UKRGameUI* const GameUI = GetGameUI();
	return GameUI ? GameUI->GetInteractWidgetOfClass( widgetClass ) : nullptr;
}

// Overwrites the flags instead of combining them with earlier values. Passing false therefore also
// clears blocks that were set for other reasons.
void AKRPlayerController::SetInputsDisabledForPhotoMode( bool isDisabled )
{
	mDisabledInputGate.mChat = isDisabled;
	mDisabledInputGate.mInventory = isDisabled;
	mDisabledInputGate.mDismantle = isDisabled;
	mDisabledInputGate.mUse = isDisabled;
	mDisabledInputGate.mVehicleRecording = isDisabled;
	mDisabledInputGate.mFlashLight = isDisabled;
	mDisabledInputGate.mOpenCodex = isDisabled;
	mDisabledInputGate.mResourceScanner = isDisabled;
	mDisabledInputGate.mBuildGun = isDisabled;
	mDisabledInputGate.mHotbar = isDisabled;
	mDisabledInputGate.mToggleMap = isDisabled;
}

void AKRPlayerController::EnablePhotoMode( bool isEnabled )
{
	// Set before UpdateCameraManagerDefaultFOV, which reads it to choose between the two fields of
	// view.
	mIsPhotoMode = isEnabled;
	SetMappingContextBound( mMappingContextPhotoMode, isEnabled, MODE_CONTEXT_PRIORITY );
	if( AKRHUD* const HUD = GetHUD<AKRHUD>() )
	{
		HUD->SetTavriMode( isEnabled );
	}
	SetInputsDisabledForPhotoMode( isEnabled );
	if( !isEnabled )
	{
		// Has to follow the call above, which would otherwise overwrite what this puts into the
		// same flags.
		RestoreInputGateOfBody();
	}
	// Starts photo mode from the player's normal field of view and discards an earlier zoom. It
	// must precede the camera update below.
	mPhotoModeFOV = mFOV;
	if( AKRCharacterPlayer* const PlayerCharacter = GetPawn<AKRCharacterPlayer>() )
	{
		PlayerCharacter->OnPhotoModeToggled( isEnabled );
	}
	UpdateCameraManagerDefaultFOV();
	if( PlayerCameraManager && !isEnabled )
	{
		PlayerCameraManager->UnlockFOV(); // A camera flight has locked it.
	}
	TogglePhotoModeInstructionsWidget();
}

void AKRPlayerController::UpdateCameraManagerDefaultFOV()
{
	// The field of view is 0 without the user setting. The camera manager then keeps that of its class.
	if( const int32 FieldOfView = mIsPhotoMode ? mPhotoModeFOV : mFOV; PlayerCameraManager && FieldOfView > 0 )
	{
		// This is a copy, so the method has to run again after the mode or the field of view in
		// use changes.
		PlayerCameraManager->DefaultFOV = FieldOfView;
	}
}

void AKRPlayerController::ClientPlayCameraAnimationSequence_Implementation( UCameraAnimationSequence* animToPlay, float scale, float rate, float blendInTime,
	float blendOutTime, bool loop, bool randomStartTime, ECameraShakePlaySpace space, FRotator customPlaySpace )
{
	UCameraAnimationCameraModifier* const Modifier = UCameraAnimationCameraModifier::GetCameraAnimationCameraModifierFromPlayerController( this );
	if( !Modifier )
	{
		return;
	}
	FCameraAnimationParams Params;
	Params.Scale = scale;
	Params.PlayRate = rate;
	Params.EaseInDuration = blendInTime;
	Params.EaseOutDuration = blendOutTime;
	Params.bLoop = loop;
	Params.bRandomStartTime = randomStartTime;
	Params.UserPlaySpaceRot = customPlaySpace;
	// Other values, such as CameraLocal, leave the play space that the parameters start with. The
	// custom rotation is passed on regardless, but matters only for UserDefined.
	if( space == ECameraShakePlaySpace::UserDefined )
	{
		Params.PlaySpace = ECameraAnimationPlaySpace::UserDefined;
	}
	else if( space == ECameraShakePlaySpace::World )
	{
		Params.PlaySpace = ECameraAnimationPlaySpace::World;
	}
	Modifier->PlayCameraAnimation( animToPlay, Params );
}

// Returns the radians covered by one pixel as the key and the distance from the view point to the
// actor as the value. The view angle is spread evenly over the viewport diagonal: 90 degrees on
// 1920 by 1080 is 1.5708 / 2203, about 0.000713 per pixel. The result is unset without an actor, a
// camera manager or a viewport size, which also rules out a division by zero.
TOptional<TPair<double, double>> AKRPlayerController::GetPixelAngleAndDistance( const AActor* actor ) const
{
	FVector2D ViewportSize = FVector2D::ZeroVector;
	if( GetLocalPlayer() && GetLocalPlayer()->ViewportClient )
	{
		GetLocalPlayer()->ViewportClient->GetViewportSize( ViewportSize );
	}
	const double Diagonal = ViewportSize.Size();
	if( !actor || !PlayerCameraManager || Diagonal <= 0.0 )
	{
		return {};
	}
	FVector ViewLocation;
	FRotator ViewRotation;
	GetPlayerViewPoint( ViewLocation, ViewRotation );
	return TPair<double, double>(
		FMath::DegreesToRadians( PlayerCameraManager->GetFOVAngle() ) / Diagonal, FVector::Dist( ViewLocation, actor->GetActorLocation() ) );
}

float AKRPlayerController::GetObjectScreenRadius( AActor* actor, float boundingRadius ) const
{
	const TOptional<TPair<double, double>> PixelAngleAndDistance = GetPixelAngleAndDistance( actor );
	// A radius of 100 at distance 1000 spans atan(0.1), about 0.0997 radians, or roughly 140
	// pixels at 0.000713 per pixel. Zero also stands for "could not be measured".
	return PixelAngleAndDistance ? float( FMath::Atan2( double( boundingRadius ), PixelAngleAndDistance->Value ) / PixelAngleAndDistance->Key ) : 0.f;
}

float AKRPlayerController::GetScreenBasedObjectRadius( AActor* actor, float screenRadius ) const
{
	const TOptional<TPair<double, double>> PixelAngleAndDistance = GetPixelAngleAndDistance( actor );
	// Reverses GetObjectScreenRadius: 140 pixels at 0.000713 give tan(0.0998) * 1000, which is
	// about 100 units again.
	return PixelAngleAndDistance ? float( FMath::Tan( screenRadius * PixelAngleAndDistance->Key ) * PixelAngleAndDistance->Value ) : 0.f;
}

void AKRPlayerController::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	Super::DisplayDebug( canvas, debugDisplay, YL, YPos );
	if( !debugDisplay.IsDisplayOn( TEXT( "Respawning" ) ) )
	{
		return;
	}
	FDisplayDebugManager& Display = canvas->DisplayDebugManager;
	const auto Draw = [ & ]( const FString& line )
	{
		Display.DrawString( line );
		YPos += YL;
	};
	// Skips null actors, so a missing line in the output means there is no such actor.
	const auto DrawActor = [ & ]( const TCHAR* label, const AActor* actor )
	{
		if( actor )
		{
			Draw( FString::Printf( TEXT( "%s: %s (%s)" ), label, *actor->GetActorLocation().ToString(), *actor->GetClass()->GetName() ) );
		}
	};

	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	Display.SetDrawColor( FColor::Yellow );
	Draw( TEXT( "<<<< RESPAWN DATA >>>>" ) );
	Draw( FString::Printf( TEXT( "Respawning: %d" ), int32( mIsRespawning ) ) );
	Draw( FString::Printf( TEXT( "Level Streaming Complete: %d" ), int32( IsLevelStreamingComplete() ) ) );
	Draw( FString::Printf( TEXT( "Client Subsystems Valid: %d" ), int32( GameState && GameState->AreClientSubsystemsValid() ) ) );

	const AKRCharacterBase* const Character = GetControlledCharacter();
	const AKRCharacterPlayer* const PlayerCharacter = Cast<AKRCharacterPlayer>( Character );
	DrawActor( TEXT( "Pawn Location" ), GetPawn() );
	DrawActor( TEXT( "Character Location" ), Character );
	DrawActor( TEXT( "Vehicle Driven" ), PlayerCharacter ? PlayerCharacter->GetDrivenVehicle() : nullptr );
	DrawActor( TEXT( "Attached To" ), Character ? Character->GetAttachParentActor() : nullptr );

	TArray<FWorldPartitionStreamingSource> Sources;
	if( GetStreamingSources( Sources ) )
	{
		Draw( FString::Printf( TEXT( "Streaming Source Location: %s" ), *Sources[ 0 ].Location.ToString() ) );
	}
	if( PlayerCameraManager )
	{
		Draw( FString::Printf( TEXT( "Camera Location: %s (Client Authoritive: %d)" ), *PlayerCameraManager->GetCameraLocation().ToString(),
			int32( PlayerCameraManager->bUseClientSideCameraUpdates ) ) );
	}
}
