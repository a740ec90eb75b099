#pragma once

#include "CoreMinimal.h"
#include "KRDroneTrip.generated.h"

/** What a station remembers of one round trip. Outgoing is what the drone has carried away from its home station, incoming what it has brought back. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FDroneTripInformation
{
	GENERATED_BODY()

	/** Returns false for values from a damaged save. */
	bool IsFinite() const { return FMath::IsFinite( TripDuration ) && FMath::IsFinite( IncomingItemStacks ) && FMath::IsFinite( OutgoingItemStacks ); }

	/** The seconds from the start at home until the drone has docked there again. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Drone Trip" )
	float TripDuration = 0.f;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Drone Trip" )
	int32 IncomingItemCount = 0;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Drone Trip" )
	int32 OutgoingItemCount = 0;

	/** The same loads, as sums of the shares of a full stack. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Drone Trip" )
	float IncomingItemStacks = 0.f;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Drone Trip" )
	float OutgoingItemStacks = 0.f;
};

/** What the latest trips of a station's drone tell. Times are in seconds, and rates are per minute. All values are 0 without trips. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRDroneTripStatistics
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float LatestRoundTripTime = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	int32 LatestIncomingItemAmount = 0;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	int32 LatestOutgoingItemAmount = 0;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float LatestIncomingItemStacks = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float LatestOutgoingItemStacks = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float LatestIncomingItemStackRate = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float LatestOutgoingItemStackRate = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float AverageRoundTripTime = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float AverageIncomingItemAmount = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float AverageOutgoingItemAmount = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float AverageIncomingItemStacks = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float AverageOutgoingItemStacks = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float AverageIncomingItemRate = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float AverageOutgoingItemRate = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float AverageIncomingItemStackRate = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float AverageOutgoingItemStackRate = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float MedianRoundTripTime = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float MedianIncomingItemAmount = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float MedianOutgoingItemAmount = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float MedianIncomingItemStacks = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Drone Trip" )
	float MedianOutgoingItemStacks = 0.f;
};
