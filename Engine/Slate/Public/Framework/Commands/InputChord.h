#pragma once

#include "InputCoreTypes.h"
#include "InputChord.generated.h"

/** A key, and the modifier keys that are held with it. */
USTRUCT(BlueprintType)
struct FInputChord
{
	GENERATED_BODY()

	FInputChord() = default;
	FInputChord(const FKey InKey)
		: Key(InKey)
	{}
	FInputChord(const FKey InKey, const bool bInShift, const bool bInCtrl, const bool bInAlt, const bool bInCmd)
		: Key(InKey)
		, bShift(bInShift)
		, bCtrl(bInCtrl)
		, bAlt(bInAlt)
		, bCmd(bInCmd)
	{}

	friend bool operator==(const FInputChord& A, const FInputChord& B) = default;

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
