#include "UI/KRHUDBase.h"

#include "Engine/World.h"
#include "KRGameInstance.h"
#include "Settings/KRGameUserSettings.h"
#include "UI/KRBaseUI.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHUDBase )

void AKRHUDBase::ToggleDebugOverlayWidget( UWorld* world, EDebugOverlayType type )
{
	UKRGameInstance* const GameInstance = world ? world->GetGameInstance<UKRGameInstance>() : nullptr;
	UKRDebugOverlayWidget* const Overlay = GameInstance ? GameInstance->GetDebugOverlayWidget() : nullptr;
	if( !Overlay )
	{
		return;
	}
	if( !Overlay->IsInViewport() )
	{
		constexpr int32 AboveGameUI = 2;
		Overlay->SetDebugOverlayType( type );
		Overlay->AddToViewport( AboveGameUI );
	}
	else if( Overlay->GetCurrentDebugOverlayType() != type )
	{
		Overlay->SetDebugOverlayType( type );
	}
	else
	{
		Overlay->RemoveFromParent();
	}
}

void AKRHUDBase::QuickSwitchLanguage()
{
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		Settings->QuickSwitchLanguage();
	}
}
