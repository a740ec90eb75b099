#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "UObject/ObjectPtr.h"
#include "KRPipeHyperTravel.generated.h"

class AActor;
class UKRPipeConnectionComponentBase;

/** A traveller's choice of the way through a hypertube junction. */
USTRUCT( BlueprintType )
struct FKRPipeHyperConnectionHistoryEntry
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TObjectPtr<UKRPipeConnectionComponentBase> ConnectionEnteredThrough = nullptr;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TObjectPtr<UKRPipeConnectionComponentBase> PickedOutputConnection = nullptr;
};

/** The next junction ahead of a traveller. */
// TODO(Pipes): the distance to the junction and its outputs, and the junction's own class for mJunction.
USTRUCT( BlueprintType )
struct FKRPendingHyperJunctionInfo
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TObjectPtr<AActor> mJunction = nullptr;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TObjectPtr<UKRPipeConnectionComponentBase> mConnectionEnteredThrough = nullptr;
};

/** The state of a journey through hypertubes. */
// TODO(Pipes): the rest of the state, and the tuning.
USTRUCT( BlueprintType )
struct FPlayerPipeHyperData
{
	GENERATED_BODY()

	/** The piece of tube that the simulation is in, or null. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TObjectPtr<AActor> mTravelingPipeHyperReal = nullptr;

	/** The distance along that piece, in the piece's own direction. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeProgressReal = 0.f;

	/** The speed along that piece. It is positive while the distance grows. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeVelocityReal = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeLengthReal = 0.f;

	/** The distance at the start of the last simulation step. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeProgressLast = 0.f;

	/** The least speed of the moment. It drops while the traveller brakes. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeTempMinSpeed = 0.f;

	/** The piece of tube in which the traveller is seen, or null. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TObjectPtr<AActor> mTravelingPipeHyper = nullptr;

	/** The distance travelled on this journey. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mTotalTravelDistanceReal = 0.f;
};
