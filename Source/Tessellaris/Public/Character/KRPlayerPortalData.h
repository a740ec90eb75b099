#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "UObject/ObjectPtr.h"
#include "KRPlayerPortalData.generated.h"

class AKRBuildablePortalBase;

/** A player's journey from one portal to another. World times and durations are in seconds. */
USTRUCT( BlueprintType )
struct FKRPlayerPortalData
{
	GENERATED_BODY()

	/** Whether a journey is under way. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	bool Valid = false;

	/** Only the server knows the two portals. */
	UPROPERTY( SaveGame, NotReplicated, BlueprintReadOnly, Category = "Portal" )
	TObjectPtr<AKRBuildablePortalBase> SourcePortal;

	UPROPERTY( SaveGame, NotReplicated, BlueprintReadOnly, Category = "Portal" )
	TObjectPtr<AKRBuildablePortalBase> DestinationPortal;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	FTransform PortalExitTransform;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	FVector PortalExitVelocity = FVector::ZeroVector;

	/** The direction in which the player looks at the exit. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	FVector PortalExitDirection = FVector::ZeroVector;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	double PortalEnterWorldTime = 0.0;

	/** The shortest and the longest duration of the journey. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	double MinPortalTime = 0.0;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	double MaxPortalTime = 30.0;

	/** In kilometres. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	double TotalPortalDistance = 0.0;

	/** The time at which the last journey ended. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	float PortalExitWorldTime = 0.f;

	/** Whether the world around the exit has streamed in, on this machine and on the player's own. */
	bool LevelStreamingComplete = false;
	bool ClientLevelStreamingComplete = false;
};
