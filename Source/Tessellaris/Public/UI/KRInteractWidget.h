#pragma once

#include "Engine/TimerHandle.h"
#include "UI/KRUserWidget.h"
#include "KRInteractWidget.generated.h"

class UKRFactoryClipboardSettings;

/**
 * A window that the player opens, mostly by using an object. The game UI keeps the open ones on a stack.
 *
 * Content calls SetInputMode when it has opened the window, and gives the input back when it closes it.
 */
UCLASS( config=Game )
class TESSELLARIS_API UKRInteractWidget : public UKRUserWidget
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;
	void NativeDestruct() override;

	// --- Initialisation ---

	/** Asks in each frame whether the widget can be initialised, and calls Native_Init in the frame after it can. */
	void NativeTestAndQueueInit();
	virtual bool NativeCanCallInit() const { return true; }
	/** Calls Init if the widget is inside another one. */
	void Native_Init();
	UFUNCTION( BlueprintNativeEvent, Category = "UI" )
	void Init();

	/** Called at the pace of mCustomTickRate, with that period. */
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	void OnCustomTick( float UpdateTime );

	// --- Input, in KRInteractWidget_Input.cpp ---

	/** Applies the widget's settings for the mouse and the keyboard to its player. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Input" )
	void SetInputMode();
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Input" )
	void UpdateIgnoreLookInput();
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Input" )
	void UpdateIgnoreMoveInput();
	/**
	 * Consumes all named actions of the player input, except those of mInputToPassThrough, those that share a key with them, and "PauseGame". What
	 * shares a key with "PauseGame" passes only if it is mapped after it. Another call adds no binding a second time.
	 */
	void PassThroughKeybindings();
	/** The handler of every consumed action. */
	UFUNCTION()
	void OnConsume();

	/** Closes all windows. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Input" )
	void OnEscapePressed();

	/** Offers the widget a hotbar key. Returns whether the widget has consumed it. */
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	bool OnShortcutPressed( int32 index );

	/** Offers the widget the ping key. Returns whether the widget has consumed it. */
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	bool OnAttentionPingPressed();

	// --- Focus ---

	/** Chooses the widget that has the focus when the window opens. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Focus" )
	void SetupDefaultFocus();
	/** Takes a widget that can have the focus. If it is not constructed yet, SetupDefaultFocus chooses anew in the next frame. */
	UFUNCTION( BlueprintCallable, Category = "Focus" )
	void SetDefaultFocusWidget( UWidget* focusWidget );
	UFUNCTION( BlueprintPure, Category = "Focus" )
	UWidget* GetDefaultFocusWidget() const { return mDefaultFocusWidget; }
	/** Focuses the first widget inside this one that can have the focus. Content calls this when the window is on the game UI. */
	UFUNCTION( BlueprintCallable, Category = "Focus" )
	void OnPushedToGameUI();
	UFUNCTION( BlueprintCallable, Category = "Focus" )
	void ClearRestoreFocusGate() { mRestoreFocusGate = false; }

	// --- What the widget was opened for ---

	/** These two copy and paste the settings of mInteractObject. */
	UFUNCTION( BlueprintCallable, Category = "Clipboard" )
	void CopyFactoryClipboard();
	UFUNCTION( BlueprintCallable, Category = "Clipboard" )
	void PasteFactoryClipboard();
	UFUNCTION( BlueprintImplementableEvent, Category = "Clipboard" )
	void OnFactoryClipboardCopied( UObject* interactObject, UKRFactoryClipboardSettings* factoryClipboardSettings );
	UFUNCTION( BlueprintImplementableEvent, Category = "Clipboard" )
	void OnFactoryClipboardPasted( UObject* interactObject, UKRFactoryClipboardSettings* factoryClipboardSettings );

	/** These two tell a radial menu that its entries have changed. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Radial Menu" )
	void ClearRadialMenuSelection();
	UFUNCTION( BlueprintImplementableEvent, Category = "Radial Menu" )
	void RefreshRadialMenuItems();

	// --- Settings ---

	UFUNCTION( BlueprintPure, Category = "UI" )
	float GetCustomTickRate() const { return mCustomTickRate; }
	UFUNCTION( BlueprintPure, Category = "UI" )
	bool GetSupportsStacking() const { return mSupportsStacking; }
	bool GetSupportsCaching() const { return mSupportsCaching; }
	UFUNCTION( BlueprintPure, Category = "UI" )
	bool GetUseGamepadCursor() const { return mUseGamepadCursor; }
	UFUNCTION( BlueprintPure, Category = "UI" )
	TEnumAsByte<EHorizontalAlignment> GetDesiredHorizontalAlignment() const { return mDesiredHorizontalAlignment; }
	UFUNCTION( BlueprintCallable, Category = "UI" )
	void SetDesiredHorizontalAlignment( TEnumAsByte<EHorizontalAlignment> newAlignment ) { mDesiredHorizontalAlignment = newAlignment; }
	UFUNCTION( BlueprintPure, Category = "UI" )
	TEnumAsByte<EVerticalAlignment> GetDesiredVerticalAlignment() const { return mDesiredVerticalAlignment; }
	UFUNCTION( BlueprintCallable, Category = "UI" )
	void SetDesiredVerticalAlignment( TEnumAsByte<EVerticalAlignment> newAlignment ) { mDesiredVerticalAlignment = newAlignment; }
	UFUNCTION( BlueprintPure, Category = "UI" )
	FSlateChildSize GetDesiredAlignmentSize() const { return mDesiredAlignmentSize; }
	UFUNCTION( BlueprintCallable, Category = "UI" )
	void SetDesiredAlignmentSize( FSlateChildSize newSize ) { mDesiredAlignmentSize = newSize; }

	/** The widget takes keys, and the player does not move while it is open. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadWrite, Category = "Input" )
	bool mUseKeyboard = false;

	/** The widget shows the mouse cursor, and the player does not look around while it is open. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadWrite, Category = "Input" )
	bool mUseMouse = false;

	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	EMouseLockMode mMouseLockMode = EMouseLockMode::DoNotLock;

	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	bool mHideCursorDuringCapture = true;

	/** The named actions that reach the game while the widget is open. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadWrite, Category = "Input" )
	TArray<FName> mInputToPassThrough;

	/** Adds the ten hotbar keys to mInputToPassThrough. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	bool mListenForShortcutPressed = false;

	/** For content; no code reads it. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Input" )
	bool mRestoreFocusWhenLost = true;

	/** These three tell which of the player's inputs are disabled while the widget is open. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadWrite, Category = "Input" )
	bool mDisablePlayerActions = true;

	UPROPERTY( EditDefaultsOnly, BlueprintReadWrite, Category = "Input" )
	bool mDisableBuildGunActions = true;

	UPROPERTY( EditDefaultsOnly, BlueprintReadWrite, Category = "Input" )
	bool mDisablePlayerEquipmentManagement = true;

	/** Whether the mouse buttons that are held count as released when the widget opens. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	bool mFlushMouseKeysOnOpen = false;

	/** Whether the input actions that the widget has bound on the controller are unbound when it is destructed. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	bool mClearBindingsOnDestruct = true;

	/** For content; no code reads it. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Input" )
	bool mCaptureInput = false;

	/** These three say where the game UI places the widget. */
	UPROPERTY( EditDefaultsOnly, Category = "Layout" )
	TEnumAsByte<EHorizontalAlignment> mDesiredHorizontalAlignment = HAlign_Fill;

	UPROPERTY( EditDefaultsOnly, Category = "Layout" )
	TEnumAsByte<EVerticalAlignment> mDesiredVerticalAlignment = VAlign_Fill;

	UPROPERTY( EditDefaultsOnly, Category = "Layout" )
	FSlateChildSize mDesiredAlignmentSize;

	/** The object that the widget was opened for. */
	UPROPERTY( BlueprintReadWrite, Category = "UI" )
	TObjectPtr<UObject> mInteractObject;

protected:
	/** The class of the widget that gets the default focus. Without it, a title button does. */
	UPROPERTY( EditDefaultsOnly, config, Category = "Focus" )
	TSubclassOf<UWidget> mDefaultFocusWidgetClass;

	/** Whether SetInputMode turns on the cursor that a gamepad moves. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	bool mUseGamepadCursor = false;

	/** Seconds between two custom ticks; 0 or less for none. */
	UPROPERTY( EditDefaultsOnly, Category = "UI" )
	float mCustomTickRate = 0.f;

	/** Whether the first custom tick comes with the construction. */
	UPROPERTY( EditDefaultsOnly, Category = "UI" )
	bool mCallCustomTickOnConstruct = true;

	UPROPERTY( Transient )
	TObjectPtr<UWidget> mDefaultFocusWidget;

	/** Whether the widget can be open together with others. */
	UPROPERTY( EditDefaultsOnly, Category = "UI" )
	bool mSupportsStacking = false;

	/** Whether the HUD keeps the widget for the next request. */
	UPROPERTY( EditDefaultsOnly, Category = "UI" )
	bool mSupportsCaching = false;

private:
	/** Takes the first user widget of the class that can be focused. */
	void ChooseDefaultFocusWidget( TSubclassOf<UUserWidget> widgetClass, const TCHAR* kind );
	/** Keeps the events of a named action from the game. */
	void ConsumeAction( FName action );
	/** Gives this widget the controller's first binding of a named action. Returns false if the controller has none. */
	bool CopyPlayerBinding( const APlayerController& player, FName action );

	/** The named actions that this widget already consumes, and those whose binding it has copied. Both belong to its input component. */
	TSet<FName> mConsumedActions;
	TSet<FName> mCopiedActions;

	FTimerHandle mCustomTickTimerHandle;
	bool mRestoreFocusGate = false;
};
