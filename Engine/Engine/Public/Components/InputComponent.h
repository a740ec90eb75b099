#pragma once

#include "Components/ActorComponent.h"
#include "Delegates/Delegate.h"
#include "Engine/EngineBaseTypes.h"
#include "Framework/Commands/InputChord.h"
#include "InputComponent.generated.h"

/** The handler of a named action. */
class FInputActionUnifiedDelegate
{
public:
	TDelegate<void()>& GetDelegateForManualSet() { return Handler; }
	void Execute() const { Handler.ExecuteIfBound(); }

private:
	TDelegate<void()> Handler;
};

/** Calls a handler at an event of the keys that the player input's ActionMappings give to a named action. */
struct FInputActionBinding
{
	FInputActionBinding(const FName InActionName, const EInputEvent InKeyEvent)
		: KeyEvent(InKeyEvent)
		, ActionName(InActionName)
	{}

	FName GetActionName() const { return ActionName; }

	/** Whether the event is kept from the named actions of the components below. */
	bool bConsumeInput = true;
	bool bExecuteWhenPaused = false;
	TEnumAsByte<EInputEvent> KeyEvent;
	FInputActionUnifiedDelegate ActionDelegate;

private:
	FName ActionName;
};

/** Calls a handler at an event of a key. Modifier keys that the chord does not name may be held too. */
struct FInputKeyBinding
{
	FInputKeyBinding(const FInputChord InChord, const EInputEvent InKeyEvent)
		: Chord(InChord)
		, KeyEvent(InKeyEvent)
	{}

	FInputChord Chord;
	/** Whether the event is kept from the components below. Enhanced input sees the key nevertheless. */
	bool bConsumeInput = true;
	bool bExecuteWhenPaused = false;
	TEnumAsByte<EInputEvent> KeyEvent;
	FInputActionUnifiedDelegate KeyDelegate;
};

/** The bindings of an actor or a widget that takes input. */
UCLASS(transient, config=Input, hidecategories=(Activation, "Components|Activation"))
class ENGINE_API UInputComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	/** Removes the bindings whose handlers belong to the object. */
	virtual void ClearBindingsForObject(UObject* InOwner) {}
	virtual void ClearActionBindings() { ActionBindings.Reset(); }

	FInputActionBinding& AddActionBinding(FInputActionBinding Binding)
	{
		ActionBindings.Add(MakeShared<FInputActionBinding>(MoveTemp(Binding)));
		return *ActionBindings.Last();
	}
	int32 GetNumActionBindings() const { return ActionBindings.Num(); }
	FInputActionBinding& GetActionBinding(const int32 BindingIndex) const { return *ActionBindings[BindingIndex]; }
	/** Returns the bindings, so that a caller may call their handlers while these change them. */
	const TArray<TSharedPtr<FInputActionBinding>>& GetActionBindings() const { return ActionBindings; }

	TArray<FInputKeyBinding> KeyBindings;

	/** A pushed component with a higher priority gets the input first. */
	int32 Priority = 0;
	/** Keeps all input from the components below this one. */
	uint8 bBlockInput : 1 = false;

private:
	TArray<TSharedPtr<FInputActionBinding>> ActionBindings;
};
