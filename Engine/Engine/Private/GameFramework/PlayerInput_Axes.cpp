/*
 * Reads and writes the mouse sensitivities kept in AxisConfig, where a linear search by key name
 * finds the entry of an axis.
 */
#include "GameFramework/PlayerInput.h"

static float GetAxisSensitivity(const TArray<FInputAxisConfigEntry>& AxisConfig, FName Axis)
{
	const FInputAxisConfigEntry* Entry = AxisConfig.FindByPredicate([Axis](const FInputAxisConfigEntry& Each) { return Each.AxisKeyName == Axis; });
	// An axis without an entry reads as the value of a freshly built FInputAxisProperties; reading
	// adds no entry.
	return Entry ? Entry->AxisProperties.Sensitivity : FInputAxisProperties().Sensitivity;
}

static void SetAxisSensitivity(TArray<FInputAxisConfigEntry>& AxisConfig, FName Axis, float Sensitivity)
{
	FInputAxisConfigEntry* Entry = AxisConfig.FindByPredicate([Axis](const FInputAxisConfigEntry& Each) { return Each.AxisKeyName == Axis; });
	if (!Entry)
	{
		// Adding may move the array's memory, so the pointer is taken from the new element and
		// used before anything else is added.
		Entry = &AxisConfig.AddDefaulted_GetRef();
		Entry->AxisKeyName = Axis;
	}
	Entry->AxisProperties.Sensitivity = Sensitivity;
}

float UPlayerInput::GetMouseSensitivityX() const { return GetAxisSensitivity(AxisConfig, TEXT("MouseX")); }

float UPlayerInput::GetMouseSensitivityY() const { return GetAxisSensitivity(AxisConfig, TEXT("MouseY")); }

void UPlayerInput::SetMouseSensitivity(float SensitivityX, float SensitivityY)
{
	SetAxisSensitivity(AxisConfig, TEXT("MouseX"), SensitivityX);
	SetAxisSensitivity(AxisConfig, TEXT("MouseY"), SensitivityY);
}
