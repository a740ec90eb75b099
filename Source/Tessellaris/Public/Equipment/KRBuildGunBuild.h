#pragma once

#include "Equipment/KRActorClearanceData.h"
#include "Equipment/KRBuildGun.h"
#include "Hologram/KRConstructHologramMessage.h"
#include "Hologram/KRHologram.h"

#include "KRBuildGunBuild.generated.h"

class APlayerController;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams( FOnZoopUpdated, float, currentZoop, float, maxZoop, const FVector&, zoopLocation );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnHologramLockStateChanged, AKRHologram*, hologram, bool, locked );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnHologramNudgeOffsetChanged, AKRHologram*, hologram, const FVector&, offset );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnHologramNudgeFailed, AKRHologram*, hologram, ENudgeFailReason, reason );

/** What has become of a construct message that the server was given. */
enum class EConstructMessageResult : uint8
{
	/** The hologram holds the placement and is validated. It may still be disqualified. */
	Validated,
	/** Nobody holds the gun, or the recipe gives no hologram. */
	Unusable,
	/** The payload cannot be read. */
	Malformed,
};

/**
 * The state in which the build gun holds a hologram and builds it.
 *
 * The owning client and the server each place a hologram from the player's aim and input. The client's last build step sends a construct message,
 * which the server reads into its own hologram, validates and builds. The server never builds from a build step.
 */
UCLASS()
class TESSELLARIS_API UKRBuildGunStateBuild : public UKRBuildGunState
{
	GENERATED_BODY()

public:
	// UObject
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// UKRBuildGunState
	void BeginState_Implementation() override;
	void EndState_Implementation() override;
	void TickState_Implementation( float deltaTime ) override;
	/** With mouse and keyboard, the press is a build step, and the release may be one. With a gamepad only a quick release is; a long hold locks. */
	void PrimaryFire_Implementation() override;
	void PrimaryFireRelease_Implementation() override;
	/** Resets a hologram that has been changed, and otherwise returns to the menu. */
	void SecondaryFire_Implementation() override;
	void Scroll_Implementation( int32 delta ) override;
	/** While the hotbar sample key is held, puts the hologram's recipe or blueprint on the slot. */
	bool OnShortcutPressed( int32 shortcutIndex ) override;
	void BindInputActions( UKREnhancedInputComponent* inputComponent ) override;
	float GetBuildGunRangeOverride_Implementation() const override;
	/** Returns the mode that was last chosen for this kind of building if the hologram supports it, else the hologram's default. */
	TSubclassOf<UKRBuildGunModeDescriptor> GetInitialBuildGunMode_Implementation() const override;
	void GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const override;
	void OnBuildGunModeChanged_Implementation( TSubclassOf<UKRBuildGunModeDescriptor> newMode ) override;
	void OnRecipeSampled_Implementation( TSubclassOf<UKRRecipe> recipe ) override;
	/** These two also refuse what was built with the active recipe. */
	bool IsValidBuildingSample( AKRBuildable* buildable ) const override;
	bool IsValidVehicleSample( AKRVehicle* vehicle ) const override;
	bool CanSampleBuildings() const override { return true; }

	// --- What is being built ---

	/** Replaces the hologram with one of the recipe, on this machine only. A recipe that is set while the state is inactive is set again by BeginState. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Recipe" )
	void SetActiveRecipe( TSubclassOf<UKRRecipe> recipe );

	UFUNCTION( BlueprintPure, Category = "Build Gun|Recipe" )
	TSubclassOf<UKRRecipe> GetActiveRecipe() const { return mActiveRecipe; }

	/** Returns the last recipe that was active. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Recipe" )
	TSubclassOf<UKRRecipe> GetLastRecipe() const { return mLastRecipe; }

	/** Returns the product of the active recipe, or null. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Recipe" )
	TSubclassOf<UKRItemDescriptor> GetDescriptor() const;

	/** Returns whether the active recipe is the one that stands for all blueprints. */
	bool IsBlueprintRecipeActive() const;

	/** Sets the blueprint that the blueprint recipe builds. One that needs a locked recipe is logged, and leaves none. */
	void SetActiveBlueprintDescriptor( UKRBlueprintDescriptor* descriptor );
	void ClearActiveBlueprintDescriptor() { mActiveBlueprintDescriptor = nullptr; }
	UKRBlueprintDescriptor* GetActiveBlueprintDescriptor() const { return mActiveBlueprintDescriptor; }

	UFUNCTION( BlueprintPure, Category = "Build Gun|Recipe" )
	UKRBlueprintDescriptor* GetLastBlueprintDescriptor() const { return mLastBlueprintDescriptor; }

	// --- The hologram ---

	/** Returns null unless the active recipe makes a building or a vehicle. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Hologram" )
	AKRHologram* GetHologram() const { return IsValid( mHologram ) ? mHologram.Get() : nullptr; }

	/** Returns what building the hologram costs; nothing for a player who builds for free. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Hologram" )
	TArray<FItemAmount> GetHologramCost() const;

	/** Returns the building that the hologram would replace, or null. It is hidden at the player's own machine. */
	AActor* GetUpgradedActor() const { return IsValid( mUpgradedActor ) ? mUpgradedActor.Get() : nullptr; }

	/** Replaces the hologram with a fresh one of the same recipe. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Hologram" )
	void ResetHologram();

	/** Destroys the hologram and the display around it. Its scroll rotation is kept for the next one. */
	void RemoveHologram();

	/** Tells the gun what the hologram wants its trace to hit. */
	void UpdateTraceSwitches();

	/** Moves a hologram to a hit, or hides it if it cannot go there. With allowClearanceHit, every building is a valid hit. */
	static void PlaceHologram( AKRHologram& hologram, const FHitResult& hit, bool allowClearanceHit );

	// --- Construction, in KRBuildGunBuild_Construct.cpp ---

	/** Offers the hologram its next build step. At the player's own machine, the last step sends the request and spawns the next hologram. */
	void InternalExecuteDuBuildStepInput( bool isInputFromARelease );

	/** Writes the request for the hologram, which must exist, under a new construction ID. */
	FConstructHologramMessage MakeConstructMessage() const;

	/** Leaves a pending copy of the hologram, which must exist, and asks the server to build it. */
	FNetConstructionID SendConstructRequest();

	/** On the server, dismantles a building with its children because the hologram has built something in its place, and gives its refund to the player. */
	void DismantleReplacedBuilding( AActor& building );

	/** Builds what the message asks for, or answers that it cannot. A client whose message is malformed is disconnected. */
	UFUNCTION( Server, Reliable )
	void Server_ConstructHologram( FNetConstructionID clientNetConstructID, FConstructHologramMessage data );

	/** On the server, takes over the recipe, the upgrade target and the placement of a message, and validates the hologram. */
	EConstructMessageResult TakeConstructMessage( FConstructHologramMessage message );

	/** Returns the package map of the controller's connection, on the server and on the client; null without one. */
	static UPackageMap* FindPackageMapForPlayerController( const APlayerController* playerController );

	// --- Placement aids, in KRBuildGunBuild_Aids.cpp. A client applies each at once, and sends it to the server. ---

	UFUNCTION( BlueprintCallable, Category = "Build Gun|Hologram" )
	void ToggleHologramPositionLock();

	UFUNCTION( BlueprintCallable, Category = "Build Gun|Hologram" )
	void ChangeGuidelineSnapMode( bool enabled );

	/** Follows the user settings for building from now on. */
	void HookUpUserSettings();

	/** Returns the mode that was last chosen in a category, or with HBMC_ActorClass for buildings of the same native class; null if there is none. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> GetLastBuildModeForCategory( EHologramBuildModeCategory category, TSubclassOf<AActor> actorClass ) const;

	UFUNCTION( Server, Reliable )
	void Server_ToggleHologramPositionLock();

	UFUNCTION( Server, Reliable )
	void Server_ChangeGuideLinesSnapMode( bool enabled );

	/** Ignores an offset that is not finite. */
	UFUNCTION( Server, Reliable )
	void Server_UpdateNudgeOffset( const FVector& newNudgeOffset );

	UFUNCTION( Server, Reliable )
	void Server_SetUseAutomaticClearanceSnapping( bool useAutomaticSnapping );

	// --- Called by the hologram ---

	/** Binds mMappingContextHologram while the hologram is locked. */
	void OnHologramLockStateChanged( AKRHologram* hologram, bool locked );
	void OnHologramNudgeOffsetChanged( AKRHologram* hologram, const FVector& offset );

	UFUNCTION( BlueprintNativeEvent, Category = "Build Gun|Hologram" )
	void OnZoopUpdated( float currentZoop, float maxZoop, const FVector& zoopLocation );

	/** Keeps the hologram that owns the detector told of the buildings in it, and shows the player their clearance and their free connections. */
	void OnClearanceDetectorAdded( UBoxComponent* detector );

	/** Returns what is shown on an actor near the hologram; null for an actor that is not near. */
	FActorClearanceData* GetClearanceDataForActor( const AActor* actor );

	// --- For the user interface ---

	UPROPERTY( BlueprintAssignable, Category = "Build Gun" )
	FOnZoopUpdated OnZoopUpdatedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Build Gun" )
	FOnHologramLockStateChanged OnHologramLockStateChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Build Gun" )
	FOnHologramNudgeOffsetChanged OnHologramNudgeOffsetChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Build Gun" )
	FOnHologramNudgeFailed OnHologramNudgeFailedDelegate;

	/** The category of the build menu that had the focus last. */
	UPROPERTY( BlueprintReadWrite, Category = "Build Gun" )
	TSubclassOf<UObject> mLastFocusedCategory;

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun" )
	void OnActiveDescriptorChanged();

	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun" )
	void OnMultiStepPlacement( bool isFinalStep );

	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun" )
	void OnResetHologram();

	/** Bound three priorities above the character's contexts while the hologram is locked. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContextHologram;

private:
	// The hologram and its frame
	void SpawnHologram();
	/** Gives the player a hologram to place after the one that he has just placed. */
	void BeginNextPlacement();
	/** Forgets the hologram and the display around it, and keeps its scroll rotation. The caller destroys it. */
	AKRHologram* ReleaseHologram();
	void DestroyHologram( AKRHologram* hologram ) const;
	/** Removes the hologram, the recipe and all that the state has done to the world for their sake. */
	void StopPlacing();
	void TickHologram( AKRHologram& hologram );
	void MoveAimConverter();
	void SetUpgradedActor( AActor* actor );
	/** Hides the upgraded actor from the player of this machine alone, or shows it again. */
	void SetUpgradedActorHidden( bool isHidden );
	bool IsUsingController() const;
	void ReleaseBuildInput();

	// Construction, in KRBuildGunBuild_Construct.cpp
	void OnDelayedConstructHologram( FNetConstructionID id, FConstructHologramMessage message ) { Server_ConstructHologram( id, message ); }
	void ResolveLightweightUpgradeTarget( FConstructHologramMessage& message ) const;
	void DisconnectForMalformedMessage();
	void LogDisqualifiers() const;
	/** Builds the validated hologram and charges for it. Returns false if the hologram has built nothing. */
	bool InternalConstructHologram( FNetConstructionID netConstructionID );
	void TellPlayerOfConstruction( int32 numChildren );
	/** Hands the upgrade target's state to what has been built, and dismantles the target for a refund. */
	void FinishUpgrade( AActor& target, AActor& built );
	void DismantleWithRefund( AActor& building, const TArray<FInventoryStack>& refund );
	void DispatchConstructionEvents( const TArray<AActor*>& builtActors ) const;
	void HandleBuildableAchievementTags( const AKRBuildable* buildable ) const;

	UFUNCTION( Client, Reliable )
	void Client_OnBuildableFailedConstruction( FNetConstructionID netConstructionID );

	UFUNCTION( Client, Reliable )
	void Client_OnBuildableConstructed( TSubclassOf<UKRItemDescriptor> itemDescriptor );

	UFUNCTION( Client, Reliable )
	void Client_OnRecipeBuilt( TSubclassOf<UKRRecipe> recipe, int32 numConstructed );

	UFUNCTION( Client, Reliable )
	void Client_OnBlueprintConstructed( const FString& blueprintName, int32 numConstructed );

	// Placement aids, in KRBuildGunBuild_Aids.cpp
	void Input_HologramLock( const FInputActionValue& actionValue );
	void Input_HologramNudgeAxis( const FInputActionValue& actionValue );
	void Input_SnapToGuideLines( const FInputActionValue& actionValue );
	void Input_HotbarSample( const FInputActionValue& actionValue );
	void NudgeTimerTick();
	void NudgeOnce();
	void SetHologramMappingContextBound( bool bind );
	void SetUseAutomaticClearanceSnapping( bool useAutomaticSnapping );
	/** Turns the hologram with the player's view, if the user's rotation mode is at least the required one. */
	void ApplyPlayerRelativeRotation( AKRHologram& hologram, int32 requiredMode );

	UFUNCTION()
	void OnUserSettingsUpdated( FString updatedOption );

	// The display of nearby clearances, in KRBuildGunBuild_Clearance.cpp
	UFUNCTION()
	void BeginClearanceDetectorOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex,
		bool fromSweep, const FHitResult& sweepResult );

	UFUNCTION()
	void EndClearanceDetectorOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex );

	void UpdateClearanceData();
	void CleanupHologramClearanceDetection();

	/** For how many seconds the build input has been held; negative while it is not. */
	float mLockHoldTime = -1.f;

	/** Whether the release of the build input is a build step too. */
	UPROPERTY( Replicated )
	bool mIsUsingPressAndReleaseAsBuildSteps = true;

	bool mUseAutomaticClearanceSnapping = false;
	bool mSnapToGuideLines = false;

	/** Set by a press, and cleared by the release or by the construction that the press has caused. */
	bool mIsBuildInputHeld = false;

	/** The scroll rotation that the next hologram starts with, in degrees. */
	int32 mSavedScrollRotation = 0;

	/** The part of the hologram's scroll rotation that has come from the player's view. */
	int32 mAppliedPlayerRelativeRotation = 0;

	UPROPERTY()
	TSubclassOf<UKRRecipe> mPendingRecipe;

	UPROPERTY()
	TSubclassOf<UKRRecipe> mActiveRecipe;

	UPROPERTY()
	TSubclassOf<UKRRecipe> mLastRecipe;

	UPROPERTY()
	TMap<EHologramBuildModeCategory, TSubclassOf<UKRHologramBuildModeDescriptor>> mLastBuildModeByCategory;

	UPROPERTY()
	TMap<TSubclassOf<AActor>, TSubclassOf<UKRHologramBuildModeDescriptor>> mLastBuildModeByNativeClass;

	UPROPERTY()
	TObjectPtr<AKRHologram> mHologram;

	/** It implements the dismantle interface. */
	UPROPERTY()
	TObjectPtr<AActor> mUpgradedActor;

	bool mIsUpgradedActorHidden = false;

	/** What the server has hidden of its own player's upgraded actor, and shows again. */
	TArray<TWeakObjectPtr<UPrimitiveComponent>> mComponentsHiddenForUpgrade;

	/**
	 * Whether the server has refused to build what a client has placed. The client has begun a new placement, so the server's hologram, which the other
	 * players see, does the same in the next frame.
	 */
	bool mIsPlacementRefused = false;

	/** Whether the hologram is being built. If the state ends because of that, the hologram is removed only when it has been built. */
	bool mIsConstructing = false;

	/** Follows the aim, and gives the lightweights there temporaries to snap to. The hologram does the same around itself. */
	UPROPERTY()
	TObjectPtr<AActor> mInstanceConverterInstigator;

	UPROPERTY()
	TArray<FActorClearanceData> mProximateClearances;

	UPROPERTY( Transient )
	TArray<TObjectPtr<UBoxComponent>> mClearanceDetectors;

	UPROPERTY()
	TObjectPtr<UKRBlueprintDescriptor> mActiveBlueprintDescriptor;

	UPROPERTY()
	TObjectPtr<UKRBlueprintDescriptor> mLastBlueprintDescriptor;

	bool mIsHotbarSampleHeld = false;

	/** Repeats the nudge while mNudgeInput is not zero. */
	FTimerHandle mNudgeTimer;
	FVector mNudgeInput = FVector::ZeroVector;
};
