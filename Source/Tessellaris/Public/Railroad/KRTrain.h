#pragma once

#include "GameFramework/Info.h"
#include "Railroad/KRTrainStatus.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRTrain.generated.h"

class AKRLocomotive;

/** A group of coupled railroad vehicles that drives as one. */
// TODO(Railroad): the vehicles, the driving, the saved and replicated state, the answers for its record, and the tick that refreshes the bounds.
UCLASS()
class TESSELLARIS_API AKRTrain : public AInfo, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	float GetSignificanceRange() override { return mSignificanceRange; }

	/** These return the sphere around the train's vehicles, as of its last tick. */
	FVector GetSignificanceLocation() const { return mSignificanceLocation; }
	float GetSignificanceRadius() const { return mSignificanceRadius; }

	/** Returns the locomotive whose controls drive the whole train, or null. */
	AKRLocomotive* GetMultipleUnitMaster() const { return mMultipleUnitMaster; }
	ETrainStatus GetTrainStatus() const { return mTrainStatus; }
	ESelfDrivingLocomotiveError GetSelfDrivingError() const { return mSelfDrivingError; }

protected:
	UPROPERTY()
	TObjectPtr<AKRLocomotive> mMultipleUnitMaster;

	UPROPERTY()
	ETrainStatus mTrainStatus = ETrainStatus::TS_Parked;

	UPROPERTY()
	ESelfDrivingLocomotiveError mSelfDrivingError = ESelfDrivingLocomotiveError::SDLE_NoError;

	FVector mSignificanceLocation = FVector::ZeroVector;
	float mSignificanceRadius = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	float mSignificanceRange = 44000.f;
};
