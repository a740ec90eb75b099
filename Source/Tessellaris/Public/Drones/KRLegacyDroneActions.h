/*
 * Gives old saves classes to load into: the SaveGame fields are filled, and the vehicle's
 * mCurrentAction and mActionsToExecute hold the objects until MigrateLegacyAction turns each into
 * an FDroneAction. The concrete class tells which action it was. Unreal matches classes and tagged
 * properties by name, so renaming one without a redirect loses its saved value.
 */
#pragma once

#include "Drones/KRDroneAction.h"
#include "Save/KRSaveInterface.h"
#include "KRLegacyDroneActions.generated.h"

// The objects in which saves before version 39 keep a drone's actions. They only hold values, and AKRDroneVehicle converts them after the load.

UCLASS()
class TESSELLARIS_API UKRDroneAction : public UObject, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }
};

// Has no field for elapsed time, so these objects cannot tell how far a sequence had run.
UCLASS()
class TESSELLARIS_API UKRDroneAction_Timed : public UKRDroneAction
{
	GENERATED_BODY()
};

UCLASS()
class TESSELLARIS_API UKRDroneAction_TraversePath : public UKRDroneAction
{
	GENERATED_BODY()

public:
	UPROPERTY( SaveGame )
	TArray<FVector> mPath;

	UPROPERTY( SaveGame )
	EDroneFlyingMode mFlyingMode = EDroneFlyingMode::DFM_None;

	UPROPERTY( SaveGame )
	bool mStopAtDestination = false;
};

UCLASS()
class TESSELLARIS_API UKRDroneAction_RequestDocking : public UKRDroneAction
{
	GENERATED_BODY()

public:
	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableDroneStation> mStation;

	// This default stays in place if the save holds no value.
	UPROPERTY( SaveGame )
	EDroneDockingRequestState mCurrentState = EDroneDockingRequestState::STravelToQueueLocation;

	UPROPERTY( SaveGame )
	bool mShouldTransferItems = false;

	UPROPERTY( SaveGame )
	float mTotalQueueTime = 0.f;

	// INDEX_NONE is -1, which keeps "no position" distinct from index 0.
	UPROPERTY( SaveGame )
	int32 mQueuePosition = INDEX_NONE;
};

UCLASS()
class TESSELLARIS_API UKRDroneAction_DockingSequence : public UKRDroneAction_Timed
{
	GENERATED_BODY()

public:
	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableDroneStation> mStation;

	UPROPERTY( SaveGame )
	bool mShouldTransferItems = false;
};

UCLASS()
class TESSELLARIS_API UKRDroneAction_TakeoffSequence : public UKRDroneAction_Timed
{
	GENERATED_BODY()

public:
	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableDroneStation> mStation;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableDroneStation> mNewTravelDestination;

	UPROPERTY( SaveGame )
	bool mHasNewPairedStation = false;
};

UCLASS()
class TESSELLARIS_API UKRDroneAction_TravelStartSequence : public UKRDroneAction_Timed
{
	GENERATED_BODY()

public:
	// A missing value cannot be told from the world origin.
	UPROPERTY( SaveGame )
	FVector mDestination = FVector::ZeroVector;
};
