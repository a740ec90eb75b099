/*
 * Turns raw key events into calls of bound handlers, once per frame. InputKey may come many times
 * between frames and only stores state per key. ProcessInputStack then fixes each key's value for
 * the frame, compares it with that of the frame before to find presses and releases, and runs the
 * handlers. LastValue must be saved before the new value is computed, and the repeat flags may be
 * cleared only after the handlers have been chosen. Keys given by name enter through
 * InputTypedKey, which offers buttons to the widgets first.
 */
#include "GameFramework/PlayerInput.h"

#include "Components/InputComponent.h"
#include "Engine/World.h"
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/InputSettings.h"
#include "GameFramework/PlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(PlayerInput)

DEFINE_LOG_CATEGORY(LogInput);

/** Finds the two axes of which a two-dimensional key consists. Returns false for any other key. */
static bool FindPairedAxes(const FKey& Key, FKey& OutX, FKey& OutY)
{
	const FKey Pairs[][3] = { { EKeys::Mouse2D, EKeys::MouseX, EKeys::MouseY }, { EKeys::Gamepad_Left2D, EKeys::Gamepad_LeftX, EKeys::Gamepad_LeftY },
		{ EKeys::Gamepad_Right2D, EKeys::Gamepad_RightX, EKeys::Gamepad_RightY } };
	for (const auto& [Pair, X, Y] : Pairs)
	{
		if (Pair == Key)
		{
			OutX = X;
			OutY = Y;
			return true;
		}
	}
	return false;
}

/** Gives a button its value for the frame, so that each press is seen down for at least one frame, and up for at least one frame before the next. */
static void EvaluateButton(FKeyState& State)
{
	// A press waits to be shown while its number differs from the last one shown. FlushPressedKeys
	// cancels it by setting RawValue to zero.
	const bool bHasUnseenPress = State.LastPress != State.LastSeenPress && !State.RawValue.IsZero();
	// A key that was up goes down only for a waiting press; one that was down stays so only while
	// held without a new press. For a key pressed and released between two frames, LastPress is 1
	// and LastSeenPress 0: this frame gives 1, the next 0. If a held key is released and pressed
	// again, this frame gives 0 and the next 1.
	const bool bSeenDown = State.Value.IsZero() ? bHasUnseenPress : State.bDown && !bHasUnseenPress;
	State.Value.X = bSeenDown ? 1.0 : 0.0;
	if (bSeenDown)
	{
		State.LastSeenPress = State.LastPress;
		State.RawValue.X = State.bDown ? 1.0 : 0.0;
	}
}

bool UPlayerInput::InputKey(const FInputKeyParams& Params)
{
	if (!Params.Key.IsValid() || Params.Delta.ContainsNaN())
	{
		return false;
	}
	if (FKey X, Y; FindPairedAxes(Params.Key, X, Y))
	{
		// The pair is stored as two single axes and the two-dimensional key gets no entry;
		// GetVectorKeyValue puts it together again.
		return InputKey({ X, IE_Axis, FVector(Params.Delta.X, 0.0, 0.0) }) && InputKey({ Y, IE_Axis, FVector(Params.Delta.Y, 0.0, 0.0) });
	}

	FKeyState& State = KeyStateMap.FindOrAdd(Params.Key);
	if (Params.Key.IsAnalog())
	{
		// The mouse reports movements, which add up. A gamepad reports positions.
		State.RawValue.X = Params.Delta.X + (Params.Key.IsMouseButton() ? State.RawValue.X : 0.0);
		// Stops at 255, because a uint8 would wrap from there to 0.
		State.SampleCountAccumulator = static_cast<uint8>(FMath::Min(State.SampleCountAccumulator + FMath::Max(Params.NumSamples, 1), 255));
	}
	else if (Params.Event == IE_Repeat)
	{
		State.bIsRepeated = true;
	}
	else if (Params.Event != IE_Axis)
	{
		SetKeyDown(State, Params.Event != IE_Released);
		// A release keeps the mark, since a quick double click may be over before the frame in
		// which HasEvent reads it.
		State.bIsDoubleClick = Params.Event == IE_Released ? State.bIsDoubleClick : Params.Event == IE_DoubleClick;
	}
	return true;
}

void UPlayerInput::SetKeyDown(FKeyState& State, bool bDown) const
{
	if (State.bDown == bDown)
	{
		return;
	}
	State.bDown = bDown;
	State.LastPress += bDown;
	// A release leaves RawValue at 1 while its press has not been shown, so EvaluateButton can
	// still show it.
	State.RawValue.X = bDown || State.LastPress != State.LastSeenPress ? 1.0 : 0.0;
	if (const UWorld* World = GetWorld())
	{
		State.LastUpDownTransitionTime = static_cast<float>(World->GetRealTimeSeconds());
	}
}

void UPlayerInput::FlushPressedKeys()
{
	for (TPair<FKey, FKeyState>& Entry : KeyStateMap)
	{
		SetKeyDown(Entry.Value, false);
		// Also drops presses that no frame has shown. A key that was shown down goes up in the
		// next frame, which counts as a release.
		Entry.Value.RawValue = FVector::ZeroVector;
	}
}

void UPlayerInput::ProcessInputStack(const TArray<UInputComponent*>& InputComponentStack, const float DeltaTime, const bool bGamePaused)
{
	for (TPair<FKey, FKeyState>& Entry : KeyStateMap)
	{
		Entry.Value.LastValue = Entry.Value.Value;
		if (Entry.Key.IsAnalog())
		{
			EvaluateAxis(Entry.Key, Entry.Value);
		}
		else
		{
			EvaluateButton(Entry.Value);
		}
	}

	EvaluateInputDelegates(InputComponentStack, DeltaTime, bGamePaused);

	for (TPair<FKey, FKeyState>& Entry : KeyStateMap)
	{
		Entry.Value.bDownPrevious = Entry.Value.bDown;
		Entry.Value.bIsRepeated = false;
	}
}

void UPlayerInput::EvaluateAxis(const FKey& Key, FKeyState& State)
{
	float Value = static_cast<float>(State.RawValue.X);
	if (Key == EKeys::MouseX || Key == EKeys::MouseY)
	{
		const bool bIsX = Key == EKeys::MouseX;
		Value *= bIsX ? GetMouseSensitivityX() : GetMouseSensitivityY();
		if (UInputSettings::GetInputSettings()->bEnableMouseSmoothing)
		{
			Value = SmoothMouse(Value, State.SampleCountAccumulator, bIsX ? 0 : 1);
		}
	}
	State.Value.X = Value;
	State.SampleCountAccumulator = 0;
	if (Key.IsMouseButton())
	{
		// A mouse axis is a sum of movements and starts again each frame; a gamepad axis keeps its
		// position until it reports another.
		State.RawValue = FVector::ZeroVector;
	}
}

float UPlayerInput::SmoothMouse(float aMouse, uint8& SampleCount, int32 Index)
{
	check(Index == 0 || Index == 1);
	// Half of each movement counts now and half in the next frame: a movement of 4 followed by
	// none gives 2 and 2. Axes are evaluated in frames without events too, which pays out the
	// second half.
	const float Smoothed = DelayedMouseMovement[Index] + aMouse / 2.f;
	DelayedMouseMovement[Index] = aMouse / 2.f;
	SampleCount = 0;
	return Smoothed;
}

bool UPlayerInput::IsKeyHandledByAction(FKey Key) const
{
	return ActionMappings.ContainsByPredicate([&Key](const FInputActionKeyMapping& Mapping) { return Mapping.Key == Key; });
}

void UPlayerInput::EvaluateInputDelegates(const TArray<UInputComponent*>& InputComponentStack, const float DeltaTime, const bool bGamePaused)
{
	const auto HasEvent = [this](const FKey& Key, EInputEvent Event)
	{
		const FKeyState* const State = GetKeyState(Key);
		const bool bIsPressed = State && State->LastValue.IsZero() && !State->Value.IsZero();
		const bool bIsReleased = State && !State->LastValue.IsZero() && State->Value.IsZero();
		if (Event == IE_Repeat)
		{
			return State && State->bIsRepeated;
		}
		// A double click is also a press, so bindings for IE_Pressed and IE_DoubleClick both match
		// it.
		return Event == IE_Released ? bIsReleased : bIsPressed && (Event == IE_Pressed || (Event == IE_DoubleClick && State->bIsDoubleClick));
	};

	const auto IsEitherPressed = [this](const FKey& Left, const FKey& Right) { return IsPressed(Left) || IsPressed(Right); };
	const auto AreModifiersHeld = [&IsEitherPressed](const FInputChord& Chord)
	{
		return (!Chord.bShift || IsEitherPressed(EKeys::LeftShift, EKeys::RightShift))
			&& (!Chord.bCtrl || IsEitherPressed(EKeys::LeftControl, EKeys::RightControl)) && (!Chord.bAlt || IsEitherPressed(EKeys::LeftAlt, EKeys::RightAlt))
			&& (!Chord.bCmd || IsEitherPressed(EKeys::LeftCommand, EKeys::RightCommand));
	};

	// The calls are collected first, because a handler may change bindings and the stack.
	TArray<TSharedPtr<FInputActionBinding>> Calls;
	TArray<FInputActionUnifiedDelegate> KeyCalls;
	TSet<FKey> ConsumedKeys;
	for (int32 Index = InputComponentStack.Num() - 1; Index >= 0; --Index)
	{
		// Gathered per component, so two bindings of one component can both react to a key, while
		// components below no longer get a consumed one.
		TSet<FKey> ConsumedHere;
		for (const TSharedPtr<FInputActionBinding>& Binding : InputComponentStack[Index]->GetActionBindings())
		{
			for (const FInputActionKeyMapping& Mapping : ActionMappings)
			{
				if (Mapping.ActionName == Binding->GetActionName() && !ConsumedKeys.Contains(Mapping.Key) && HasEvent(Mapping.Key, Binding->KeyEvent)
					&& (!bGamePaused || Binding->bExecuteWhenPaused))
				{
					// An action with two keys pressed in the same frame runs once, but both keys
					// can be consumed.
					Calls.AddUnique(Binding);
					if (Binding->bConsumeInput)
					{
						ConsumedHere.Add(Mapping.Key);
					}
				}
			}
		}
		for (const FInputKeyBinding& Binding : InputComponentStack[Index]->KeyBindings)
		{
			const FKey& Key = Binding.Chord.Key;
			// A binding that a pause holds back does not consume its key, so a component below may
			// still get it.
			if (!ConsumedKeys.Contains(Key) && HasEvent(Key, Binding.KeyEvent) && AreModifiersHeld(Binding.Chord)
				&& (!bGamePaused || Binding.bExecuteWhenPaused))
			{
				KeyCalls.Add(Binding.KeyDelegate);
				if (Binding.bConsumeInput)
				{
					ConsumedHere.Add(Key);
				}
			}
		}
		ConsumedKeys.Append(ConsumedHere);
		if (InputComponentStack[Index]->bBlockInput)
		{
			break;
		}
	}
	for (const FInputActionUnifiedDelegate& Call : KeyCalls)
	{
		Call.Execute();
	}
	for (const TSharedPtr<FInputActionBinding>& Binding : Calls)
	{
		Binding->ActionDelegate.Execute();
	}
}

bool UPlayerInput::IsPressed(const FKey& Key) const
{
	const FKeyState* const State = GetKeyState(Key);
	// bDown follows the events at once, while Value holds for the whole frame and may differ after
	// a quick tap.
	return State && State->bDown;
}

FVector UPlayerInput::GetVectorKeyValue(const FKey& Key) const
{
	if (const FKeyState* State = GetKeyState(Key))
	{
		return State->Value;
	}
	FKey X, Y;
	return FindPairedAxes(Key, X, Y) ? FVector(GetVectorKeyValue(X).X, GetVectorKeyValue(Y).X, 0.0) : FVector::ZeroVector;
}

APlayerController* UPlayerInput::GetOuterAPlayerController() const { return Cast<APlayerController>(GetOuter()); }

void UPlayerInput::PressKey(FName KeyName) { InputTypedKey({ KeyName, IE_Pressed }); }

void UPlayerInput::ReleaseKey(FName KeyName) { InputTypedKey({ KeyName, IE_Released }); }

void UPlayerInput::MoveInputAxis(FName KeyName, float Value) { InputTypedKey({ KeyName, IE_Axis, FVector(Value, 0.0, 0.0) }); }

void UPlayerInput::InputTypedKey(const FInputKeyParams& Params)
{
	const bool bWantsAxis = Params.Event == IE_Axis;
	if (!Params.Key.IsValid() || Params.Key.IsAnalog() != bWantsAxis)
	{
		UE_LOG(LogInput, Warning, TEXT("There is no %s named \"%s\"."), bWantsAxis ? TEXT("axis") : TEXT("key"), *Params.Key.ToString());
		return;
	}
	// Axis values go straight to the controller, as do buttons when no Slate application runs,
	// such as on a dedicated server.
	if (bWantsAxis || !FSlateApplication::IsInitialized())
	{
		GetOuterAPlayerController()->InputKey(Params);
		return;
	}
	// The widgets see a key before the game does.
	FSlateApplication& Slate = FSlateApplication::Get();
	const bool bIsDown = Params.Event == IE_Pressed;
	if (Params.Key.IsMouseButton())
	{
		const FPointerEvent Event(Params.Key);
		bIsDown ? Slate.ProcessMouseButtonDownEvent(Event) : Slate.ProcessMouseButtonUpEvent(Event);
	}
	else
	{
		const FKeyEvent Event(Params.Key);
		bIsDown ? Slate.ProcessKeyDownEvent(Event) : Slate.ProcessKeyUpEvent(Event);
	}
}
