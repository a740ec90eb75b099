#pragma once

#include "Components/ActorComponent.h"
#include "InputComponent.generated.h"

/** The bindings of an actor that takes input. */
UCLASS(transient, config=Input, hidecategories=(Activation, "Components|Activation"))
class ENGINE_API UInputComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	int32 Priority = 0;
	uint8 bBlockInput : 1 = false;
};
