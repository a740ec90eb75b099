/*
 * Provides a script actor that records, in order, the links it is resumed with, and a hologram
 * that adds nothing to its base.
 */
#pragma once

#include "Hologram/KRHologram.h"
#include "CustomizationTypes.generated.h"

/** Stands for a script that starts waits. */
UCLASS()
class AWaitingScript : public AActor
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void Resume(int32 Link) { Resumed.Add(Link); }

	UFUNCTION()
	bool IsReady() { return bReady; }

	TArray<int32> Resumed;
	bool bReady = false;
};

UCLASS()
class APlainHologram : public AKRHologram
{
	GENERATED_BODY()
};
