#pragma once

#include "Buildables/KRBuildableTrainPlatform.h"
#include "Railroad/KRFreightCargoType.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "KRBuildableTrainPlatformCargo.generated.h"

class AKRFreightWagon;
class UKRPipeConnectionComponent;
class UStaticMeshComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnItemTransferRateUpdated, int32, rate );

/**
 * A platform that fills freight wagons from its storage, or empties them into it. Solid platforms are fed and drained by belts, fluid ones by pipes.
 *
 * All cargo of a visit moves at once, after the loading has been played. The rule set of the stop says what may move, and how long the train stays. Belts and
 * pipes are shut out between the start of a visit and its transfer. The sequence runs on timers of the game thread, while the factory tick touches only the
 * platform's own storage.
 */
// TODO(Railroad): the docking sequence with its transfer, and the belts and pipes.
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

	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	UKRInventoryComponent* GetInventory() const { return mInventory; }
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	AKRRailroadVehicle* GetDockedActor() const { return mDockedRailroadVehicle; }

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

	/** Return the cubic metres per second that pipes bring in and take away. Clients know them while they use the platform. */
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	float GetInflowRate() const { return mReplicatedInflowRate; }
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	float GetOutflowRate() const { return mReplicatedOutflowRate; }

	/** Returns how far the docked vehicle stands from the platform's middle, along the platform. */
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	float GetDockedVehicleOffset() const;

	/** Broadcast with the new rate, in items or litres per second, on every machine that knows it. */
	UPROPERTY( BlueprintAssignable, Category = "Train Platform" )
	FOnItemTransferRateUpdated mOnTransferRateUpdated;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Train Platform" )
	EFreightCargoType mFreightCargoType = EFreightCargoType::FCT_NONE;

	/** The columns and rows of the storage for solid cargo. */
	UPROPERTY( EditDefaultsOnly, Category = "Train Platform" )
	int8 mStorageSizeX = 4;

	UPROPERTY( EditDefaultsOnly, Category = "Train Platform" )
	int8 mStorageSizeY = 4;

	// What the last look at the docked wagon has found.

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

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mInventory;

	UPROPERTY( SaveGame, Replicated )
	bool mIsInLoadMode = true;

	UPROPERTY( SaveGame, Replicated )
	bool mIsLoadUnloading = false;

	// The seconds since the last transfer of each mode, and its smoothed rates, in items per second.

	UPROPERTY( SaveGame )
	float mTimeSinceLastLoadTransferUpdate = 0.f;

	UPROPERTY( SaveGame )
	float mTimeSinceLastUnloadTransferUpdate = 0.f;

	UPROPERTY( SaveGame )
	float mSmoothedLoadRate = 0.f;

	UPROPERTY( SaveGame )
	float mSmoothedUnloadRate = 0.f;

	UPROPERTY()
	float mReplicatedOutflowRate = 0.f;

	UPROPERTY()
	float mReplicatedInflowRate = 0.f;
};
