/*
 * An on-screen keyboard reads a widget's text, hint, keyboard type and options through this
 * interface, and writes text and selection back with a value that tells cancelled, accepted and
 * updated input apart.
 */
#pragma once

#include "CoreMinimal.h"

enum EKeyboardType
{
	Keyboard_Default,
	Keyboard_Number,
	Keyboard_Web,
	Keyboard_Email,
	Keyboard_Password,
	Keyboard_AlphaNumeric,
};

enum class ETextEntryType : uint8
{
	TextEntryCanceled,
	TextEntryAccepted,
	TextEntryUpdated,
};

struct FVirtualKeyboardOptions
{};

/** A widget that the on-screen keyboard writes into. */
class IVirtualKeyboardEntry
{
public:
	virtual ~IVirtualKeyboardEntry() = default;

	virtual void SetTextFromVirtualKeyboard(const FText& InNewText, ETextEntryType TextEntryType) = 0;
	virtual void SetSelectionFromVirtualKeyboard(int InSelStart, int InSelEnd) = 0;
	virtual FText GetText() const = 0;
	/* Unless overridden, this returns false and leaves both outputs unwritten, so check the result
	   before reading them. */
	virtual bool GetSelection(int& OutSelStart, int& OutSelEnd) { return false; }
	virtual FText GetHintText() const = 0;
	virtual EKeyboardType GetVirtualKeyboardType() const = 0;
	virtual FVirtualKeyboardOptions GetVirtualKeyboardOptions() const = 0;
	virtual bool IsMultilineEntry() const = 0;
};
