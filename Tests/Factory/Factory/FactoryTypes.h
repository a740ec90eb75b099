#pragma once

#include "Buildables/KRBuildableConveyorBase.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "FactoryTypes.generated.h"

class UKRPowerConnectionComponent;
class UKRPowerInfoComponent;

/** Counts its ticks, and trades a number with the buildings that feed it, so that any change in the order of ticks shows in the result. */
UCLASS()
class ATickProbe : public AKRBuildable
{
	GENERATED_BODY()

public:
	ATickProbe();
	virtual void Factory_Tick(float DeltaTime) override;
	/** Gives nothing away, but changes the number by the output that was asked. */
	virtual bool Factory_GrabOutput_Implementation(
		UKRFactoryConnectionComponent* Connection, FInventoryItem& OutItem, float& OutOffsetBeyond, TSubclassOf<UKRItemDescriptor> Type) override;

	void SetTicks(bool bTicks) { mFactoryTickFunction.bCanEverTick = bTicks; }

	UPROPERTY()
	TObjectPtr<UKRFactoryConnectionComponent> Input;
	UPROPERTY()
	TObjectPtr<UKRPowerInfoComponent> PowerInfo;
	UPROPERTY()
	TObjectPtr<UKRPowerConnectionComponent> PowerConnection;

	UPROPERTY(SaveGame)
	uint32 Number = 0;
	int32 NumTicks = 0;
	int32 NumFirstSubSteps = 0;
	double Time = 0.0;
	/** If set, receives the building at each tick. */
	TArray<const AActor*>* TickLog = nullptr;
};

UCLASS()
class ADerivedTickProbe : public ATickProbe
{
	GENERATED_BODY()
};

/** A conveyor that moves nothing and only records its ticks. */
UCLASS()
class ABeltProbe : public AKRBuildableConveyorBase
{
	GENERATED_BODY()

public:
	ABeltProbe();
	virtual void Factory_Tick(float DeltaTime) override;

	void SetShape(float Length, bool bIsLift);
	void SetStall(bool bIsStalled, bool bMaySkip, bool bHoldsItem);
	float GetTimeLeftOut() const { return mStalledTime; }

	int32 NumTicks = 0;
	TArray<const AActor*>* TickLog = nullptr;
};

/** A chain that only counts its ticks. */
UCLASS()
class AChainProbe : public AKRConveyorChainActor
{
	GENERATED_BODY()

public:
	virtual void Factory_Tick(float DeltaTime) override { ++NumTicks; }

	int32 NumTicks = 0;
};
