#pragma once

#include "CoreMinimal.h"
#include "GameFramework/PlayerInput.h"
#include "UObject/Object.h"
#include "UObject/SoftObjectPtr.h"
#include "InputSettings.generated.h"

/** How the project reads its input devices. */
UCLASS(config=Input, defaultconfig)
class ENGINE_API UInputSettings : public UObject
{
	GENERATED_BODY()

public:
	static UInputSettings* GetInputSettings();

	/** These two return the configured class, or else the base class. */
	static UClass* GetDefaultPlayerInputClass();
	static UClass* GetDefaultInputComponentClass();

	UPROPERTY(config, EditAnywhere, Category="Bindings")
	TArray<FInputAxisConfigEntry> AxisConfig;

	UPROPERTY(config, EditAnywhere, Category="MouseProperties")
	bool bEnableMouseSmoothing = true;

private:
	UPROPERTY(config, EditAnywhere, Category="DefaultClasses")
	TSoftClassPtr<UPlayerInput> DefaultPlayerInputClass;

	UPROPERTY(config, EditAnywhere, Category="DefaultClasses")
	TSoftClassPtr<UInputComponent> DefaultInputComponentClass;
};
