/*
 * Holds sample data for measuring saves: a machine's state with plain values, object references
 * and an array of nested structs.
 */
#pragma once

#include "UObject/NoExportTypes.h"
#include "UObject/Object.h"
#include "SavedTypes.generated.h"

USTRUCT()
struct FBenchmarkStack
{
	GENERATED_BODY()

	UPROPERTY(SaveGame)
	TObjectPtr<UObject> Item;

	UPROPERTY(SaveGame)
	int32 Amount = 0;
};

/** What a small machine saves. */
UCLASS()
class UBenchmarkMachineState : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(SaveGame)
	float Progress = 0.f;

	UPROPERTY(SaveGame)
	bool bIsOn = true;

	UPROPERTY(SaveGame)
	int32 Recipe = 0;

	UPROPERTY(SaveGame)
	double BuildTime = 0.0;

	UPROPERTY(SaveGame)
	FVector Location = FVector::ZeroVector;

	UPROPERTY(SaveGame)
	TObjectPtr<UObject> Connection;

	UPROPERTY(SaveGame)
	TArray<FBenchmarkStack> Inventory;

	/* Without the SaveGame flag, an archive that writes only SaveGame properties passes over this
	   one. */
	UPROPERTY()
	int32 NotSaved = 0;
};
