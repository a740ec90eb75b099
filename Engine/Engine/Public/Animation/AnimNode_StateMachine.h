#pragma once

#include "UObject/NameTypes.h"

/** A state machine of an animation graph. The stand-in has no graphs, so a test sets the current state. */
struct FAnimNode_StateMachine
{
	int32 GetCurrentState() const { return CurrentState; }

	FName MachineName;
	int32 CurrentState = 0;
	/** The seconds until the animation of the current state ends. */
	float SecondsLeft = 0.f;
};
