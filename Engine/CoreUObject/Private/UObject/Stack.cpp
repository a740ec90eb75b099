/*
 * Walks through the parameter block of a call and reports script errors. Step takes the property
 * under the NextParameter cursor, moves the cursor on, and records the property and the address of
 * its value in Locals, with a copy to Result if one is given. The cursor only moves forwards, so a
 * caller has to take the parameters in the order of the list.
 */
#include "UObject/Stack.h"

#include "Blueprint/BlueprintExceptionInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(Stack)

DEFINE_LOG_CATEGORY_STATIC(LogScript, Log, All);

void FFrame::Step(void* Result)
{
	MostRecentProperty = nullptr;
	MostRecentPropertyAddress = nullptr;
	if (!NextParameter)
	{
		return;
	}
	FProperty* const Parameter = *NextParameter;
	++NextParameter;
	void* const Value = Parameter->ContainerPtrToValuePtr<void>(Locals);
	const FStructProperty* const StructParameter = CastField<FStructProperty>(Parameter);
	if (StructParameter && StructParameter->Struct == FWildcardArgument::StaticStruct())
	{
		// The argument names the real property and its address. Result stays untouched, so the
		// caller must use MostRecentProperty and MostRecentPropertyAddress.
		const FWildcardArgument& Argument = *static_cast<const FWildcardArgument*>(Value);
		MostRecentProperty = Argument.Property;
		MostRecentPropertyAddress = static_cast<uint8*>(Argument.Address);
		return;
	}
	MostRecentProperty = Parameter;
	MostRecentPropertyAddress = static_cast<uint8*>(Value);
	if (Result)
	{
		Parameter->CopyCompleteValue(Result, Value);
	}
}

void* FFrame::GetReturnValue() const
{
	const FProperty* const Return = Node->GetReturnProperty();
	return Return ? Return->ContainerPtrToValuePtr<void>(Locals) : nullptr;
}

FBlueprintCoreDelegates::FOnScriptDebuggingEvent FBlueprintCoreDelegates::OnScriptException;

void FBlueprintCoreDelegates::ThrowScriptException(const UObject* ActiveObject, FFrame& StackFrame, const FBlueprintExceptionInfo& Info)
{
	UE_LOG(LogScript, Warning, TEXT("%s: %s"), *GetNameSafe(StackFrame.Node), *Info.GetDescription().ToString());
	OnScriptException.Broadcast(ActiveObject, StackFrame, Info);
}
