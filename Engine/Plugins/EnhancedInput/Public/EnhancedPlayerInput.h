#pragma once

#include "EnhancedActionKeyMapping.h"
#include "EnhancedInputSubsystemInterface.h"
#include "GameFramework/PlayerInput.h"
#include "InputAction.h"
#include "EnhancedPlayerInput.generated.h"

class UInputMappingContext;

/** A mapping of an applied context, with the key and the chord that it has for this player. */
USTRUCT()
struct FActiveKeyMapping
{
	GENERATED_BODY()

	bool HasSameChord(const FActiveKeyMapping& Other) const;
	/** Returns whether this mapping keeps the other one from getting its key. */
	bool TakesKeyFrom(const FActiveKeyMapping& Other) const;

	/** The mapping as its context has it. */
	UPROPERTY()
	FEnhancedActionKeyMapping Source;

	/** The player's copies of the mapping's triggers. */
	UPROPERTY()
	TArray<TObjectPtr<UInputTrigger>> Triggers;

	/** The actions that must be triggered for the key to count. */
	UPROPERTY()
	TArray<TObjectPtr<const UInputAction>> Chord;

	FKey Key;
	int32 Priority = 0;
	/** The number of the button's press that this mapping ignores; 0 for none. */
	uint32 IgnoredPress = 0;
};

/**
 * Converts keys into the events of input actions, and calls the handlers of the enhanced input components.
 *
 * If a mapping could not use a button when it was pressed, or has lost it since, it cannot use it until the button is released. So releasing a modifier
 * first does not trigger the action of the plain key. If a mapping is removed while its key is held, its action ends as if the key had been released.
 */
UCLASS(config=Input, transient)
class ENHANCEDINPUT_API UEnhancedPlayerInput : public UPlayerInput
{
	GENERATED_BODY()

public:
	/** Returns null for an action that has never been mapped or injected. */
	const FInputActionInstance* FindActionInstanceData(const UInputAction* ForAction) const { return ActionInstanceData.Find(ForAction); }
	virtual bool IsKeyHandledByAction(FKey Key) const override;

protected:
	/** Returns the mappings in effect, with the player's keys, from the highest priority to the lowest. */
	TArray<FEnhancedActionKeyMapping> GetEnhancedActionMappings() const;

	virtual void EvaluateInputDelegates(const TArray<UInputComponent*>& InputComponentStack, const float DeltaTime, const bool bGamePaused) override;

private:
	friend class IEnhancedInputSubsystemInterface;

	/** What the evaluation of one frame has to remember. */
	struct FFrameEvaluation
	{
		float DeltaTime;
		bool bGamePaused;
		TSet<const UInputAction*> VisitedActions;
	};

	struct FInjection
	{
		FVector Value;
		bool bIsContinuous;
	};

	void Inject(const UInputAction* Action, const FInputActionValue& Value, bool bIsContinuous);
	void RememberHeldKeys();
	/** Ends the pending rebuild with these mappings. */
	void ReplaceMappings(TArray<FActiveKeyMapping> NewMappings);
	void AddActionInstance(const UInputAction* Action);
	TArray<TObjectPtr<UInputTrigger>> CopyTriggers(const TArray<TObjectPtr<UInputTrigger>>& Triggers);

	/** Advances the action to this frame, unless that has been done. */
	void EvaluateAction(FInputActionInstance& Instance, FFrameEvaluation& Frame);
	/** Returns the value that the mapping gets of its key, after the mapping's modifiers. */
	FVector EvaluateMapping(FActiveKeyMapping& Mapping, FFrameEvaluation& Frame);
	/** Returns whether the mapping's chord is held and the mapping does not ignore the current press. */
	bool CanUseKey(const FActiveKeyMapping& Mapping, FFrameEvaluation& Frame);
	ETriggerState EvaluateTriggers(const TArray<TObjectPtr<UInputTrigger>>& Triggers, const FInputActionValue& Value, float DeltaTime) const;
	void CallBindings(const TArray<UInputComponent*>& InputComponentStack) const;

	/** The priority of each context. */
	UPROPERTY(Transient)
	TMap<TObjectPtr<const UInputMappingContext>, int32> AppliedInputContexts;

	UPROPERTY(Transient)
	TArray<FActiveKeyMapping> ActiveMappings;

	UPROPERTY(Transient)
	TMap<TObjectPtr<const UInputAction>, FInputActionInstance> ActionInstanceData;

	TMap<const UInputAction*, FInjection> Injections;
	/** The press of each button that was held when the pending rebuild was requested. */
	TMap<FKey, uint32> PressesToIgnore;
	EInputMappingRebuildType PendingRebuild = EInputMappingRebuildType::None;
};
