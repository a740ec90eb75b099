#pragma once

#include "UI/KRCompassEntry.h"
#include "UI/KRCrosshairState.h"
#include "UI/KRHUDBase.h"
#include "UObject/SoftObjectPtr.h"
#include "KRHUD.generated.h"

class AKRCharacterBase;
class AKRCharacterPlayer;
class APawn;
class UKRGameUI;
class UKRInteractWidget;
class UUserWidget;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnPlayerHitFeedback, AKRCharacterBase*, hitCharacter, AActor*, damageCauser );

/** The player's heads-up display. */
UCLASS()
class TESSELLARIS_API AKRHUD : public AKRHUDBase
{
	GENERATED_BODY()

public:
	void BeginPlay() override;

	/** Returns the HUD of the player who controls the pawn, or null unless that player sits at this machine. */
	static AKRHUD* GetOfLocalPawn( const APawn& pawn );

	// --- Widgets ---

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

	// TODO(UI): open or close the cheat board.
	void ToggleCheatBoard() {}

	/** In Tavri mode the HUD and all outlines are hidden, for screenshots. */
	bool GetTavriMode() const { return mTavriMode; }
	void SetTavriMode( bool tavriMode ) { mTavriMode = tavriMode; }
	/** Returns whether the pawn's player has hidden the HUD, and with it all outlines, to take screenshots. */
	static bool IsInTavriMode( const APawn& pawn );
	// These two modes hide the compass too.
	// TODO(UI): hiding the crosshair, and the events of all three modes.
	bool GetPartialTavriMode() const { return mPartialTavriMode; }
	void SetPartialTavriMode( bool hideHUD ) { mPartialTavriMode = hideHUD; }
	bool GetHiddenHUDMode() const { return mHiddenHUDMode; }
	void SetHiddenHUDMode( bool hideHUD ) { mHiddenHUDMode = hideHUD; }

	// TODO(UI): drawing the crosshair.
	/** Takes the state of the crosshair from what the player looks at and holds. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Crosshair" )
	void UpdateCrosshairState( AKRCharacterPlayer* player );
	ECrosshairState GetCrosshairState() const { return mCrosshairState; }

	/** The controller calls one of these when the player has hit a character, and then broadcasts the delegate of the same kind. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Hit Feedback" )
	void NotifyHitFeedbackNormal( AKRCharacterBase* hitCharacter, AActor* damageCauser );
	UFUNCTION( BlueprintImplementableEvent, Category = "Hit Feedback" )
	void NotifyHitFeedbackWeakSpot( AKRCharacterBase* hitCharacter, AActor* damageCauser );
	UFUNCTION( BlueprintImplementableEvent, Category = "Hit Feedback" )
	void NotifyNotifyHitFeedbackArmor( AKRCharacterBase* hitCharacter, AActor* damageCauser );

	UPROPERTY( BlueprintAssignable, Category = "Hit Feedback" )
	FOnPlayerHitFeedback mOnHitFeedbackNormal;

	UPROPERTY( BlueprintAssignable, Category = "Hit Feedback" )
	FOnPlayerHitFeedback mOnHitFeedbackWeakSpot;

	UPROPERTY( BlueprintAssignable, Category = "Hit Feedback" )
	FOnPlayerHitFeedback mOnHitFeedbackArmor;

	TArray<FCompassEntry>& GetCompassEntries() { return mCompassEntries; }

	/** Returns null until the game UI has been created. */
	UFUNCTION( BlueprintPure, Category = "UI" )
	UKRGameUI* GetGameUI() const { return mGameUI; }

private:
	/** The class of the game UI. With a class of another kind, the HUD has none. */
	UPROPERTY( EditDefaultsOnly, Category = "UI" )
	TSoftClassPtr<UUserWidget> mGameUIClass;

	UPROPERTY( Transient )
	TObjectPtr<UKRGameUI> mGameUI;

	UPROPERTY()
	TObjectPtr<UUserWidget> mPawnHUD;

	/** The windows whose classes support caching. */
	UPROPERTY( Transient )
	TMap<TObjectPtr<UClass>, TObjectPtr<UUserWidget>> mCachedWidgets;

	// TODO(UI): keep an entry for each record and cardinal direction, and place them in every frame.
	UPROPERTY()
	TArray<FCompassEntry> mCompassEntries;

	ECrosshairState mCrosshairState = ECrosshairState::ECS_Default;
	bool mTavriMode = false;
	bool mPartialTavriMode = false;
	bool mHiddenHUDMode = false;
};
