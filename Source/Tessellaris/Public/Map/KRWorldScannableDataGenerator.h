#pragma once

#include "GameFramework/Actor.h"
#include "Misc/Guid.h"
#include "UObject/SoftObjectPtr.h"
#include "KRWorldScannableDataGenerator.generated.h"

class AKRCreature;

/** A thing that the level was built with and that scanners can find, even while its actor is not loaded. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FWorldScannableData
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Scanning" )
	TSoftObjectPtr<AActor> Actor;

	/** The mItemPickupGuid of a pickup or the mDropPodGuid of a drop pod. */
	UPROPERTY( EditAnywhere, Category = "Scanning" )
	FGuid ActorGuid;

	UPROPERTY( EditAnywhere, Category = "Scanning" )
	TSubclassOf<AActor> ActorClass;

	UPROPERTY( EditAnywhere, Category = "Scanning" )
	FVector ActorLocation = FVector::ZeroVector;
};

USTRUCT( BlueprintType )
struct TESSELLARIS_API FCreatureSpawnerWorldScannableData : public FWorldScannableData
{
	GENERATED_BODY()

	/** What the spawner spawns. */
	UPROPERTY( EditAnywhere, Category = "Scanning" )
	TSoftClassPtr<AKRCreature> CreatureClass;
};

/** Holds the lists of all that scanners can find in a level, and hands them to AKRScannableSubsystem when play begins. */
UCLASS()
class TESSELLARIS_API AKRWorldScannableDataGenerator : public AActor
{
	GENERATED_BODY()

public:
	void BeginPlay() override;

	UPROPERTY( EditAnywhere, Category = "Scanning" )
	TArray<FWorldScannableData> mItemPickups;

	UPROPERTY( EditAnywhere, Category = "Scanning" )
	TArray<FWorldScannableData> mDropPods;

	UPROPERTY( EditAnywhere, Category = "Scanning" )
	TArray<FCreatureSpawnerWorldScannableData> mCreatureSpawners;
};
