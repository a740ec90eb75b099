#pragma once

#include "GameFramework/Actor.h"
#include "WhenReadyTypes.generated.h"

/** An actor that waits for subsystems. */
UCLASS()
class AWaitingActor : public AActor
{
	GENERATED_BODY()

public:
	/** Writes the actor's number into the list that all actors of a test share. */
	void OnReady() { Served->Add(Number); }

	int32 Number = 0;
	TArray<int32>* Served = nullptr;
};
