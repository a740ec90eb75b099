#pragma once

#include "UnrealClient.h"
#include "Widgets/SViewport.h"

/** Joins a Slate viewport to the client that gets its input. */
class ENGINE_API FSceneViewport : public FViewport, public ISlateViewport
{
public:
	FSceneViewport(FViewportClient* InViewportClient, const TSharedRef<SViewport>& InViewportWidget);

	/** Ends the connection to the client, which is about to go. */
	void SetViewportClient(FViewportClient* InViewportClient) { ViewportClient = InViewportClient; }

	virtual bool KeyState(FKey Key) const override;
	virtual bool HasFocus() const override;
	virtual bool IsForegroundWindow() const override { return bIsForegroundWindow; }
	/** Simulates the desktop, which brings a window to the front or hides it behind others. The client is only informed if the viewport has the focus. */
	void SetForegroundWindow(bool bInIsForegroundWindow);

	virtual FReply OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) override;
	virtual FReply OnKeyUp(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) override;
	virtual FReply OnMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) override;
	virtual FReply OnMouseButtonUp(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) override;
	virtual void OnFocusReceived(const FFocusEvent& InFocusEvent) override;
	virtual void OnFocusLost(const FFocusEvent& InFocusEvent) override;

private:
	FReply SendKey(const FKey& Key, EInputEvent Event, uint32 UserIndex);

	TWeakPtr<SViewport> ViewportWidget;
	bool bIsForegroundWindow = true;
};
