/*
 * Turns the applied mapping contexts and the player's own keys into the list of active key
 * mappings. Adding or removing a context or a player key only marks a rebuild as pending on the
 * player input. RebuildControlMappings, which runs before the next evaluation or at once on
 * request, sorts the contexts by priority, resolves each mapping and hands the result to
 * ReplaceMappings. Contexts and injections live in the player input, so those calls do nothing
 * while there is none; player keys live in the user settings.
 */
#include "EnhancedInputSubsystems.h"

#include "Engine/LocalPlayer.h"
#include "EnhancedPlayerInput.h"
#include "GameFramework/PlayerController.h"
#include "InputMappingContext.h"
#include "UserSettings/EnhancedInputUserSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(EnhancedInputSubsystems)

void UEnhancedInputLocalPlayerSubsystem::Initialize(FSubsystemCollectionBase& Collection)
{
	Super::Initialize(Collection);
	UserSettings = NewObject<UEnhancedInputUserSettings>(this);
}

UEnhancedPlayerInput* UEnhancedInputLocalPlayerSubsystem::GetPlayerInput() const
{
	const APlayerController* const Controller = GetLocalPlayer()->PlayerController;
	// The result is null while the player has no controller, and also when the controller uses
	// another class of player input.
	return Controller ? Cast<UEnhancedPlayerInput>(Controller->PlayerInput) : nullptr;
}

void IEnhancedInputSubsystemInterface::AddMappingContext(const UInputMappingContext* MappingContext, int32 Priority, const FModifyContextOptions& Options)
{
	UEnhancedPlayerInput* const Input = GetPlayerInput();
	if (!Input || !MappingContext)
	{
		return;
	}
	// A context that is already applied gets the new priority instead of a second entry.
	Input->AppliedInputContexts.Add(MappingContext, Priority);
	if (Options.bNotifyUserSettings)
	{
		// MapPlayerKey accepts only names that occur in a registered context.
		GetUserSettings()->RegisterInputMappingContext(MappingContext);
	}
	RequestRebuildControlMappings(Options);
}

void IEnhancedInputSubsystemInterface::RemoveMappingContext(const UInputMappingContext* MappingContext, const FModifyContextOptions& Options)
{
	UEnhancedPlayerInput* const Input = GetPlayerInput();
	// Removing a context that was not applied changes nothing, so it costs no rebuild.
	if (Input && Input->AppliedInputContexts.Remove(MappingContext) > 0)
	{
		RequestRebuildControlMappings(Options);
	}
}

bool IEnhancedInputSubsystemInterface::HasMappingContext(const UInputMappingContext* MappingContext) const
{
	int32 Priority = 0;
	return HasMappingContext(MappingContext, Priority);
}

bool IEnhancedInputSubsystemInterface::HasMappingContext(const UInputMappingContext* MappingContext, int32& OutFoundPriority) const
{
	const UEnhancedPlayerInput* const Input = GetPlayerInput();
	const int32* const Priority = Input ? Input->AppliedInputContexts.Find(MappingContext) : nullptr;
	// A context may itself have a priority equal to INDEX_NONE, so only the return value tells
	// whether it was found.
	OutFoundPriority = Priority ? *Priority : INDEX_NONE;
	return Priority != nullptr;
}

void IEnhancedInputSubsystemInterface::AddPlayerMappedKey(const FName MappingName, const FKey NewKey, const FModifyContextOptions& Options)
{
	GetUserSettings()->PlayerMappedKeys.Add(MappingName, NewKey);
	RequestRebuildControlMappings(Options);
}

void IEnhancedInputSubsystemInterface::RemoveAllPlayerMappedKeys(const FModifyContextOptions& Options)
{
	GetUserSettings()->PlayerMappedKeys.Reset();
	RequestRebuildControlMappings(Options);
}

void IEnhancedInputSubsystemInterface::QVT_AddPlayerMappedChordedActions(
	const FName MappingName, const TArray<TWeakObjectPtr<const UInputAction>>& ChordedActions)
{
	// This requests no rebuild: the chord takes effect when something else causes one.
	PlayerMappedChordedActions.Add(MappingName, ChordedActions);
}

void IEnhancedInputSubsystemInterface::InjectInputForAction(const UInputAction* Action, FInputActionValue RawValue)
{
	if (UEnhancedPlayerInput* Input = GetPlayerInput())
	{
		Input->Inject(Action, RawValue, false);
	}
}

void IEnhancedInputSubsystemInterface::StartContinuousInputInjectionForAction(const UInputAction* Action, FInputActionValue RawValue)
{
	if (UEnhancedPlayerInput* Input = GetPlayerInput())
	{
		// The value is applied in each frame until StopContinuousInputInjectionForAction, while
		// InjectInputForAction lasts for one evaluation.
		Input->Inject(Action, RawValue, true);
	}
}

void IEnhancedInputSubsystemInterface::StopContinuousInputInjectionForAction(const UInputAction* Action)
{
	if (UEnhancedPlayerInput* Input = GetPlayerInput())
	{
		Input->Injections.Remove(Action);
	}
}

void IEnhancedInputSubsystemInterface::RequestRebuildControlMappings(const FModifyContextOptions& Options, EInputMappingRebuildType RebuildType)
{
	UEnhancedPlayerInput* const Input = GetPlayerInput();
	if (!Input)
	{
		return;
	}
	// The higher request wins, so several changes share one rebuild, and a later request cannot
	// lower a pending one.
	Input->PendingRebuild = FMath::Max(Input->PendingRebuild, RebuildType);
	if (Options.bIgnoreAllPressedKeysUntilRelease)
	{
		// This must precede the rebuild, because ReplaceMappings uses up and clears the remembered
		// presses.
		Input->RememberHeldKeys();
	}
	if (Options.bForceImmediately)
	{
		RebuildControlMappings();
	}
}

FActiveKeyMapping IEnhancedInputSubsystemInterface::MakeActiveMapping(const FEnhancedActionKeyMapping& Default) const
{
	// A gamepad mapping gets no name here, so neither player keys nor player chords change it.
	const FName Name = Default.Key.IsGamepadKey() ? FName() : Default.GetMappingName();
	const FKey* const PlayerKey = Name.IsNone() ? nullptr : GetUserSettings()->PlayerMappedKeys.Find(Name);
	const TArray<TWeakObjectPtr<const UInputAction>>* const PlayerChord = Name.IsNone() ? nullptr : PlayerMappedChordedActions.Find(Name);

	FActiveKeyMapping Active;
	Active.Source = Default;
	Active.Key = PlayerKey ? *PlayerKey : Default.Key;
	for (const TArray<TObjectPtr<UInputTrigger>>* Triggers : { &Default.Triggers, &Default.Action->Triggers })
	{
		for (const UInputTrigger* Trigger : *Triggers)
		{
			const UInputTriggerChordAction* const Chord = Cast<UInputTriggerChordAction>(Trigger);
			// A player's chord replaces the default modifier actions but keeps other chord
			// actions. If Ctrl is such a modifier and the default is Ctrl + K, an empty player
			// chord leaves K alone.
			if (Chord && Chord->ChordAction && !(PlayerChord && QVT_ChordModifierActions.Contains(Chord->ChordAction.Get())))
			{
				Active.Chord.AddUnique(Chord->ChordAction);
			}
		}
	}
	for (int32 Index = 0; PlayerChord && Index < PlayerChord->Num(); ++Index)
	{
		// An action that no longer exists goes in as null. CanUseKey then refuses the mapping,
		// rather than letting it fire without its modifier.
		Active.Chord.AddUnique((*PlayerChord)[Index].Get());
	}
	return Active;
}

TArray<FKey> IEnhancedInputSubsystemInterface::QueryKeysMappedToAction(const UInputAction* Action) const
{
	TArray<FKey> Keys;
	const UEnhancedPlayerInput* const Input = GetPlayerInput();
	for (const FEnhancedActionKeyMapping& Mapping : Input ? Input->GetEnhancedActionMappings() : TArray<FEnhancedActionKeyMapping>())
	{
		if (Action && Mapping.Action == Action)
		{
			Keys.AddUnique(Mapping.Key);
		}
	}
	return Keys;
}

void IEnhancedInputSubsystemInterface::RebuildControlMappings()
{
	UEnhancedPlayerInput* const Input = GetPlayerInput();
	if (!Input || Input->PendingRebuild == EInputMappingRebuildType::None)
	{
		return;
	}

	using FAppliedContext = TPair<TObjectPtr<const UInputMappingContext>, int32>;
	TArray<FAppliedContext> Contexts;
	for (const FAppliedContext& Context : Input->AppliedInputContexts)
	{
		Contexts.Add(Context);
	}
	// Higher priorities come first, so that a mapping is compared with those that may take its
	// key. Contexts of equal priority keep their order.
	Contexts.StableSort([](const FAppliedContext& A, const FAppliedContext& B) { return A.Value > B.Value; });

	TArray<FActiveKeyMapping> Mappings;
	for (const FAppliedContext& Context : Contexts)
	{
		if (!Context.Key)
		{
			continue;
		}
		for (const FEnhancedActionKeyMapping& Default : Context.Key->GetMappings())
		{
			if (!Default.Action)
			{
				continue;
			}
			FActiveKeyMapping Active = MakeActiveMapping(Default);
			Active.Priority = Context.Value;
			// An invalid player key leaves the mapping out. TakesKeyFrom needs a strictly higher
			// priority, so mappings of one context can share a key. With priorities 2 and 1 on the
			// same key, a consuming action without a chord at 2 drops the mapping at 1.
			if (Active.Key.IsValid() && !Mappings.ContainsByPredicate([&Active](const FActiveKeyMapping& Earlier) { return Earlier.TakesKeyFrom(Active); }))
			{
				Mappings.Add(MoveTemp(Active));
			}
		}
	}
	Input->ReplaceMappings(MoveTemp(Mappings));
	ControlMappingsRebuiltThisFrame();
}
