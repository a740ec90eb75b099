#pragma once

#include "Components/BoxComponent.h"
#include "GameFramework/Actor.h"
#include "BenchmarkActors.generated.h"

/** Three components, as a simple building has; it does not tick. */
UCLASS()
class ABenchmarkBuilding : public AActor
{
	GENERATED_BODY()

public:
	ABenchmarkBuilding()
	{
		RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("Root"));
		for (const TCHAR* Name : { TEXT("Input"), TEXT("Output") })
		{
			CreateDefaultSubobject<USceneComponent>(Name)->SetupAttachment(RootComponent);
		}
	}
};

/** The same, in every frame. */
UCLASS()
class ABenchmarkMachine : public ABenchmarkBuilding
{
	GENERATED_BODY()

public:
	ABenchmarkMachine() { PrimaryActorTick.bCanEverTick = true; }
	virtual void Tick(float DeltaSeconds) override { Progress += DeltaSeconds; }

	float Progress = 0.f;
};
