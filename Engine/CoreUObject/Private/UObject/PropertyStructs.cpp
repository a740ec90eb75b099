#include "PropertyPrivate.h"

#include "HAL/UnrealMemory.h"
#include "Serialization/Archive.h"
#include "UObject/PropertyTag.h"
#include "UObject/ReferenceSchema.h"

IMPLEMENT_FIELD(FStructProperty, TEXT("StructProperty"))

ICppStructOps::~ICppStructOps() = default;

// ---------------------------------------------------------------------------------------------------------------------
// Members as text

const TCHAR* ImportMembers(const TCHAR* Buffer, const UStruct* Type, void* Container, FPropertyTextReader& Reader)
{
	if (*Buffer != '(' || Reader.IsTooDeep())
	{
		return Reader.Fail(Buffer, FString(TEXT("the members of ")) + Type->GetName() + TEXT(", like (A=1,B=2)"));
	}
	const FPropertyTextReader::FBrackets Brackets(Reader);
	const TCHAR* At = FPropertyTextReader::SkipSpace(Buffer + 1);
	while (*At != ')')
	{
		FString Name;
		const TCHAR* End = FPropertyTextReader::SkipSpace(FPropertyTextReader::ReadIdentifier(At, Name));
		int32 Index = 0;
		if (*End == '[' || *End == '(')
		{
			const TCHAR Close = *End == '[' ? ']' : ')';
			for (++End; FChar::IsDigit(*End) && Index < 100000; ++End)
			{
				Index = Index * 10 + (*End - '0');
			}
			End = *End == Close ? FPropertyTextReader::SkipSpace(End + 1) : At;
		}
		if (Name.IsEmpty() || *End != '=')
		{
			return Reader.Fail(At, TEXT("Member="));
		}
		End = FPropertyTextReader::SkipSpace(End + 1);

		const FProperty* const Property = Type->FindPropertyByName(FName(*Name, FNAME_Find));
		if (!Property || Index >= Property->ArrayDim)
		{
			Reader.Warn(FString::Printf(TEXT("%s has no member '%s'"), *Type->GetName(), *Name));
			End = FPropertyTextReader::SkipValue(End);
		}
		else
		{
			FPropertyTextReader::FScope Scope(Reader, Property->GetFName());
			const TCHAR* const ValueEnd = Property->ImportElement(End, Property->ContainerPtrToValuePtr<void>(Container, Index), Reader);
			End = FPropertyTextReader::SkipSpace(ValueEnd ? ValueEnd : FPropertyTextReader::SkipValue(End));
			if (!ValueEnd && !*End)
			{
				return nullptr; // the rest belongs to the same error
			}
		}

		if (*End == ',')
		{
			At = FPropertyTextReader::SkipSpace(End + 1);
		}
		else if (*End == ')')
		{
			At = End;
		}
		else
		{
			return Reader.Fail(End, TEXT(", or )"));
		}
	}
	return At + 1;
}

void ExportMembers(
	FString& ValueStr, const UStruct* Type, const void* Container, const void* Defaults, UObject* Parent, int32 PortFlags, UObject* ExportRootScope)
{
	ValueStr.AppendChar('(');
	bool bFirst = true;
	for (const FProperty* Property = Type->PropertyLink; Property; Property = Property->PropertyLinkNext)
	{
		if (Property->HasAnyPropertyFlags(CPF_Deprecated | CPF_TextExportTransient) || ((PortFlags & PPF_Copy) && Property->HasAnyPropertyFlags(CPF_Transient)))
		{
			continue;
		}
		for (int32 Index = 0; Index < Property->ArrayDim; ++Index)
		{
			if (Defaults && Property->Identical_InContainer(Container, Defaults, Index, PortFlags))
			{
				continue;
			}
			if (!bFirst)
			{
				ValueStr.AppendChar(',');
			}
			bFirst = false;
			ValueStr += Property->GetName();
			if (Property->ArrayDim > 1)
			{
				ValueStr += FString::Printf(TEXT("[%d]"), Index);
			}
			ValueStr.AppendChar('=');
			Property->ExportElement(ValueStr, Property->ContainerPtrToValuePtr<void>(Container, Index),
				Defaults ? Property->ContainerPtrToValuePtr<void>(Defaults, Index) : nullptr, Parent, PortFlags | PPF_Delimited, ExportRootScope);
		}
	}
	ValueStr.AppendChar(')');
}

// ---------------------------------------------------------------------------------------------------------------------
// Values of structures

void UScriptStruct::CopyScriptStruct(void* Dest, const void* Src, int32 ArrayDim) const
{
	if (Dest == Src)
	{
		return;
	}
	if (StructFlags & STRUCT_IsPlainOldData)
	{
		FMemory::Memcpy(Dest, Src, SIZE_T(GetStructureSize()) * ArrayDim);
		return;
	}
	if (CppStructOps && CppStructOps->Copy(Dest, Src, ArrayDim))
	{
		return;
	}
	const int32 Stride = GetStructureSize();
	for (int32 Index = 0; Index < ArrayDim; ++Index)
	{
		for (const FProperty* Property = PropertyLink; Property; Property = Property->PropertyLinkNext)
		{
			Property->CopyCompleteValue_InContainer(static_cast<uint8*>(Dest) + Index * Stride, static_cast<const uint8*>(Src) + Index * Stride);
		}
	}
}

void UScriptStruct::ClearScriptStruct(void* Dest, int32 ArrayDim) const
{
	DestroyStruct(Dest, ArrayDim);
	FMemory::Memzero(Dest, SIZE_T(GetStructureSize()) * ArrayDim);
	InitializeStruct(Dest, ArrayDim);
}

bool UScriptStruct::CompareScriptStruct(const void* A, const void* B, uint32 PortFlags) const
{
	bool bResult = false;
	if (CppStructOps && CppStructOps->Identical(A, B, PortFlags, bResult))
	{
		return bResult;
	}
	// Nothing can be compared, so the values count as different. If they counted as equal, data could be lost.
	if (!PropertyLink)
	{
		return false;
	}
	for (const FProperty* Property = PropertyLink; Property; Property = Property->PropertyLinkNext)
	{
		for (int32 Index = 0; Index < Property->ArrayDim; ++Index)
		{
			if (!Property->Identical_InContainer(A, B, Index, PortFlags))
			{
				return false;
			}
		}
	}
	return true;
}

uint32 UScriptStruct::GetStructTypeHash(const void* Src) const
{
	if (CppStructOps && CppStructOps->HasGetTypeHash())
	{
		return CppStructOps->GetStructTypeHash(Src);
	}
	uint32 Hash = 0;
	for (const FProperty* Property = PropertyLink; Property; Property = Property->PropertyLinkNext)
	{
		for (int32 Index = 0; Index < Property->ArrayDim; ++Index)
		{
			Hash = HashCombine(Hash, Property->GetValueTypeHash(Property->ContainerPtrToValuePtr<void>(Src, Index)));
		}
	}
	return Hash;
}

void UScriptStruct::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const
{
	bool bDone = CppStructOps && CppStructOps->HasSerializer() && CppStructOps->Serialize(Ar, Value);
	if (!bDone)
	{
		if ((Ar.IsLoading() || Ar.IsSaving()) && !Ar.WantBinaryPropertySerialization() && !(StructFlags & STRUCT_Immutable))
		{
			SerializeTaggedProperties(Ar, static_cast<uint8*>(Value), const_cast<UScriptStruct*>(this), static_cast<uint8*>(const_cast<void*>(Defaults)));
		}
		else
		{
			SerializeBin(Ar, Value);
		}
	}
	if (CppStructOps && CppStructOps->HasPostSerialize())
	{
		CppStructOps->PostSerialize(Ar, Value);
	}
}

const TCHAR* UScriptStruct::ImportText(const TCHAR* Buffer, void* Value, UObject* OwnerObject, int32 PortFlags, FOutputDevice* ErrorText,
	const FString& StructName, bool bAllowNativeOverride) const
{
	FPropertyTextReader Reader(OwnerObject, PortFlags, ErrorText);
	FPropertyTextReader::FScope Scope(Reader, FName(*StructName));
	Buffer = FPropertyTextReader::SkipSpace(Buffer);
	if (bAllowNativeOverride && CppStructOps && CppStructOps->HasImportTextItem())
	{
		const TCHAR* At = Buffer;
		if (CppStructOps->ImportTextItem(At, Value, PortFlags, OwnerObject, ErrorText))
		{
			return At;
		}
	}
	const TCHAR* const End = ImportMembers(Buffer, this, Value, Reader);
	return Reader.GetNumMistakes() == 0 ? End : nullptr;
}

void UScriptStruct::ExportText(FString& ValueStr, const void* Value, const void* Defaults, UObject* OwnerObject, int32 PortFlags, UObject* ExportRootScope,
	bool bAllowNativeOverride) const
{
	if (!bAllowNativeOverride || !CppStructOps || !CppStructOps->ExportTextItem(ValueStr, Value, Defaults, OwnerObject, PortFlags, ExportRootScope))
	{
		// Callers pass the value itself as its defaults to get all members. Compared with itself, no member would differ.
		ExportMembers(ValueStr, this, Value, Defaults == Value ? nullptr : Defaults, OwnerObject, PortFlags, ExportRootScope);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Properties that are structures

FStructProperty::FStructProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table)
	: FProperty(InOwner, Table)
	, Struct(Table.Type)
{}

FString FStructProperty::GetCPPType() const { return Struct->GetStructCPPName(); }

bool FStructProperty::SameType(const FProperty* Other) const
{
	return Super::SameType(Other) && static_cast<const FStructProperty*>(Other)->Struct.Get() == Struct.Get();
}

int32 FStructProperty::GetMinAlignment() const { return Struct->GetMinAlignment(); }

void FStructProperty::InitializeElement(void* Value) const { Struct->InitializeStruct(Value); }

void FStructProperty::DestroyElement(void* Value) const { Struct->DestroyStruct(Value); }

void FStructProperty::CopySingleValue(void* Dest, const void* Src) const { Struct->CopyScriptStruct(Dest, Src); }

void FStructProperty::ClearElement(void* Value) const { Struct->ClearScriptStruct(Value); }

bool FStructProperty::Identical(const void* A, const void* B, uint32 PortFlags) const
{
	if (B)
	{
		return Struct->CompareScriptStruct(A, B, PortFlags);
	}
	const FPropertyTempValue Default(this);
	return Struct->CompareScriptStruct(A, Default.Get(), PortFlags);
}

bool FStructProperty::HasValueTypeHash() const { return true; }

uint32 FStructProperty::GetValueTypeHash(const void* Value) const { return Struct->GetStructTypeHash(Value); }

void FStructProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const { Struct->SerializeItem(Ar, Value, Defaults); }

bool FStructProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const
{
	bool bSuccess = true;
	ICppStructOps* const Ops = Struct->GetCppStructOps();
	if (Ops && Ops->HasNetSerializer())
	{
		const bool bResolved = Ops->NetSerialize(Ar, Map, bSuccess, Data);
		if (!bSuccess)
		{
			Ar.SetError();
		}
		return bResolved;
	}
	bool bResolved = true;
	for (const FProperty* Property = Struct->PropertyLink; Property; Property = Property->PropertyLinkNext)
	{
		for (int32 Index = 0; Index < Property->ArrayDim && !Property->HasAnyPropertyFlags(CPF_RepSkip); ++Index)
		{
			bResolved &= Property->NetSerializeItem(Ar, Map, Property->ContainerPtrToValuePtr<void>(Data, Index), nullptr);
		}
	}
	return bResolved;
}

bool FStructProperty::SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const
{
	ICppStructOps* const Ops = Struct->GetCppStructOps();
	return Ops && Ops->HasSerializeFromMismatchedTag() && Ops->SerializeFromMismatchedTag(Tag, Ar, Value);
}

const TCHAR* FStructProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	ICppStructOps* const Ops = Struct->GetCppStructOps();
	if (Ops && Ops->HasImportTextItem())
	{
		const TCHAR* At = Buffer;
		if (Ops->ImportTextItem(At, Value, Reader.PortFlags, Reader.Owner, nullptr))
		{
			return At;
		}
		if (*Buffer != '(')
		{
			return Reader.Fail(Buffer, TEXT("a ") + Struct->GetName());
		}
	}
	return ImportMembers(Buffer, Struct, Value, Reader);
}

void FStructProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	Struct->ExportText(ValueStr, Value, DefaultValue, Parent, PortFlags, ExportRootScope);
}

void FStructProperty::AppendReferences(FReferenceSchema& Schema, int32 Offset) const { Schema.AddMembers(Struct, Offset); }

bool FStructProperty::ContainsObjectReference() const { return !FReferenceSchema::Of(Struct).IsEmpty(); }

bool FStructProperty::ContainsInstancedObjectProperty() const
{
	// A struct may contain itself through a container. It is then skipped, because it adds nothing new.
	static thread_local TArray<const UScriptStruct*> Visiting;
	const UScriptStruct* const Type = Struct;
	if (Visiting.Contains(Type))
	{
		return false;
	}
	Visiting.Push(Type);
	bool bResult = false;
	for (const FProperty* Property = Type->PropertyLink; Property && !bResult; Property = Property->PropertyLinkNext)
	{
		bResult = Property->ContainsInstancedObjectProperty();
	}
	Visiting.Pop();
	return bResult;
}

void FStructProperty::InstanceSubobjects(void* Data, const void* DefaultData, UObject* InOwner, FObjectInstancingGraph* InstanceGraph) const
{
	for (int32 Index = 0; Index < ArrayDim; ++Index)
	{
		uint8* const Value = static_cast<uint8*>(Data) + Index * ElementSize;
		const uint8* const Default = DefaultData ? static_cast<const uint8*>(DefaultData) + Index * ElementSize : nullptr;
		for (const FProperty* Property = Struct->PropertyLink; Property; Property = Property->PropertyLinkNext)
		{
			Property->InstanceSubobjects(
				Property->ContainerPtrToValuePtr<void>(Value), Default ? Property->ContainerPtrToValuePtr<void>(Default) : nullptr, InOwner, InstanceGraph);
		}
	}
}
