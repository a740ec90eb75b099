/*
 * Keeps the handlers that wait for trigger events of input actions. BindAction wraps a function
 * name in a handler and passes it to AddBinding, which stores it under a new handle.
 */
#include "EnhancedInputComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(EnhancedInputComponent)

FEnhancedInputActionEventBinding& UEnhancedInputComponent::BindAction(
	const UInputAction* Action, ETriggerEvent TriggerEvent, UObject* Object, FName FunctionName)
{
	return AddBinding(Action, TriggerEvent, Object,
		[FunctionName](UObject& Target, const FInputActionInstance& Instance)
		{
			// The function is bound by name at each event, on the object that the binding passes
			// in.
			FEnhancedInputActionHandlerDynamicSignature Delegate;
			Delegate.BindUFunction(&Target, FunctionName);
			Delegate.ExecuteIfBound(Instance.GetValue(), Instance.GetElapsedTime(), Instance.GetTriggeredTime(), Instance.GetSourceAction());
		});
}

FEnhancedInputActionEventBinding& UEnhancedInputComponent::AddBinding(
	const UInputAction* Action, ETriggerEvent TriggerEvent, UObject* Object, FEnhancedInputActionEventBinding::FHandler Handler)
{
	// Each binding has its own shared allocation, so the returned reference stays good when the
	// array grows, but not once the binding is gone.
	EnhancedActionEventBindings.Add(MakeShared<FEnhancedInputActionEventBinding>(Action, TriggerEvent, Object, MoveTemp(Handler), ++LastHandle));
	return *EnhancedActionEventBindings.Last();
}

void UEnhancedInputComponent::ClearBindingsForObject(UObject* InOwner)
{
	EnhancedActionEventBindings.RemoveAll([InOwner](const auto& Binding) { return Binding->IsBoundToObject(InOwner); });
}
