#pragma once

#include "Equipment/KREquipmentSlot.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "UI/KRCompassEntry.h"
#include "UI/KRCrosshairState.h"
#include "UI/KRHUDBase.h"
#include "UObject/SoftObjectPtr.h"
#include "KRHUD.generated.h"

class AKRCharacterBase;
class AKRCharacterPlayer;
class APawn;
class APlayerState;
class FViewport;
class SKRCheatBoardWidget;
class UInputComponent;
class UKRGameUI;
class UKRInteractWidget;
class UTexture2D;
class UUserWidget;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnTavriModeChanged, bool, hideHUD );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPartialTavriModeChanged, bool, hideHUD );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnHiddenHUDModeChanged, bool, hideHUD );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnHUDVisibilityChanged, bool, visible );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnPlayerHitFeedback, AKRCharacterBase*, hitCharacter, AActor*, damageCauser );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams( FOnCrosshairUpdated, bool, visible, UTexture2D*, texture, FLinearColor, color );

/** The player's heads-up display. Content draws it; this class holds its state and tells content of every change. Only a local player has one. */
UCLASS()
class TESSELLARIS_API AKRHUD : public AKRHUDBase
{
	GENERATED_BODY()

public:
	AKRHUD();

	void PostInitializeComponents() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaSeconds ) override;
	/** Adds the debug information of the game's subsystems to that of the engine. */
	void ShowDebugInfo( float& YL, float& YPos ) override;

	/** Returns the HUD of the player who controls the pawn, or null unless that player sits at this machine. */
	static AKRHUD* GetOfLocalPawn( const APawn& pawn );

	UFUNCTION( BlueprintNativeEvent, Category = "UI" )
	void OnViewportResizedEvent();

	// --- Widgets ---

	/** Returns null until the game UI has been created. */
	UFUNCTION( BlueprintPure, Category = "UI" )
	UKRGameUI* GetGameUI() const { return mGameUI; }

	/** Opens the window through which the player works with an object. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void OpenInteractUI( TSubclassOf<UKRInteractWidget> widgetClass, UObject* interactObject );
	/**
	 * Returns a window of the class for an object. A class that supports caching has one window, which every request returns, whether it is open or
	 * not. Returns null if there is no player to make it for. The class must not be null.
	 */
	UFUNCTION( BlueprintCallable, Category = "UI" )
	UKRInteractWidget* RequestInteractWidget( TSubclassOf<UKRInteractWidget> widgetClass, UObject* interactObject );
	/** These two use the widget pool of the game UI, and do nothing without one. */
	UFUNCTION( BlueprintCallable, Category = "UI" )
	UUserWidget* RequestWidget( TSubclassOf<UUserWidget> widgetClass );
	UFUNCTION( BlueprintCallable, Category = "UI" )
	void ReleaseWidget( UUserWidget* widget );

	/** Shows a widget for the pawn on the game UI, as soon as there is one and the player controls the pawn. The pawn may be null. */
	UFUNCTION()
	void AddPawnHUD( TSubclassOf<UUserWidget> widgetClass, APawn* pawn );
	UFUNCTION( BlueprintPure, Category = "UI" )
	UUserWidget* GetPawnHUD() const { return mPawnHUD; }

	/** Show and remove what the equipment of a slot tells the player. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void AddEquipmentHUD( TSubclassOf<UUserWidget> widgetClass, EEquipmentSlot slot );
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "UI" )
	void RemoveEquipmentHUD( EEquipmentSlot slot );

	/** Opens the respawn screen. Until CloseRespawnUI, it keeps all input from what lies below it. */
	UFUNCTION( BlueprintCallable, Category = "Respawn" )
	void ShowRespawnUI();
	UFUNCTION( BlueprintCallable, Category = "Respawn" )
	void CloseRespawnUI();

	/** Opens or closes the cheat board. Does nothing for a player without a cheat manager. */
	void ToggleCheatBoard();
	/** The cheat board calls this when it is closed. */
	void OnCheatBoardClosed() { mCheatBoardWidget.Reset(); }

	// --- The modes that hide the HUD. Each of the first three also hides the crosshair, and leaving one of them shows it, whatever the others say ---

	/** In Tavri mode the HUD and all outlines are hidden, for screenshots. */
	UFUNCTION( BlueprintCallable, Category = "HUD" )
	void SetTavriMode( bool hideHUD );
	UFUNCTION( BlueprintPure, Category = "HUD" )
	bool GetTavriMode() const { return mTavriMode; }
	/** Returns whether the pawn's player has hidden the HUD, and with it all outlines, to take screenshots. */
	static bool IsInTavriMode( const APawn& pawn );
	/** Hides what would disturb a sequence. */
	UFUNCTION( BlueprintCallable, Category = "HUD" )
	void SetPartialTavriMode( bool hideHUD );
	UFUNCTION( BlueprintPure, Category = "HUD" )
	bool GetPartialTavriMode() const { return mPartialTavriMode; }
	UFUNCTION( BlueprintCallable, Category = "HUD" )
	void SetHiddenHUDMode( bool hideHUD );
	UFUNCTION( BlueprintPure, Category = "HUD" )
	bool GetHiddenHUDMode() const { return mHiddenHUDMode; }
	/** Does not change the crosshair. */
	UFUNCTION( BlueprintCallable, Category = "HUD" )
	void SetHUDVisibility( bool hudVisibility );
	UFUNCTION( BlueprintPure, Category = "HUD" )
	bool GetHUDVisibility() const { return mHUDVisibility; }

	UPROPERTY( BlueprintAssignable, Category = "HUD" )
	FOnTavriModeChanged mOnTavriModeChanged;

	UPROPERTY( BlueprintAssignable, Category = "HUD" )
	FOnPartialTavriModeChanged mOnPartialTavriModeChanged;

	UPROPERTY( BlueprintAssignable, Category = "HUD" )
	FOnHiddenHUDModeChanged mOnHiddenHUDModeChanged;

	UPROPERTY( BlueprintAssignable, Category = "HUD" )
	FOnHUDVisibilityChanged mOnHUDVisibilityChanged;

	// --- Hits. The controller calls one of the events when the player has hit a character, and then broadcasts the delegate of the same kind ---

	UFUNCTION( BlueprintImplementableEvent, Category = "Hit Feedback" )
	void NotifyHitFeedbackNormal( AKRCharacterBase* hitCharacter, AActor* damageCauser );
	UFUNCTION( BlueprintImplementableEvent, Category = "Hit Feedback" )
	void NotifyHitFeedbackWeakSpot( AKRCharacterBase* hitCharacter, AActor* damageCauser );
	UFUNCTION( BlueprintImplementableEvent, Category = "Hit Feedback" )
	void NotifyNotifyHitFeedbackArmor( AKRCharacterBase* hitCharacter, AActor* damageCauser );

	UPROPERTY( BlueprintAssignable, Category = "Hit Feedback" )
	FOnPlayerHitFeedback mOnHitFeedbackNormal;

	UPROPERTY( BlueprintAssignable, Category = "Hit Feedback" )
	FOnPlayerHitFeedback mOnHitFeedbackArmor;

	UPROPERTY( BlueprintAssignable, Category = "Hit Feedback" )
	FOnPlayerHitFeedback mOnHitFeedbackWeakSpot;

	// --- The crosshair. Each setter broadcasts mOnCrosshairUpdated ---

	UPROPERTY( BlueprintAssignable, Category = "Crosshair" )
	FOnCrosshairUpdated mOnCrosshairUpdated;

	UFUNCTION( BlueprintCallable, Category = "Crosshair" )
	void SetCrosshairState( ECrosshairState state );
	UFUNCTION( BlueprintPure, Category = "Crosshair" )
	ECrosshairState GetCrosshairState() const { return mCrosshairState; }
	/** Takes the state of the crosshair from what the player looks at and holds. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Crosshair" )
	void UpdateCrosshairState( AKRCharacterPlayer* player );
	/** These two count for the state ECS_Custom. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Crosshair" )
	void UpdateCrosshairColorState( FLinearColor newColor );
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Crosshair" )
	void SetCrustomCrosshairTexture( UTexture2D* newTexture );

	UFUNCTION( BlueprintCallable, Category = "Crosshair" )
	void SetShowCrossHair( bool showCrosshair );
	UFUNCTION( BlueprintPure, Category = "Crosshair" )
	bool GetShowCrosshair() const { return mShowCrosshair && !mForceHideCrosshair; }
	/** Hides the crosshair whatever SetShowCrossHair says. */
	UFUNCTION( BlueprintCallable, Category = "Crosshair" )
	void SetForceHideCrossHair( bool forceHide );

	// --- KRHUD_Compass.cpp: the entries of the compass, which follow the representations of the actor representation manager ---

	TArray<FCompassEntry>& GetCompassEntries() { return mCompassEntries; }

	UFUNCTION()
	void OnActorRepresentationAdded( UKRActorRepresentation* actorRepresentation );
	UFUNCTION()
	void OnActorRepresentationRemoved( UKRActorRepresentation* actorRepresentation );
	UFUNCTION()
	void OnActorRepresentationUpdated( UKRActorRepresentation* actorRepresentation );
	/** Shows or hides all entries of a type. */
	UFUNCTION()
	void OnActorRepresentationFiltered( ERepresentationType type, bool visible );
	/** Shows or hides the entry of a representation. The representation's next update shows it again. */
	void SetCompassEntryVisibility( UKRActorRepresentation* actorRepresentation, bool visible );
	/** Places all entries, and chooses the one that shows its name. The HUD calls this in every frame. */
	void UpdateCompassData( float deltaSeconds );

private:
	/** Creates a widget of the class. Returns null if the class does not load. */
	UUserWidget* CreateOwnWidget( const TSoftClassPtr<UUserWidget>& widgetClass ) const;
	/** Works out what the crosshair shows, and broadcasts it. */
	void UpdateCrosshair();
	/** Returns the texture of the present crosshair state; null if that state has none. */
	UTexture2D* GetCrosshairTexture() const;
	void OnViewportResized( FViewport* viewport, uint32 id );

	/** Follows the manager of the representations, and adds an entry for each representation that exists. */
	UFUNCTION()
	void OnSetupBinds();
	void RegisterCardinalCompassDirections();
	void OnCultureChanged();
	/** Makes the compass measure all names anew. */
	void InvalidateCachedTextDimensionsAndGlyphs();
	/** Returns the first entry of the representation, or null. */
	FCompassEntry* FindCompassEntry( const UKRActorRepresentation* actorRepresentation );
	/** Applies the filters that the player has saved. They are known only once the pawn has its player state. */
	void ApplyCompassFilters();
	void UpdateCompassEntryIcon( FCompassEntry& entry ) const;
	void UpdateCompassEntryEffect( FCompassEntry& entry ) const;

	/** The class of the game UI. With a class of another kind, the HUD has none. */
	UPROPERTY( EditDefaultsOnly, Category = "UI" )
	TSoftClassPtr<UUserWidget> mGameUIClass;

	/** The class of the respawn screen. */
	UPROPERTY( EditDefaultsOnly, Category = "UI" )
	TSoftClassPtr<UUserWidget> mRespawnUIClass;

	UPROPERTY( EditDefaultsOnly, Category = "Crosshair" )
	TObjectPtr<UTexture2D> mDefaultCrosshair;

	UPROPERTY( EditDefaultsOnly, Category = "Crosshair" )
	TObjectPtr<UTexture2D> mPickupCrosshair;

	UPROPERTY( EditDefaultsOnly, Category = "Crosshair" )
	TObjectPtr<UTexture2D> mVehicleCrosshair;

	UPROPERTY( EditDefaultsOnly, Category = "Crosshair" )
	TObjectPtr<UTexture2D> mWeaponCrosshair;

	UPROPERTY( EditDefaultsOnly, Category = "Crosshair" )
	TObjectPtr<UTexture2D> mWorkbenchCrosshair;

	/** Without these two, building and dismantling show the default crosshair. */
	UPROPERTY( EditDefaultsOnly, Category = "Crosshair" )
	TObjectPtr<UTexture2D> mBuildCrosshair;

	UPROPERTY( EditDefaultsOnly, Category = "Crosshair" )
	TObjectPtr<UTexture2D> mDismantleCrosshair;

	UPROPERTY()
	TObjectPtr<UTexture2D> mCustomCrosshair;

	UPROPERTY( EditDefaultsOnly, Category = "Crosshair" )
	TObjectPtr<UTexture2D> mGeneralCrosshair;

	/** In the order in which they were added. */
	UPROPERTY()
	TArray<FCompassEntry> mCompassEntries;

	/** Whose filters the entries have. */
	TWeakObjectPtr<APlayerState> mCompassFilterOwner;

	/** Only content reads these textures, which replace the icons of whole types. */
	UPROPERTY( EditDefaultsOnly, Category = "Compass" )
	TMap<ERepresentationType, TObjectPtr<UTexture2D>> mCompassTextureOverrides;

	/** Blocks the input below the respawn screen. */
	UPROPERTY()
	TObjectPtr<UInputComponent> mRespawnInputComponent;

	UPROPERTY( Transient )
	TObjectPtr<UUserWidget> mRespawnUI;

	UPROPERTY( Transient )
	TObjectPtr<UKRGameUI> mGameUI;

	UPROPERTY()
	TObjectPtr<UUserWidget> mPawnHUD;

	/** The windows whose classes support caching. */
	UPROPERTY( Transient )
	TMap<TObjectPtr<UClass>, TObjectPtr<UUserWidget>> mCachedWidgets;

	/** Set while the cheat board is open. */
	TSharedPtr<SKRCheatBoardWidget> mCheatBoardWidget;

	ECrosshairState mCrosshairState = ECrosshairState::ECS_Default;
	FLinearColor mCrosshairColor = FLinearColor::White;
	bool mShowCrosshair = true;
	bool mForceHideCrosshair = false;
	bool mTavriMode = false;
	bool mPartialTavriMode = false;
	bool mHUDVisibility = true;
	bool mHiddenHUDMode = false;
};
