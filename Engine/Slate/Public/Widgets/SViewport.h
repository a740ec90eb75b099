#pragma once

#include "Widgets/SWidget.h"

/** What a viewport shows, and what gets the input that no widget inside the viewport has taken. */
class ISlateViewport
{
public:
	virtual ~ISlateViewport() = default;

	virtual FReply OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) { return FReply::Unhandled(); }
	virtual FReply OnKeyUp(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) { return FReply::Unhandled(); }
	virtual FReply OnMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) { return FReply::Unhandled(); }
	virtual FReply OnMouseButtonUp(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) { return FReply::Unhandled(); }
	virtual void OnFocusReceived(const FFocusEvent& InFocusEvent) {}
	virtual void OnFocusLost(const FFocusEvent& InFocusEvent) {}
};

/** The part of a window in which a game is drawn. The widgets of the game are its children. */
class SLATE_API SViewport : public SWidget
{
public:
	void SetViewportInterface(const TSharedRef<ISlateViewport>& InViewportInterface) { ViewportInterface = InViewportInterface; }

	virtual bool IsGameViewport() const override { return true; }
	virtual bool SupportsKeyboardFocus() const override { return true; }
	virtual FReply OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) override;
	virtual FReply OnKeyUp(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) override;
	virtual FReply OnMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) override;
	virtual FReply OnMouseButtonUp(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) override;
	virtual FReply OnFocusReceived(const FGeometry& MyGeometry, const FFocusEvent& InFocusEvent) override;
	virtual void OnFocusLost(const FFocusEvent& InFocusEvent) override;

private:
	TWeakPtr<ISlateViewport> ViewportInterface;
};
