/*
 * Gives the environment tests two receivers whose recorded state they read afterwards: a listener
 * that appends clock events in the order they arrive, and an actor that overwrites its last
 * radiation exposure and counts how many it got.
 */
#pragma once

#include "Components/SceneComponent.h"
#include "GameFramework/Actor.h"
#include "World/KRRadiationInterface.h"
#include "EnvironmentTypes.generated.h"

/** Records the events of a clock. */
UCLASS()
class UClockListener : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnNewDay(int32 Day) { Days.Add(Day); }
	UFUNCTION()
	void OnDayState(bool bIsDay) { States.Add(bIsDay); }

	TArray<int32> Days;
	TArray<bool> States;
};

/** Keeps its last exposure. */
UCLASS()
class ADosimeter : public AActor, public IKRRadiationInterface
{
	GENERATED_BODY()

public:
	ADosimeter() { RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("Root")); }

	virtual bool CanReceiveRadiation_Implementation() const override { return true; }
	virtual void ReceiveRadiation_Implementation(float InAmount, float Duration, FVector InDirection, TSubclassOf<UKRDamageType> DamageType) override
	{
		Amount = InAmount;
		Direction = InDirection;
		++NumExposures;
		/* Called after the fields are set, so the callback can read them or destroy this actor
		   without a later write here. */
		if (OnExposed)
		{
			OnExposed();
		}
	}

	float Amount = 0.f;
	FVector Direction = FVector::ZeroVector;
	int32 NumExposures = 0;
	TFunction<void()> OnExposed;
};
