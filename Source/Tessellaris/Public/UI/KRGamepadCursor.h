#pragma once

#include "Framework/Application/AnalogCursor.h"
#include "UObject/WeakObjectPtrTemplates.h"

class APlayerController;
class SWidget;
class ULocalPlayer;

/** Moves the mouse pointer with the left stick of a gamepad. The process has at most one, and only while the cursor is enabled. */
class TESSELLARIS_API FKRGamepadCursor : public FAnalogCursor
{
public:
	FKRGamepadCursor() = default;
	FKRGamepadCursor( const APlayerController& playerController, float radius );

	/** Installs the cursor, unless it is installed, and gives the input to the game and the interface. The widget to focus may be null. */
	static void EnableAnalogCursor( APlayerController* playerController, const TSharedPtr<SWidget>& widgetToFocus );
	/** Removes the cursor, and gives the input back to the game. Like EnableAnalogCursor, it does nothing for a null controller. */
	static void DisableAnalogCursor( APlayerController* playerController );
	/** Returns null while the cursor is disabled. */
	static const TSharedPtr<FKRGamepadCursor>& GetInstalled() { return AnalogCursor; }

	/** Returns the radius that the cursor was made with, but at least 16. The one in force is that of the Slate application. */
	float GetCursorRadius() const { return CursorRadius; }
	/** Returns the player for whom the cursor was made. Others who enable it meanwhile share it. Null if he has left. */
	ULocalPlayer* GetLocalPlayer() const;

private:
	static TSharedPtr<FKRGamepadCursor> AnalogCursor;

	TWeakObjectPtr<ULocalPlayer> LocalPlayer;
	float CursorRadius = 0.f;
};
