#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "UObject/ObjectPtr.h"
#include "KRZiplineTravel.generated.h"

class AActor;

/** The state of a ride along a wire. */
USTRUCT( BlueprintType )
struct FPlayerZiplineData
{
	GENERATED_BODY()

	/** The factor on the speed that follows from the slope. */
	UPROPERTY( BlueprintReadOnly, Category = "Zipline" )
	float SpeedMultiplier = 0.f;

	/** The unit direction of travel. */
	UPROPERTY( BlueprintReadOnly, Category = "Zipline" )
	FVector Direction = FVector::ZeroVector;

	/** The ends of the strand, in the order of the wire. */
	UPROPERTY( BlueprintReadOnly, Category = "Zipline" )
	FVector Point1 = FVector::ZeroVector;

	UPROPERTY( BlueprintReadOnly, Category = "Zipline" )
	FVector Point2 = FVector::ZeroVector;

	/** The two parts of the last move's velocity: along the wire, and back under it. */
	UPROPERTY( BlueprintReadOnly, Category = "Zipline" )
	FVector TravelVelocity = FVector::ZeroVector;

	UPROPERTY( BlueprintReadOnly, Category = "Zipline" )
	FVector CorrectionVelocity = FVector::ZeroVector;

	/** The point of the wire that the character hangs from. */
	UPROPERTY( BlueprintReadOnly, Category = "Zipline" )
	FVector GripLocation = FVector::ZeroVector;

	/** The wire, or null. */
	UPROPERTY( BlueprintReadOnly, Category = "Zipline" )
	TObjectPtr<AActor> AttachActor = nullptr;
};
