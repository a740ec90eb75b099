#pragma once

#include "CoreMinimal.h"

class APlayerController;
class SWidget;

/** Moves the mouse cursor with the left stick of a gamepad. */
class TESSELLARIS_API FKRGamepadCursor
{
public:
	// TODO(UI): the cursor itself. Until then, these two only set the input mode.
	/** Do nothing for a null controller. The widget to focus may be null. */
	static void EnableAnalogCursor( APlayerController* playerController, const TSharedPtr<SWidget>& widgetToFocus );
	static void DisableAnalogCursor( APlayerController* playerController );
};
