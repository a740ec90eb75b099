#pragma once

#include "Character/KRHitFeedbackType.h"
#include "Input/KRDisabledInputGate.h"
#include "InputTriggers.h"
#include "Player/KRPlayerControllerBase.h"
#include "KRPlayerController.generated.h"

class AKRCharacterBase;
class AKRLightweightBuildableRepProxy;
class AKRPlayerController;
class AKRProximitySubsystem;
class UEnhancedInputLocalPlayerSubsystem;
class UKRBlueprintDescriptor;
class UKRConsoleCommandManager;
class UKREnhancedInputComponent;
class UKRGameUI;
class UKRInteractWidget;
class UKRMapArea;
class UKRRecipe;
class UKRRemoteCallObject;
struct FInputActionInstance;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FPlayerEnteredAreaDelegate, AKRPlayerControllerBase*, playerController, TSubclassOf<UKRMapArea>, newArea );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FPawnChangedDelegate, APawn*, newPawn );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnInputActionRemapped, FName, actionName );
DECLARE_DYNAMIC_DELEGATE_FourParams(
	FKRRuntimeInputActionDelegate, FInputActionValue, actionValue, float, elapsedTime, float, triggeredTime, const UInputAction*, sourceAction );
DECLARE_MULTICAST_DELEGATE_ThreeParams( FOnControlledPawnChanged, AKRPlayerController*, APawn* /*oldPawn*/, APawn* /*newPawn*/ );

/** The controller of one player. It owns the remote call objects through which the player's requests reach the server. */
UCLASS()
class TESSELLARIS_API AKRPlayerController : public AKRPlayerControllerBase
{
	GENERATED_BODY()

public:
	/** Returns the controller's remote call object of the class, creating it if there is none. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Remote Call Object" )
	UKRRemoteCallObject* RegisterRemoteCallObjectClass( TSubclassOf<UKRRemoteCallObject> inClass );

	/** Returns the first remote call object of the class or a subclass, or null. A client has them only once they have replicated. */
	UFUNCTION( BlueprintCallable, Category = "Remote Call Object" )
	UKRRemoteCallObject* GetRemoteCallObjectOfClass( TSubclassOf<UKRRemoteCallObject> inClass ) const;
	template<class T> T* GetRemoteCallObjectOfClass() const { return static_cast<T*>( GetRemoteCallObjectOfClass( T::StaticClass() ) ); }

	/** Returns the character that the player controls, or null. */
	UFUNCTION( BlueprintPure, Category = "Character" )
	AKRCharacterBase* GetControlledCharacter() const;
	UFUNCTION( BlueprintPure, Category = "Character" )
	bool ControlledCharacterIsAliveAndWell() const;

	/** Tells the player that he has hit a character. */
	UFUNCTION( Client, Reliable )
	void Client_NotifyHitFeedback( EHitFeedbackType feedbackType, AActor* damageCauser, AKRCharacterBase* hitCharacter );

	/** Returns null unless the controller is local. */
	AKRProximitySubsystem* GetProximitySubsystem() const { return mProximitySubsystem; }

	/** Restarts the player with a new pawn. A first request from a player without a pawn only sets mIsRespawning. */
	UFUNCTION( Server, Reliable, BlueprintCallable, Category = "Respawn" )
	void Server_Respawn();

	// TODO(Player): the respawn that a dead player asks for.
	virtual void StartRespawn() {}

	UFUNCTION( BlueprintPure, Category = "Respawn" )
	bool IsRespawning() const { return mIsRespawning; }

	/** Returns whether the world has a tutorial that is not completed. */
	bool IsInTutorialMode() const;

	/** Returns the actor that sends the lightweight buildings to this player. A player at the server's own machine has none. */
	AKRLightweightBuildableRepProxy* GetLightweightBuildableRepProxy() const { return mLightweightBuildableRepProxy; }

	/** Returns null before the controller's components are initialised, and after it has been destroyed. */
	UKRConsoleCommandManager* GetConsoleCommandManager() const { return mConsoleCommandManager; }

	/** Offers the line to the controller's own commands, and then to those of its console command manager. */
	bool ProcessConsoleExec( const TCHAR* command, FOutputDevice& ar, UObject* executor ) override;

	void PostInitializeComponents() override;
	void BeginPlay() override;
	void Destroyed() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void SetPawn( APawn* newPawn ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Broadcast when the player's pawn enters another map area. */
	// TODO(Player): the periodic check of the map area that broadcasts it.
	UPROPERTY( BlueprintAssignable, Category = "Map Area" )
	FPlayerEnteredAreaDelegate MapAreaEntered;

	/** Broadcast on a local controller when its pawn has been set, also to null. */
	UPROPERTY( BlueprintAssignable, Category = "Character" )
	FPawnChangedDelegate PawnChanged;

	/** Broadcast for the controllers of all worlds, just before the pawn is set. */
	static FOnControlledPawnChanged StaticOnControlledPawnChanged;

	// --- Mapping contexts and bindings. Only a local controller has them; on any other, these do nothing ---

	void SetupInputComponent() override;

	/** Binds or unbinds a context and its children, from the next frame on. A context that is already bound keeps its priority. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void SetMappingContextBound( UInputMappingContext* context, bool bind, int32 priority );
	/** Returns the priority of the controller's main context. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	int32 GetMappingContextPriority() const { return 999; }

	/** Binds a context above the main one, at once and without its children. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void AddMappingContextImmediately( UInputMappingContext* context );
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void RemoveMappingContextImmediately( UInputMappingContext* context );

	const UInputMappingContext* GetMappingContextChords() const { return mMappingContextChords; }
	/** Appends the action that the chord context has for each modifier key. Returns false if it has none for one of them. */
	bool FindChordActions( const TArray<FKey>& modifierKeys, TArray<TWeakObjectPtr<const UInputAction>>& out_actions ) const;

	/** Lets content react to an event of an input action. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void BindToAction( const UInputAction* action, ETriggerEvent triggerEvent, FKRRuntimeInputActionDelegate delegate );
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void ClearActionBindingsForObject( UObject* object );

	// TODO(Player): the notifications of a changed gate, and the gates of the onboarding steps.
	void SetDisabledInputGate( FDisabledInputGate gate ) { mDisabledInputGate = gate; }
	FDisabledInputGate GetDisabledInputGate() const { return mDisabledInputGate; }

	/** Broadcast with the player-mappable name of an action whose keys have been rebound or reset. */
	UPROPERTY( BlueprintAssignable, Category = "Input" )
	FOnInputActionRemapped mOnInputActionRemapped;

	// --- Hotbars and radial menus ---

	// TODO(Player): the bodies of these three.
	virtual void ExecuteShortcut( int32 shortcutIndex ) {}
	virtual void CycleToNextHotbar() {}
	virtual void CycleToPreviousHotbar() {}

	/** Opens the menu in which the player puts a recipe or blueprint on a hotbar slot. The build menu calls this, and the next one returns to it. */
	UFUNCTION( BlueprintCallable, Category = "Radial Menu" )
	void CreateShortcutRadialMenu( TSubclassOf<UKRRecipe> RecipeClass, UKRBlueprintDescriptor* Blueprint );
	UFUNCTION( BlueprintCallable, Category = "Radial Menu" )
	void DestroyShortcutRadialMenu();
	/** Makes the open hotbar and shortcut menus show the active hotbar. */
	UFUNCTION( BlueprintCallable, Category = "Radial Menu" )
	void UpdateHotbarRadialMenuPage();

	/** Returns the seconds from the closing of a radial menu until the look input is fully back. */
	float GetLookInputDelayTime() const;
	/** Returns the factor for the look input: 0 in the first half of that delay, and rising to 1 in the second. */
	float GetLookInputFadeFactor() const;

	// --- What the local player sees ---

	void PlayerTick( float deltaTime ) override;

	/** Returns null, with a warning, if the HUD is not an AKRHUD. */
	UFUNCTION( BlueprintPure, Category = "UI" )
	UKRGameUI* GetGameUI() const;
	UFUNCTION( BlueprintPure, Category = "UI" )
	bool IsPauseMenuOpen() const;

	/** Asks the content to open the chat entry. */
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	void OnChat();
	UFUNCTION( BlueprintImplementableEvent, Category = "UI" )
	void ToggleMap();

	/** Traces along the player's view, ignoring the player's own actors. */
	void TraceLocationForPing( FHitResult& out_hit ) const;
	UFUNCTION( Server, Reliable )
	void Server_SpawnAttentionPingActor( FVector location, FVector normal );

	void EnterMapMarkerMode();
	void ExitMapMarkerMode();
	bool IsInMapMarkerMode() const { return mIsInMapMarkerMode; }
	// TODO(Map): add or edit the marker that the player looks at.
	virtual void OnAddMapMarkerPressed() {}

	void EnablePhotoMode( bool isEnabled );
	/** Does nothing while the input gate disables photo mode. */
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	void TogglePhotoMode();
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	void ToggleHiResPhotoMode() { mIsHiResPhotoMode = !mIsHiResPhotoMode; }
	UFUNCTION( BlueprintImplementableEvent, Category = "Photo Mode" )
	void TogglePhotoModeInstructionsWidgetVisibility();
	bool GetIsPhotoMode() const { return mIsPhotoMode; }
	bool GetIsHiResPhotoMode() const { return mIsHiResPhotoMode; }
	int32 GetPhotoModeFOV() const { return mPhotoModeFOV; }
	/** Gives the camera manager the field of view of photo mode, or the player's own. */
	void UpdateCameraManagerDefaultFOV();

protected:
	// --- The handlers of the controller's input actions ---

	virtual void Input_Respawn( const FInputActionValue& actionValue );
	virtual void Input_HotbarShortcut1( const FInputActionValue& actionValue ) { OnHotbarShortcutInput( 0, actionValue ); }
	virtual void Input_HotbarShortcut2( const FInputActionValue& actionValue ) { OnHotbarShortcutInput( 1, actionValue ); }
	virtual void Input_HotbarShortcut3( const FInputActionValue& actionValue ) { OnHotbarShortcutInput( 2, actionValue ); }
	virtual void Input_HotbarShortcut4( const FInputActionValue& actionValue ) { OnHotbarShortcutInput( 3, actionValue ); }
	virtual void Input_HotbarShortcut5( const FInputActionValue& actionValue ) { OnHotbarShortcutInput( 4, actionValue ); }
	virtual void Input_HotbarShortcut6( const FInputActionValue& actionValue ) { OnHotbarShortcutInput( 5, actionValue ); }
	virtual void Input_HotbarShortcut7( const FInputActionValue& actionValue ) { OnHotbarShortcutInput( 6, actionValue ); }
	virtual void Input_HotbarShortcut8( const FInputActionValue& actionValue ) { OnHotbarShortcutInput( 7, actionValue ); }
	virtual void Input_HotbarShortcut9( const FInputActionValue& actionValue ) { OnHotbarShortcutInput( 8, actionValue ); }
	virtual void Input_HotbarShortcut10( const FInputActionValue& actionValue ) { OnHotbarShortcutInput( 9, actionValue ); }
	virtual void Input_HandheldRadialMenu_Started( const FInputActionInstance& actionInstance );
	virtual void Input_HandheldRadialMenu_Completed( const FInputActionInstance& actionInstance );
	virtual void Input_HotbarRadialMenu_Started( const FInputActionInstance& actionInstance );
	virtual void Input_HotbarRadialMenu_Completed( const FInputActionInstance& actionInstance );
	virtual void Input_HotbarRadialMenuPageDown( const FInputActionInstance& actionInstance );
	virtual void Input_HotbarRadialMenuPageUp( const FInputActionInstance& actionInstance );
	virtual void Input_Chat( const FInputActionValue& actionValue );
	virtual void Input_Pause( const FInputActionValue& actionValue );
	virtual void Input_CheatMenu( const FInputActionValue& actionValue );
	virtual void Input_DebugMenu( const FInputActionValue& actionValue ) {}
	virtual void Input_CycleHotbarAxis( const FInputActionValue& actionValue );
	virtual void Input_AttentionPing( const FInputActionValue& actionValue );
	virtual void Input_MapMarkerMode( const FInputActionValue& actionValue );
	virtual void Input_MapMarkerPlace( const FInputActionValue& actionValue );
	virtual void Input_ToggleMap( const FInputActionValue& actionValue );
	virtual void Input_TogglePhotoMode( const FInputActionValue& actionValue );
	virtual void Input_PhotoModeFOVScroll( const FInputActionValue& actionValue );
	virtual void Input_PhotoModeToggleInstructionWidget( const FInputActionValue& actionValue );
	virtual void Input_PhotoModeToggleHiRes( const FInputActionValue& actionValue );
	virtual void Input_ClipboardCopy( const FInputActionValue& actionValue );
	virtual void Input_ClipboardPaste( const FInputActionValue& actionValue );

	UPROPERTY( EditDefaultsOnly, Category = "Radial Menu" )
	TSubclassOf<UKRInteractWidget> mHotbarRadialMenuWidgetClass;

	/** The menu in which the player puts a recipe or blueprint on a hotbar slot. */
	UPROPERTY( EditDefaultsOnly, Category = "Radial Menu" )
	TSubclassOf<UKRInteractWidget> mShortcutRadialMenuWidgetClass;

	UPROPERTY( EditDefaultsOnly, Category = "Radial Menu" )
	TSubclassOf<UKRInteractWidget> mHandheldRadialMenuWidgetClass;

	/** Maps the modifier keys to the actions that chords are made of. It is always bound, above all other contexts. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContextChords;

	/** Always bound. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContext;

	/** Bound while the character is dead. */
	// TODO(Player): bind this context, and that of portals.
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContextDead;

	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContextPhotoMode;

	/** Bound while no interact widget is open. */
	// TODO(UI): unbind it while a widget is open.
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContextMapMarkerMode;

	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContextInPortal;

	/** Each of these three is bound while its radial menu is open. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContextHotbarRadialMenu;

	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContextShortcutRadialMenu;

	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContextHandheldRadialMenu;

	/** The limits of the field of view in photo mode, in degrees. */
	UPROPERTY( EditDefaultsOnly, Category = "Photo Mode" )
	int32 mMinPhotoModeFOV = 5;

	UPROPERTY( EditDefaultsOnly, Category = "Photo Mode" )
	int32 mMaxPhotoModeFOV = 100;

private:
	/** The priority of the contexts of modes and menus, which lie above the main context. */
	static constexpr int32 MODE_CONTEXT_PRIORITY = 1000;

	void BindInputActions( UKREnhancedInputComponent& component );
	/** Applies the keys that the player has saved. A chord with a modifier that the chord context lacks is skipped. */
	void SetupSavedKeyMappings( UEnhancedInputLocalPlayerSubsystem* subsystem );
	void OnHotbarShortcutInput( int32 shortcutIndex, const FInputActionValue& actionValue );

	/** Opens a radial menu with its context and ignores the look input, unless the menu is open already. */
	void OnRadialMenuWidgetCreate( TSubclassOf<UKRInteractWidget> widgetClass, UInputMappingContext* mappingContext, bool hideBuildGun );
	/** Closes a radial menu, and starts the look input delay unless its key was only tapped. */
	void OnRadialMenuWidgetDestroy(
		TSubclassOf<UKRInteractWidget> widgetClass, UInputMappingContext* mappingContext, const FInputActionInstance& actionInstance );
	/** Removes the context, and pops the menu. Returns whether it was open. */
	bool CloseRadialMenu( TSubclassOf<UKRInteractWidget> widgetClass, UInputMappingContext* mappingContext );
	UKRInteractWidget* FindOpenWidget( TSubclassOf<UKRInteractWidget> widgetClass ) const;

	FDisabledInputGate mDisabledInputGate;
	/** The seconds of the look input delay that are still to run. */
	float mLookInputFadeTime = 0.f;
	// TODO(Player): follow the player's field of view setting.
	int32 mFOV = 0;
	int32 mPhotoModeFOV = 0;
	bool mIsPhotoMode = false;
	bool mIsHiResPhotoMode = false;
	bool mIsInMapMarkerMode = false;
	bool mIsMapMarkerModeInputHeld = false;
	bool mClipboardCopyInputHeld = false;
	bool mClipboardPasteInputHeld = false;

	UPROPERTY( Transient )
	TObjectPtr<UKRConsoleCommandManager> mConsoleCommandManager;

	UPROPERTY( Transient )
	TObjectPtr<AKRProximitySubsystem> mProximitySubsystem;

	UPROPERTY( Replicated )
	TArray<TObjectPtr<UKRRemoteCallObject>> mRemoteCallObjects;

	UPROPERTY( Replicated )
	TObjectPtr<AKRLightweightBuildableRepProxy> mLightweightBuildableRepProxy;

	UPROPERTY( Replicated )
	bool mIsRespawning = false; // True from the respawn request until the player has a pawn.
};
