#pragma once

#include "CoreMinimal.h"

class UObject;
struct FFrame;

namespace EBlueprintExceptionType
{
	/** What has gone wrong in a script. */
	enum Type
	{
		AccessViolation,
		NonFatalError,
	};
}

/** An error that a function reports to the script that has called it. */
struct FBlueprintExceptionInfo
{
	FBlueprintExceptionInfo(EBlueprintExceptionType::Type InEventType, const FText& InDescription)
		: EventType(InEventType)
		, Description(InDescription)
	{}

	EBlueprintExceptionType::Type GetType() const { return EventType; }
	const FText& GetDescription() const { return Description; }

private:
	EBlueprintExceptionType::Type EventType;
	FText Description;
};

struct COREUOBJECT_API FBlueprintCoreDelegates
{
	DECLARE_MULTICAST_DELEGATE_ThreeParams(FOnScriptDebuggingEvent, const UObject*, const FFrame&, const FBlueprintExceptionInfo&);
	static FOnScriptDebuggingEvent OnScriptException;

	/** Reports the error. The function that has found it returns an empty result, and the script goes on. */
	static void ThrowScriptException(const UObject* ActiveObject, FFrame& StackFrame, const FBlueprintExceptionInfo& Info);
};
