/*
 * Nests an enumeration and an object reference in a structure, and that structure in an array of a
 * class, so one object reaches every type here.
 */
#pragma once

#include "UObject/Object.h"
#include "PluginTypes.generated.h"

UENUM()
enum class EPluginMode : uint8
{
	One,
	Two,
};

USTRUCT()
struct FPluginValue
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<UObject> Object;

	UPROPERTY()
	EPluginMode Mode = EPluginMode::Two;
};

/** A class that comes and goes with its library. */
UCLASS()
class UPluginObject : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TArray<FPluginValue> Values;

	UFUNCTION()
	void Touch() {}

	void BeginDestroy() override;
};
