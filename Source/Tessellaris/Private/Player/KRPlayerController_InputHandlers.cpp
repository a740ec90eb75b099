/*
 * Receives the values of input actions and turns them into calls on the controller, the character
 * or the UI. Handlers for plain buttons act on a true value and ignore false. Map marker mode and
 * the clipboard keys also remember whether their input is held, because they depend on a release
 * or on the change from released to pressed. Several handlers first check whether a menu or widget
 * is open, so that one key does not act in two places.
 */
#include "Player/KRPlayerController.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/HitResult.h"
#include "KRConstants.h"
#include "Settings/KRGameUserSettings.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"
#include "UI/KRUISettings.h"

/** Stores whether the input is held, and returns whether it was not held at its previous event. */
static bool UpdateHeldAndCheckPress( bool& isHeld, const FInputActionValue& actionValue )
{
	// The old state has to be read before it is overwritten. The values true, true, false, true
	// return true, false, false, true, so an input that keeps firing while held counts as one
	// press.
	const bool WasHeld = isHeld;
	isHeld = actionValue.Get<bool>();
	return isHeld && !WasHeld;
}

void AKRPlayerController::Input_Respawn( const FInputActionValue& actionValue )
{
	if( actionValue.Get<bool>() && NeedRespawn() )
	{
		StartRespawn();
	}
}

void AKRPlayerController::OnHotbarShortcutInput( int32 shortcutIndex, const FInputActionValue& actionValue )
{
	if( actionValue.Get<bool>() )
	{
		ExecuteShortcut( shortcutIndex );
	}
}

void AKRPlayerController::Input_CycleHotbarAxis( const FInputActionValue& actionValue )
{
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	// Only the option value 1 keeps the sign. With any other value, or without settings, the sign
	// is flipped, and an input of 1 leads to the previous hotbar.
	const bool KeepsDirection = Settings && Settings->GetIntOptionValue( KRUserSettingName::HotbarSwapDirection ) == 1;
	const float Direction = KeepsDirection ? actionValue.Get<float>() : -actionValue.Get<float>();
	if( Direction > 0.f )
	{
		CycleToNextHotbar();
	}
	else
	{
		CycleToPreviousHotbar();
	}
}

void AKRPlayerController::Input_Chat( const FInputActionValue& actionValue )
{
	if( !IsPauseMenuOpen() && actionValue.Get<bool>() )
	{
		OnChat();
	}
}

void AKRPlayerController::Input_Pause( const FInputActionValue& actionValue )
{
	const AKRCharacterPlayer* const PlayerCharacter = Cast<AKRCharacterPlayer>( GetControlledCharacter() );
	if( !PlayerCharacter || !actionValue.Get<bool>() || PlayerCharacter->mMenuWasDeactivatedTickDelay != 0 )
	{
		return;
	}
	// In photo mode this key only leaves that mode; opening the pause menu takes another press.
	if( mIsPhotoMode )
	{
		EnablePhotoMode( false );
	}
	else if( UKRGameUI* const GameUI = GetGameUI() )
	{
		GameUI->Native_HandlePauseGamePressed();
	}
}

void AKRPlayerController::Input_CheatMenu( const FInputActionValue& actionValue )
{
	// There is no cheat menu on this key. The look-up only warns of a missing HUD.
	GetGameUI();
}

void AKRPlayerController::Input_AttentionPing( const FInputActionValue& actionValue )
{
	if( !actionValue.Get<bool>() )
	{
		return;
	}
	UKRInteractWidget* const OpenWidget = FindOpenWidget( UKRInteractWidget::StaticClass() );
	// An open widget gets the first chance to use the ping. The trace into the world runs only if
	// it declines.
	if( OpenWidget && OpenWidget->OnAttentionPingPressed() )
	{
		return;
	}
	FHitResult Hit;
	TraceLocationForPing( Hit );
	if( Hit.bBlockingHit )
	{
		Server_SpawnAttentionPingActor( Hit.Location, Hit.Normal );
	}
}

void AKRPlayerController::Input_MapMarkerMode( const FInputActionValue& actionValue )
{
	// Stored before the UI is looked up, so the flag follows the key even while there is no UI.
	mIsMapMarkerModeInputHeld = actionValue.Get<bool>();
	const UKRGameUI* const GameUI = GetGameUI();
	if( !GameUI )
	{
		return;
	}
	// Pressing starts the mode only while no interact widget is active. Releasing ends it unless
	// the widget for adding a marker is open, so the player can let go of the key while using that
	// widget.
	if( mIsMapMarkerModeInputHeld )
	{
		if( !GameUI->HasActiveInteractWidget() )
		{
			EnterMapMarkerMode();
		}
	}
	else if( !GameUI->GetInteractWidgetOfClass( GetDefault<UKRUISettings>()->mAddMapMarkerWidget.Get() ) )
	{
		ExitMapMarkerMode();
	}
}

void AKRPlayerController::Input_MapMarkerPlace( const FInputActionValue& actionValue )
{
	if( actionValue.Get<bool>() && mIsInMapMarkerMode )
	{
		OnAddMapMarkerPressed();
	}
}

void AKRPlayerController::Input_ToggleMap( const FInputActionValue& actionValue )
{
	if( !IsPauseMenuOpen() && actionValue.Get<bool>() )
	{
		ToggleMap();
	}
}

void AKRPlayerController::Input_TogglePhotoMode( const FInputActionValue& actionValue )
{
	if( !IsPauseMenuOpen() && actionValue.Get<bool>() )
	{
		TogglePhotoMode();
	}
}

void AKRPlayerController::TogglePhotoMode()
{
	// The gate stops this toggle in both directions. Input_Pause calls EnablePhotoMode directly
	// and does not pass through it.
	if( !mDisabledInputGate.mPhotoMode )
	{
		EnablePhotoMode( !mIsPhotoMode );
	}
}

void AKRPlayerController::Input_PhotoModeFOVScroll( const FInputActionValue& actionValue )
{
	// A positive scroll narrows the view: within the limits, 90 and a scroll of 1 give 89. The
	// cast drops any fraction, so a scroll of 0.5 also gives 89.
	mPhotoModeFOV = static_cast<int32>( FMath::Clamp<float>( mPhotoModeFOV - actionValue.Get<float>(), mMinPhotoModeFOV, mMaxPhotoModeFOV ) );
	UpdateCameraManagerDefaultFOV();
}

void AKRPlayerController::Input_PhotoModeToggleInstructionWidget( const FInputActionValue& actionValue )
{
	if( actionValue.Get<bool>() )
	{
		TogglePhotoModeInstructionsWidgetVisibility();
	}
}

void AKRPlayerController::Input_PhotoModeToggleHiRes( const FInputActionValue& actionValue )
{
	if( actionValue.Get<bool>() && mIsPhotoMode )
	{
		ToggleHiResPhotoMode();
	}
}

void AKRPlayerController::Input_ClipboardCopy( const FInputActionValue& actionValue )
{
	AKRCharacterPlayer* const PlayerCharacter = GetPawn<AKRCharacterPlayer>();
	// The held flag must be updated even without a character, so this call stands first; behind
	// the && it would be skipped.
	if( UpdateHeldAndCheckPress( mClipboardCopyInputHeld, actionValue ) && PlayerCharacter )
	{
		PlayerCharacter->ClipboardCopy();
	}
}

void AKRPlayerController::Input_ClipboardPaste( const FInputActionValue& actionValue )
{
	AKRCharacterPlayer* const PlayerCharacter = GetPawn<AKRCharacterPlayer>();
	// The order matters here for the same reason as in Input_ClipboardCopy.
	if( UpdateHeldAndCheckPress( mClipboardPasteInputHeld, actionValue ) && PlayerCharacter )
	{
		PlayerCharacter->ClipboardPaste();
	}
}
