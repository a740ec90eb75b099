#pragma once

#include "EnhancedInputSubsystemInterface.h"
#include "Subsystems/LocalPlayerSubsystem.h"
#include "EnhancedInputSubsystems.generated.h"

/** The mapping contexts and the chosen keys of a local player. */
UCLASS()
class ENHANCEDINPUT_API UEnhancedInputLocalPlayerSubsystem : public ULocalPlayerSubsystem, public IEnhancedInputSubsystemInterface
{
	GENERATED_BODY()

public:
	virtual void Initialize(FSubsystemCollectionBase& Collection) override;
	virtual UEnhancedPlayerInput* GetPlayerInput() const override;
	virtual UEnhancedInputUserSettings* GetUserSettings() const override { return UserSettings; }

private:
	UPROPERTY(Transient)
	TObjectPtr<UEnhancedInputUserSettings> UserSettings;
};
