#pragma once

#include "UObject/Class.h"
#include "UObject/UnrealType.h"
#include "Stack.generated.h"

/** The argument of a parameter that takes a value of any structure. Whoever calls such a function by reflection fills in both. */
USTRUCT()
struct COREUOBJECT_API FWildcardArgument
{
	GENERATED_BODY()

	FProperty* Property = nullptr;
	void* Address = nullptr;
};

/** The arguments of one call, for a function that reads them itself. There is no script machine behind it. */
struct COREUOBJECT_API FFrame
{
	FFrame(UObject* InObject, UFunction* InNode, void* InLocals)
		: Node(InNode)
		, Object(InObject)
		, Locals(static_cast<uint8*>(InLocals))
		, NextParameter(InNode)
	{}

	/** Reads the next argument, and copies its value to the result unless that is null. A wildcard is never copied. */
	template<class PropertyType> void StepCompiledIn(void* Result) { Step(Result); }

	/** Returns the place for the function's result, or null if it has none. */
	void* GetReturnValue() const;

	UFunction* Node;
	UObject* Object;
	uint8* Locals;

	/** The property and the value of the argument that was read last. Null if the caller has not given them. */
	FProperty* MostRecentProperty = nullptr;
	uint8* MostRecentPropertyAddress = nullptr;

private:
	void Step(void* Result);

	TFieldIterator<FProperty> NextParameter;
};
