#include "Character/KRCharacterPlayer.h"
#include "Debug/KRCheatManager.h"
#include "Player/KRPlayerController.h"
#include "UI/KRHUD.h"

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
