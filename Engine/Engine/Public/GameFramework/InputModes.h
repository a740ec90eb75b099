#pragma once

#include "Engine/EngineBaseTypes.h"
#include "Templates/SharedPointer.h"

class FString;
class SWidget;
class UGameViewportClient;
class ULocalPlayer;

/** Where a player's input goes, for APlayerController::SetInputMode. The real engine declares these types beside the controller. */
struct ENGINE_API FInputModeDataBase
{
	virtual ~FInputModeDataBase() = default;
	virtual void ApplyInputMode(const ULocalPlayer& Player, UGameViewportClient& GameViewportClient) const = 0;

protected:
	/** Does nothing for a null widget. */
	static void SetFocus(const TSharedPtr<SWidget>& Widget);
};

/** All input goes to the widgets. */
struct ENGINE_API FInputModeUIOnly : public FInputModeDataBase
{
	FInputModeUIOnly& SetWidgetToFocus(TSharedPtr<SWidget> InWidgetToFocus);
	FInputModeUIOnly& SetLockMouseToViewportBehavior(EMouseLockMode InMouseLockMode);
	virtual void ApplyInputMode(const ULocalPlayer& Player, UGameViewportClient& GameViewportClient) const override;

private:
	TSharedPtr<SWidget> WidgetToFocus;
	EMouseLockMode MouseLockMode = EMouseLockMode::DoNotLock;
};

/** The game receives the input that the widgets do not handle. Without a widget to focus, the focus stays where it is. */
struct ENGINE_API FInputModeGameAndUI : public FInputModeDataBase
{
	FInputModeGameAndUI& SetWidgetToFocus(TSharedPtr<SWidget> InWidgetToFocus);
	FInputModeGameAndUI& SetLockMouseToViewportBehavior(EMouseLockMode InMouseLockMode);
	/** Whether the pointer is hidden while a mouse button is held over the game. */
	FInputModeGameAndUI& SetHideCursorDuringCapture(bool InHideCursorDuringCapture);
	virtual void ApplyInputMode(const ULocalPlayer& Player, UGameViewportClient& GameViewportClient) const override;

private:
	TSharedPtr<SWidget> WidgetToFocus;
	EMouseLockMode MouseLockMode = EMouseLockMode::DoNotLock;
	bool bHideCursorDuringCapture = true;
};

/** Focuses the game, which receives all input. */
struct ENGINE_API FInputModeGameOnly : public FInputModeDataBase
{
	virtual void ApplyInputMode(const ULocalPlayer& Player, UGameViewportClient& GameViewportClient) const override;
};
