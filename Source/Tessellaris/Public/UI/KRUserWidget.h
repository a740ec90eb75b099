#pragma once

#include "Blueprint/UserWidget.h"
#include "Components/SlateWrapperTypes.h"
#include "UI/KRKeybinding.h"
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
	// TODO(UI): begin and end long presses here. Until a widget has keybindings, no event is consumed.
	static bool PreprocessKeyDownEvent( const FKeyEvent& keyEvent ) { return false; }
	static bool PreprocessKeyUpEvent( UWorld* world, const FKeyEvent& keyEvent ) { return false; }

	/** Calls the function that a keybinding names for an event. The reply is unhandled if the widget has no such function. */
	FEventReply CallKeybindingDelegate( const FKRKeybinding& keybinding, EKRKeyHintDelegateType type );

	static float GetLongPressSeconds() { return 1.f; }
	/** Calls the keybinding's key-down function after GetLongPressSeconds. All widgets share one timer for each key, which this restarts. */
	void BeginLongPress( const FKRKeybinding& keybinding );
	static bool IsLongPressPending( const FKey& key );

	void NativeOnFocusChanging( const FWeakWidgetPath& previousPath, const FWidgetPath& newPath, const FFocusEvent& focusEvent ) override;
	/** Calls HandleFocusChange on every user widget that is nested in this one. */
	void ForwardFocusChange( const FWeakWidgetPath& previousPath, const FWidgetPath& newPath, const FFocusEvent& focusEvent ) const;

protected:
	// TODO(UI): update the key hints and the focus to restore.
	virtual void HandleFocusChange( const FWeakWidgetPath& previousPath, const FWidgetPath& newPath, const FFocusEvent& focusEvent ) {}

private:
	void OnLongPressTimer( const FKRKeybinding& keybinding );
};
