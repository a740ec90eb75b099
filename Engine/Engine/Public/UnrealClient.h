#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineBaseTypes.h"
#include "InputCoreTypes.h"

class FViewport;

/** An event of a key or a mouse button in a viewport. */
struct FInputKeyEventArgs
{
	FViewport* Viewport = nullptr;
	int32 ControllerId = 0;
	FKey Key;
	EInputEvent Event = IE_Pressed;
	float AmountDepressed = 1.f;
};

/** Gets the input of a viewport. */
class FViewportClient
{
public:
	virtual ~FViewportClient() = default;

	/** Returns whether the event has been handled. */
	virtual bool InputKey(const FInputKeyEventArgs& EventArgs) { return false; }
	virtual void LostFocus(FViewport* Viewport) {}
	virtual void ReceivedFocus(FViewport* Viewport) {}
};

/** The surface on which a game is drawn. */
class FViewport
{
public:
	explicit FViewport(FViewportClient* InViewportClient)
		: ViewportClient(InViewportClient)
	{}
	virtual ~FViewport() = default;

	/** Broadcast when a viewport has changed its size. The number is unused. */
	DECLARE_MULTICAST_DELEGATE_TwoParams(FOnViewportResized, FViewport*, uint32);
	static FOnViewportResized ViewportResizedEvent;

	/** Returns whether a key is held. */
	virtual bool KeyState(FKey Key) const = 0;
	/** Returns whether the viewport itself has the focus, and no widget inside it. */
	virtual bool HasFocus() const = 0;
	/** Returns whether its window is the one that the player works in. */
	virtual bool IsForegroundWindow() const = 0;

protected:
	FViewportClient* ViewportClient;
};
