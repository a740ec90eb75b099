#pragma once

#include "Components/InputComponent.h"
#include "InputAction.h"
#include "EnhancedInputComponent.generated.h"

DECLARE_DYNAMIC_DELEGATE_FourParams(
	FEnhancedInputActionHandlerDynamicSignature, FInputActionValue, ActionValue, float, ElapsedTime, float, TriggeredTime, const UInputAction*, SourceAction);

/** Calls a handler when an action raises an event. The handler's object is held weakly. */
class FEnhancedInputActionEventBinding
{
public:
	using FHandler = TFunction<void(UObject& Object, const FInputActionInstance& Instance)>;

	FEnhancedInputActionEventBinding(const UInputAction* InAction, ETriggerEvent InTriggerEvent, UObject* InObject, FHandler InHandler, uint32 InHandle)
		: Action(InAction)
		, Object(InObject)
		, Handler(MoveTemp(InHandler))
		, Handle(InHandle)
		, TriggerEvent(InTriggerEvent)
	{}

	const UInputAction* GetAction() const { return Action.Get(); }
	ETriggerEvent GetTriggerEvent() const { return TriggerEvent; }
	uint32 GetHandle() const { return Handle; }
	bool IsBoundToObject(const UObject* InObject) const { return InObject && Object.GetEvenIfUnreachable() == InObject; }

	/** Calls the handler, unless its object was destroyed. */
	void Execute(const FInputActionInstance& Instance) const
	{
		if (UObject* Alive = Object.Get())
		{
			Handler(*Alive, Instance);
		}
	}

private:
	TWeakObjectPtr<const UInputAction> Action;
	TWeakObjectPtr<UObject> Object;
	FHandler Handler;
	uint32 Handle;
	ETriggerEvent TriggerEvent;
};

/**
 * Binds handlers to the events of input actions. They are called in the order of their binding.
 *
 * A handler may change the bindings: a removed binding is not called any more, and an added one is called from the next frame on.
 */
UCLASS(transient, config=Input)
class ENHANCEDINPUT_API UEnhancedInputComponent : public UInputComponent
{
	GENERATED_BODY()

public:
	/** Binds a member function that takes the action's value, the action's instance, or nothing. */
	template<class UserClass, class MethodType, std::enable_if_t<std::is_member_function_pointer_v<MethodType>, int> = 0>
	FEnhancedInputActionEventBinding& BindAction(const UInputAction* Action, ETriggerEvent TriggerEvent, UserClass* Object, MethodType Method)
	{
		return AddBinding(Action, TriggerEvent, Object,
			[Method](UObject& Target, const FInputActionInstance& Instance)
			{
				UserClass& User = static_cast<UserClass&>(Target);
				if constexpr (std::is_invocable_v<MethodType, UserClass&>)
				{
					(User.*Method)();
				}
				else if constexpr (std::is_invocable_v<MethodType, UserClass&, const FInputActionInstance&>)
				{
					(User.*Method)(Instance);
				}
				else
				{
					(User.*Method)(Instance.GetValue());
				}
			});
	}
	/** Binds a reflected function with the parameters of FEnhancedInputActionHandlerDynamicSignature. */
	FEnhancedInputActionEventBinding& BindAction(const UInputAction* Action, ETriggerEvent TriggerEvent, UObject* Object, FName FunctionName);

	virtual void ClearBindingsForObject(UObject* InOwner) override;
	virtual void ClearActionBindings() override
	{
		Super::ClearActionBindings();
		EnhancedActionEventBindings.Reset();
	}

	const TArray<TSharedPtr<FEnhancedInputActionEventBinding>>& GetActionEventBindings() const { return EnhancedActionEventBindings; }

private:
	FEnhancedInputActionEventBinding& AddBinding(
		const UInputAction* Action, ETriggerEvent TriggerEvent, UObject* Object, FEnhancedInputActionEventBinding::FHandler Handler);

	TArray<TSharedPtr<FEnhancedInputActionEventBinding>> EnhancedActionEventBindings;
	uint32 LastHandle = 0;
};
