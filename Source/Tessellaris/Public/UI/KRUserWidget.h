#pragma once

#include "Blueprint/UserWidget.h"
#include "KRUserWidget.generated.h"

class UWorld;
struct FKeyEvent;

/** The base class of the game's widgets that handle keys. */
UCLASS()
class TESSELLARIS_API UKRUserWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	/** These two see each key event before the focused widget does, and return whether they have consumed it. */
	// TODO(UI): key bindings and focus. Until a widget can have a long press, no event is consumed.
	static bool PreprocessKeyDownEvent( const FKeyEvent& keyEvent ) { return false; }
	static bool PreprocessKeyUpEvent( UWorld* world, const FKeyEvent& keyEvent ) { return false; }
};
