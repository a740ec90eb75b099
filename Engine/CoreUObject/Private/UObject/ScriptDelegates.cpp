/*
 * Delegates that store an object and a function name, and look the function up whenever they are
 * called. Binding checks nothing; a delegate whose object or function cannot be found is simply
 * not called. The multicast version keeps a list of them, which it clears of compactable entries
 * when delegates are added or removed, and calls them in list order.
 */
#include "UObject/ScriptDelegates.h"

#include "Misc/AssertionMacros.h"
#include "UObject/Class.h"
#include "UObject/Object.h"

void FScriptDelegate::BindUFunction(UObject* InObject, const FName& InFunctionName)
{
	Object = InObject;
	FunctionName = InFunctionName;
}

bool FScriptDelegate::IsBound() const
{
	const UObject* Target = FunctionName.IsNone() ? nullptr : Object.Get();
	return Target && Target->FindFunction(FunctionName);
}

FString FScriptDelegate::ToString() const
{
	const UObject* Target = Object.Get();
	return Target ? Target->GetPathName() + TEXT(".") + FunctionName.ToString() : FString(TEXT("<Unbound>"));
}

// Returns false, without a call, if the object is gone or has no such function. Parameters goes to
// ProcessEvent as it is, so its layout must match the function.
bool FScriptDelegate::Process(void* Parameters) const
{
	UObject* Target = Object.Get();
	UFunction* Function = Target ? Target->FindFunction(FunctionName) : nullptr;
	if (!Function)
	{
		return false;
	}
	Target->ProcessEvent(Function, Parameters);
	return true;
}

bool FMulticastScriptDelegate::IsBound() const
{
	return InvocationList.ContainsByPredicate([](const FScriptDelegate& Delegate) { return Delegate.IsBound(); });
}

bool FMulticastScriptDelegate::Contains(const UObject* Object, FName FunctionName) const
{
	return InvocationList.ContainsByPredicate(
		[&](const FScriptDelegate& Delegate) { return Delegate.GetFunctionName() == FunctionName && Delegate.IsBoundToObject(Object); });
}

void FMulticastScriptDelegate::Add(const FScriptDelegate& Delegate)
{
	// The ensure yields its condition, so an unbound delegate is reported and left out of the
	// list.
	if (ensureMsgf(Delegate.IsBound(), TEXT("%s.%s is not a reflected function, so the delegate will never call it"), *GetPathNameSafe(Delegate.GetUObject()),
			*Delegate.GetFunctionName().ToString()))
	{
		Compact();
		InvocationList.Add(Delegate);
	}
}

void FMulticastScriptDelegate::AddUnique(const FScriptDelegate& Delegate)
{
	// A delegate already in the list is skipped before Add can check whether it is bound.
	if (!InvocationList.Contains(Delegate))
	{
		Add(Delegate);
	}
}

void FMulticastScriptDelegate::Remove(const FScriptDelegate& Delegate)
{
	InvocationList.RemoveSingle(Delegate);
	Compact();
}

void FMulticastScriptDelegate::Remove(const UObject* Object, FName FunctionName)
{
	// Builds an equal delegate to search for. The cast only satisfies BindUFunction; the object is
	// not changed.
	FScriptDelegate Delegate;
	Delegate.BindUFunction(const_cast<UObject*>(Object), FunctionName);
	Remove(Delegate);
}

void FMulticastScriptDelegate::RemoveAll(const UObject* Object)
{
	// Compares even unreachable objects, so an object can still remove its delegates while it is
	// being collected.
	InvocationList.RemoveAll(
		[Object](const FScriptDelegate& Delegate) { return Delegate.IsCompactable() || Delegate.GetUObjectEvenIfUnreachable() == Object; });
}

void FMulticastScriptDelegate::Compact()
{
	InvocationList.RemoveAll([](const FScriptDelegate& Delegate) { return Delegate.IsCompactable(); });
}

FString FMulticastScriptDelegate::ToString() const
{
	FString Result = TEXT("[");
	for (const FScriptDelegate& Delegate : InvocationList)
	{
		// A length above 1 means that an entry already follows the opening bracket.
		Result += Result.Len() > 1 ? TEXT(", ") : TEXT("");
		Result += Delegate.ToString();
	}
	return Result + TEXT("]");
}

void FMulticastScriptDelegate::Process(void* Parameters) const
{
	// The functions may change the list or destroy its owner, so it is copied.
	const TArray<FScriptDelegate, TInlineAllocator<4>> Listeners(InvocationList);
	// A delegate that an earlier listener removes is still called in this round, and one that it
	// adds is not. Process looks the object up again, so those whose object has gone meanwhile are
	// skipped.
	for (const FScriptDelegate& Delegate : Listeners)
	{
		Delegate.Process(Parameters);
	}
}

FName ScriptDelegateDetail::FunctionName(const TCHAR* MethodText)
{
	const FString Text(MethodText);
	// Takes what follows the last colons: &AActor::OnHit gives OnHit. Text without colons is used
	// whole.
	const int32 Colons = Text.Find(TEXT("::"), ESearchCase::CaseSensitive, ESearchDir::FromEnd);
	return FName(*Text.Mid(Colons == INDEX_NONE ? 0 : Colons + 2).TrimStartAndEnd());
}
