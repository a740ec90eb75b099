#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "PlayerInput.generated.h"

/** How the raw values of an axis are scaled. */
USTRUCT()
struct ENGINE_API FInputAxisProperties
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category="Input")
	float Sensitivity = 1.f;
};

/** The properties of the axis with this key name. */
USTRUCT()
struct ENGINE_API FInputAxisConfigEntry
{
	GENERATED_BODY()

	UPROPERTY(VisibleAnywhere, Category="Input")
	FName AxisKeyName;

	UPROPERTY(EditAnywhere, Category="Input")
	FInputAxisProperties AxisProperties;
};

/** Turns a player's keys into actions. */
UCLASS(Within=PlayerController, config=Input, transient)
class ENGINE_API UPlayerInput : public UObject
{
	GENERATED_BODY()

public:
	/** Return 1 for an axis that is not configured. */
	float GetMouseSensitivityX() const;
	float GetMouseSensitivityY() const;
	void SetMouseSensitivity(float SensitivityX, float SensitivityY);

	UPROPERTY(config)
	TArray<FInputAxisConfigEntry> AxisConfig;
};
