/*
 * Evaluates input actions once per frame and calls the handlers bound to them.
 * EvaluateInputDelegates first applies a pending rebuild, then evaluates each known action from
 * its injection and its active mappings, and finally calls the bindings whose events occurred.
 * Evaluating a mapping may evaluate the actions of its chord first, so the frame's set of visited
 * actions keeps each action to one evaluation. Active mappings and action instances hold their own
 * trigger copies, whose progress survives a rebuild when the mapping is unchanged.
 */
#include "EnhancedPlayerInput.h"

#include "Engine/LocalPlayer.h"
#include "EnhancedInputComponent.h"
#include "EnhancedInputSubsystems.h"
#include "GameFramework/PlayerController.h"
#include "InputMappingContext.h"
#include "InputModifiers.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(EnhancedPlayerInput)

static FVector ApplyInputModifiers(const TArray<TObjectPtr<UInputModifier>>& Modifiers, FVector Value)
{
	// The order of the array matters, because each modifier works on the result of the one before.
	// Empty entries are skipped.
	for (const UInputModifier* Modifier : Modifiers)
	{
		Value = Modifier ? Modifier->Modify(Value) : Value;
	}
	return Value;
}

static FVector AccumulateInput(const UInputAction& Action, const FVector& A, const FVector& B)
{
	if (Action.AccumulationBehavior == EInputActionAccumulationBehavior::Cumulative)
	{
		return A + B;
	}
	// Each axis keeps the value that is farther from zero, and A wins a tie. For 0.5 and -1 the
	// result is -1, where the cumulative behaviour gives -0.5.
	const auto Stronger = [](double X, double Y) { return FMath::Abs(X) >= FMath::Abs(Y) ? X : Y; };
	return FVector(Stronger(A.X, B.X), Stronger(A.Y, B.Y), Stronger(A.Z, B.Z));
}

bool FActiveKeyMapping::HasSameChord(const FActiveKeyMapping& Other) const
{
	// Equal counts and one-way containment prove equal sets only because MakeActiveMapping adds no
	// action twice. Order does not matter.
	return Chord.Num() == Other.Chord.Num() && !Chord.ContainsByPredicate([&Other](const UInputAction* Action) { return !Other.Chord.Contains(Action); });
}

bool FActiveKeyMapping::TakesKeyFrom(const FActiveKeyMapping& Other) const
{
	// A mapping without a chord takes the key from all chords below it, but a chord takes it only
	// from the same chord. So K above removes Ctrl + K below, while Ctrl + K above leaves a plain
	// K in place.
	return Priority > Other.Priority && Key == Other.Key && Source.Action->bConsumeInput && (Chord.IsEmpty() || HasSameChord(Other));
}

bool UEnhancedPlayerInput::IsKeyHandledByAction(FKey Key) const
{
	return Super::IsKeyHandledByAction(Key) || ActiveMappings.ContainsByPredicate([&Key](const FActiveKeyMapping& Mapping) { return Mapping.Key == Key; });
}

TArray<FEnhancedActionKeyMapping> UEnhancedPlayerInput::GetEnhancedActionMappings() const
{
	TArray<FEnhancedActionKeyMapping> Mappings;
	for (const FActiveKeyMapping& Active : ActiveMappings)
	{
		Mappings.Add(Active.Source);
		Mappings.Last().Key = Active.Key;
	}
	return Mappings;
}

// ---------------------------------------------------------------------------------------------------------------------
// Changes

void UEnhancedPlayerInput::Inject(const UInputAction* Action, const FInputActionValue& Value, bool bIsContinuous)
{
	if (Action)
	{
		// Evaluation walks the action instances, so an action that no mapping uses needs one
		// before its injection can have an effect.
		AddActionInstance(Action);
		Injections.Add(Action, FInjection{ Value.Get<FVector>(), bIsContinuous });
	}
}

void UEnhancedPlayerInput::RememberHeldKeys()
{
	for (const TPair<FKey, FKeyState>& Entry : GetKeyStateMap())
	{
		// A tap that no frame has seen yet counts as held.
		if (!Entry.Key.IsAnalog() && !Entry.Value.RawValue.IsZero())
		{
			// The press is stored, not just the key, so that the next press of the same key works
			// again.
			PressesToIgnore.Add(Entry.Key, Entry.Value.LastPress);
		}
	}
}

void UEnhancedPlayerInput::ReplaceMappings(TArray<FActiveKeyMapping> NewMappings)
{
	if (PendingRebuild == EInputMappingRebuildType::RebuildWithFlush)
	{
		// With no old mappings left to match, each new one starts with fresh triggers.
		ActiveMappings.Reset();
	}
	for (FActiveKeyMapping& New : NewMappings)
	{
		const int32 OldIndex = ActiveMappings.IndexOfByPredicate(
			[&New](const FActiveKeyMapping& Old) { return Old.Key == New.Key && Old.Source == New.Source && Old.HasSameChord(New); });
		if (OldIndex != INDEX_NONE)
		{
			// An unchanged mapping takes over its running triggers, so a rebuild does not restart
			// a half-finished hold.
			New.Triggers = MoveTemp(ActiveMappings[OldIndex].Triggers);
			New.IgnoredPress = ActiveMappings[OldIndex].IgnoredPress;
			// The triggers have been moved out, so a second identical mapping must not match this
			// entry again.
			ActiveMappings.RemoveAt(OldIndex);
		}
		else
		{
			New.Triggers = CopyTriggers(New.Source.Triggers);
			New.IgnoredPress = PressesToIgnore.FindRef(New.Key);
			// Nothing here removes an instance. An action that loses its last mapping is still
			// evaluated, with a zero value, and can end properly.
			AddActionInstance(New.Source.Action);
		}
	}
	ActiveMappings = MoveTemp(NewMappings);
	PressesToIgnore.Reset();
	PendingRebuild = EInputMappingRebuildType::None;
}

void UEnhancedPlayerInput::AddActionInstance(const UInputAction* Action)
{
	if (!ActionInstanceData.Contains(Action))
	{
		FInputActionInstance& Instance = ActionInstanceData.Add(Action);
		Instance.SourceAction = Action;
		Instance.Triggers = CopyTriggers(Action->Triggers);
	}
}

TArray<TObjectPtr<UInputTrigger>> UEnhancedPlayerInput::CopyTriggers(const TArray<TObjectPtr<UInputTrigger>>& Triggers)
{
	TArray<TObjectPtr<UInputTrigger>> Copies;
	for (UInputTrigger* Trigger : Triggers)
	{
		// CanUseKey enforces chords through Mapping.Chord instead. A mapping whose only trigger is
		// a chord therefore counts as having no triggers.
		if (Trigger && !Trigger->IsA<UInputTriggerChordAction>())
		{
			// The original serves as the template, so the copy has its settings, but timing and
			// last value are kept apart for each user.
			Copies.Add(NewObject<UInputTrigger>(this, Trigger->GetClass(), NAME_None, RF_Transient, Trigger));
		}
	}
	return Copies;
}

// ---------------------------------------------------------------------------------------------------------------------
// A frame

void UEnhancedPlayerInput::EvaluateInputDelegates(const TArray<UInputComponent*>& InputComponentStack, const float DeltaTime, const bool bGamePaused)
{
	if (auto* Subsystem = ULocalPlayer::GetSubsystem<UEnhancedInputLocalPlayerSubsystem>(GetOuterAPlayerController()->GetLocalPlayer()))
	{
		// This must come before the loop below, because a rebuild can add entries to the map that
		// the loop walks.
		Subsystem->RebuildControlMappings();
	}

	FFrameEvaluation Frame{ DeltaTime, bGamePaused, {} };
	for (auto& Entry : ActionInstanceData)
	{
		if (Entry.Value.SourceAction)
		{
			EvaluateAction(Entry.Value, Frame);
		}
	}
	for (auto It = Injections.CreateIterator(); It; ++It)
	{
		if (!It.Value().bIsContinuous)
		{
			// One-frame injections go after all actions have read them but before the handlers
			// run, so a value that a handler injects lasts into the next evaluation.
			It.RemoveCurrent();
		}
	}
	CallBindings(InputComponentStack);
	Super::EvaluateInputDelegates(InputComponentStack, DeltaTime, bGamePaused);
}

void UEnhancedPlayerInput::EvaluateAction(FInputActionInstance& Instance, FFrameEvaluation& Frame)
{
	const UInputAction& Action = *Instance.SourceAction;
	if (Frame.VisitedActions.Contains(&Action))
	{
		return;
	}
	// The mark is set before any chord is followed, so actions that are chords of each other
	// cannot recurse forever.
	Frame.VisitedActions.Add(&Action);

	const bool bIsPaused = Frame.bGamePaused && !Action.bTriggerWhenPaused;
	// A paused action ignores its injection and its keys but is still evaluated, so its state can
	// fall back.
	const FInjection* const Injection = bIsPaused ? nullptr : Injections.Find(&Action);
	FVector Value = Injection ? Injection->Value : FVector::ZeroVector;
	// An injected value passes over the triggers of the mappings, but not those of the action.
	ETriggerState MappingState = Value.IsZero() ? ETriggerState::None : ETriggerState::Triggered;
	bool bHasMappingTriggers = false;
	for (FActiveKeyMapping& Mapping : ActiveMappings)
	{
		if (Mapping.Source.Action == &Action)
		{
			const FVector KeyValue = EvaluateMapping(Mapping, Frame);
			Value = AccumulateInput(Action, Value, KeyValue);
			// The mappings are alternatives, so the furthest state among them counts.
			MappingState = FMath::Max(MappingState, EvaluateTriggers(Mapping.Triggers, KeyValue, Frame.DeltaTime));
			bHasMappingTriggers |= !Mapping.Triggers.IsEmpty();
		}
	}
	Instance.Value = FInputActionValue(Action.ValueType, ApplyInputModifiers(Action.Modifiers, Value));

	// Where both the action and its mappings have triggers, both must agree.
	ETriggerState State = EvaluateTriggers(Instance.Triggers, Instance.Value, Frame.DeltaTime);
	if (bHasMappingTriggers)
	{
		// If the mappings have reached Triggered but the action's own triggers are only Ongoing,
		// the result is Ongoing.
		State = Instance.Triggers.IsEmpty() ? MappingState : FMath::Min(State, MappingState);
	}
	Instance.Advance(State, Frame.DeltaTime);
}

FVector UEnhancedPlayerInput::EvaluateMapping(FActiveKeyMapping& Mapping, FFrameEvaluation& Frame)
{
	const FVector KeyValue = GetVectorKeyValue(Mapping.Key);
	if (KeyValue.IsZero())
	{
		return FVector::ZeroVector;
	}

	const auto IsLongerHeldChord = [&](const FActiveKeyMapping& Other)
	{
		// An action that shares its key with the lower contexts does not lose it to them. So Shift stays a modifier while Ctrl + Shift is a chord.
		const bool bOnlySharesKey = Mapping.Priority > Other.Priority && !Mapping.Source.Action->bConsumeInput;
		// With K and Ctrl + K both mapped, K gives way while Ctrl is held, even if its context has
		// the higher priority, unless the exception above applies.
		return Other.Key == Mapping.Key && Other.Chord.Num() > Mapping.Chord.Num() && !bOnlySharesKey && CanUseKey(Other, Frame);
	};
	const bool bIsPaused = Frame.bGamePaused && !Mapping.Source.Action->bTriggerWhenPaused;
	if (!bIsPaused && CanUseKey(Mapping, Frame) && !ActiveMappings.ContainsByPredicate(IsLongerHeldChord))
	{
		return ApplyInputModifiers(Mapping.Source.Modifiers, KeyValue);
	}
	if (!Mapping.Key.IsAnalog())
	{
		// A press that was refused once stays refused until the key is pressed again. So letting
		// go of Ctrl while K is still down does not fire the plain K mapping.
		Mapping.IgnoredPress = GetKeyState(Mapping.Key)->LastSeenPress;
	}
	return FVector::ZeroVector;
}

bool UEnhancedPlayerInput::CanUseKey(const FActiveKeyMapping& Mapping, FFrameEvaluation& Frame)
{
	if (!Mapping.Key.IsAnalog() && Mapping.IgnoredPress == GetKeyState(Mapping.Key)->LastSeenPress)
	{
		return false;
	}
	for (const UInputAction* ChordAction : Mapping.Chord)
	{
		FInputActionInstance* const Instance = ChordAction ? ActionInstanceData.Find(ChordAction) : nullptr;
		if (Instance)
		{
			// The chord action is evaluated now, so its state belongs to this frame whatever the
			// order of the map. If it was already visited, this returns at once.
			EvaluateAction(*Instance, Frame);
		}
		if (!Instance || Instance->State != ETriggerState::Triggered)
		{
			return false;
		}
	}
	return true;
}

ETriggerState UEnhancedPlayerInput::EvaluateTriggers(const TArray<TObjectPtr<UInputTrigger>>& Triggers, const FInputActionValue& Value, float DeltaTime) const
{
	ETriggerState State = Triggers.IsEmpty() && Value.IsNonZero() ? ETriggerState::Triggered : ETriggerState::None;
	for (UInputTrigger* Trigger : Triggers)
	{
		// No trigger is skipped once another has fired, since each must see every frame to keep
		// its timing. LastValue is set afterwards, so UpdateState can still compare with the
		// previous value.
		State = FMath::Max(State, Trigger->UpdateState(this, Value, DeltaTime));
		Trigger->LastValue = Value;
	}
	return State;
}

void UEnhancedPlayerInput::CallBindings(const TArray<UInputComponent*>& InputComponentStack) const
{
	struct FCall
	{
		const UEnhancedInputComponent* Component;
		TSharedPtr<FEnhancedInputActionEventBinding> Binding;
		FInputActionInstance Instance;
	};

	// The calls are collected first, because a handler may change bindings, contexts and the stack.
	TArray<FCall> Calls;
	// The last component is the top of the stack, and its handlers run first.
	for (int32 Index = InputComponentStack.Num() - 1; Index >= 0; --Index)
	{
		if (const UEnhancedInputComponent* Component = Cast<UEnhancedInputComponent>(InputComponentStack[Index]))
		{
			for (const TSharedPtr<FEnhancedInputActionEventBinding>& Binding : Component->GetActionEventBindings())
			{
				const FInputActionInstance* const Instance = FindActionInstanceData(Binding->GetAction());
				if (Instance && Instance->HasEvent(Binding->GetTriggerEvent()))
				{
					// The instance is copied, so a handler gets the state of this evaluation even
					// if an earlier handler changes the original.
					Calls.Add(FCall{ Component, Binding, *Instance });
				}
			}
		}
		// A blocking component has its own bindings collected before it cuts off those below. This
		// holds for components of other classes too.
		if (InputComponentStack[Index]->bBlockInput)
		{
			break;
		}
	}

	for (const FCall& Call : Calls)
	{
		// An earlier handler may have destroyed the component or removed the binding, and such a
		// call is dropped.
		if (IsValid(Call.Component) && Call.Component->GetActionEventBindings().Contains(Call.Binding))
		{
			Call.Binding->Execute(Call.Instance);
		}
	}
}
