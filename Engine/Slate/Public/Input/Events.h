#pragma once

#include "InputCoreTypes.h"
#include "Events.generated.h"

/** The modifier keys that were down at an event. It does not keep which of the left and the right key it was, nor the caps lock. */
class FModifierKeysState
{
public:
	FModifierKeysState() = default;
	FModifierKeysState(bool bLeftShift, bool bRightShift, bool bLeftControl, bool bRightControl, bool bLeftAlt, bool bRightAlt, bool bLeftCommand,
		bool bRightCommand, bool bAreCapsLocked)
		: bShift(bLeftShift || bRightShift)
		, bControl(bLeftControl || bRightControl)
		, bAlt(bLeftAlt || bRightAlt)
		, bCommand(bLeftCommand || bRightCommand)
	{}

	bool IsShiftDown() const { return bShift; }
	bool IsControlDown() const { return bControl; }
	bool IsAltDown() const { return bAlt; }
	bool IsCommandDown() const { return bCommand; }

private:
	bool bShift = false;
	bool bControl = false;
	bool bAlt = false;
	bool bCommand = false;
};

/** A key that went down or up. */
USTRUCT(BlueprintType)
struct SLATE_API FKeyEvent
{
	GENERATED_BODY()

	FKeyEvent() = default;
	explicit FKeyEvent(const FKey InKey, const FModifierKeysState& InModifierKeys = FModifierKeysState())
		: Key(InKey)
		, ModifierKeys(InModifierKeys)
	{}

	FKey GetKey() const { return Key; }
	const FModifierKeysState& GetModifierKeys() const { return ModifierKeys; }

private:
	FKey Key;
	FModifierKeysState ModifierKeys;
};

/** A stick or trigger of a gamepad that has moved. */
struct FAnalogInputEvent : FKeyEvent
{
	FAnalogInputEvent(const FKey InKey, float InAnalogValue)
		: FKeyEvent(InKey)
		, AnalogValue(InAnalogValue)
	{}

	float GetAnalogValue() const { return AnalogValue; }

private:
	float AnalogValue;
};

/** A mouse button that went down or up. */
struct FPointerEvent
{
	FPointerEvent() = default;
	explicit FPointerEvent(const FKey InEffectingButton)
		: EffectingButton(InEffectingButton)
	{}

	FKey GetEffectingButton() const { return EffectingButton; }

private:
	FKey EffectingButton;
};
