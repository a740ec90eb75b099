#pragma once

#include "Containers/Array.h"
#include "Containers/ArrayView.h"

struct FFrame;

/** Knows which events of content run on the calling thread. */
struct COREUOBJECT_API FBlueprintContextTracker
{
	/** Returns the tracker of the calling thread. */
	static FBlueprintContextTracker& Get();

	/** Returns the events that are running, the innermost last. Each frame names the event and its object. */
	TConstArrayView<const FFrame*> GetCurrentScriptStack() const { return ScriptStack; }

private:
	friend class UFunction;

	TArray<const FFrame*, TInlineAllocator<8>> ScriptStack;
};
