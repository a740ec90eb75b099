#pragma once

#include "InputCoreTypes.h"
#include "Types/SlateEnums.h"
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

/** Why a user's focus moves. */
USTRUCT(BlueprintType)
struct SLATE_API FFocusEvent
{
	GENERATED_BODY()

	FFocusEvent() = default;
	FFocusEvent(const EFocusCause InCause, uint32 InUserIndex)
		: UserIndex(InUserIndex)
		, Cause(InCause)
	{}

	EFocusCause GetCause() const { return Cause; }
	uint32 GetUser() const { return UserIndex; }

private:
	uint32 UserIndex = 0;
	EFocusCause Cause = EFocusCause::SetDirectly;
};

/** A key that went down or up. */
USTRUCT(BlueprintType)
struct SLATE_API FKeyEvent
{
	GENERATED_BODY()

	FKeyEvent() = default;
	explicit FKeyEvent(
		const FKey InKey, const FModifierKeysState& InModifierKeys = FModifierKeysState(), const uint32 InUserIndex = 0, const bool bInIsRepeat = false)
		: Key(InKey)
		, ModifierKeys(InModifierKeys)
		, UserIndex(InUserIndex)
		, bIsRepeat(bInIsRepeat)
	{}

	FKey GetKey() const { return Key; }
	const FModifierKeysState& GetModifierKeys() const { return ModifierKeys; }
	bool IsShiftDown() const { return ModifierKeys.IsShiftDown(); }
	bool IsControlDown() const { return ModifierKeys.IsControlDown(); }
	bool IsAltDown() const { return ModifierKeys.IsAltDown(); }
	uint32 GetUserIndex() const { return UserIndex; }
	/** Returns whether the key was already held, and the keyboard repeats it. */
	bool IsRepeat() const { return bIsRepeat; }

private:
	FKey Key;
	FModifierKeysState ModifierKeys;
	uint32 UserIndex = 0;
	bool bIsRepeat = false;
};

/** A character that the player has typed. */
USTRUCT(BlueprintType)
struct SLATE_API FCharacterEvent
{
	GENERATED_BODY()

	FCharacterEvent() = default;
	explicit FCharacterEvent(const TCHAR InCharacter, const uint32 InUserIndex = 0)
		: Character(InCharacter)
		, UserIndex(InUserIndex)
	{}

	TCHAR GetCharacter() const { return Character; }
	uint32 GetUserIndex() const { return UserIndex; }

private:
	TCHAR Character = 0;
	uint32 UserIndex = 0;
};

/** A key that would move the focus. */
USTRUCT(BlueprintType)
struct SLATE_API FNavigationEvent
{
	GENERATED_BODY()

	FNavigationEvent() = default;
	FNavigationEvent(EUINavigation InNavigationType, uint32 InUserIndex)
		: NavigationType(InNavigationType)
		, UserIndex(InUserIndex)
	{}

	EUINavigation GetNavigationType() const { return NavigationType; }
	uint32 GetUserIndex() const { return UserIndex; }

private:
	EUINavigation NavigationType = EUINavigation::Invalid;
	uint32 UserIndex = 0;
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
USTRUCT(BlueprintType)
struct SLATE_API FPointerEvent
{
	GENERATED_BODY()

	FPointerEvent() = default;
	explicit FPointerEvent(const FKey InEffectingButton)
		: EffectingButton(InEffectingButton)
	{}

	FKey GetEffectingButton() const { return EffectingButton; }
	uint32 GetUserIndex() const { return 0; }

private:
	FKey EffectingButton;
};
