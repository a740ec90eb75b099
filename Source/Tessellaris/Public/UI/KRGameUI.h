#pragma once

#include "Blueprint/UserWidget.h"
#include "KRGameUI.generated.h"

class AKRPlayerState;
class UKRFactoryClipboardSettings;
class UKRInteractWidget;
class UKRMessage;

/** The root widget of the user interface during play. */
UCLASS()
class TESSELLARIS_API UKRGameUI : public UUserWidget
{
	GENERATED_BODY()

public:
	/** Returns the game UI of the first player at this machine; null if the world, the player, his HUD or its game UI is missing. */
	static UKRGameUI* GetOfLocalPlayer( const UWorld* world );

	/** Shows a player's attention ping at its place in the world. The player state is null if it has not replicated yet. */
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	void ShowAttentionPing( AKRPlayerState* playerState, FVector worldLocation );

	// TODO(UI): popups, and the feedback for these two events of the player's factory clipboard.
	virtual void Native_OnFactoryClipboardCopied( UObject* object, UKRFactoryClipboardSettings* settings ) {}
	virtual void Native_OnFactoryClipboardPasted( UObject* object, UKRFactoryClipboardSettings* settings ) {}

	/** Offers the game UI a hotbar key. Returns whether it has consumed the key. */
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	bool OnShortcutPressed( int32 shortcutIndex );

	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void ShowTextNotification( const FText& text );

	// --- Messages of the story ---

	/** Takes messages for the local player, who reports each to the server as heard and finished. */
	// TODO(UI): queue and play them, with the cooldown. Until then, every message counts as suppressed and finishes at once.
	void AddPendingMessages( const TArray<UKRMessage*>& messages );
	/** Returns the world time at which each message last finished on this machine. */
	const TMap<TObjectPtr<UKRMessage>, double>& GetPlayedMessages() const { return mPlayedMessages; }
	/** Returns the seconds that are left of the cooldown which a playing message starts. */
	float GetMessageCooldown() const { return mMessageCooldownTimer; }

	// --- Radiation. The content shows it ---

	UFUNCTION( BlueprintImplementableEvent, Category = "Radiation" )
	void OnReceiveRadiationStart();
	UFUNCTION( BlueprintImplementableEvent, Category = "Radiation" )
	void OnReceiveRadiationStop();
	UFUNCTION( BlueprintImplementableEvent, Category = "Radiation" )
	void OnRadiationIntensityUpdated( float radiationIntensity, float radiationImmunity );

	// --- Interact widgets ---

	/** The content opens and closes a widget in these two events, and keeps the stack with the two functions below. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void PushWidget( UKRInteractWidget* Widget );
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	bool PopWidget( UKRInteractWidget* WidgetToRemove );
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void PopAllWidgets();

	/** Opens a widget for an object, or closes it if it is open. The class may be null. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void OnToggleInteractWidget( TSubclassOf<UKRInteractWidget> widgetToToggle, UObject* interactObject );

	// TODO(UI): close the other widgets for one that does not stack, and tell the controller of both changes.
	void AddInteractWidget( UKRInteractWidget* widgetToAdd );
	void RemoveInteractWidget( UKRInteractWidget* widgetToRemove );

	/** Returns the oldest open widget of the class or a subclass; null if there is none or the class is null. */
	UFUNCTION( BlueprintPure, Category = "UI" )
	UKRInteractWidget* GetInteractWidgetOfClass( TSubclassOf<UKRInteractWidget> interactWidgetClass ) const;
	UFUNCTION( BlueprintPure, Category = "UI" )
	bool HasActiveInteractWidget() const { return !mInteractWidgetStack.IsEmpty(); }

	// --- Pause menu ---

	// TODO(UI): close the open widget or popup, or else open the pause menu.
	virtual void Native_HandlePauseGamePressed() {}
	UFUNCTION( BlueprintCallable, Category = "UI" )
	void SetPauseMenuOpen( bool isOpen ) { mIsPauseMenuOpen = isOpen; }
	UFUNCTION( BlueprintPure, Category = "UI" )
	bool IsPauseMenuOpen() const { return mIsPauseMenuOpen; }

private:
	/** The open interact widgets, oldest first. */
	UPROPERTY()
	TArray<TObjectPtr<UKRInteractWidget>> mInteractWidgetStack;

	UPROPERTY( Transient )
	TMap<TObjectPtr<UKRMessage>, double> mPlayedMessages;

	float mMessageCooldownTimer = 0.f;
	bool mIsPauseMenuOpen = false;
};
