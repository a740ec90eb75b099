#pragma once

#include "Blueprint/UserWidget.h"

struct FInputChord;

/** What the widgets of photo mode do with the player's input. */
namespace KRWidgetInput
{
	/** Calls back at each event of the chord's key, while the chord's modifier keys are held. */
	void ListenForKey( UInputComponent& input, const FInputChord& chord, EInputEvent inputEvent, bool consume, const FOnInputAction& callback );
	/** Shows the player the mouse cursor and keeps him from looking around, or undoes both. Does nothing for a widget without a player. */
	void ToggleMouseControl( UUserWidget& widget );
} // namespace KRWidgetInput
