#pragma once

#include "Equipment/KREquipment.h"
#include "Equipment/KREquipmentChild.h"
#include "GraphTypes.generated.h"

/** Replicates with the engine's defaults, and so by distance. */
UCLASS()
class ATestRoamer : public AActor
{
	GENERATED_BODY()

public:
	ATestRoamer();
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

	UPROPERTY(Replicated)
	int32 Number = 0;
};

UCLASS()
class ATestBeacon : public ATestRoamer
{
	GENERATED_BODY()

public:
	ATestBeacon() { bAlwaysRelevant = true; }
};

/** Has no class above it that could give it a policy. */
UCLASS()
class ATestSecret : public AActor
{
	GENERATED_BODY()

public:
	ATestSecret()
	{
		bReplicates = true;
		bOnlyRelevantToOwner = true;
	}
};

/** Is dormant, has no cull distance of its own, and wants four updates in a second. */
UCLASS()
class ATestSleeper : public AActor
{
	GENERATED_BODY()

public:
	ATestSleeper()
	{
		bReplicates = true;
		NetDormancy = DORM_DormantAll;
		NetCullDistanceSquared = 0.f;
		NetUpdateFrequency = 4.f;
	}
};

/** The class whose policy another module chooses. */
UCLASS()
class ATestVisitor : public ATestRoamer
{
	GENERATED_BODY()
};

UCLASS()
class ATestGraphTool : public AKREquipment
{
	GENERATED_BODY()

public:
	void SetChild(AKREquipmentChild* Child) { mChildEquipment = Child; }
};

UCLASS()
class ATestGraphScanner : public AKREquipment
{
	GENERATED_BODY()
};
