/*
 * Connects the shared handling of mapping contexts to one local player: it supplies the player
 * input and user settings that the interface asks for, and passes the interface's rebuild notice
 * on to Blueprint listeners.
 */
#pragma once

#include "EnhancedInputSubsystemInterface.h"
#include "Subsystems/LocalPlayerSubsystem.h"
#include "EnhancedInputSubsystems.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE(FOnControlMappingsRebuilt);

/** The mapping contexts and the chosen keys of a local player. */
UCLASS()
class ENHANCEDINPUT_API UEnhancedInputLocalPlayerSubsystem : public ULocalPlayerSubsystem, public IEnhancedInputSubsystemInterface
{
	GENERATED_BODY()

public:
	virtual void Initialize(FSubsystemCollectionBase& Collection) override;
	virtual UEnhancedPlayerInput* GetPlayerInput() const override;
	virtual UEnhancedInputUserSettings* GetUserSettings() const override { return UserSettings; }

	/** Broadcast when the mappings have been rebuilt. */
	UPROPERTY(BlueprintAssignable, DisplayName=OnControlMappingsRebuilt, Category="Input")
	FOnControlMappingsRebuilt ControlMappingsRebuiltDelegate;

protected:
	virtual void ControlMappingsRebuiltThisFrame() override { ControlMappingsRebuiltDelegate.Broadcast(); }

private:
	/* The property keeps the settings object from being garbage collected while the subsystem
	   lives, and Transient keeps it out of saved data. */
	UPROPERTY(Transient)
	TObjectPtr<UEnhancedInputUserSettings> UserSettings;
};
