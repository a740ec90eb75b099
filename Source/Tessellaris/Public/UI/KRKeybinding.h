#pragma once

#include "InputCoreTypes.h"
#include "KRKeybinding.generated.h"

/** The kinds of event for which a keybinding names a function. */
enum class EKRKeyHintDelegateType : uint8
{
	Preview,
	KeyDown,
	KeyUp,
	Details,
};

/** Ties a key to functions of a user widget. Each function takes nothing and returns an FEventReply. */
// TODO(UI): the combo key, the variant, the hints and the conditions of a keybinding.
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRKeybinding
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Keybinding" )
	FKey Key;

	UPROPERTY( EditAnywhere, Category = "Keybinding" )
	FName Callback;

	UPROPERTY( EditAnywhere, Category = "Keybinding" )
	FName OnKeyUpCallback;
};
