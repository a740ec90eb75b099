#include "UI/KRGamepadCursor.h"

#include "GameFramework/PlayerController.h"

void FKRGamepadCursor::EnableAnalogCursor( APlayerController* playerController, const TSharedPtr<SWidget>& widgetToFocus )
{
	if( playerController )
	{
		playerController->SetInputMode(
			FInputModeGameAndUI().SetWidgetToFocus( widgetToFocus ).SetLockMouseToViewportBehavior( EMouseLockMode::LockOnCapture ) );
	}
}

void FKRGamepadCursor::DisableAnalogCursor( APlayerController* playerController )
{
	if( playerController )
	{
		playerController->SetInputMode( FInputModeGameOnly() );
	}
}
