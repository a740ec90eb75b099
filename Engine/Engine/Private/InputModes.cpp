/*
 * Switches input between the game viewport and Slate widgets by applying a mode object to a local
 * player's viewport client. The setters of a mode only store values and return the mode itself, so
 * calls can be chained. Nothing changes until SetInputMode passes the mode on to ApplyInputMode,
 * which moves the focus and then sets how the viewport locks the mouse, ignores input and captures
 * the mouse.
 */
#include "GameFramework/InputModes.h"

#include "Engine/GameViewportClient.h"
#include "Engine/LocalPlayer.h"
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/PlayerController.h"
#include "Widgets/SViewport.h"

// Focus goes to Slate user 0, whichever player the mode is applied for. Without a Slate
// application, the call does nothing.
void FInputModeDataBase::SetFocus(const TSharedPtr<SWidget>& Widget)
{
	if (FSlateApplication::IsInitialized())
	{
		FSlateApplication::Get().SetUserFocus(0, Widget);
	}
}

FInputModeUIOnly& FInputModeUIOnly::SetWidgetToFocus(TSharedPtr<SWidget> InWidgetToFocus)
{
	WidgetToFocus = InWidgetToFocus;
	return *this;
}

FInputModeUIOnly& FInputModeUIOnly::SetLockMouseToViewportBehavior(EMouseLockMode InMouseLockMode)
{
	MouseLockMode = InMouseLockMode;
	return *this;
}

void FInputModeUIOnly::ApplyInputMode(const ULocalPlayer& Player, UGameViewportClient& GameViewportClient) const
{
	SetFocus(WidgetToFocus);
	GameViewportClient.SetMouseLockMode(MouseLockMode);
	GameViewportClient.SetIgnoreInput(true);
	GameViewportClient.SetMouseCaptureMode(EMouseCaptureMode::NoCapture);
}

FInputModeGameAndUI& FInputModeGameAndUI::SetWidgetToFocus(TSharedPtr<SWidget> InWidgetToFocus)
{
	WidgetToFocus = InWidgetToFocus;
	return *this;
}

FInputModeGameAndUI& FInputModeGameAndUI::SetLockMouseToViewportBehavior(EMouseLockMode InMouseLockMode)
{
	MouseLockMode = InMouseLockMode;
	return *this;
}

FInputModeGameAndUI& FInputModeGameAndUI::SetHideCursorDuringCapture(bool InHideCursorDuringCapture)
{
	bHideCursorDuringCapture = InHideCursorDuringCapture;
	return *this;
}

// Only this mode sets whether capture hides the cursor. The other two leave the viewport's value
// as it is.
void FInputModeGameAndUI::ApplyInputMode(const ULocalPlayer& Player, UGameViewportClient& GameViewportClient) const
{
	SetFocus(WidgetToFocus);
	GameViewportClient.SetMouseLockMode(MouseLockMode);
	GameViewportClient.SetIgnoreInput(false);
	GameViewportClient.SetHideCursorDuringCapture(bHideCursorDuringCapture);
	GameViewportClient.SetMouseCaptureMode(EMouseCaptureMode::CaptureDuringMouseDown);
}

void FInputModeGameOnly::ApplyInputMode(const ULocalPlayer& Player, UGameViewportClient& GameViewportClient) const
{
	SetFocus(GameViewportClient.GetGameViewportWidget());
	GameViewportClient.SetMouseLockMode(EMouseLockMode::LockOnCapture);
	GameViewportClient.SetIgnoreInput(false);
	GameViewportClient.SetMouseCaptureMode(EMouseCaptureMode::CapturePermanently);
}

// The mode is applied at once and not kept. A controller without a local player or viewport client
// drops it, so the call must be repeated once both exist.
void APlayerController::SetInputMode(const FInputModeDataBase& InData)
{
	const ULocalPlayer* const LocalPlayer = GetLocalPlayer();
	if (LocalPlayer && LocalPlayer->ViewportClient)
	{
		InData.ApplyInputMode(*LocalPlayer, *LocalPlayer->ViewportClient);
	}
}
