#pragma once

#include "Blueprint/UserWidget.h"
#include "UI/KRKeybinding.h"
#include "KRUserWidget.generated.h"

DECLARE_DYNAMIC_DELEGATE_RetVal( FEventReply, FKRKeyHintDelegate );
DECLARE_DYNAMIC_DELEGATE_RetVal_OneParam( bool, FKROnKeyBindingDetails, FKRKeyHint&, keyHint );

/**
 * The base class of the game's widgets. Content declares their keybindings as data.
 *
 * All widgets share the long presses, because a player holds a key for all of them. Moving the focus out of any widget of this class cancels them.
 */
UCLASS()
class TESSELLARIS_API UKRUserWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;
	void NativeOnFocusChanging( const FWeakWidgetPath& previousPath, const FWidgetPath& newPath, const FFocusEvent& focusEvent ) override;
	FReply NativeOnPreviewKeyDown( const FGeometry& geometry, const FKeyEvent& keyEvent ) override;
	FReply NativeOnKeyDown( const FGeometry& geometry, const FKeyEvent& keyEvent ) override;
	FReply NativeOnKeyUp( const FGeometry& geometry, const FKeyEvent& keyEvent ) override;

	// --- Keybindings ---

	/** Calls the functions of the keybindings that match the event, until one has handled it. */
	FReply CallDelegateForKeyEventOfType( const FKeyEvent& keyEvent, EKRKeyHintDelegateType type );
	/** Calls the function that a keybinding names for an event. The reply is unhandled if it names none, or if the widget has no such function. */
	FReply CallKeybindingDelegate( const FKRKeybinding& keybinding, EKRKeyHintDelegateType type );
	/** Returns the keybindings in force: those of the class, and of its parent classes as far as the classes want them. Empty until it is constructed. */
	const TArray<FKRKeybinding>& GetCachedKeybindings() const { return CachedKeybindings; }

	/** Appends the hints of the keybindings with this hint tag, while the interface is set up for a game controller. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Key Hint" )
	void GetKeyHints( FName hintTag, TArray<FKRKeyHint>& out_keyHints );
	/** Does what GetKeyHints does for a game controller. */
	void CollectKeyHints( FName hintTag, TArray<FKRKeyHint>& out_keyHints );

	// --- Long presses ---

	UFUNCTION( BlueprintPure, Category = "Input" )
	static float GetLongPressSeconds() { return 1.f; }

	/** These two see each key event before any widget does, and return whether they have consumed it. They begin, end and replay the long presses. */
	static bool PreprocessKeyDownEvent( const FKeyEvent& keyEvent );
	static bool PreprocessKeyUpEvent( UWorld* world, const FKeyEvent& keyEvent );

	/** Calls the keybinding's key-down function after GetLongPressSeconds. All widgets share one timer for each key, which this restarts. */
	void BeginLongPress( const FKRKeybinding& keybinding );
	static bool IsLongPressPending( const FKey& key );

	// --- Focus ---

	/** Tells the user widgets inside this one, and then itself, that the focus has moved. */
	void ForwardFocusChange( const FWeakWidgetPath& previousPath, const FWidgetPath& newPath, const FFocusEvent& focusEvent );
	/** Updates the focus highlights. */
	virtual void HandleFocusChange( const FWeakWidgetPath& previousPath, const FWidgetPath& newPath, const FFocusEvent& focusEvent );

	/** Returns the user widget behind a Slate widget; null if there is none of this class. */
	static UKRUserWidget* FromSlateWidget( const TSharedRef<SWidget>& widget );
	/** Returns whether the widget takes all keys but those that move the focus. */
	bool IsPopup() const { return bIsPopup; }

	/** Returns the widget tree that the topmost panel around the widget belongs to, or null. */
	static UWidgetTree* GetWidgetTree( const UWidget* widget );

protected:
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	TArray<FKRKeybinding> Keybindings;

	/** Whether the keybindings of the parent class count too. */
	UPROPERTY( EditAnywhere, Category = "Input" )
	bool bUseParentKeybindings = false;

	/** Leaves out the keybindings of the widget's own class. */
	UPROPERTY( EditAnywhere, Category = "Input" )
	bool bIgnoreDefaultKeybindings = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Focus" )
	TArray<FKRFocusHighlight> FocusHighlights;

	/** A popup takes all keys but those that move the focus, and keeps the focus when a key would move it out. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Input" )
	bool bIsPopup = false;

private:
	void MergeKeybindings();
	/** Returns whether the conditions of a keybinding hold, apart from those that concern the event. */
	bool IsFocusConditionMet( const FKRKeybinding& keybinding, const FKey& key ) const;
	const FKRKeybinding* FindLongPress( const FKey& key ) const;
	void OnLongPressTimer( const FKRKeybinding& keybinding );
	static void CancelLongPresses();
	/** Returns whether a short press of a key with a long press is being replayed. */
	static bool IsReplayingTap();

	TArray<FKRKeybinding> CachedKeybindings;
};
