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

	/** The piece of tube that the traveller is in, or null. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TObjectPtr<AActor> mTravelingPipeHyper = nullptr;

	/** The distance travelled on this journey. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mTotalTravelDistanceReal = 0.f;
};
