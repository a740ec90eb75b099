/*
 * Implements properties whose value is a script delegate or a list of them. A binding is an object
 * and a function name, and three helpers turn it into text, read it from text or pass it through
 * an archive; the single property uses them once and the multicast property for each entry of its
 * invocation list. Import checks that the object has the function, while loading takes object and
 * name as they come.
 */
#include "PropertyPrivate.h"

#include "Serialization/Archive.h"
#include "UObject/ScriptDelegates.h"

IMPLEMENT_FIELD(FDelegateProperty, TEXT("DelegateProperty"))
IMPLEMENT_FIELD(FMulticastDelegateProperty, TEXT("MulticastDelegateProperty"))
IMPLEMENT_FIELD(FMulticastInlineDelegateProperty, TEXT("MulticastInlineDelegateProperty"))

namespace
{
	/** Reads a binding that is written as Object.Function, or None. */
	const TCHAR* ImportBinding(const TCHAR* Buffer, FScriptDelegate& Delegate, FPropertyTextReader& Reader)
	{
		FString Text;
		const TCHAR* const End = FObjectPropertyBase::ReadObjectPath(Buffer, Text, Reader);
		// The old binding goes first, so each early return below leaves the delegate unbound. End
		// then tells an empty binding from a mistake, for which it is null.
		Delegate.Unbind();
		if (!End || Text.IsEmpty())
		{
			return End;
		}
		int32 Dot;
		UObject* Object = nullptr;
		FName Function;
		// The path of an object may contain dots itself, so the last one separates the function:
		// "Pack.Door.Open" is the function Open of Pack.Door.
		if (Text.FindLastChar('.', Dot))
		{
			const FString Path = Text.Left(Dot);
			Function = FName(*Text.Mid(Dot + 1));
			// The owner's bare name means the owner itself and needs no search. Other paths are
			// looked up among the objects in memory, and nothing is loaded for them.
			Object = Reader.Owner && Path == Reader.Owner->GetName() ? Reader.Owner : StaticFindObject(UObject::StaticClass(), nullptr, *Path);
		}
		else
		{
			Function = FName(*Text);
			// A name without a dot is a function of the owner. Without an owner this fails below.
			Object = Reader.Owner;
		}
		if (!Object || !Object->FindFunction(Function))
		{
			return Reader.Fail(Buffer, TEXT("Object.Function"));
		}
		Delegate.BindUFunction(Object, Function);
		return End;
	}

	void SerializeBinding(FArchive& Ar, FScriptDelegate& Delegate)
	{
		// The locals serve both directions: they are filled from the delegate, passed through the
		// archive and, when loading, bound again.
		UObject* Object = Delegate.GetUObject();
		FName Function = Delegate.GetFunctionName();
		Ar << Object << Function;
		if (Ar.IsLoading())
		{
			Delegate.Unbind();
			// An object that comes back as null leaves the delegate unbound, even if the name was
			// read.
			if (Object && !Function.IsNone())
			{
				Delegate.BindUFunction(Object, Function);
			}
		}
	}

	void ExportBinding(FString& ValueStr, const UObject* Object, FName Function)
	{
		ValueStr += Object ? Object->GetPathName() + TEXT(".") + Function.ToString() : FString(TEXT("None"));
	}
}

FDelegateProperty::FDelegateProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table)
	: FProperty(InOwner, Table)
	, SignatureFunction(Table.Type)
{}

FString FDelegateProperty::GetCPPType() const { return TEXT("FScriptDelegate"); }

bool FDelegateProperty::SameType(const FProperty* Other) const
{
	// Delegates with different signatures are different types, although their values look the same
	// in memory.
	return Super::SameType(Other) && static_cast<const FDelegateProperty*>(Other)->SignatureFunction.Get() == SignatureFunction.Get();
}

int32 FDelegateProperty::GetMinAlignment() const { return alignof(FScriptDelegate); }

void FDelegateProperty::InitializeElement(void* Value) const { ::new (Value) FScriptDelegate(); }

void FDelegateProperty::DestroyElement(void* Value) const { static_cast<FScriptDelegate*>(Value)->~FScriptDelegate(); }

void FDelegateProperty::CopySingleValue(void* Dest, const void* Src) const { *static_cast<FScriptDelegate*>(Dest) = *static_cast<const FScriptDelegate*>(Src); }

bool FDelegateProperty::Identical(const void* A, const void* B, uint32 PortFlags) const
{
	const FScriptDelegate& DelegateA = *static_cast<const FScriptDelegate*>(A);
	// A null B stands for an unbound delegate.
	return B ? DelegateA == *static_cast<const FScriptDelegate*>(B) : !DelegateA.IsBound();
}

void FDelegateProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const { SerializeBinding(Ar, *static_cast<FScriptDelegate*>(Value)); }

const TCHAR* FDelegateProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	return ImportBinding(Buffer, *static_cast<FScriptDelegate*>(Value), Reader);
}

void FDelegateProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	const FScriptDelegate& Delegate = *static_cast<const FScriptDelegate*>(Value);
	ExportBinding(ValueStr, Delegate.GetUObject(), Delegate.GetFunctionName());
}

// ---------------------------------------------------------------------------------------------------------------------

FMulticastDelegateProperty::FMulticastDelegateProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table)
	: FProperty(InOwner, Table)
	, SignatureFunction(Table.Type)
{}

FString FMulticastDelegateProperty::GetCPPType() const { return TEXT("FMulticastScriptDelegate"); }

bool FMulticastDelegateProperty::SameType(const FProperty* Other) const
{
	return Super::SameType(Other) && static_cast<const FMulticastDelegateProperty*>(Other)->SignatureFunction.Get() == SignatureFunction.Get();
}

int32 FMulticastDelegateProperty::GetMinAlignment() const { return alignof(FMulticastScriptDelegate); }

void FMulticastDelegateProperty::InitializeElement(void* Value) const { ::new (Value) FMulticastScriptDelegate(); }

void FMulticastDelegateProperty::DestroyElement(void* Value) const { static_cast<FMulticastScriptDelegate*>(Value)->~FMulticastScriptDelegate(); }

void FMulticastDelegateProperty::CopySingleValue(void* Dest, const void* Src) const
{
	*static_cast<FMulticastScriptDelegate*>(Dest) = *static_cast<const FMulticastScriptDelegate*>(Src);
}

bool FMulticastDelegateProperty::Identical(const void* A, const void* B, uint32 PortFlags) const
{
	const FMulticastScriptDelegate& DelegateA = *static_cast<const FMulticastScriptDelegate*>(A);
	return B ? DelegateA == *static_cast<const FMulticastScriptDelegate*>(B) : !DelegateA.IsBound();
}

void FMulticastDelegateProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const
{
	// The list is used directly, so loading keeps order and duplicates as they are in the data,
	// whereas ImportElement adds each binding once.
	TArray<FScriptDelegate>& Bindings = static_cast<FMulticastScriptDelegate*>(Value)->GetInvocationList();
	int32 Num = Bindings.Num();
	Ar << Num;
	if (Ar.IsLoading())
	{
		Bindings.Reset();
		// The rest of the count is checked against the archive before each entry, so a false count
		// cannot make the list grow far beyond the data.
		for (int32 Index = 0; Index < Num && Ar.CheckCount(Num - Index) && !Ar.IsError(); ++Index)
		{
			// The entry is added before it is read, so one without an object stays in the list as
			// an unbound entry.
			SerializeBinding(Ar, Bindings.AddDefaulted_GetRef());
		}
		return;
	}
	for (FScriptDelegate& Binding : Bindings)
	{
		SerializeBinding(Ar, Binding);
	}
}

const TCHAR* FMulticastDelegateProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	FMulticastScriptDelegate& Delegate = *static_cast<FMulticastScriptDelegate*>(Value);
	Delegate.Clear();
	// Empty text clears the list without a mistake; other text must start with a bracket.
	if (*Buffer != '(')
	{
		return *Buffer ? Reader.Fail(Buffer, TEXT("a list like (Object.Function)")) : Buffer;
	}
	const TCHAR* At = FPropertyTextReader::SkipSpace(Buffer + 1);
	while (*At != ')')
	{
		FScriptDelegate Binding;
		const TCHAR* End = ImportBinding(At, Binding, Reader);
		// None is read without a mistake but binds nothing, so it is not added.
		if (End && Binding.IsBound())
		{
			Delegate.AddUnique(Binding);
		}
		// After a mistake the binding is skipped from its start, and the ones behind it are still
		// read.
		At = FPropertyTextReader::SkipSpace(End ? End : FPropertyTextReader::SkipValue(At));
		if (*At == ',')
		{
			At = FPropertyTextReader::SkipSpace(At + 1);
		}
		else if (*At != ')')
		{
			// The end of the text also arrives here, which keeps the loop from running past it.
			return Reader.Fail(At, TEXT(", or )"));
		}
	}
	return At + 1;
}

void FMulticastDelegateProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	ValueStr.AppendChar('(');
	bool bFirst = true;
	for (const FScriptDelegate& Binding : static_cast<const FMulticastScriptDelegate*>(Value)->GetInvocationList())
	{
		// Entries without an object are left out instead of being written as None. The first entry
		// may be one of them, so bFirst decides about the comma.
		if (Binding.GetUObject())
		{
			if (!bFirst)
			{
				ValueStr.AppendChar(',');
			}
			bFirst = false;
			ExportBinding(ValueStr, Binding.GetUObject(), Binding.GetFunctionName());
		}
	}
	ValueStr.AppendChar(')');
}
