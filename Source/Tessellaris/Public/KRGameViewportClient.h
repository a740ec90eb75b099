#pragma once

#include "Engine/GameViewportClient.h"
#include "KRGameViewportClient.generated.h"

/** The window of the game. It tells the significance manager where the player is, and lets navigation keys put the focus back on an open menu. */
UCLASS( config=Engine )
class TESSELLARIS_API UKRGameViewportClient : public UGameViewportClient
{
	GENERATED_BODY()

public:
	void Tick( float DeltaTime ) override;
	/** A key that no action uses, but that moves the focus, focuses the first open widget that can have it. */
	bool InputKey( const FInputKeyEventArgs& EventArgs ) override;
	/** Releases the players' held keys when the window is no longer the one that the player works in. */
	void LostFocus( FViewport* InViewport ) override;
	void ReceivedFocus( FViewport* InViewport ) override { Super::ReceivedFocus( InViewport ); }
	/** Switches between full screen and a window, and stores that in the user settings. */
	bool HandleToggleFullscreenCommand() override;
};
