#pragma once

#include "Equipment/KRBuildGunState.h"
#include "Engine/HitResult.h"
#include "Inventory/InventoryStack.h"

#include "KRBuildGunDismantle.generated.h"

class AKRBlueprintProxy;
class UKRBlueprintDescriptor;
class UKRBuildGunStateDismantle;
class UKRConstructDisqualifier;
class UKRItemDescriptor;
class UPrimitiveComponent;
class USphereComponent;
class UStaticMeshComponent;
struct FInputActionValue;

/** A preview of what dismantling would give back. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FDismantleRefunds
{
	GENERATED_BODY()

	/** The number of actors that the preview covers. */
	UPROPERTY()
	uint32 NumPendingActors = 0;

	/** The refunded stacks, merged by item. */
	UPROPERTY()
	TArray<FInventoryStack> PeekDismantleRefund;
};

/** The lightweights of one class in a dismantle request. */
USTRUCT()
struct TESSELLARIS_API FDismantleLightweightBundle
{
	GENERATED_BODY()

	UPROPERTY()
	TSubclassOf<AKRBuildable> BuildableClass;

	/** The runtime indices of the lightweights. */
	UPROPERTY()
	TArray<int32> RemovalIndices;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnDismantleRefundsChanged, UKRBuildGunStateDismantle*, dismantleState );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnPendingDismantleActorListChanged );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnMultiDismantleStateChanged, bool, isActive );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams(
	FOnDismantleFilterChanged, TSubclassOf<AActor>, actorClass, TSubclassOf<UKRItemDescriptor>, descriptor, UKRBlueprintDescriptor*, blueprint );

/**
 * The state in which the build gun removes buildings for a refund.
 *
 * The selection lives at the player's own machine. It consists of the selected actor, which is the one under the crosshair, and of the pending
 * actors, which a sweep collects while the multi-dismantle key is held. Primary fire sends it to the server as one request.
 */
UCLASS()
class TESSELLARIS_API UKRBuildGunStateDismantle : public UKRBuildGunState
{
	GENERATED_BODY()

public:
	// UObject
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// UKRBuildGunState
	void BeginState_Implementation() override;
	void EndState_Implementation() override;
	void TickState_Implementation( float deltaTime ) override;
	/** Asks the server to dismantle the selection, and clears it. */
	void PrimaryFire_Implementation() override;
	/** Clears the selection. */
	void SecondaryFire_Implementation() override;
	void OnRecipeSampled_Implementation( TSubclassOf<UKRRecipe> recipe ) override;
	void GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const override;
	TSubclassOf<UKRBuildGunModeDescriptor> GetInitialBuildGunMode_Implementation() const override;
	void OnBuildGunModeChanged_Implementation( TSubclassOf<UKRBuildGunModeDescriptor> newMode ) override;
	void BindInputActions( UKREnhancedInputComponent* inputComponent ) override;
	bool CanBeginBuildGunDelay() const override;
	void BeginBuildGunDelay() override;
	void ResetBuildGunDelay() override;
	bool CanSampleBuildings() const override { return true; }
	bool CanSampleBlueprints() const override { return IsInBlueprintMode(); }

	// --- The selection ---

	/** Returns the highlighted actor under the crosshair, or null. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Dismantle" )
	AActor* GetSelectedActor() const { return mCurrentlySelectedActor; }

	/** Returns an empty text without a selected actor. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Dismantle" )
	FText GetSelectedActorDisplayName() const;

	/** Returns the pending actors during a sweep, and otherwise the selected actor, if there is one. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Dismantle" )
	TArray<AActor*> GetPendingDismantleActors() const;

	UFUNCTION( BlueprintPure, Category = "Build Gun|Dismantle" )
	int32 GetNumPendingDismantleActors( bool includeAimedAtActor ) const;

	UFUNCTION( BlueprintPure, Category = "Build Gun|Dismantle" )
	int32 GetMaxNumPendingDismantleActors() const { return mMaxNumPendingDismantleActors; }

	UFUNCTION( BlueprintPure, Category = "Build Gun|Dismantle" )
	bool HasReachedMaxNumPendingDismantleActors() const { return mPendingDismantleActors.Num() >= mMaxNumPendingDismantleActors; }

	UFUNCTION( BlueprintPure, Category = "Build Gun|Dismantle" )
	bool IsMultiDismantleActive() const { return mIsMultiDismantleActive; }

	/** Starts or ends a sweep. A sweep that starts on a pending actor removes what it passes over from the pending actors; any other adds to them. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Dismantle" )
	void SetMultiDismantleState( bool isActive );

	UFUNCTION( BlueprintPure, Category = "Build Gun|Dismantle" )
	TSubclassOf<AActor> GetCurrentDismantleClassFilter() const { return mCurrentDismantleClassFilter; }

	/** Lets only actors of exactly this actor's class, and of its blueprint, be selected. Null, or the same choice again, switches the filter off. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Dismantle" )
	void SetDismantleClassFilter( AActor* actorToFilter );

	/** Appends the reasons that the actors of the selection and their children give against being dismantled. */
	UFUNCTION( BlueprintCallable, Category = "Build Gun|Dismantle" )
	void GetDismantleDisqualifiers( TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleResults ) const;

	/** Returns whether there are pending actors, and all of them can be dismantled. Always false on a client. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Dismantle" )
	bool CanDismantle() const;

	// --- The refund preview ---

	/** Returns what the selection would give back. On a client, the part of the full actors follows the selection by a round trip. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Dismantle" )
	TArray<FInventoryStack> GetPeekDismantleRefund() const { return mTotalDismantleRefund.PeekDismantleRefund; }

	/** Always returns true: the last answer of the server is shown until the next one arrives. */
	UFUNCTION( BlueprintPure, Category = "Build Gun|Dismantle" )
	bool DoesReplicatedPeekDataMatch() const { return true; }

	// --- Remote calls, in KRBuildGunDismantle_Request.cpp ---

	/** Dismantles the actors with their children, and the lightweights. The refund goes into the player's inventory, and the rest into a crate. */
	UFUNCTION( Server, Reliable )
	void Server_DismantleActors( const TArray<AActor*>& selectedActors, const TArray<FDismantleLightweightBundle>& lightweightBundles );

	/** Asks for the refund of the actors. The answer is replicated in mPeekDismantleRefund. */
	UFUNCTION( Server, Reliable )
	void Server_PeekAtDismantleRefund( const TArray<AActor*>& selectedActors, bool noBuildCostEnabled );

	/** Lets the player select the actors again that the server has not dismantled. */
	UFUNCTION( Client, Reliable )
	void Client_NotifyActorsFailedDismantle( const TArray<AActor*>& failedToDismantle );

	// --- Events ---

	UPROPERTY( BlueprintAssignable, Category = "Build Gun|Dismantle" )
	FOnDismantleRefundsChanged OnPeekRefundsChanged;

	UPROPERTY( BlueprintAssignable, Category = "Build Gun|Dismantle" )
	FOnPendingDismantleActorListChanged OnPendingDismantleActorsChanged;

	UPROPERTY( BlueprintAssignable, Category = "Build Gun|Dismantle" )
	FOnMultiDismantleStateChanged OnMultiDismantleStateChanged;

	UPROPERTY( BlueprintAssignable, Category = "Build Gun|Dismantle" )
	FOnDismantleFilterChanged OnDismantleFilterChanged;

protected:
	/** Raised at the player's own machine when the delay of primary fire starts, and when it ends, completed or not. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun|Dismantle" )
	void OnStartDismantle();
	UFUNCTION( BlueprintImplementableEvent, Category = "Build Gun|Dismantle" )
	void OnStopDismantle();

	UFUNCTION()
	virtual void OnRep_PeekDismantleRefund();

private:
	/** Returns whether the actor is alive in the gun's world and implements IKRDismantleInterface. */
	bool IsDismantlable( const AActor* actor ) const;
	/** Returns the children of a dismantlable actor that are dismantlable themselves. */
	TArray<AActor*> GetDismantlableChildren( const AActor* actor ) const;
	/** Returns the dismantlable ones of the actors, followed by their children and the children of those. Each actor is listed once. */
	TArray<AActor*> ExpandWithChildren( const TArray<AActor*>& actors ) const;
	/** Returns the pending actors and the selected actor, expanded with their children. */
	TArray<AActor*> GetSelectionWithChildren() const;

	bool IsInBlueprintMode() const { return IsCurrentBuildGunMode( mBlueprintDismantleMode ); }

	// The selection
	AActor* FindAimedAtActor() const;
	/** Returns whether the mode and the filters let the player select the actor. */
	bool CanDismantleActor( AActor* actor ) const;
	void SetAimedAtActor( AActor* actor );
	/** Returns whether there is a selected actor, and it still stands for what the player has selected. */
	bool IsSelectedActorCurrent() const;
	/** Adds the actor to the pending actors, or during a removing sweep takes it out of them. */
	void AddPendingDismantleActor( AActor* actor );
	void AppendPendingActor( AActor& actor );
	void RemovePendingActor( AActor& actor );
	/** Clears the pending actors, the selected actor and the refund preview. */
	void ClearPendingSelectedActors();
	/** Drops the pending actors that are gone. */
	void ClearStaleDismantleActors();
	/** Starts or stops the dismantle highlight of an actor and its children. */
	void SetHighlighted( AActor* actor, bool isHighlighted ) const;
	void Internal_OnMultiDismantleStateChanged( bool isActive );

	void Input_DismantleMultiSelect( const FInputActionValue& actionValue );
	void Input_SelectBuildingForDismantleFilter( const FInputActionValue& actionValue );

	// The boxes around blueprints
	void CreateBlueprintProxyDetector();
	void DestroyBlueprintProxyDetector();
	void ClearBlueprintProxyVisuals();

	UFUNCTION()
	void BeginDetectorOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex,
		bool fromSweep, const FHitResult& sweepResult );

	UFUNCTION()
	void EndDetectorOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex );

	// The request, in KRBuildGunDismantle_Request.cpp
	/** On a client, marks the buildings as requested, and moves the temporaries among them into bundles, because the server does not know them. */
	TArray<FDismantleLightweightBundle> PrepareRequestOnClient( TArray<AActor*>& actors ) const;
	/** Returns the bundles that name live lightweights, with each lightweight in only one of them. */
	TArray<FDismantleLightweightBundle> SanitizeLightweightRemovalBundles( const TArray<FDismantleLightweightBundle>& bundles ) const;
	/** Drops the indices that name no live lightweight. */
	void SanitizeLightweightRemovalBundle( FDismantleLightweightBundle& bundle ) const;
	void RemoveLightweightInstances( const TArray<FDismantleLightweightBundle>& bundles, TArray<FInventoryStack>& out_refunds, bool noBuildCost ) const;
	void Internal_DismantleActor( AActor* actor, TArray<AActor*>& out_couldNotDismantle, TArray<FInventoryStack>& out_refunds, bool noBuildCost ) const;

	// The refund preview, in KRBuildGunDismantle_Request.cpp
	FDismantleRefunds SumRefunds( const TArray<AActor*>& actors, bool noBuildCost ) const;
	void UpdatePeekDismantleRefunds( bool noBuildCost );
	void CalculateLightweightRefunds();
	void CompileTotalRefunds();

	bool mIsMultiDismantleActive = false;
	bool mIsMultiDismantleRemoving = false;

	/** The limit of the current mode. At 0 no sweep adds anything, and only the selected actor is dismantled. */
	int32 mMaxNumPendingDismantleActors = 0;

	UPROPERTY()
	TSubclassOf<AActor> mCurrentDismantleClassFilter;

	UPROPERTY()
	TObjectPtr<UKRBlueprintDescriptor> mCurrentDismantleBlueprintFilter;

	bool mIsClearingPendingActors = false;

	UPROPERTY( Transient )
	TObjectPtr<AActor> mCurrentlySelectedActor;

	/** If the selected actor is a temporary, the lightweight that it stood for when it was last aimed at. */
	int32 mSelectedRuntimeIndex = INDEX_NONE;

	/** Unlike the selected actor, this one need not pass the filters. */
	UPROPERTY( Transient )
	TObjectPtr<AActor> mCurrentlyAimedAtActor;

	/** In the order in which they were added. On the server, the actors of a request while it is carried out. */
	UPROPERTY( Transient )
	TArray<AActor*> mPendingDismantleActors;

	/** The server's answer for the full actors of the selection. A client never writes it, because an equal answer would not be sent again. */
	UPROPERTY( ReplicatedUsing=OnRep_PeekDismantleRefund )
	FDismantleRefunds mPeekDismantleRefund;

	/** Whether the selection has full actors. Without any, the server's last answer is out of date. */
	bool mHasSelectedFullActors = false;

	/** The player's own calculation for the lightweight temporaries of the selection. */
	UPROPERTY()
	FDismantleRefunds mLightweightDismantleRefund;

	UPROPERTY()
	FDismantleRefunds mTotalDismantleRefund;

	UPROPERTY( EditDefaultsOnly, Category = "Build Gun|Dismantle" )
	TSubclassOf<UKRBuildGunModeDescriptor> mDefaultDismantleMode;

	/** The mode that selects whole blueprints. It is offered once the blueprint designer is unlocked. */
	UPROPERTY( EditDefaultsOnly, Category = "Build Gun|Dismantle" )
	TSubclassOf<UKRBuildGunModeDescriptor> mBlueprintDismantleMode;

	/** The state begins in this mode again when the player returns to it. */
	UPROPERTY()
	TSubclassOf<UKRBuildGunModeDescriptor> mCurrentDismantleMode;

	/** Finds the blueprint proxies within reach. It collides only in the blueprint mode. */
	UPROPERTY()
	TObjectPtr<USphereComponent> mBlueprintProxyDetector;

	UPROPERTY()
	TMap<TObjectPtr<AKRBlueprintProxy>, TObjectPtr<UStaticMeshComponent>> mBlueprintProxyVisualMeshes;

	/** Follows the aim, so that the lightweights around it have temporaries that can be selected. */
	UPROPERTY()
	TObjectPtr<AActor> mInstanceConverterInstigator;
};
