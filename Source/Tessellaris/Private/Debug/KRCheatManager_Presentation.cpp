/*
 * Passes the cheats for the photo mode, the camera view and the HUD on to the objects that own
 * these features. Each method looks up its target on every call and does nothing if it is missing,
 * and the HUD getters then report false. The cheats that adjust the photo camera share
 * FindPhotoModeCamera, which hands out the camera just while it is active and otherwise tells the
 * player what to do first.
 */
#include "Character/KRCharacterPlayer.h"
#include "Character/KRCineCameraComponent.h"
#include "Debug/KRCheatManager.h"
#include "Engine/Engine.h"
#include "Player/KRPhotoModeManager.h"
#include "Player/KRPlayerController.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRPhotoModeWidget.h"

// ---------------------------------------------------------------------------------------------------------------------
// Photo mode

void UKRCheatManager::Photo_ToggleAdvancedPhotoMode()
{
	if( AKRPhotoModeManager* const Manager = AKRPhotoModeManager::Get( GetWorld() ) )
	{
		Manager->ToggleAdvancedPhotoMode();
	}
}

void UKRCheatManager::Photo_ToggleDebug()
{
	if( AKRPhotoModeManager* const Manager = AKRPhotoModeManager::Get( GetWorld() ) )
	{
		Manager->Debug_ToggleDebug();
	}
}

void UKRCheatManager::Photo_PlaySequence()
{
	if( AKRPhotoModeManager* const Manager = AKRPhotoModeManager::Get( GetWorld() ) )
	{
		Manager->PlaySequence();
	}
}

void UKRCheatManager::Photo_ToggleSequencer()
{
	AKRPlayerController* const Caller = GetCaller();
	// The sequencer belongs to the caller's own widget, so this goes through the player controller
	// and not through the photo mode manager.
	if( UKRPhotoModeWidget* const Widget = Caller ? Caller->GetPhotoModeWidget() : nullptr )
	{
		Widget->ToggleSequencer();
	}
}

UKRCineCameraComponent* UKRCheatManager::FindPhotoModeCamera() const
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	UKRCineCameraComponent* const Camera = Character ? Character->GetCinematicCameraComponent() : nullptr;
	// Without a character the camera is null too, so null is returned without a message. With a
	// character, a missing or inactive camera leads to the message below.
	if( !Character || ( Camera && Camera->IsActive() ) )
	{
		return Camera;
	}
	// The fixed key 1 makes a repeated call replace the message instead of stacking it.
	GEngine->AddOnScreenDebugMessage( 1, 5.f, FColor::Red, TEXT( "Enter advanced photo mode first" ) );
	return nullptr;
}

void UKRCheatManager::Photo_SetManualFocusDistance( float manualFocusDistance )
{
	// The camera is looked up first, so the hint about the photo mode appears even if the number
	// is unusable. A number that is not finite is then dropped silently.
	if( UKRCineCameraComponent* const Camera = FindPhotoModeCamera(); Camera && FMath::IsFinite( manualFocusDistance ) )
	{
		Camera->Photo_SetManualFocusDistance( manualFocusDistance );
	}
}

void UKRCheatManager::Photo_SetAperture( float aperture )
{
	if( UKRCineCameraComponent* const Camera = FindPhotoModeCamera(); Camera && FMath::IsFinite( aperture ) )
	{
		Camera->Photo_SetAperture( aperture );
	}
}

void UKRCheatManager::Photo_FocusTrackLookedAtObject()
{
	if( UKRCineCameraComponent* const Camera = FindPhotoModeCamera() )
	{
		Camera->Photo_FocusTrackLookedAtObject();
	}
}

void UKRCheatManager::Photo_ResetToDefault()
{
	if( UKRCineCameraComponent* const Camera = FindPhotoModeCamera() )
	{
		Camera->Photo_ResetToDefault();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The view and the HUD

void UKRCheatManager::ToggleCameraMode()
{
	if( AKRCharacterPlayer* const Character = GetCharacter() )
	{
		Character->ToggleCameraMode( true );
	}
}

void UKRCheatManager::HiddenHUDMode( bool enable )
{
	if( AKRHUD* const HUD = GetHUD() )
	{
		HUD->SetHiddenHUDMode( enable );
	}
}

bool UKRCheatManager::HiddenHUDMode_Get() const { return GetHUD() && GetHUD()->GetHiddenHUDMode(); }

void UKRCheatManager::TavriMode( bool enable )
{
	if( AKRHUD* const HUD = GetHUD() )
	{
		HUD->SetTavriMode( enable );
	}
}

bool UKRCheatManager::TavriMode_Get() { return GetHUD() && GetHUD()->GetTavriMode(); }

void UKRCheatManager::ClearMessageCooldown()
{
	// The HUD may be missing, and so may its game UI; both cases end in null here.
	if( UKRGameUI* const GameUI = GetHUD() ? GetHUD()->GetGameUI() : nullptr )
	{
		GameUI->ClearMessageCooldown();
	}
}

void UKRCheatManager::ShowSequenceList()
{
	if( AKRPlayerController* const Caller = GetCaller() )
	{
		Caller->CreateSequenceList();
	}
}
