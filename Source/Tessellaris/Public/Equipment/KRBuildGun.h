#pragma once

#include "Engine/HitResult.h"
#include "Equipment/KRBuildGunState.h"
#include "Equipment/KREquipment.h"
#include "Factory/KRFactoryCustomization.h"
#include "Progression/KRRecipeProducerInterface.h"
#include "UObject/SoftObjectPtr.h"

#include "KRBuildGun.generated.h"

class UKRBlueprintDescriptor;
class UKRBuildGunStateBuild;
class UKRBuildGunStatePaint;
class UKRCustomizationRecipe;
class UKRInventoryComponent;
struct FInputActionValue;
struct FLightweightBuildableInstanceRef;

/** What a build gun is doing. */
UENUM( BlueprintType )
enum class EBuildGunState : uint8
{
	BGS_NONE,
	BGS_MENU,
	BGS_BUILD,
	BGS_DISMANTLE,
	BGS_PAINT,
	BGS_MAX,
};

/** The page of the build menu. */
UENUM( BlueprintType )
enum class EMenuStateSection : uint8
{
	MSS_NONE,
	MSS_BUILD,
	MSS_CUSTOMIZE,
	MSS_BLUEPRINT,
};

/** What the build trace hits besides solid things. */
struct FBuildGunTraceSwitches
{
	bool Clearance = false;
	bool BlueprintProxies = false;
	bool WireMeshes = false;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnBuildGunStateChanged, EBuildGunState, newState );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnBuildGunMenuStateChanged, EMenuStateSection, newSection );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnBuildGunRecipe, TSubclassOf<UKRRecipe>, recipe );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnBuildGunCustomizationsSampled, const TArray<TSubclassOf<UKRFactoryCustomizationDescriptor>>&, customizations );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnBuildGunModeChanged, TSubclassOf<UKRBuildGunModeDescriptor>, newMode );

/**
 * The tool with which players build, dismantle and paint. It traces for what its holder aims at, and routes his input to the current state.
 *
 * The owning client and the server run the same state machine: the client applies each change at once, and sends it to the server by a reliable
 * call. The current state does not replicate, so the other clients see the gun in BGS_NONE.
 */
UCLASS()
class TESSELLARIS_API AKRBuildGun : public AKREquipment, public IKRRecipeProducerInterface
{
	GENERATED_BODY()

public:
	/** The index that stands for the player's own colour slot. */
	static constexpr uint8 PlayerColorSlot = 255;

	AKRBuildGun();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaSeconds ) override;

	// AKREquipment
	/** At the holder's machine, enters the pending entry state or else the menu. */
	void Equip( AKRCharacterPlayer* character ) override;
	void UnEquip() override;
	/** Binds or unbinds the keys of the current state, too. */
	void SetMappingContextApplied( bool applied ) override;
	bool OnShortcutPressed( int32 shortcutIndex ) override;
	bool CanPickBestUsableActor_Implementation() const override { return false; }

	// IKRRecipeProducerInterface
	TSubclassOf<UKRItemDescriptor> GetRecipeProducerItemDescriptor_Implementation( UObject* worldContext ) const override;

	// --- States. A change that is asked for while nobody holds the gun becomes the pending entry state. ---

	/** While nobody holds the gun, BGS_NONE also drops the recipe and the menu section that were chosen for the next time. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|State" )
	void GotoState( EBuildGunState state );

	UFUNCTION( BlueprintCallable, Category = "Build Gun|State" )
	void GotoMenuState() { GotoState( EBuildGunState::BGS_MENU ); }

	UFUNCTION( BlueprintCallable, Category = "Build Gun|State" )
	void GotoDismantleState() { GotoState( EBuildGunState::BGS_DISMANTLE ); }

	/** Enters the build state with a recipe. The blueprint recipe builds the blueprint subsystem's active descriptor. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|State" )
	void GotoBuildState( TSubclassOf<UKRRecipe> recipe );

	/** Enters the paint state with a recipe. With clearCache, the customizations that were chosen before are forgotten. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|State" )
	void GotoPaintState( TSubclassOf<UKRCustomizationRecipe> customizationRecipe, bool clearCache = false );

	/** Sets the state that the gun enters when it is next equipped. */
	void SetPendingEntryState( EBuildGunState state ) { mPendingEntryState = state; }

	UFUNCTION( BlueprintPure, Category = "Build Gun|State" )
	bool IsInState( EBuildGunState state ) const { return mCurrentStateEnum == state; }

	UFUNCTION( BlueprintPure, Category = "Build Gun|State" )
	EBuildGunState GetPreviousStateEnum() const { return mPreviousStateEnum; }

	/** Returns null in BGS_NONE. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|State" )
	UKRBuildGunState* GetCurrentState() const { return mCurrentState; }

	/** These three return a state's object, whether it is current or not. It is null on a client until it has replicated. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|State" )
	UKRBuildGunState* GetBuildGunStateFor( EBuildGunState state ) const;
	UKRBuildGunStateBuild* GetBuildState() const;
	UKRBuildGunStatePaint* GetPaintState() const;

	UFUNCTION( BlueprintPure, Category = "Build Gun|State" )
	EMenuStateSection GetMenuStateSection() const { return mMenuStateSection; }

	UFUNCTION( BlueprintCallable, Category = "Build Gun|State" )
	void SetMenuStateSection( EMenuStateSection section, bool broadcastUpdate );

	// --- Recipes, blueprints and colour slots, in KRBuildGun_Recipes.cpp ---

	/** Collects the unlocked recipes that the gun produces. Those with anything but one product of amount 1 are logged and left out. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Recipe" )
	void GetAvailableRecipes( TArray<TSubclassOf<UKRRecipe>>& out_recipes, TArray<TSubclassOf<UKRCustomizationRecipe>>& out_customizationRecipes ) const;

	/** Returns the ingredients of the recipe and of its material, with one entry for each item class. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Recipe" )
	TArray<FItemAmount> GetCostForRecipe( TSubclassOf<UKRRecipe> recipe ) const;

	/** Returns the inventory of the holder; null while nobody holds the gun. */
	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	UKRInventoryComponent* GetInventory() const;

	/** Returns whether the gun is building the product of the recipe, by this recipe or by another. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Recipe" )
	bool CompareActiveRecipeTo( TSubclassOf<UKRRecipe> recipe ) const;

	/** Returns whether the gun is painting with this recipe. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Recipe" )
	bool CompareActiveCustomizationRecipeTo( TSubclassOf<UKRCustomizationRecipe> customizationRecipe ) const;

	/** Returns whether the gun is building this blueprint. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Recipe" )
	bool IsBlueprintDescriptorActive( UKRBlueprintDescriptor* descriptor ) const;

	/** Gives the build state the blueprint of this name, on this machine only. The server learns of it from GotoBuildState. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Recipe" )
	void SetDesiredBlueprint( const FString& blueprintName );

	/** Lets the current state sample what the holder aims at. If the gun is not held yet, it tries again in the next frame. */
	void TryBuildSample();

	/** Sets a shared colour slot, or with PlayerColorSlot the holder's own. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun" )
	void SetCustomizationDataForSlot( uint8 slotIndex, FFactoryCustomizationColorSlot slotData );

	// --- Modes ---

	UFUNCTION( BlueprintCallable, Category = "Build Gun|Mode" )
	void SetCurrentBuildGunMode( TSubclassOf<UKRBuildGunModeDescriptor> mode );

	/** Moves through the modes of the current state, and wraps around at both ends. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Mode" )
	void CycleBuildMode( int32 deltaIndex );

	UFUNCTION( BlueprintPure, Category = "Build Gun|Mode" )
	TSubclassOf<UKRBuildGunModeDescriptor> GetCurrentBuildGunMode() const { return mCurrentBuildGunMode; }

	/** Returns whether the gun is in exactly this mode; false for null. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Mode" )
	bool IsCurrentBuildGunMode( TSubclassOf<UKRBuildGunModeDescriptor> mode ) const;

	/** Returns whether the mode selection is open. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Mode" )
	bool IsWaitingForBuildGunModeSelectUI() const { return mIsWaitingForSelectionUI; }

	// --- The trace ---

	/** Traces along the pawn's view, as far as the gun reaches. */
	void TraceForBuilding( APawn* owningPawn, FHitResult& out_hitResult ) const;
	/** Works like TraceForBuilding, but always hits wires. */
	void TraceForBuildingSample( APawn* owningPawn, FHitResult& out_hitResult ) const;
	/** Traces a line on the gun's channel. An abstract instance that is hit counts as the actor that owns it. */
	static FHitResult TraceLine( const UWorld& world, const FVector& start, const FVector& end, const FBuildGunTraceSwitches& switches );
	/** Finds the lightweight building that such a trace has hit. Returns false for anything else, and while a temporary stands in for it. */
	static bool ResolveLightweightHit( const FHitResult& hit, FLightweightBuildableInstanceRef& out_instance );

	/** Returns the result of the last trace. */
	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	const FHitResult& GetHitResult() const { return mHitResult; }

	/** Returns the place that the gun was last aimed at. */
	FVector GetPlacementLocation() const { return mHitResult.Location; }

	/** Returns how far the gun reaches in its current state. */
	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	float GetBuildGunRange() const;

	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	float GetDefaultBuildGunRange() const { return mBuildDistanceMax; }

	void SetAllowRayClearanceHit( bool allow ) { mTraceSwitches.Clearance = allow; }
	void SetAllowRayBlueprintProxyHit( bool allow ) { mTraceSwitches.BlueprintProxies = allow; }
	void SetAllowRayWireMeshHit( bool allow ) { mTraceSwitches.WireMeshes = allow; }
	const FBuildGunTraceSwitches& GetTraceSwitches() const { return mTraceSwitches; }

	// --- Input, in KRBuildGun_Input.cpp. These do what the keys do, at the holder's machine. ---

	void OnPrimaryFirePressed();
	void OnPrimaryFireReleased();
	void OnSecondaryFirePressed();
	void OnSecondaryFireReleased() {}
	void OnModeSelectPressed();
	void OnModeSelectReleased();
	void OnBuildSamplePressed();
	void OnBuildSampleReleased();
	void Scroll( int32 delta );

	/** Returns how much of the current state's delay has passed, from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	float GetCurrentBuildGunDelayPercentage() const;

	UFUNCTION( BlueprintPure, Category = "Build Gun" )
	FText GetCurrentBuildGunDelayMessage() const;

	// --- Server calls. Each does on the server what its namesake has done on the client. ---

	/** Ignores a state of BGS_MAX or above. */
	UFUNCTION( Server, Reliable )
	void Server_GotoState( EBuildGunState state );

	UFUNCTION( Server, Reliable )
	void Server_GotoBuildState( TSubclassOf<UKRRecipe> recipe );

	UFUNCTION( Server, Reliable )
	void Server_GotoPaintState( TSubclassOf<UKRCustomizationRecipe> customizationRecipe );

	UFUNCTION( Server, Reliable )
	void Server_SetDesiredBlueprint( const FString& blueprintName );

	UFUNCTION( Server, Reliable )
	void Server_SetCustomizationDataForSlot( uint8 slotIndex, FFactoryCustomizationColorSlot slotData );

	UFUNCTION( Server, Reliable )
	void Server_SetCurrentBuildGunMode( TSubclassOf<UKRBuildGunModeDescriptor> mode );

	/**
	 * Tells the server the player's view ahead of a shot whose target it finds along this view, and lets the current state aim anew. Reports of the camera
	 * manager may be lost. This call travels with the gun's other calls, and so arrives before the shot.
	 */
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_SetView( FVector location, FRotator rotation );

	/** Puts the gun away. This call travels with the gun's other calls, and so arrives after the request for what the holder has built or dismantled last. */
	UFUNCTION( Server, Reliable )
	void Server_PutAway();

	UFUNCTION( Server, Reliable )
	void Server_PrimaryFire();

	UFUNCTION( Server, Reliable )
	void Server_SecondaryFire();

	UFUNCTION( Server, Reliable )
	void Server_Scroll( int32 delta );

	// --- Events ---

	UPROPERTY( BlueprintAssignable, Category = "Build Gun" )
	FOnBuildGunStateChanged mOnStateChanged;

	UPROPERTY( BlueprintAssignable, Category = "Build Gun" )
	FOnBuildGunMenuStateChanged mOnMenuStateChanged;

	/** Broadcast by the build state and the paint state when their active recipe changes. */
	UPROPERTY( BlueprintAssignable, Category = "Build Gun" )
	FOnBuildGunRecipe mOnRecipeChanged;

	UPROPERTY( BlueprintAssignable, Category = "Build Gun" )
	FOnBuildGunRecipe mOnRecipeSampled;

	UPROPERTY( BlueprintAssignable, Category = "Build Gun" )
	FOnBuildGunCustomizationsSampled mOnCustomizationsSampled;

	UPROPERTY( BlueprintAssignable, Category = "Build Gun" )
	FOnBuildGunModeChanged mOnBuildGunModeChanged;

protected:
	// AKREquipment
	void AddEquipmentActionBindings() override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun|Mode" )
	void ShowBuildGunModeSelectUI();

	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun|Mode" )
	void CloseBuildGunModeSelectUI();

	/** How far the gun reaches, unless its state says otherwise. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Gun" )
	float mBuildDistanceMax = 10000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Build Gun|State" )
	TSubclassOf<UKRBuildGunState> mMenuStateClass;

	UPROPERTY( EditDefaultsOnly, Category = "Build Gun|State" )
	TSubclassOf<UKRBuildGunState> mBuildStateClass;

	UPROPERTY( EditDefaultsOnly, Category = "Build Gun|State" )
	TSubclassOf<UKRBuildGunState> mDismantleStateClass;

	UPROPERTY( EditDefaultsOnly, Category = "Build Gun|State" )
	TSubclassOf<UKRBuildGunState> mPaintStateClass;

	/** For how many seconds the mode key must be held before the selection opens. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Gun|Mode" )
	float mBuildModeSelectHoldDownDurationForUI = 0.18f;

	/** The item that stands for the gun in menus. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Gun" )
	TSoftClassPtr<UKRItemDescriptor> mBuildGunEquipmentDescriptor;

	FHitResult mHitResult;

private:
	/** Creates a state's object on the server, and lets it replicate. Without a class, the state has no object. */
	void CreateBuildGunState( EBuildGunState state, const TCHAR* stateName, TSubclassOf<UKRBuildGunState> stateClass );
	/** Changes the state on this machine only. */
	void GotoStateInternal( EBuildGunState newState );
	void SwitchState( EBuildGunState newState );

	/** Gives the build state the blueprint that the blueprint recipe is to build, and tells the server which one it is. */
	void TakeActiveBlueprint( UKRBuildGunStateBuild& buildState );

	FHitResult TraceAlongView( const APawn& pawn, const FBuildGunTraceSwitches& switches ) const;

	void TickModeSelectHold( float deltaSeconds );
	void TickBuildGunDelay();
	/** Runs the current state's primary fire, here and on the server. */
	void FirePrimary();
	TArray<TSubclassOf<UKRBuildGunModeDescriptor>> GetSupportedBuildModes() const;

	UKREnhancedInputComponent* GetEnhancedInputComponent() const;
	void Input_PrimaryFire( const FInputActionValue& actionValue );
	void Input_SecondaryFire( const FInputActionValue& actionValue );
	void Input_ModeSelect( const FInputActionValue& actionValue );
	void Input_ScrollAxis( const FInputActionValue& actionValue );
	void Input_BuildSample( const FInputActionValue& actionValue );

	/** Tells the listeners and the current state of the mode. */
	UFUNCTION()
	void OnRep_CurrentBuildGunMode();

	FBuildGunTraceSwitches mTraceSwitches;

	/** One for each EBuildGunState. The entry of BGS_NONE stays null. */
	UPROPERTY( Replicated )
	TObjectPtr<UKRBuildGunState> mStates[ 5 ];

	UPROPERTY( ReplicatedUsing=OnRep_CurrentBuildGunMode )
	TSubclassOf<UKRBuildGunModeDescriptor> mCurrentBuildGunMode;

	EBuildGunState mPendingEntryState = EBuildGunState::BGS_NONE;
	EMenuStateSection mMenuStateSection = EMenuStateSection::MSS_NONE;
	EBuildGunState mCurrentStateEnum = EBuildGunState::BGS_NONE;
	EBuildGunState mPreviousStateEnum = EBuildGunState::BGS_NONE;

	UPROPERTY()
	TObjectPtr<UKRBuildGunState> mCurrentState;

	bool mIsPrimaryFireHeld = false;
	bool mHasHookedUpUserSettings = false;
	bool mIsWaitingForSelectionUI = false;

	/** For how many seconds the mode key has been held; negative while it is not. */
	float mModeSelectHoldTime = -1.f;
};
