#pragma once

#include "Buildables/KRBuildableTrainPlatform.h"
#include "Railroad/KRFreightCargoType.h"
#include "KRBuildableTrainPlatformCargo.generated.h"

class AKRFreightWagon;
class UKRItemDescriptor;
class UKRPipeConnectionComponent;
class UStaticMeshComponent;
struct FTrainDockingRuleSet;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnItemTransferRateUpdated, int32, rate );

/**
 * A platform that fills freight wagons from its storage, or empties them into it. Solid platforms are fed and drained by belts, fluid ones by pipes.
 *
 * All cargo of a visit moves at once, after the loading or unloading has been played. The rule set of the train's stop says what may move, and how long the
 * train stays. Belts and pipes are shut out from the start of a visit to its transfer.
 *
 * The sequence runs on timers of the server's game thread. The factory tick touches only the platform's own storage.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableTrainPlatformCargo : public AKRBuildableTrainPlatform
{
	GENERATED_BODY()

public:
	/** The static mesh component in which content shows the container. */
	static const FName mCargoMeshComponentName;

	AKRBuildableTrainPlatformCargo();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRBuildableFactory
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	void Factory_Tick( float dt ) override;
	/** The platform draws its full power only while it moves cargo. */
	bool CanProduce_Implementation() const override;
	bool Factory_PeekOutput_Implementation(
		const UKRFactoryConnectionComponent* connection, TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const override;
	bool Factory_GrabOutput_Implementation(
		UKRFactoryConnectionComponent* connection, FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type ) override;

	// AKRBuildableTrainPlatform
	void NotifyTrainDocked( AKRRailroadVehicle* vehicle, AKRBuildableRailroadStation* station ) override;
	/** Skips the transfer, unless it is done. A loading or unloading that is being played ends first. */
	void CancelDockingSequence() override;

	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	UKRInventoryComponent* GetInventory() const { return mInventory; }

	/** Sets whether the platform loads wagons or unloads them. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Train Platform" )
	virtual void SetIsInLoadMode( bool isInLoadMode ) { mIsInLoadMode = isInLoadMode; }
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	virtual bool GetIsInLoadMode() const { return mIsInLoadMode; }
	/** Returns whether a vehicle is docked. */
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	virtual bool IsLoadUnloading() const { return mIsLoadUnloading; }
	/** Returns whether the wagon was empty when its loading began, so that it gets a new container. */
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	bool IsFullLoad() const { return mIsFullLoad; }
	/** Returns whether the unloading leaves nothing in the wagon, so that it loses its container. */
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	bool IsFullUnload() const { return mIsFullUnload; }

	// Rates. Clients know them while they use the platform.

	/** Returns the cubic metres per second that pipes bring in. */
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	float GetInflowRate() const { return mReplicatedInflowRate; }
	/** Returns the cubic metres per second that pipes take away. */
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	float GetOutflowRate() const { return mReplicatedOutflowRate; }
	/** Returns the items, or cubic metres, per second that trains take away in load mode, or bring in unload mode. */
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	float GetCurrentItemTransferRate() const;

	/** Broadcast when trains have changed the rate of a mode. The rate is in items or, for fluids, in millilitres per second. */
	UPROPERTY( BlueprintAssignable, Category = "Train Platform" )
	FOnItemTransferRateUpdated mOnTransferRateUpdated;

	/** Returns how far the docked vehicle stands from its ideal place, in the direction of the platform. Known on the server only. */
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	float GetDockedVehicleOffset() const;

protected:
	// AKRBuildableFactory
	void Factory_CollectInput_Implementation() override;
	void Factory_PullPipeInput_Implementation( float dt ) override;
	void Factory_PushPipeOutput_Implementation( float dt ) override;

	// AKRBuildableTrainPlatform
	void UpdateDockingSequence() override;
	void FinishDockingSequence() override;
	void OnRep_UpdateDockingStatus() override;
	void OnRep_DockedRailroadVehicle() override { MatchVisualsOfCargoContainerToTrain(); }

	// The hoist, which content animates. Called on every machine; the first one also when any vehicle docks.

	UFUNCTION( BlueprintImplementableEvent, Category = "Train Platform" )
	void OnBeginLoadSequence();
	UFUNCTION( BlueprintImplementableEvent, Category = "Train Platform" )
	void OnBeginUnloadSequence();
	UFUNCTION( BlueprintImplementableEvent, Category = "Train Platform" )
	void OnTransferComplete();

private:
	friend class FCargoDocking;

	bool IsForFluids() const { return mFreightCargoType == EFreightCargoType::FCT_Liquid; }
	/** Accepts solid items, or fluids, as the platform's cargo type demands. */
	bool FilterResourceForms( TSubclassOf<UKRItemDescriptor> itemClass, int32 slotIndex ) const;
	void CacheConnections();
	/** Returns whether belts and pipes may reach the storage. */
	bool IsStorageOpen() const;

	// --- The docking sequence, in KRBuildableTrainPlatformCargo_Docking.cpp ---

	/** Returns whether the rule set lets the docked vehicle go. */
	bool CanCompleteDocking() const;
	UFUNCTION()
	void OnCargoPowerStateChanged( bool hasPower );

	// --- What moves, in KRBuildableTrainPlatformCargo_Transfer.cpp ---

	const FTrainDockingRuleSet& GetRuleSet() const;
	/** Returns the item classes that may move in the current mode. An empty list admits everything, and one of null entries admits nothing. */
	const TArray<TSubclassOf<UKRItemDescriptor>>& GetItemFilter() const;
	bool IsBlockedByNoneFilter() const;
	/** Returns the slots of an inventory whose items may move, in order. */
	TArray<int32> FindAdmittedSlots( const UKRInventoryComponent& inventory ) const;
	/** Returns whether the inventory from which cargo moves holds anything that may. */
	bool HasCargoToMove( const AKRFreightWagon& wagon ) const;
	/** Returns whether the wagon has no room left or, in unload mode, no cargo. */
	bool IsWagonDone( const AKRFreightWagon& wagon ) const;
	/** Returns whether one transfer would leave the wagon full or, in unload mode, without any cargo that may move. */
	bool CanCompleteTransfer( const AKRFreightWagon& wagon ) const;
	void UpdateLoadSettings( const AKRFreightWagon& wagon );
	void UpdateUnloadSettings( const AKRFreightWagon& wagon );
	/** Moves the cargo between the storage and the wagon: solid items in whole stacks, until the first one that does not fit. */
	void TransferInventory( AKRFreightWagon& wagon );
	void UpdateItemTransferRate( int32 numMoved );
	void BroadcastTransferRate( float rate );
	UFUNCTION()
	void OnRep_SmoothedLoadRate() { BroadcastTransferRate( mSmoothedLoadRate ); }
	UFUNCTION()
	void OnRep_SmoothedUnloadRate() { BroadcastTransferRate( mSmoothedUnloadRate ); }

	// --- The container, in KRBuildableTrainPlatformCargo_Visuals.cpp ---

	void PlayLoading();
	void PlayUnloading();
	/** Shows on a client that the transfer is over. wagon may be null. */
	void ShowEndOfTransfer( AKRFreightWagon* wagon );
	/** Moves the container between the platform and its wagon after some seconds. */
	void StartSwapTimer( float delay );
	void SwapCargoContainerVisibility();
	/** Leaves the only container on the docked wagon if that has cargo. A transfer that was cut short may have moved just the container. */
	void MatchContainersToCargo();
	void SetPlatformCargoContainerVisible( bool isVisible );
	/** Paints the platform's container like the docked vehicle. */
	void MatchVisualsOfCargoContainerToTrain();
	/** Lets the hoist follow a new status at once. */
	void ForceUpdateAnimInstance();

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Train Platform" )
	EFreightCargoType mFreightCargoType = EFreightCargoType::FCT_NONE;

	/** The columns and rows of the storage for solid cargo. */
	UPROPERTY( EditDefaultsOnly, Category = "Train Platform" )
	int8 mStorageSizeX = 4;

	UPROPERTY( EditDefaultsOnly, Category = "Train Platform" )
	int8 mStorageSizeY = 4;

	UPROPERTY( Transient )
	TObjectPtr<UStaticMeshComponent> mCargoMeshComponent;

	// What the start of the last transfer has found.

	UPROPERTY( Replicated )
	bool mCanUnloadAny = false;

	UPROPERTY( Replicated )
	bool mIsFullUnload = false;

	UPROPERTY( Replicated )
	bool mCanLoadAny = false;

	UPROPERTY( Replicated )
	bool mIsFullLoad = false;

	// The seconds from the start of a loading or unloading to its transfer, and to the moment at which the container changes its place.

	UPROPERTY( EditDefaultsOnly, Category = "Train Platform" )
	float mTimeToCompleteLoad = 20.f;

	UPROPERTY( EditDefaultsOnly, Category = "Train Platform" )
	float mTimeToSwapLoadVisibility = 10.f;

	UPROPERTY( EditDefaultsOnly, Category = "Train Platform" )
	float mTimeToCompleteUnload = 20.f;

	UPROPERTY( EditDefaultsOnly, Category = "Train Platform" )
	float mTimeToSwapUnloadVisibility = 10.f;

	/** The seconds between two looks at whether one transfer could fill or empty the wagon. */
	UPROPERTY( EditDefaultsOnly, Category = "Train Platform" )
	float mWaitForConditionUpdatePeriod = 2.5f;

	TArray<UKRFactoryConnectionComponent*> mStorageInputConnections;
	TArray<UKRPipeConnectionComponent*> mPipeInputConnections;
	TArray<UKRPipeConnectionComponent*> mPipeOutputConnections;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mInventory;

	UPROPERTY( SaveGame, Replicated )
	bool mIsInLoadMode = true;

	UPROPERTY( SaveGame, Replicated )
	bool mIsLoadUnloading = false;

	/** Whether the platform has given up waiting until one transfer could fill or empty the wagon. */
	bool mConditionWaitExpired = false;

	/** The wagon whose loading or unloading this client shows. */
	TWeakObjectPtr<AKRFreightWagon> mLastDockedFreight;
	/** Whether this client has shown the end of the transfer before the vehicle undocks. */
	bool mRanCompleteBeforeNone = false;

	FTimerHandle mSwapCargoVisibilityTimerHandle;

	// The seconds since the last transfer of each mode, and the smoothed items per second.

	UPROPERTY( SaveGame )
	float mTimeSinceLastLoadTransferUpdate = 0.f;

	UPROPERTY( SaveGame )
	float mTimeSinceLastUnloadTransferUpdate = 0.f;

	UPROPERTY( SaveGame )
	float mSmoothedLoadRate = 0.f;

	UPROPERTY( SaveGame )
	float mSmoothedUnloadRate = 0.f;

	/** What pipes have moved in this step of the factory tick. */
	int32 mFluidOutflowAmount = 0;
	int32 mFluidInflowAmount = 0;

	UPROPERTY()
	float mReplicatedOutflowRate = 0.f;

	UPROPERTY()
	float mReplicatedInflowRate = 0.f;
};
