/*
 * Reads the project's input classes from the settings' default object. Both class getters load the
 * configured class synchronously and fall back to the engine's own class when that yields nothing.
 */
#include "GameFramework/InputSettings.h"

#include "Components/InputComponent.h"

UInputSettings* UInputSettings::GetInputSettings() { return GetMutableDefault<UInputSettings>(); }

UClass* UInputSettings::GetDefaultPlayerInputClass()
{
	UClass* const Configured = GetInputSettings()->DefaultPlayerInputClass.LoadSynchronous();
	return Configured ? Configured : UPlayerInput::StaticClass();
}

UClass* UInputSettings::GetDefaultInputComponentClass()
{
	UClass* const Configured = GetInputSettings()->DefaultInputComponentClass.LoadSynchronous();
	return Configured ? Configured : UInputComponent::StaticClass();
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(InputSettings)
