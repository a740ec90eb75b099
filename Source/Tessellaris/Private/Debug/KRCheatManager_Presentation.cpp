#include "Character/KRCharacterPlayer.h"
#include "Debug/KRCheatManager.h"
#include "Player/KRLocalPlayer.h"
#include "Player/KRPlayerController.h"
#include "UI/KRGameUI.h"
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

void UKRCheatManager::ClearMessageCooldown()
{
	if( UKRGameUI* const GameUI = GetHUD() ? GetHUD()->GetGameUI() : nullptr )
	{
		GameUI->ClearMessageCooldown();
	}
}

void UKRCheatManager::Online_TriggerPresenceUpdate()
{
	const APlayerController* const Controller = GetOuterAPlayerController();
	check( Controller );
	if( UKRLocalPlayer* const LocalPlayer = Cast<UKRLocalPlayer>( Controller->GetLocalPlayer() ) )
	{
		LocalPlayer->UpdatePresence();
	}
}
