#pragma once

#include "Components/ActorComponent.h"
#include "InputComponent.generated.h"

/** The bindings of an actor that takes input. */
UCLASS(transient, config=Input, hidecategories=(Activation, "Components|Activation"))
class ENGINE_API UInputComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	/** Removes the bindings whose handlers belong to the object. */
	virtual void ClearBindingsForObject(UObject* InOwner) {}
	virtual void ClearActionBindings() {}

	/** A pushed component with a higher priority gets the input first. */
	int32 Priority = 0;
	/** Keeps all input from the components below this one. */
	uint8 bBlockInput : 1 = false;
};
