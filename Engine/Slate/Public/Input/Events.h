#pragma once

#include "InputCoreTypes.h"
#include "Events.generated.h"

/** A key that went down or up. */
USTRUCT(BlueprintType)
struct SLATE_API FKeyEvent
{
	GENERATED_BODY()

	FKeyEvent() = default;
	explicit FKeyEvent(const FKey InKey)
		: Key(InKey)
	{}

	FKey GetKey() const { return Key; }

private:
	FKey Key;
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
