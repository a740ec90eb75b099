/*
 * Moves an action on by one frame, deriving its event and running times from the old state and the
 * new one.
 */
#include "InputAction.h"

#include "InputModifiers.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(InputAction)
#include UE_INLINE_GENERATED_CPP_BY_NAME(InputModifiers)

void FInputActionInstance::Advance(ETriggerState NewState, float DeltaTime)
{
	const bool bWasIdle = State == ETriggerState::None;
	if (bWasIdle)
	{
		// Clearing waits for the frame after the end, so handlers of Completed and Canceled still
		// read the final times.
		ElapsedProcessedTime = ElapsedTriggeredTime = 0.f;
		bHasTriggered = false;
	}
	State = NewState;
	bHasJustStarted = bWasIdle && NewState != ETriggerState::None;

	switch (NewState)
	{
	case ETriggerState::Triggered:
		TriggerEvent = ETriggerEvent::Triggered;
		bHasTriggered = true;
		ElapsedTriggeredTime += DeltaTime;
		ElapsedProcessedTime += DeltaTime;
		break;
	case ETriggerState::Ongoing:
		// Ongoing after Triggered stays Ongoing, since Started needs an idle frame first.
		TriggerEvent = bWasIdle ? ETriggerEvent::Started : ETriggerEvent::Ongoing;
		ElapsedProcessedTime += DeltaTime;
		break;
	case ETriggerState::None: TriggerEvent = bWasIdle ? ETriggerEvent::None : bHasTriggered ? ETriggerEvent::Completed : ETriggerEvent::Canceled; break;
	}
}
