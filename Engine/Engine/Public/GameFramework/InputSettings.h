#pragma once

#include "CoreMinimal.h"
#include "GameFramework/PlayerInput.h"
#include "UObject/Object.h"
#include "InputSettings.generated.h"

/** How the project reads its input devices. */
UCLASS(config=Input, defaultconfig)
class ENGINE_API UInputSettings : public UObject
{
	GENERATED_BODY()

public:
	static UInputSettings* GetInputSettings();

	UPROPERTY(config, EditAnywhere, Category="Bindings")
	TArray<FInputAxisConfigEntry> AxisConfig;

	UPROPERTY(config, EditAnywhere, Category="MouseProperties")
	bool bEnableMouseSmoothing = true;
};
