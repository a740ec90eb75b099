#pragma once

#include "Blueprint/UserWidgetPool.h"
#include "Inventory/ItemAmount.h"
#include "Narrative/KRMessage.h"
#include "UI/KRBaseUI.h"
#include "KRGameUI.generated.h"

class AKRCharacterPlayer;
class AKRPlayerState;
class UKRAudioMessage;
class UKRControllerDragWidget;
class UKRFactoryClipboardSettings;
class UKRInteractWidget;
class UKROnboardingStep;
class UNamedSlot;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnControllerDragWidgetChanged, UKRControllerDragWidget*, widget );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnMouseButtonDown, const FGeometry&, geometry, const FPointerEvent&, mouseEvent );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnMessageFinished, UKRMessage*, message );

/** The root widget of the user interface during play. It keeps the open windows, and plays the messages of the story. */
UCLASS()
class TESSELLARIS_API UKRGameUI : public UKRBaseUI
{
	GENERATED_BODY()

public:
	UKRGameUI();

	/** Returns the game UI of the first player at this machine; null if the world, the player, his HUD or its game UI is missing. */
	static UKRGameUI* GetOfLocalPlayer( const UWorld* world );

	void NativeConstruct() override;
	void NativeTick( const FGeometry& geometry, float deltaTime ) override;
	void ReleaseSlateResources( bool releaseChildren ) override;
	FReply NativeOnPreviewMouseButtonDown( const FGeometry& geometry, const FPointerEvent& mouseEvent ) override;

	/** Returns the owning player's character, also while it drives. Null if there is none. */
	UFUNCTION( BlueprintPure, Category = "UI" )
	AKRCharacterPlayer* GetKRCharacter() const;

	// --- Interact widgets ---

	/** The content opens and closes a widget in these events, and keeps the stack with the two functions below. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Interact Widgets" )
	void PushWidget( UKRInteractWidget* Widget );
	/** Returns whether the widget was open. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Interact Widgets" )
	bool PopWidget( UKRInteractWidget* WidgetToRemove );
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Interact Widgets" )
	void PopAllWidgets();
	/** Opens a widget for an object, or closes it if it is open. The class may be null. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Interact Widgets" )
	void OnToggleInteractWidget( TSubclassOf<UKRInteractWidget> widgetToToggle, UObject* interactObject );

	/** Puts a widget on top of the stack. One that does not support stacking first closes the others. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Interact Widgets" )
	void AddInteractWidget( UKRInteractWidget* widgetToAdd );
	UFUNCTION( BlueprintCallable, Category = "Interact Widgets" )
	void RemoveInteractWidget( UKRInteractWidget* widgetToRemove );

	/** Returns the oldest open widget of the class or a subclass; null if there is none or the class is null. */
	UFUNCTION( BlueprintPure, Category = "Interact Widgets" )
	UKRInteractWidget* GetInteractWidgetOfClass( TSubclassOf<UKRInteractWidget> interactWidgetClass ) const;
	UFUNCTION( BlueprintCallable, Category = "Interact Widgets" )
	UKRInteractWidget* FindWidgetByClass( TSubclassOf<UKRInteractWidget> widgetClass ) { return GetInteractWidgetOfClass( widgetClass ); }
	UFUNCTION( BlueprintPure, Category = "Interact Widgets" )
	bool ContainsInteractWidgetOfClass( TSubclassOf<UKRInteractWidget> interactWidgetClass ) const
	{
		return GetInteractWidgetOfClass( interactWidgetClass ) != nullptr;
	}
	/** Appends the open widgets of an object, oldest first. */
	UFUNCTION( BlueprintPure, Category = "Interact Widgets" )
	void GetInteractWidgetsOfInteractObject( const UObject* InteractObject, TArray<UKRInteractWidget*>& OutInteractWidgets ) const;
	/** Returns the open widgets, oldest first. */
	UFUNCTION( BlueprintPure, Category = "Interact Widgets" )
	TArray<UKRInteractWidget*> GetInteractWidgetStack() const { return TArray<UKRInteractWidget*>( mInteractWidgetStack ); }
	UFUNCTION( BlueprintPure, Category = "Interact Widgets" )
	bool HasActiveInteractWidget() const { return !mInteractWidgetStack.IsEmpty(); }

	/** The player's controller calls this when an interact widget opens or closes, also for one beside the stack, such as the pause menu. */
	void OnInteractWidgetAddedOrRemoved( UKRInteractWidget* widget, bool added );
	/** Returns the widgets that are open on the stack or beside it. */
	const TArray<TObjectPtr<UKRInteractWidget>>& GetOpenInteractWidgets() const { return mOpenInteractWidgets; }

	// --- Pause menu ---

	/** Lets the open window or popup handle the pause key, or else opens the pause menu. */
	virtual void Native_HandlePauseGamePressed();
	/** Returns whether the content has consumed the pause key. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Pause" )
	bool HandlePauseGamePressed();
	UFUNCTION( BlueprintImplementableEvent, Category = "Pause" )
	void OnPauseGame();
	/** Closes the pause menu, and gives the input back to the game. */
	UFUNCTION( BlueprintCallable, Category = "Pause" )
	void ResumeGame();
	UFUNCTION( BlueprintImplementableEvent, Category = "Pause" )
	void OnResumeGame();
	UFUNCTION( BlueprintCallable, Category = "Pause" )
	void SetPauseMenuOpen( bool isOpen ) { mIsPauseMenuOpen = isOpen; }
	UFUNCTION( BlueprintPure, Category = "Pause" )
	bool IsPauseMenuOpen() const { return mIsPauseMenuOpen; }

	// --- Messages of the story, in KRGameUI_Messages.cpp ---

	/**
	 * Takes messages for the local player. They wait by priority, and play one at a time while he is alive and well. The server hears of each message
	 * that has finished. A suppressed message counts as finished; one that is dropped, for example by a full queue, does not.
	 */
	void AddPendingMessages( const TArray<UKRMessage*>& messages );
	/** Plays a message at once, in place of the one that plays. Without a class, the widget of the UI settings plays it. */
	UFUNCTION( BlueprintCallable, Category = "Messages" )
	void PlayAudioMessage( UKRMessage* message, TSubclassOf<UKRAudioMessage> messageClass );
	/** Returns whether a message is to count as heard without being played. */
	UFUNCTION( BlueprintCallable, Category = "Messages" )
	virtual bool ShouldSuppressMessage( UKRMessage* message ) const;
	/** Returns the messages that wait, the most important first. */
	const TArray<FQueuedMessage>& GetMessageQueue() const { return mMessageQueue; }
	/** Returns the world time at which each message last finished on this machine. */
	const TMap<TObjectPtr<UKRMessage>, double>& GetPlayedMessages() const { return mPlayedMessages; }
	/** Returns the seconds that are left of the cooldown which a playing message starts. */
	float GetMessageCooldown() const { return mMessageCooldownTimer; }
	void ClearMessageCooldown() { mMessageCooldownTimer = 0.f; }
	/** Returns the message that plays, or null. */
	UFUNCTION( BlueprintPure, Category = "Messages" )
	UKRAudioMessage* GetActiveAudioMessage() const { return mActiveAudioMessage; }
	/** Returns the place of the message that plays. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Messages" )
	UNamedSlot* GetAudioMessageSlot();

	UPROPERTY( BlueprintAssignable, Category = "Messages" )
	FOnMessageFinished mOnMessageFinishedDelegate;

	// --- Onboarding ---

	/** Passes a step with a title on to the content. */
	UFUNCTION()
	void Native_OnOnboardingStepUpdated( UKROnboardingStep* currentOnboardingStep );
	UFUNCTION( BlueprintImplementableEvent, Category = "Onboarding" )
	void OnOnboardingStepUpdated( UKROnboardingStep* newOnboardingStep );
	UFUNCTION( BlueprintImplementableEvent, Category = "Onboarding" )
	UNamedSlot* GetTutorialInfoSlot();

	// --- The factory clipboard. The content and the oldest open window show what it did ---

	virtual void Native_OnFactoryClipboardCopied( UObject* interactObject, UKRFactoryClipboardSettings* factoryClipboardSettings );
	virtual void Native_OnFactoryClipboardPasted( UObject* interactObject, UKRFactoryClipboardSettings* factoryClipboardSettings );
	UFUNCTION( BlueprintImplementableEvent, Category = "Clipboard" )
	void OnFactoryClipboardCopied( UObject* interactObject, UKRFactoryClipboardSettings* factoryClipboardSettings );
	UFUNCTION( BlueprintImplementableEvent, Category = "Clipboard" )
	void OnFactoryClipboardPasted( UObject* interactObject, UKRFactoryClipboardSettings* factoryClipboardSettings );

	// --- Widgets for others ---

	/** Lends a widget, which ReleaseWidget takes back. */
	UFUNCTION( BlueprintCallable, Category = "UI" )
	UUserWidget* RequestWidget( TSubclassOf<UUserWidget> widgetClass );
	UFUNCTION( BlueprintCallable, Category = "UI" )
	void ReleaseWidget( UUserWidget* widgetToRelease );

	/** Replaces what the player drags with a gamepad; null ends the drag. */
	UFUNCTION( BlueprintCallable, Category = "UI" )
	void SetControllerDragWidget( UKRControllerDragWidget* widget );
	UFUNCTION( BlueprintPure, Category = "UI" )
	UKRControllerDragWidget* GetControllerDragWidget() const { return mControllerDragWidget; }

	UPROPERTY( BlueprintAssignable, Category = "UI" )
	FKROnControllerDragWidgetChanged mControllerDragWidgetChanged;

	/** Broadcast before any widget sees the press. */
	UPROPERTY( BlueprintAssignable, Category = "UI" )
	FOnMouseButtonDown mOnMouseButtonDown;

	// --- Switches of the content ---

	UFUNCTION( BlueprintPure, Category = "UI" )
	bool GetShowInventory() const { return mShowInventory; }
	UFUNCTION( BlueprintCallable, Category = "UI" )
	void SetShowInventory( bool doShow ) { mShowInventory = doShow; }
	UFUNCTION( BlueprintPure, Category = "UI" )
	bool GetWindowWantsInventoryAddon() const { return mWindowWantsInventoryAddon; }
	UFUNCTION( BlueprintCallable, Category = "UI" )
	void SetWindowWantsInventoryAddon( bool doWantAddon ) { mWindowWantsInventoryAddon = doWantAddon; }
	UFUNCTION( BlueprintPure, Category = "UI" )
	bool ShouldShowKorvalSplashWidget() const { return true; }

	// --- What the content shows ---

	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void AddPawnHUD( UUserWidget* newContent );
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void RemovePawnHUD();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	UKRPopupWidget* AddCheatWidget( FPopupData popupData );
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void PushNotificationWidget( UUserWidget* Widget );
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void PushInventoryNotification( UObject* source, UObject* destination, FItemAmount ItemAmount );
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void ShowTextNotification( const FText& Text );
	/** Shows a subtitle that points at an actor, for the duration or until StopSubtitle. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void ShowDirectionalSubtitle( const FText& Subtitle, AActor* Instigator, float Duration, bool bUseDuration );
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void StopSubtitle( AActor* Instigator );
	/** Shows a player's attention ping at its place in the world. The player state is null if it has not replicated yet. */
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	void ShowAttentionPing( AKRPlayerState* playerState, FVector worldLocation );
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void ShowQuickSearch();
	/** Offers the game UI a hotbar key. Returns whether it has consumed the key. */
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	bool OnShortcutPressed( int32 shortcutIndex );
	UFUNCTION( BlueprintImplementableEvent, Category = "Radiation" )
	void OnReceiveRadiationStart();
	UFUNCTION( BlueprintImplementableEvent, Category = "Radiation" )
	void OnReceiveRadiationStop();
	UFUNCTION( BlueprintImplementableEvent, Category = "Radiation" )
	void OnRadiationIntensityUpdated( float radiationIntensity, float radiationImmunity );
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	void OnHoverPackConnectionStatusUpdated( bool HasConnection );
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	void HandleFocusLost();

private:
	/** Lets the message timers run, and plays the next message if the player can hear it. */
	void HandlePendingMessages( float deltaTime );
	/** Removes the message that is to play next and returns it; null if it has to wait. */
	UKRMessage* TakeNextMessage();
	/** Adds a message to the queue, where it may take the place of a less important one. Returns false if the queue drops it. */
	bool QueueMessage( UKRMessage& message );
	/** Makes way for an interrupting message. Returns whether an interrupt message was set to play before it. */
	bool InterruptFor( const UKRMessage& message, const AKRPlayerState& playerState );
	/** Puts a new message widget on the screen. Without a usable class, the message finishes in the next frame. */
	void PlayMessageInWidget( UKRMessage& message, UClass* widgetClass, const TCHAR* caller );
	void Internal_PlayAudioMessage( UKRAudioMessage& audioMessage );
	UFUNCTION()
	void AudioMessageFinishedPlayback();
	/** Remembers that a message has finished, and tells the server and the content. */
	void OnMessageFinished( UKRMessage& message );

	/** Listens to the tutorial manager. Tries again in each frame until there is one. */
	void SetupDelegates();
	UKRInteractWidget* GetOldestInteractWidget() const { return mInteractWidgetStack.IsEmpty() ? nullptr : mInteractWidgetStack[ 0 ]; }

	/** Plays before anything in the queue. */
	UPROPERTY( Transient )
	TObjectPtr<UKRMessage> mPendingInterruptMessage;

	/** The messages that wait, the most important first. */
	UPROPERTY( Transient )
	TArray<FQueuedMessage> mMessageQueue;

	/** The open interact widgets, oldest first. */
	UPROPERTY()
	TArray<TObjectPtr<UKRInteractWidget>> mInteractWidgetStack;

	/** Those of the stack, and those that only the player's controller was told of. */
	UPROPERTY()
	TArray<TObjectPtr<UKRInteractWidget>> mOpenInteractWidgets;

	UPROPERTY()
	TObjectPtr<UKRAudioMessage> mActiveAudioMessage;

	UPROPERTY( Transient )
	TMap<TObjectPtr<UKRMessage>, double> mPlayedMessages;

	UPROPERTY( Transient )
	FUserWidgetPool mUserWidgetPool;

	UPROPERTY()
	TObjectPtr<UKRControllerDragWidget> mControllerDragWidget;

	float mMessageCooldownTimer = 0.f;
	bool mIsPauseMenuOpen = false;
	bool mShowInventory = false;
	bool mWindowWantsInventoryAddon = false;
};
