#pragma once

#include "Engine/DataAsset.h"
#include "InputActionValue.h"
#include "InputTriggers.h"
#include "InputAction.generated.h"

class UInputModifier;

/** How the values of several keys make the value of one action. */
UENUM()
enum class EInputActionAccumulationBehavior : uint8
{
	TakeHighestAbsoluteValue,
	/** Adds the values, so that opposite keys cancel each other. */
	Cumulative
};

/** Something that a player can do, such as jumping. Mapping contexts give it keys, and input components give it handlers. */
UCLASS(BlueprintType)
class ENHANCEDINPUT_API UInputAction : public UDataAsset
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Action)
	bool bTriggerWhenPaused = false;

	/** Takes the action's keys from the contexts of lower priority. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Action)
	bool bConsumeInput = true;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Action)
	EInputActionValueType ValueType = EInputActionValueType::Boolean;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Action)
	EInputActionAccumulationBehavior AccumulationBehavior = EInputActionAccumulationBehavior::TakeHighestAbsoluteValue;

	/** These two work on the value that all keys of the action make together. */
	UPROPERTY(EditAnywhere, Instanced, BlueprintReadWrite, Category=Action)
	TArray<TObjectPtr<UInputTrigger>> Triggers;

	UPROPERTY(EditAnywhere, Instanced, BlueprintReadWrite, Category=Action)
	TArray<TObjectPtr<UInputModifier>> Modifiers;
};

/** The state of an action for one player. */
USTRUCT(BlueprintType)
struct ENHANCEDINPUT_API FInputActionInstance
{
	GENERATED_BODY()

	const UInputAction* GetSourceAction() const { return SourceAction; }
	/** Returns the event of this frame. An action that starts and triggers in the same frame answers Triggered. */
	ETriggerEvent GetTriggerEvent() const { return TriggerEvent; }
	/** Returns zero unless the action is triggered in this frame. */
	FInputActionValue GetValue() const
	{
		return TriggerEvent == ETriggerEvent::Triggered ? Value : FInputActionValue(Value.GetValueType(), FVector::ZeroVector);
	}
	/** Returns the seconds since the action started. Both times are still readable when the action completes. */
	float GetElapsedTime() const { return ElapsedProcessedTime; }
	/** Returns the seconds for which the action has been triggered since it started. */
	float GetTriggeredTime() const { return ElapsedTriggeredTime; }

private:
	friend class UEnhancedPlayerInput;

	/** Moves on to the next frame, in which the action has this state. */
	void Advance(ETriggerState NewState, float DeltaTime);
	bool HasEvent(ETriggerEvent Event) const
	{
		return Event == ETriggerEvent::Started ? bHasJustStarted : Event == TriggerEvent && Event != ETriggerEvent::None;
	}

	UPROPERTY()
	TObjectPtr<const UInputAction> SourceAction;

	/** The player's copies of the action's triggers. */
	UPROPERTY()
	TArray<TObjectPtr<UInputTrigger>> Triggers;

	FInputActionValue Value;
	float ElapsedProcessedTime = 0.f;
	float ElapsedTriggeredTime = 0.f;
	ETriggerState State = ETriggerState::None;
	ETriggerEvent TriggerEvent = ETriggerEvent::None;
	bool bHasJustStarted = false;
	bool bHasTriggered = false;
};
