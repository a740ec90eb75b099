#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineBaseTypes.h"
#include "InputCoreTypes.h"
#include "UObject/Object.h"
#include "PlayerInput.generated.h"

class APlayerController;
class UInputComponent;

ENGINE_API DECLARE_LOG_CATEGORY_EXTERN(LogInput, Log, All);

/** One event of a key or an axis. */
struct FInputKeyParams
{
	FKey Key;
	EInputEvent Event = IE_Pressed;
	/** For an axis: the movement of the mouse, or the position of a stick or trigger. */
	FVector Delta = FVector::ZeroVector;
	int32 NumSamples = 0;
	float DeltaTime = 1.f / 60.f;
};

/** What the player input knows of one key. */
struct FKeyState
{
	/** The value as the events have left it. A button stays at 1 after its release until a frame has seen the press. */
	FVector RawValue = FVector::ZeroVector;
	/** The value for the current frame, after sensitivity and smoothing. */
	FVector Value = FVector::ZeroVector;
	/** What Value was in the last frame. */
	FVector LastValue = FVector::ZeroVector;
	/** The world's real time at the last press or release, in seconds. */
	float LastUpDownTransitionTime = 0.f;
	/** Follows the events at once. */
	bool bDown = false;
	/** What bDown was at the end of the last frame. */
	bool bDownPrevious = false;
	uint8 SampleCountAccumulator = 0;
	/** The presses are numbered from 1: these are the latest one, and the latest one that a frame has seen. */
	uint32 LastPress = 0;
	uint32 LastSeenPress = 0;
	/** Whether the keyboard has repeated the key since the last frame. */
	bool bIsRepeated = false;
	/** Whether the latest press was the second one of a double click. */
	bool bIsDoubleClick = false;
};

/** Binds a named action to a key, without enhanced input. */
USTRUCT(BlueprintType)
struct ENGINE_API FInputActionKeyMapping
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Input")
	FName ActionName;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Input")
	bool bShift = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Input")
	bool bCtrl = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Input")
	bool bAlt = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Input")
	bool bCmd = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Input")
	FKey Key;
};

/** How the raw values of an axis are scaled. */
USTRUCT()
struct ENGINE_API FInputAxisProperties
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category="Input")
	float Sensitivity = 1.f;
};

/** The properties of the axis with this key name. */
USTRUCT()
struct ENGINE_API FInputAxisConfigEntry
{
	GENERATED_BODY()

	UPROPERTY(VisibleAnywhere, Category="Input")
	FName AxisKeyName;

	UPROPERTY(EditAnywhere, Category="Input")
	FInputAxisProperties AxisProperties;
};

/**
 * Keeps the state of a local player's keys, and turns it into values once a frame.
 *
 * A button that is pressed and released between two frames is down for one frame, and one that is released and pressed again is up for one frame.
 */
UCLASS(Within=PlayerController, config=Input, transient)
class ENGINE_API UPlayerInput : public UObject
{
	GENERATED_BODY()

public:
	/** Records an event for the next frame. Returns false if the key is not valid. */
	virtual bool InputKey(const FInputKeyParams& Params);
	/** Releases all keys and centres all axes. */
	virtual void FlushPressedKeys();
	/** Computes the values of this frame and calls the bindings of the components. The last component is the top of the stack. */
	virtual void ProcessInputStack(const TArray<UInputComponent*>& InputComponentStack, const float DeltaTime, const bool bGamePaused);
	/** Spreads a movement of the mouse over this frame and the next, and resets the sample count. Index is 0 for X and 1 for Y. */
	virtual float SmoothMouse(float aMouse, uint8& SampleCount, int32 Index);

	bool IsPressed(const FKey& Key) const;
	/** Returns whether an action is mapped to the key. */
	virtual bool IsKeyHandledByAction(FKey Key) const;
	/** Returns null for a key that has had no event. */
	const FKeyState* GetKeyState(const FKey& Key) const { return KeyStateMap.Find(Key); }
	FKeyState* GetKeyState(const FKey& Key) { return KeyStateMap.Find(Key); }
	/** Returns the value of a key or axis in the current frame. */
	FVector GetVectorKeyValue(const FKey& Key) const;
	APlayerController* GetOuterAPlayerController() const;

	/** Return 1 for an axis that is not configured. */
	float GetMouseSensitivityX() const;
	float GetMouseSensitivityY() const;
	void SetMouseSensitivity(float SensitivityX, float SensitivityY);

	/** These console commands stand in for devices, as in "PressKey W" or "MoveInputAxis MouseX 10". */
	UFUNCTION(Exec)
	void PressKey(FName KeyName);
	UFUNCTION(Exec)
	void ReleaseKey(FName KeyName);
	UFUNCTION(Exec)
	void MoveInputAxis(FName KeyName, float Value);

	UPROPERTY(config)
	TArray<FInputAxisConfigEntry> AxisConfig;

	UPROPERTY(config)
	TArray<FInputActionKeyMapping> ActionMappings;

protected:
	/** Calls the bindings of the components. The keys already have their values for the frame. This version handles the named actions only. */
	virtual void EvaluateInputDelegates(const TArray<UInputComponent*>& InputComponentStack, const float DeltaTime, const bool bGamePaused);

	const TMap<FKey, FKeyState>& GetKeyStateMap() const { return KeyStateMap; }

private:
	void SetKeyDown(FKeyState& State, bool bDown) const;
	void EvaluateAxis(const FKey& Key, FKeyState& State);
	void InputTypedKey(const FInputKeyParams& Params);

	TMap<FKey, FKeyState> KeyStateMap;
	/** The movement that SmoothMouse has held back for the next frame. */
	float DelayedMouseMovement[2] = {};
};
