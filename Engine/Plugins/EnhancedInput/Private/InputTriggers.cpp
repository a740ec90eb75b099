/*
 * Turns a key's or action's value into a trigger state, mostly by comparing this frame with
 * LastValue. No method here writes LastValue, so it must be updated between calls for a press or
 * release to be seen once.
 */
#include "InputTriggers.h"

#include "InputAction.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(InputActionValue)
#include UE_INLINE_GENERATED_CPP_BY_NAME(InputTriggers)

ETriggerState UInputTriggerPressed::UpdateState(const UEnhancedPlayerInput* PlayerInput, FInputActionValue ModifiedValue, float DeltaTime)
{
	return IsActuated(ModifiedValue) && !IsActuated(LastValue) ? ETriggerState::Triggered : ETriggerState::None;
}

ETriggerState UInputTriggerReleased::UpdateState(const UEnhancedPlayerInput* PlayerInput, FInputActionValue ModifiedValue, float DeltaTime)
{
	if (IsActuated(ModifiedValue))
	{
		return ETriggerState::Ongoing;
	}
	return IsActuated(LastValue) ? ETriggerState::Triggered : ETriggerState::None;
}

ETriggerState UInputTriggerButton::UpdateState(const UEnhancedPlayerInput* PlayerInput, FInputActionValue ModifiedValue, float DeltaTime)
{
	if (!IsActuated(ModifiedValue))
	{
		return ETriggerState::None;
	}
	return IsActuated(LastValue) ? ETriggerState::Ongoing : ETriggerState::Triggered;
}

ETriggerState UInputTriggerHold::UpdateState(const UEnhancedPlayerInput* PlayerInput, FInputActionValue ModifiedValue, float DeltaTime)
{
	if (!IsActuated(ModifiedValue))
	{
		HeldDuration = 0.f;
		return ETriggerState::None;
	}
	// This is read before the time is added, so it tells about earlier frames. With a threshold of
	// 1 and frames of 0.5, the second frame triggers and a one-shot returns None from the third.
	// The LastValue test lets a threshold of 0 still trigger at the press.
	const bool bHasTriggered = IsActuated(LastValue) && HeldDuration >= HoldTimeThreshold;
	HeldDuration += DeltaTime;
	if (HeldDuration < HoldTimeThreshold)
	{
		return ETriggerState::Ongoing;
	}
	return bIsOneShot && bHasTriggered ? ETriggerState::None : ETriggerState::Triggered;
}
