#pragma once

#include "InputActionValue.h"
#include "UObject/Object.h"
#include "InputTriggers.generated.h"

class UEnhancedPlayerInput;
class UInputAction;

/** What a trigger, or an action as a whole, makes of its input in one frame. The states are ordered. */
UENUM(BlueprintType)
enum class ETriggerState : uint8
{
	None,
	Ongoing,
	Triggered
};

/** The events of an action that a handler can be bound to. */
UENUM(BlueprintType)
enum class ETriggerEvent : uint8
{
	None = 0,
	/** Raised in each frame in which the action is triggered. */
	Triggered = 1,
	/** Raised when the action leaves the state None, also if it is triggered in the same frame. */
	Started = 2,
	/** Raised in the later frames in which the action is ongoing. */
	Ongoing = 4,
	/** Raised when the action returns to None without having been triggered. */
	Canceled = 8,
	/** Raised when the action returns to None after it has been triggered. */
	Completed = 16
};

/**
 * Decides from a value when an action is triggered. Of several triggers, the one with the highest state counts; without any, an action is triggered
 * while its value is not zero. Each player works on copies of the triggers, so they may keep state.
 */
UCLASS(Abstract, Blueprintable, EditInlineNew)
class ENHANCEDINPUT_API UInputTrigger : public UObject
{
	GENERATED_BODY()

public:
	bool IsActuated(const FInputActionValue& ForValue) const { return ForValue.GetMagnitude() >= ActuationThreshold; }
	/** Returns the state for this frame. */
	virtual ETriggerState UpdateState(const UEnhancedPlayerInput* PlayerInput, FInputActionValue ModifiedValue, float DeltaTime)
	{
		return IsActuated(ModifiedValue) ? ETriggerState::Triggered : ETriggerState::None;
	}
	/** Returns a text for debugging, or an empty one if there is nothing to tell. */
	virtual FString GetDebugState() const { return FString(); }

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Trigger Settings")
	float ActuationThreshold = 0.5f;

	/** The value of the previous frame. */
	FInputActionValue LastValue;
};

/** Triggers once at the press. On its own, it completes the action in the next frame. */
UCLASS()
class ENHANCEDINPUT_API UInputTriggerPressed : public UInputTrigger
{
	GENERATED_BODY()

public:
	virtual ETriggerState UpdateState(const UEnhancedPlayerInput* PlayerInput, FInputActionValue ModifiedValue, float DeltaTime) override;
};

/** Is ongoing while the input is held, and triggers once at the release. */
UCLASS()
class ENHANCEDINPUT_API UInputTriggerReleased : public UInputTrigger
{
	GENERATED_BODY()

public:
	virtual ETriggerState UpdateState(const UEnhancedPlayerInput* PlayerInput, FInputActionValue ModifiedValue, float DeltaTime) override;
};

/** Triggers once at the press and is ongoing while the input is held, so that the action completes at the release. */
UCLASS()
class ENHANCEDINPUT_API UInputTriggerButton : public UInputTrigger
{
	GENERATED_BODY()

public:
	virtual ETriggerState UpdateState(const UEnhancedPlayerInput* PlayerInput, FInputActionValue ModifiedValue, float DeltaTime) override;
};

/** Triggers once the input has been held for a time. An earlier release cancels the action. */
UCLASS()
class ENHANCEDINPUT_API UInputTriggerHold : public UInputTrigger
{
	GENERATED_BODY()

public:
	virtual ETriggerState UpdateState(const UEnhancedPlayerInput* PlayerInput, FInputActionValue ModifiedValue, float DeltaTime) override;
	virtual FString GetDebugState() const override { return HeldDuration > 0.f ? FString::Printf(TEXT("Held:%.2f"), HeldDuration) : FString(); }

	/** In seconds. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Trigger Settings")
	float HoldTimeThreshold = 1.f;

	/** Triggers in one frame only, and not in each frame until the release. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Trigger Settings")
	bool bIsOneShot = false;

private:
	float HeldDuration = 0.f;
};

/**
 * Makes a key mapping a chord: it counts only while another action is triggered. The player input evaluates chords itself, before the other triggers.
 * Of the mappings of one key whose chords are held, only those with the longest chord get the key.
 */
UCLASS()
class ENHANCEDINPUT_API UInputTriggerChordAction : public UInputTrigger
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Trigger Settings")
	TObjectPtr<const UInputAction> ChordAction;
};
