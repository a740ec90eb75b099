/*
 * Describes a key combination as plain data that can be edited in the editor and used in
 * Blueprints.
 */
#pragma once

#include "InputCoreTypes.h"
#include "InputChord.generated.h"

/** A key, and the modifier keys that must be held with it. */
USTRUCT(BlueprintType)
struct SLATE_API FInputChord
{
	GENERATED_BODY()

	FInputChord() = default;
	/* Not explicit, so a bare FKey converts to a chord without modifiers. The flags go by
	   position: (Key, false, true) means Ctrl without Shift. */
	FInputChord(const FKey InKey, const bool bInShift = false, const bool bInCtrl = false, const bool bInAlt = false, const bool bInCmd = false)
		: Key(InKey)
		, bShift(bInShift)
		, bCtrl(bInCtrl)
		, bAlt(bInAlt)
		, bCmd(bInCmd)
	{}

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Input)
	FKey Key;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Input)
	bool bShift = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Input)
	bool bCtrl = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Input)
	bool bAlt = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Input)
	bool bCmd = false;
};
