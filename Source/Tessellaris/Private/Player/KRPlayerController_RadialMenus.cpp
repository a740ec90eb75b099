/*
 * Opens, pages and closes the radial menus. Opening adds the menu's mapping context, pushes its
 * widget and blocks the look input; CloseRadialMenu takes the context and the widget away again.
 * When a menu was held open for longer than a tap, closing it also sets mLookInputFadeTime, from
 * which GetLookInputFadeFactor works out how much of the look input counts. The shortcut menu has
 * its own pair of functions, because it also stops the player's movement and deals with the build
 * gun.
 */
#include "Player/KRPlayerController.h"

#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRBuildGun.h"
#include "HAL/IConsoleManager.h"
#include "InputAction.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"

/** A radial menu that was open for less than this many seconds counts as a tap, and does not delay the look input. */
static constexpr float RADIAL_MENU_TAP_TIME = 0.2f;

void AKRPlayerController::Input_HotbarRadialMenu_Started( const FInputActionInstance& actionInstance )
{
	// The gate stops only the opening. Completed does not ask it, so a menu that is open when the
	// hotbar gets disabled can still be closed.
	if( !mDisabledInputGate.mHotbar && actionInstance.GetValue().Get<bool>() )
	{
		OnRadialMenuWidgetCreate( mHotbarRadialMenuWidgetClass, mMappingContextHotbarRadialMenu, false );
	}
}

void AKRPlayerController::Input_HotbarRadialMenu_Completed( const FInputActionInstance& actionInstance )
{
	OnRadialMenuWidgetDestroy( mHotbarRadialMenuWidgetClass, mMappingContextHotbarRadialMenu, actionInstance );
}

void AKRPlayerController::Input_HandheldRadialMenu_Started( const FInputActionInstance& actionInstance )
{
	if( actionInstance.GetValue().Get<bool>() )
	{
		OnRadialMenuWidgetCreate( mHandheldRadialMenuWidgetClass, mMappingContextHandheldRadialMenu, true );
	}
}

void AKRPlayerController::Input_HandheldRadialMenu_Completed( const FInputActionInstance& actionInstance )
{
	OnRadialMenuWidgetDestroy( mHandheldRadialMenuWidgetClass, mMappingContextHandheldRadialMenu, actionInstance );
}

void AKRPlayerController::Input_HotbarRadialMenuPageDown( const FInputActionInstance& actionInstance )
{
	if( actionInstance.GetValue().Get<bool>() )
	{
		// The hotbar changes first, because the refresh has to read the new one.
		CycleToPreviousHotbar();
		UpdateHotbarRadialMenuPage();
	}
}

void AKRPlayerController::Input_HotbarRadialMenuPageUp( const FInputActionInstance& actionInstance )
{
	if( actionInstance.GetValue().Get<bool>() )
	{
		CycleToNextHotbar();
		UpdateHotbarRadialMenuPage();
	}
}

void AKRPlayerController::UpdateHotbarRadialMenuPage()
{
	for( const TSubclassOf<UKRInteractWidget>& MenuClass : { mHotbarRadialMenuWidgetClass, mShortcutRadialMenuWidgetClass } )
	{
		// Both menus depend on the current hotbar, but only an open one needs the refresh. The
		// selection is cleared first, since it was made on the old page.
		if( UKRInteractWidget* const Menu = FindOpenWidget( MenuClass ) )
		{
			Menu->ClearRadialMenuSelection();
			Menu->RefreshRadialMenuItems();
		}
	}
}

void AKRPlayerController::CreateShortcutRadialMenu( TSubclassOf<UKRRecipe> RecipeClass, UKRBlueprintDescriptor* Blueprint )
{
	// Only the menu's widget gives the move input back, so without one the player could never walk again.
	if( !GetGameUI() || !mShortcutRadialMenuWidgetClass )
	{
		return;
	}

	const AKRCharacterPlayer* const PlayerCharacter = GetPawn<AKRCharacterPlayer>();
	if( PlayerCharacter && PlayerCharacter->GetBuildGun() )
	{
		PlayerCharacter->GetBuildGun()->GotoState( EBuildGunState::BGS_NONE );
	}
	OnRadialMenuWidgetCreate( mShortcutRadialMenuWidgetClass, mMappingContextShortcutRadialMenu, false );
	SetIgnoreMoveInput( true );
}

void AKRPlayerController::DestroyShortcutRadialMenu()
{
	// If no shortcut menu was open, a stray call ends here and does not put the build gun in the
	// player's hands.
	if( !CloseRadialMenu( mShortcutRadialMenuWidgetClass, mMappingContextShortcutRadialMenu ) )
	{
		return;
	}
	// The engine counts the blocks on the look input; the reset drops them all at once.
	ResetIgnoreLookInput();
	if( AKRCharacterPlayer* const PlayerCharacter = GetPawn<AKRCharacterPlayer>() )
	{
		PlayerCharacter->EquipBuildGunAndGoToMenuState();
	}
}

void AKRPlayerController::OnRadialMenuWidgetCreate( TSubclassOf<UKRInteractWidget> widgetClass, UInputMappingContext* mappingContext, bool hideBuildGun )
{
	UKRGameUI* const GameUI = GetGameUI();
	// Each menu class is open at most once. Pressing again adds neither a second widget nor a
	// second block on the look input.
	if( !GameUI || !widgetClass || GameUI->GetInteractWidgetOfClass( widgetClass ) )
	{
		return;
	}

	AKRCharacterPlayer* const PlayerCharacter = GetPawn<AKRCharacterPlayer>();
	// ToggleBuildGun would take the gun out if it were not equipped, hence the check.
	if( hideBuildGun && PlayerCharacter && PlayerCharacter->IsBuildGunEquipped() )
	{
		PlayerCharacter->ToggleBuildGun();
	}
	AddMappingContextImmediately( mappingContext );
	GameUI->PushWidget( CreateWidget<UKRInteractWidget>( this, widgetClass ) );

	// The interact widgets give the look input back once none of them needs it.
	SetIgnoreLookInput( true );
}

void AKRPlayerController::OnRadialMenuWidgetDestroy(
	TSubclassOf<UKRInteractWidget> widgetClass, UInputMappingContext* mappingContext, const FInputActionInstance& actionInstance )
{
	// Closing must be the first operand, so that it also happens after a tap. A menu held for 0.15
	// seconds closes without delay; from 0.2 seconds on, the fade begins.
	if( CloseRadialMenu( widgetClass, mappingContext ) && actionInstance.GetTriggeredTime() >= RADIAL_MENU_TAP_TIME )
	{
		mLookInputFadeTime = GetLookInputDelayTime();
	}
}

bool AKRPlayerController::CloseRadialMenu( TSubclassOf<UKRInteractWidget> widgetClass, UInputMappingContext* mappingContext )
{
	// The context goes even if no menu is found, so its keys cannot stay bound without one.
	RemoveMappingContextImmediately( mappingContext );
	UKRInteractWidget* const Menu = FindOpenWidget( widgetClass );
	if( Menu )
	{
		GetGameUI()->PopWidget( Menu );
	}
	return Menu != nullptr;
}

float AKRPlayerController::GetLookInputDelayTime() const
{
	const IConsoleVariable* const Delay = IConsoleManager::Get().FindConsoleVariable( TEXT( "RadialMenu.LookInputActivationDelay" ) );
	return Delay ? Delay->GetFloat() : 0.2f;
}

float AKRPlayerController::GetLookInputFadeFactor() const
{
	if( mLookInputFadeTime <= 0.f )
	{
		return 1.f;
	}
	// The look input is dead for the first half of the delay and then rises with the square. With
	// a delay of 0.2 seconds, 0.15 left gives progress 0.25 and factor 0; 0.05 left gives progress
	// 0.75 and factor 0.25.
	const float Progress = 1.f - mLookInputFadeTime / GetLookInputDelayTime();
	return Progress < 0.5f ? 0.f : FMath::Square( 2.f * Progress - 1.f );
}
