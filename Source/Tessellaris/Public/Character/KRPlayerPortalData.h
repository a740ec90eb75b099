#pragma once

#include "CoreMinimal.h"
#include "GameFramework/Actor.h"
#include "KRPlayerPortalData.generated.h"

/** A player's journey from one portal to another. */
// TODO(Buildables): the streaming flags and the exit time, and the portals as AKRBuildablePortalBase.
USTRUCT( BlueprintType )
struct FKRPlayerPortalData
{
	GENERATED_BODY()

	/** Whether a journey is under way. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	bool Valid = false;

	UPROPERTY( SaveGame, NotReplicated, BlueprintReadOnly, Category = "Portal" )
	TObjectPtr<AActor> SourcePortal;

	UPROPERTY( SaveGame, NotReplicated, BlueprintReadOnly, Category = "Portal" )
	TObjectPtr<AActor> DestinationPortal;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	FTransform PortalExitTransform;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	FVector PortalExitVelocity = FVector::ZeroVector;

	/** The direction in which the player looks at the exit. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	FVector PortalExitDirection = FVector::ZeroVector;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	double PortalEnterWorldTime = 0.0;

	/** The shortest and the longest duration of the journey, in seconds. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	double MinPortalTime = 0.0;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	double MaxPortalTime = 30.0;

	/** In kilometres. */
	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Portal" )
	double TotalPortalDistance = 0.0;
};
