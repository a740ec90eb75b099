#pragma once

#include "Camera/CameraShakeBase.h"
#include "Character/KRHitFeedbackType.h"
#include "Input/Events.h"
#include "Input/KRDisabledInputGate.h"
#include "InputTriggers.h"
#include "Map/KRMapMarker.h"
#include "Player/KRChatManager.h"
#include "Player/KRInventoryToRespawnWith.h"
#include "Player/KRPlayerControllerBase.h"
#include "Server/KRPrivilegeLevel.h"
#include "KRPlayerController.generated.h"

class AKRAttentionPingActor;
class AKRCharacterBase;
class AKRCharacterPlayer;
class AKRFoliageStateRepProxy;
class AKRLightweightBuildableRepProxy;
class AKRPlayerController;
class AKRPlayerState;
class AKRProximitySubsystem;
class UAkComponent;
class UEnhancedInputLocalPlayerSubsystem;
class UKRActorRepresentation;
class UKRBlueprintDescriptor;
class UKRConsoleCommandManager;
class UKRCustomizationRecipe;
class UKREmote;
class UKREnhancedInputComponent;
class UKRFactoryCustomizationDescriptor_Swatch;
class UKRGameUI;
class UKRHotbarShortcut;
class UKRInteractWidget;
class UKRInventoryComponent;
class UKRMapArea;
class UKRMapAreaTexture;
class UKROnboardingStep;
class UKRPhotoModeWidget;
class UKRPlayerHotbar;
class UKRRecipe;
class UKRRemoteCallObject;
class UKRSwatchGroup;
class UUserWidget;
class UCameraAnimationSequence;
struct FInputActionInstance;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FPlayerEnteredAreaDelegate, AKRPlayerControllerBase*, playerController, TSubclassOf<UKRMapArea>, newArea );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FPawnChangedDelegate, APawn*, newPawn );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnInputActionRemapped, FName, actionName );
DECLARE_DYNAMIC_DELEGATE_FourParams(
	FKRRuntimeInputActionDelegate, FInputActionValue, actionValue, float, elapsedTime, float, triggeredTime, const UInputAction*, sourceAction );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnFinishRespawn );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnRespawnWithInventory, const FInventoryToRespawnWith&, inventory );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnToggleInventory, bool, isOpen );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnToggleInteractionUI, bool, isOpen, TSubclassOf<UUserWidget>, interactionClass );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnDisabledInputGateChanged, FDisabledInputGate, gate );
DECLARE_MULTICAST_DELEGATE_TwoParams( FOnChatMessageEntered, const FChatMessageStruct&, bool& /*out_handled*/ );
DECLARE_MULTICAST_DELEGATE_OneParam( FOnPlayerControllerBegunPlay, AKRPlayerController* );
DECLARE_MULTICAST_DELEGATE_ThreeParams( FOnControlledPawnChanged, AKRPlayerController*, APawn* /*oldPawn*/, APawn* /*newPawn*/ );

/** The controller of one player. It owns the remote call objects through which the player's requests reach the server. */
UCLASS()
class TESSELLARIS_API AKRPlayerController : public AKRPlayerControllerBase
{
	GENERATED_BODY()

public:
	AKRPlayerController();

	/** Returns the controller's remote call object of the class, creating it if there is none. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Remote Call Object" )
	UKRRemoteCallObject* RegisterRemoteCallObjectClass( TSubclassOf<UKRRemoteCallObject> inClass );

	/** Returns the first remote call object of the class or a subclass, or null. A client has them only once they have replicated. */
	UFUNCTION( BlueprintCallable, Category = "Remote Call Object" )
	UKRRemoteCallObject* GetRemoteCallObjectOfClass( TSubclassOf<UKRRemoteCallObject> inClass ) const;
	template<class T> T* GetRemoteCallObjectOfClass() const { return static_cast<T*>( GetRemoteCallObjectOfClass( T::StaticClass() ) ); }

	/** Returns the pawn if it is a character, the driver if it is a vehicle, and otherwise null. */
	UFUNCTION( BlueprintPure, Category = "Character" )
	AKRCharacterBase* GetControlledCharacter() const;
	UFUNCTION( BlueprintPure, Category = "Character" )
	bool ControlledCharacterIsAliveAndWell() const;

	/** Tells the player that he has hit a character. */
	UFUNCTION( Client, Reliable )
	void Client_NotifyHitFeedback( EHitFeedbackType feedbackType, AActor* damageCauser, AKRCharacterBase* hitCharacter );

	/** Returns null unless the controller is local. */
	AKRProximitySubsystem* GetProximitySubsystem() const { return mProximitySubsystem; }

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
	UPROPERTY( BlueprintAssignable, Category = "Map Area" )
	FPlayerEnteredAreaDelegate MapAreaEntered;

	/** Broadcast on a local controller when its pawn has been set, also to null. */
	UPROPERTY( BlueprintAssignable, Category = "Character" )
	FPawnChangedDelegate PawnChanged;

	/** Broadcast for the controllers of all worlds, just before the pawn is set. */
	static FOnControlledPawnChanged StaticOnControlledPawnChanged;

	// --- Mapping contexts and bindings, in KRPlayerController_InputSetup.cpp. Only a local controller has them; on any other, these do nothing ---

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

	/** Sets the gate, and announces it to the content and to mDisabledInputGateChanged. */
	void SetDisabledInputGate( FDisabledInputGate gate );
	FDisabledInputGate GetDisabledInputGate() const { return mDisabledInputGate; }

	/**
	 * Takes from the player the inputs that his body does not allow at the moment, and gives them back: the tools in water and in tubes, movement while it
	 * is limp or in a portal, and all but a respawn while it is dead. A second call does nothing.
	 */
	void UpdateInputOfBody();
	/** These two also return true while the body itself does not follow its player. So nobody who resets the flags can set it in motion. */
	bool IsMoveInputIgnored() const override;
	bool IsLookInputIgnored() const override;

	/** Broadcast with the player-mappable name of an action whose keys have been rebound or reset. */
	UPROPERTY( BlueprintAssignable, Category = "Input" )
	FOnInputActionRemapped mOnInputActionRemapped;

	// --- Radial menus, in KRPlayerController_RadialMenus.cpp ---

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

	// --- What the local player sees, in KRPlayerController_View.cpp ---

	void PlayerTick( float deltaTime ) override;
	/** Describes the respawn, if the debug display shows the category "Respawning". */
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;
	bool GetPresenceState( FPlayerPresenceState& out_state ) const override;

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

	/** Hides the HUD and disables the inputs that would disturb a picture. Leaving photo mode enables them, whoever had disabled them. */
	void EnablePhotoMode( bool isEnabled );
	/** Does nothing while the input gate disables photo mode. */
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	void TogglePhotoMode();
	UFUNCTION( BlueprintCallable, Category = "Photo Mode" )
	void ToggleHiResPhotoMode() { mIsHiResPhotoMode = !mIsHiResPhotoMode; }
	UFUNCTION( BlueprintImplementableEvent, Category = "Photo Mode" )
	void TogglePhotoModeInstructionsWidgetVisibility();
	/** Called whenever photo mode has been entered or left. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Photo Mode" )
	void TogglePhotoModeInstructionsWidget();
	/** Returns the screen of photo mode, or null while there is none. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Photo Mode" )
	UKRPhotoModeWidget* GetPhotoModeWidget();
	/** Shows the camera sequences to choose from. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Photo Mode" )
	void CreateSequenceList();
	bool GetIsPhotoMode() const { return mIsPhotoMode; }
	bool GetIsHiResPhotoMode() const { return mIsHiResPhotoMode; }
	UFUNCTION( BlueprintPure, Category = "Photo Mode" )
	int32 GetPhotoModeFOV() const { return mPhotoModeFOV; }
	UFUNCTION( BlueprintPure, Category = "Photo Mode" )
	int32 GetPhotoModeFOVMin() const { return mMinPhotoModeFOV; }
	UFUNCTION( BlueprintPure, Category = "Photo Mode" )
	int32 GetPhotoModeFOVMax() const { return mMaxPhotoModeFOV; }
	/** Gives the camera manager the field of view of photo mode, or the player's own. */
	void UpdateCameraManagerDefaultFOV();

	UFUNCTION( Client, Unreliable, BlueprintCallable, Category = "Camera" )
	void ClientPlayCameraAnimationSequence( UCameraAnimationSequence* animToPlay, float scale, float rate, float blendInTime, float blendOutTime, bool loop,
		bool randomStartTime, ECameraShakePlaySpace space, FRotator customPlaySpace );
	/** Returns the radius in pixels that a sphere around the actor covers on the screen; 0 without an actor or a screen. */
	UFUNCTION( BlueprintPure, Category = "Camera" )
	float GetObjectScreenRadius( AActor* actor, float boundingRadius ) const;
	/** Returns the radius that covers so many pixels of the screen at the actor's distance; 0 without an actor or a screen. */
	UFUNCTION( BlueprintPure, Category = "Camera" )
	float GetScreenBasedObjectRadius( AActor* actor, float screenRadius ) const;

protected:
	// --- The handlers of the controller's input actions, in KRPlayerController_InputHandlers.cpp ---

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
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContextDead;

	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContextPhotoMode;

	/** Bound while no interact widget is open. */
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

	/** Returns the angle that a pixel covers, in radians, and the distance of the actor from the view point. Returns no value without an actor or a screen. */
	TOptional<TPair<double, double>> GetPixelAngleAndDistance( const AActor* actor ) const;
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

	/** Where a body is that disables inputs by its movement mode. */
	enum class EGatedPlace : uint8
	{
		None,
		Water,
		HyperTube,
	};
	EGatedPlace GetGatedPlace() const;
	FDisabledInputGate MakeInputGateFor( EGatedPlace place ) const;
	void SetInputsDisabledForPhotoMode( bool isDisabled );
	/** Applies the gate of the body's place again, after something else has written the gate. */
	void RestoreInputGateOfBody();

	FDisabledInputGate mDisabledInputGate;
	/** These three are what UpdateInputOfBody has applied last. */
	EGatedPlace mGatedPlace = EGatedPlace::None;
	bool mIsMovementDisabled = false;
	bool mIsBodyDead = false;
	/** The pawn that the local player has controlled last. */
	TWeakObjectPtr<APawn> mPawnWithKeys;
	/** For how many seconds this client has had a pawn that it has not been told to control. */
	float mUnacknowledgedPawnTime = 0.f;
	/** The seconds of the look input delay that are still to run. */
	float mLookInputFadeTime = 0.f;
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

	// --- KRPlayerController.cpp: what the controller sets up when it begins play, and its smaller requests ---

public:
	void PreClientTravel( const FString& pendingURL, ETravelType travelType, bool isSeamlessTravel ) override;
	void NotifyLoadedWorld( FName worldPackageName, bool finalDest ) override;
	/** Starts to look regularly for the map area in which the pawn is. PreClientTravel ends that. */
	void StartMapAreaTimer();

	/** Returns the actor that sends the removed foliage to this player. A player at the server's own machine has none. */
	AKRFoliageStateRepProxy* GetFoliageStateRepProxy() const { return mFoliageStateRepProxy; }

	/** Sets the level that the client is shown. It grants nothing by itself. */
	void SetDSPrivilegeLevel( EPrivilegeLevel level );
	UFUNCTION( BlueprintPure, Category = "Server" )
	EPrivilegeLevel GetDSPrivilegeLevel() const { return mDedicatedServerPrivilegeLevel; }
	UFUNCTION( BlueprintPure, Category = "Server" )
	bool IsConnectedToDedicatedServer() const { return false; }

	UFUNCTION( BlueprintCallable, Category = "UI" )
	void ToggleCheatBoard();

	/** Returns the console command that takes a screenshot into a file named after the present time. It is the same for both resolutions. */
	UFUNCTION( BlueprintPure, Category = "Photo Mode" )
	FString GetScreenshotPath( bool isHighRes ) const;

	/** Broadcast for the controllers of all worlds, at the end of BeginPlay. */
	static FOnPlayerControllerBegunPlay PlayerControllerBegunPlay;

	UPROPERTY( BlueprintAssignable, Category = "Input" )
	FOnDisabledInputGateChanged mDisabledInputGateChanged;

	/** Only content broadcasts these two. */
	UPROPERTY( BlueprintAssignable, BlueprintCallable, Category = "UI" )
	FOnToggleInventory OnToggleInventory;

	UPROPERTY( BlueprintAssignable, BlueprintCallable, Category = "UI" )
	FOnToggleInteractionUI OnToggleInteractionUI;

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Input" )
	void OnDisabledInputGateChanged( FDisabledInputGate gate );
	/** Asks the content for the component that plays the wind of the player's own movement. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Audio" )
	UAkComponent* OnSetupMovementWind();

	/** The seconds between two checks of the pawn's map area. */
	UPROPERTY( EditDefaultsOnly, Category = "Map Area" )
	float mMapAreaCheckInterval = 0.25f;

	/** A gameplay event is dispatched whenever the pawn's speed rises to this, in cm/s. */
	UPROPERTY( EditDefaultsOnly, Category = "Achievements" )
	float mSpeedToReachForAchievement = 4166.667f;

private:
	void BeginLocalPlay();
	/** Follows the input gates of the onboarding steps, and tries again in each tick until the tutorial manager exists. */
	void ListenForOnOnboardingStepUpdated();
	UFUNCTION()
	void Native_OnOnboardingStepUpdated( UKROnboardingStep* step );
	void OnSystemUIOverlayStateChanged( bool isShown );
	UFUNCTION()
	void OnFOVUpdated( FString setting );
	/** Dispatches the speed event, and counts the time for which the pawn has stood still. */
	void UpdatePawnSpeed( float deltaTime );
	/** Places the wind sound ahead of the moving pawn, and tells it the smoothed speed. */
	void UpdateMovementWind( float deltaTime );

	UPROPERTY( Replicated )
	TObjectPtr<AKRFoliageStateRepProxy> mFoliageStateRepProxy;

	UPROPERTY( Transient )
	TObjectPtr<UAkComponent> mMovementWindComp;

	FVector mSmoothedWindVelocity = FVector::ZeroVector;
	/** Set while the wind is silent because there is no pawn. The next pawn starts it again. */
	bool mHasStoppedMovementWind = false;
	/** Follows the length of mSmoothedWindVelocity slowly. What the length is ahead of it is heard as a gust. */
	float mSmoothedWindSpeed = 0.f;
	/** The seconds for which the pawn has been falling or flying. */
	float mWindAirTime = 0.f;
	float mLastPawnSpeed = 0.f;
	/** The seconds for which the pawn has stood still. */
	float mStationaryTime = 0.f;

	UPROPERTY( Replicated, Transient )
	EPrivilegeLevel mDedicatedServerPrivilegeLevel = EPrivilegeLevel::None;

	FTimerHandle mMapAreaCheckTimerHandle;

	// --- KRPlayerController_Hotbars.cpp. Without a player state there are no hotbars ---

public:
	/** Executes a slot of the active hotbar, unless the game UI, an open widget or the equipment in the player's hands takes the key. */
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	virtual void ExecuteShortcut( int32 shortcutIndex );

	/** These two return null for an index out of range. */
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	UKRPlayerHotbar* GetActiveHotbar() const;
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	UKRPlayerHotbar* GetHotbarAtIndex( int32 hotbarIndex ) const;
	/** Appends to the array. */
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	void GetAllHotbars( TArray<UKRPlayerHotbar*>& out_hotbars ) const;
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	int32 GetCurrentHotbarIndex() const;
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	int32 GetNumHotbars() const;

	/** Appends the shortcuts of the active hotbar's filled slots. */
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	void GetCurrentShortcuts( TArray<UKRHotbarShortcut*>& out_shortcuts ) const;
	/** Replaces the array with the active hotbar's slots, null for an empty one. Leaves it alone without an active hotbar. */
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	void GetCurrentShortcutsInSlots( TArray<UKRHotbarShortcut*>& out_shortcuts ) const;
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	bool DoesHotbarContainMaterialCustomization() const;
	/** Returns the recipe's position among the filled slots of the active hotbar, or -1. Empty slots are not counted. */
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	int32 GetRecipeShortcutIndex( TSubclassOf<UKRRecipe> recipe ) const;
	/** Returns the slot that the key and its modifiers select by the shortcut map of the factory settings, or -1. */
	UFUNCTION( BlueprintPure, Category = "Hotbar" )
	int32 GetShortcutIndexFromKey( const FKeyEvent& key ) const;

	/** Makes a hotbar the active one, here and on the server. */
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void SetHotbarIndex( int32 index );
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	virtual void CycleToNextHotbar();
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	virtual void CycleToPreviousHotbar();

	/** These change a slot of the active hotbar, or of the one at onHotbarIndex unless that is -1. A client asks the server. Bad arguments are ignored. */
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void RemoveShortcutAtIndex( int32 onIndex, int32 onHotbarIndex = -1 );
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void SetRecipeShortcutOnIndex( TSubclassOf<UKRRecipe> recipe, int32 onIndex, int32 onHotbarIndex = -1 );
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void SetCustomizationShortcutOnIndex( TSubclassOf<UKRCustomizationRecipe> customizationRecipe, int32 onIndex );
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void SetEmoteShortcutOnIndex( TSubclassOf<UKREmote> emote, int32 onIndex );
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void SetBlueprintShortcutOnIndex( const FString& blueprintName, int32 onIndex );
	/** Binds the recipe, which may be that of a customization, or without one the blueprint. */
	UFUNCTION( BlueprintCallable, Category = "Hotbar" )
	void SetShortcut( int32 ShortcutIndex, TSubclassOf<UKRRecipe> Recipe, UKRBlueprintDescriptor* Blueprint );

	/** Ignores an index that names no hotbar. */
	UFUNCTION( Server, Reliable )
	void Server_SetHotbarIndex( int32 index );
	UFUNCTION( Server, Reliable )
	void Server_RemoveShortcutOnIndex( int32 onIndex, int32 onHotbarIndex );
	UFUNCTION( Server, Reliable )
	void Server_SetRecipeShortcutOnIndex( TSubclassOf<UKRRecipe> recipe, int32 onIndex, int32 onHotbarIndex );
	UFUNCTION( Server, Reliable )
	void Server_SetCustomizationShortcutOnIndex( TSubclassOf<UKRCustomizationRecipe> customizationRecipe, int32 onIndex );
	UFUNCTION( Server, Reliable )
	void Server_SetEmoteShortcutOnIndex( TSubclassOf<UKREmote> emote, int32 onIndex );
	UFUNCTION( Server, Reliable )
	void Server_SetBlueprintShortcutOnIndex( const FString& blueprintName, int32 onIndex );

private:
	/** Returns the hotbar at the index, the active one for -1, or null. */
	UKRPlayerHotbar* GetRequestedHotbar( int32 onHotbarIndex ) const;
	/** Offers a hotbar key to the game UI, the open interact widget and the equipment in the hands. Returns whether one of them took it. */
	bool OfferShortcutKey( int32 shortcutIndex );

	// --- KRPlayerController_Chat.cpp ---

public:
	/** A longer message is cut off, because the server queues each message for every player. */
	static constexpr int32 MaxChatMessageLength = 1024;

	/** Shows what the local player has typed, sends it to everybody, and lets the assistant answer. */
	UFUNCTION( BlueprintCallable, Category = "Chat" )
	void EnterChatMessage( const FString& inMessage );
	/** Relays a message of this controller's own player. A time stamp that is not finite or lies in the future becomes the server's time. */
	UFUNCTION( Server, Reliable )
	void Server_SendChatMessage( const FChatMessageStruct& newMessage );
	/** Adds a message to the history of this player alone. */
	UFUNCTION( Client, Reliable )
	void Client_SendChatMessage( const FChatMessageStruct& chatMessage );

	/** Broadcast with each message that the local player enters. A listener that sets the flag keeps it from being shown and sent. */
	FOnChatMessageEntered mOnChatMessageEntered;

private:
	void ShowAndSendChatMessage( const FChatMessageStruct& message );
	/** Shows and sends a reply to a message of the local player, with the same sender and time. */
	void ReplyToChatMessage( const FChatMessageStruct& message, const FString& reply, EKRChatMessageType type );
	/** Lets the assistant read a message, and sends its answer if it has one. */
	void testAndProcesIloMessages( const FChatMessageStruct& message );

	// --- KRPlayerController_Map.cpp: map areas, pings and markers. A position on the map has both axes from 0 to 1 ---

public:
	/** Returns the last area that the pawn was in, or null. */
	UFUNCTION( BlueprintPure, Category = "Map Area" )
	TSubclassOf<UKRMapArea> GetCurrentMapArea() const { return mCurrentMapArea; }
	UFUNCTION( BlueprintPure, Category = "Map Area" )
	bool HasCurrentAreaBeenPreviouslyVisited() const { return mCurrentAreaWasPreviouslyVisited; }
	UFUNCTION( Server, Reliable )
	void OnAreaEnteredServer( TSubclassOf<UKRMapArea> newArea );

	/** Traces along the player's view, ignoring the player's own actors. */
	void TraceLocationForPing( FHitResult& out_hit ) const;
	/** Pings the ground at a position on the map, or height 0 where there is no ground. */
	UFUNCTION( BlueprintCallable, Category = "Ping" )
	void SpawnAttentionPingFrom2DLoc( FVector2D normalizedLocation );
	UFUNCTION( Server, Reliable )
	void Server_SpawnAttentionPingActor( FVector location, FVector normal );

	/** Adds a copy of the marker on the ground at a position on the map. Returns whether it was added, and the stored copy. */
	UFUNCTION( BlueprintCallable, Category = "Map" )
	bool AddMapMarkerFrom2DLoc( const FMapMarker& mapMarker, FVector2D normalizedLocation, FMapMarker& out_newMapMarker );
	/** Opens the dialog for the marker that the player looks at, after adding a stamp there if there is none. */
	virtual void OnAddMapMarkerPressed();

	void EnterMapMarkerMode();
	void ExitMapMarkerMode();
	bool IsInMapMarkerMode() const { return mIsInMapMarkerMode; }
	/** The game UI calls this when an interact widget opens or closes. */
	void OnInteractWidgetAddedOrRemoved( UKRInteractWidget* widget, bool added );

	/** These four apply a change on the server and pass it on to all players. The sender gets his own change back. */
	UFUNCTION( Server, Reliable )
	void Server_AddMapMarker( const FMapMarker& mapMarker );
	UFUNCTION( Server, Reliable )
	void Server_RemoveMapMarker( int32 index );
	UFUNCTION( Server, Reliable )
	void Server_SetHighlighMarker( AKRPlayerState* krPlayerState, int32 markerID );
	/** Both highlight requests count only for the sender's own state. */
	UFUNCTION( Server, Reliable )
	void Server_SetHighlightRepresentation( AKRPlayerState* krPlayerState, UKRActorRepresentation* actorRepresentation );
	UFUNCTION( Client, Reliable )
	void Client_OnMapMarkerAdded( const FMapMarker& mapMarker );
	UFUNCTION( Client, Reliable )
	void Client_OnMapMarkerRemoved( int32 index );
	UFUNCTION( Client, Reliable )
	void Client_OnMarkerHighlighted( AKRPlayerState* krPlayerState, int32 markerID );
	UFUNCTION( Client, Reliable )
	void Client_OnRepresentationHighlighted( AKRPlayerState* krPlayerState, UKRActorRepresentation* actorRepresentation );

	/** Through these four, the map managers bring a new client up to date. */
	UFUNCTION( Server, Reliable )
	void Server_RequestMapMarkerData();
	UFUNCTION( Client, Reliable )
	void Client_TransferMapMarkerData( const TArray<FMapMarker>& mapMarkers );
	UFUNCTION( Server, Reliable )
	void Server_RequestFogOfWarData();
	UFUNCTION( Client, Reliable )
	void Client_TransferFogOfWarData( const TArray<uint8>& fogOfWarRawData, int32 finalIndex );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Ping" )
	TSubclassOf<AKRAttentionPingActor> mAttentionPingActorClass;

private:
	void CheckPawnMapArea();
	/** Finds the map area texture and initialises it. Returns false if the world has none. */
	bool InitMapAreaCheckFunction();
	void EnterMapArea( TSubclassOf<UKRMapArea> area );
	/** Traces down at a position on the map. A miss has the position's X and Y as its location. Returns no value in a world without a map. */
	TOptional<FHitResult> TraceMapPosition( const FVector2D& normalizedLocation ) const;
	void OpenMapMarkerWidget( UKRGameUI* gameUI, const FMapMarker& mapMarker, bool isNewMarker, AActor* hitActor );
	void UpdateHoveredMapMarker();

	UPROPERTY( Transient )
	TSubclassOf<UKRMapArea> mCurrentMapArea;

	UPROPERTY( Transient )
	TObjectPtr<UKRMapAreaTexture> mCachedMapAreaTexture;

	bool mCurrentAreaWasPreviouslyVisited = false;

	// --- KRPlayerController_Colors.cpp: the colours that all players share. A client asks the server ---

public:
	/** The presets are saved and replicated to everybody, so their number is limited and a longer name is cut off. */
	static constexpr int32 MaxColorPresets = 256;
	static constexpr int32 MaxColorPresetNameLength = 128;

	UFUNCTION( BlueprintCallable, Category = "Customization" )
	void AddPlayerColorPreset( FText presetName, FLinearColor color );
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	void RemovePlayerColorPresetAtIndex( int32 index );
	/** Chooses the swatch that new buildings of the group get. */
	UFUNCTION( BlueprintCallable, Category = "Customization" )
	void SetDefaultSwatchForBuildableGroup( TSubclassOf<UKRSwatchGroup> swatchGroup, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> newSwatch );

	/** Takes the name only if it is a text made from a string. Otherwise the preset has no name. */
	UFUNCTION( Server, Reliable )
	void Server_AddPlayerColorPreset( const FText& presetName, FLinearColor color );
	UFUNCTION( Server, Reliable )
	void Server_RemovePlayerColorPresetAtIndex( int32 index );
	UFUNCTION( Server, Reliable )
	void Server_SetDefaultSwatchForBuildableGroup( TSubclassOf<UKRSwatchGroup> swatchGroup, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> newSwatch );

	// --- KRPlayerController_Character.cpp: possessing the character, and what is done to it ---

public:
	/** Returns the zero vector without a pawn. */
	UFUNCTION( BlueprintPure, Category = "Character" )
	FVector GetPawnLocation() const;
	UFUNCTION( BlueprintPure, Category = "Character" )
	bool IsPlayingIntroSequence() const;

	void ClientRestart_Implementation( APawn* newPawn ) override;
	void ClientSetHUD_Implementation( TSubclassOf<AHUD> newHUDClass ) override;
	/** These two put the build gun away. */
	void AcknowledgePossession( APawn* newPawn ) override;
	bool DestroyNetworkActorHandled() override;
	/** Leaves a living body where it stands, and gives up a dead one. */
	void PawnLeavingGame() override;
	void OnControlledCharacterDied( AKRCharacterBase* character ) override;
	void OnControlledCharacterRevived( AKRCharacterBase* character ) override;
	void OnControlledCharacterPortalStateChanged( AKRCharacterPlayer* character, bool inPortal );
	void SetIgnoreMoveInput( bool newMoveInput ) override;
	void ResetIgnoreMoveInput() override;
	void ResetIgnoreInputFlags() override;

	/** Kills the controlled character, except during the intro. On a client, sends the request to the server. */
	UFUNCTION( Exec, BlueprintCallable, Category = "Character" )
	void Suicide();
	UFUNCTION( Server, Reliable )
	void Server_Suicide();

	/** These ask the server for items, and return whether all of them would fit. The server gives what fits, in creative mode or with a cheat manager. */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	bool GiveItemStacks( TSubclassOf<UKRItemDescriptor> descriptor, int32 numberOfStacks );
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	bool GiveItemSingle( TSubclassOf<UKRItemDescriptor> descriptor, int32 numberOfItems );
	UFUNCTION( Server, Reliable )
	void Server_GiveItemStacks( TSubclassOf<UKRItemDescriptor> descriptor, int32 numberOfStacks );
	UFUNCTION( Server, Reliable )
	void Server_GiveItemSingle( TSubclassOf<UKRItemDescriptor> descriptor, int32 numberOfItems );

protected:
	void OnPossess( APawn* pawnToPossess ) override;
	void OnUnPossess() override;

private:
	AKRCharacterPlayer* GetControlledPlayerCharacter() const;
	UKRInventoryComponent* GetControlledInventory() const;
	void AddGivenItems( const FInventoryStack& stack, int32 numTimes );
	void UpdateShoppingList();
	void UpdateMovementMappingContext();
	/** Takes the keys from the local player's last pawn. The new one binds them when it is restarted. */
	void HandOverKeys( APawn* newPawn );
	/** Asks the server again for the pawn's restart. The first one has come to nothing if it arrived before the pawn. */
	void TickPossession( float deltaTime );

	void SpawnReplicationProxies();
	TArray<AActor*> GetReplicationProxies() const;
	/** Moves the proxies to the pawn, or leaves them where they are if there is none. */
	void AttachReplicationProxiesToPawn( bool weldSimulatedBodies );

	// --- KRPlayerController_Respawn.cpp: getting a body, at login and after a death. A request that comes at the wrong moment is ignored ---

public:
	/** Gives up the body, which drops what the player does not keep. Is ignored during a respawn and while the player drives. */
	UFUNCTION( BlueprintCallable, Category = "Respawn" )
	virtual void StartRespawn();
	UFUNCTION( Server, Reliable )
	void Server_StartRespawn();
	/** Asks for the new body after StartRespawn. At login it only begins the respawn, and the game mode gives the body. Is ignored while there is a pawn. */
	UFUNCTION( Server, Reliable, BlueprintCallable, Category = "Respawn" )
	void Server_Respawn();
	/** Hands the kept items back and frees the body. The client asks for this when it has the body and the world around it. */
	void FinishRespawn();
	UFUNCTION( Server, Reliable )
	void Server_FinishRespawn();
	UFUNCTION( Server, Reliable )
	void Server_ClientDoneRespawning();
	/** If the body is dead, drops its crate and leaves it to be removed. */
	void PonderRemoveDeadPawn();

	/** While this is true, the body neither moves nor takes damage. */
	UFUNCTION( BlueprintPure, Category = "Respawn" )
	bool IsRespawning() const { return mIsRespawning; }
	UFUNCTION( BlueprintPure, Category = "Respawn" )
	bool NeedRespawn() const { return !ControlledCharacterIsAliveAndWell() && !mIsRespawning; }
	/** Returns whether the cells around this player have been streamed in on this machine. */
	bool IsLevelStreamingComplete() const;

	/** The new body reads and clears this when it is possessed. */
	bool GetRespawningFromDeath() const { return mRespawnFromDeath; }
	void SetRespawningFromDeath( bool fromDeath ) { mRespawnFromDeath = fromDeath; }
	bool IsProtectedByRespawn() const { return mIsRespawning || mRespawnGracePeriod || mRespawnDamageProtectionTime > 0.f; }
	/** The character calls these two. The countdown pauses during the grace period. */
	void SetRespawnDamageProtectionTime( float seconds ) { mRespawnDamageProtectionTime = seconds; }
	void CountDownRespawnDamageProtection( float deltaSeconds );

	/** Broadcast on the server and on the client when a respawn ends. */
	UPROPERTY( BlueprintAssignable, Category = "Respawn" )
	FOnFinishRespawn OnFinishRespawn;

	/** Broadcast on the server just before the kept items are handed back. */
	UPROPERTY( BlueprintAssignable, Category = "Respawn" )
	FOnRespawnWithInventory OnRespawnWithInventory;

	/** While this is false, the ambient and water sounds stay as they are, wherever the player goes. */
	UPROPERTY( EditAnywhere, Category = "Audio" )
	bool mCanAffectAudioVolumes = true;

	// Nothing in the module reads these two.
	/** In seconds. */
	UPROPERTY( EditAnywhere, Category = "Audio" )
	float mMusicPlayerTickIntervalStart = 1.5f;

	UPROPERTY()
	TArray<TObjectPtr<UObject>> mMusicPlayerList;

protected:
	/** Called on the local controller when a respawn starts. The content answers with Server_Respawn, at once or from a screen. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Respawn" )
	void OnStartRespawn( bool isJoining );

private:
	/** These two repeat themselves in each tick until the world around the body is there, first on the server and then on the client. */
	void Server_WaitForLevelStreaming();
	UFUNCTION( Client, Reliable )
	void Client_WaitForLevelStreaming();
	/** Runs a step in the next tick, in place of any that is waiting. */
	void ContinueRespawnNextTick( void ( AKRPlayerController::*step )() );
	void HandBackKeptItems();
	void SetIsRespawning( bool isRespawning );
	UFUNCTION()
	void OnRep_IsRespawning();
	void OnClientGracePeriodElapsed() { mRespawnGracePeriod = false; }

	UPROPERTY( ReplicatedUsing=OnRep_IsRespawning )
	bool mIsRespawning = false;

	/** While this is set, the next respawn does not count as one from death. Only content could set it. */
	UPROPERTY( BlueprintReadWrite, Category = "Respawn", meta = ( AllowPrivateAccess = "true" ) )
	bool mRespawnFromJoin = false;

	bool mRespawnFromDeath = false;
	/** Set for a while after a respawn of the player at the server's own machine. */
	bool mRespawnGracePeriod = false;
	float mRespawnDamageProtectionTime = 0.f;
	FTimerHandle mRespawnWaitTimerHandle;
	FTimerHandle mGracePeriodTimerHandle;
};
