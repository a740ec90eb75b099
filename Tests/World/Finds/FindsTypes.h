#pragma once

#include "GameFramework/Actor.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "Rendering/KRSignificanceInterface.h"
#include "World/KRExplosiveDestroyableInterface.h"
#include "World/KRFluffActor.h"
#include "World/KRSporeFlower.h"
#include "World/KRWaterVolume.h"
#include "FindsTypes.generated.h"

/** A heap that explosives destroy. It stands in their way. */
UCLASS()
class APowderHeap : public AActor, public IKRExplosiveDestroyableInterface
{
	GENERATED_BODY()

public:
	APowderHeap();

	virtual void SetDestructionInfo_Implementation(AActor* DmgCauser, FVector Location) override { Causer = DmgCauser; }
	virtual bool NotifyExploded_Implementation() override;

	UPROPERTY()
	TObjectPtr<AActor> Causer;

	inline static int32 NumExploded = 0;
	/** Whether the next heap that explodes sets off its cause once more. */
	inline static bool bSetsOffCause = false;
};

/** A will-o'-the-wisp. It writes down when it is prepared for the significance manager (S) and when it gains significance (G). */
UCLASS()
class AWisp : public AKRFluffActor, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	virtual void SetupForSignificance() override { Events += TEXT("S"); }
	virtual void GainedSignificance_Implementation() override { Events += TEXT("G"); }
	virtual void Tick(float DeltaSeconds) override { ++NumTicks; }

	FString Events;
	int32 NumTicks = 0;
};

/** Answers the events of spore flowers. */
UCLASS()
class UFlowerEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void Die(AKRSporeFlower* Flower) { ++NumDied; }

	inline static int32 NumDied = 0;
};

/** Answers the events of the camera in water. */
UCLASS()
class UDivingEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void Dive(UKRWaterAudio* Audio, AKRWaterVolume* Volume, FVector Location, AKRPlayerController* Player) { ++Depth; }
	UFUNCTION()
	static void Surface(UKRWaterAudio* Audio, AKRWaterVolume* Volume, FVector Location, AKRPlayerController* Player) { --Depth; }

	/** The number of volumes in which the camera is, by their events. */
	inline static int32 Depth = 0;
};
