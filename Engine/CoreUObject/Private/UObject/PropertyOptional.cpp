#include "PropertyPrivate.h"

#include "HAL/UnrealMemory.h"
#include "Serialization/Archive.h"
#include "UObject/ReferenceSchema.h"

IMPLEMENT_FIELD(FOptionalProperty, TEXT("OptionalProperty"))

FOptionalProperty::FOptionalProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table)
	: FProperty(InOwner, Table)
	, ValueProperty(CreateElementProperty(this, Table))
{}

void* FOptionalProperty::MarkSetAndGetInitializedValuePointerToReplace(void* Value) const
{
	if (!IsSet(Value))
	{
		FMemory::Memzero(Value, ValueProperty->ElementSize);
		ValueProperty->InitializeElement(Value);
		static_cast<uint8*>(Value)[ValueProperty->ElementSize] = 1;
	}
	return Value;
}

void FOptionalProperty::MarkUnset(void* Value) const
{
	if (IsSet(Value))
	{
		ValueProperty->DestroyElement(Value);
		static_cast<uint8*>(Value)[ValueProperty->ElementSize] = 0;
	}
}

FString FOptionalProperty::GetCPPType() const { return TEXT("TOptional<") + ValueProperty->GetCPPType() + TEXT(">"); }

bool FOptionalProperty::SameType(const FProperty* Other) const
{
	return Super::SameType(Other) && ValueProperty->SameType(static_cast<const FOptionalProperty*>(Other)->ValueProperty);
}

void FOptionalProperty::InitializeElement(void* Value) const { static_cast<uint8*>(Value)[ValueProperty->ElementSize] = 0; }

void FOptionalProperty::DestroyElement(void* Value) const { MarkUnset(Value); }

void FOptionalProperty::CopySingleValue(void* Dest, const void* Src) const
{
	if (!IsSet(Src))
	{
		MarkUnset(Dest);
	}
	else if (Dest != Src)
	{
		ValueProperty->CopySingleValue(MarkSetAndGetInitializedValuePointerToReplace(Dest), Src);
	}
}

bool FOptionalProperty::Identical(const void* A, const void* B, uint32 PortFlags) const
{
	const bool bSetB = B && IsSet(B);
	return IsSet(A) == bSetB && (!bSetB || ValueProperty->Identical(A, B, PortFlags));
}

void FOptionalProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const
{
	bool bSet = IsSet(Value);
	Ar << bSet;
	if (Ar.IsLoading())
	{
		MarkUnset(Value);
	}
	if (bSet && !Ar.IsError())
	{
		ValueProperty->SerializeItem(Ar, Ar.IsLoading() ? MarkSetAndGetInitializedValuePointerToReplace(Value) : Value, nullptr);
	}
}

bool FOptionalProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const
{
	uint8 bSet = IsSet(Data);
	Ar.SerializeBits(&bSet, 1);
	if (Ar.IsLoading())
	{
		MarkUnset(Data);
	}
	return !(bSet & 1) || ValueProperty->NetSerializeItem(Ar, Map, Ar.IsLoading() ? MarkSetAndGetInitializedValuePointerToReplace(Data) : Data, nullptr);
}

const TCHAR* FOptionalProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	MarkUnset(Value);
	if (*Buffer != '(')
	{
		return *Buffer ? Reader.Fail(Buffer, TEXT("(Value) or ()")) : Buffer;
	}
	const FPropertyTextReader::FBrackets Brackets(Reader);
	const TCHAR* At = FPropertyTextReader::SkipSpace(Buffer + 1);
	if (*At == ')')
	{
		return At + 1;
	}
	At = ValueProperty->ImportElement(At, MarkSetAndGetInitializedValuePointerToReplace(Value), Reader);
	At = At ? FPropertyTextReader::SkipSpace(At) : nullptr;
	if (!At || *At != ')')
	{
		MarkUnset(Value);
		return At ? Reader.Fail(At, TEXT(")")) : nullptr;
	}
	return At + 1;
}

void FOptionalProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	ValueStr.AppendChar('(');
	if (IsSet(Value))
	{
		ValueProperty->ExportElement(ValueStr, Value, nullptr, Parent, PortFlags | PPF_Delimited, ExportRootScope);
	}
	ValueStr.AppendChar(')');
}

void FOptionalProperty::AppendReferences(FReferenceSchema& Schema, int32 Offset) const
{
	if (const FReferenceSchema* Elements = Schema.OfElement(ValueProperty))
	{
		Schema.Add({ .Offset = uint32(Offset),
			.Kind = FReferenceSchema::EKind::Optional,
			.Size = uint32(ValueProperty->ElementSize),
			.Property = this,
			.Elements = Elements });
	}
}

void FOptionalProperty::InstanceSubobjects(void* Data, const void* DefaultData, UObject* InOwner, FObjectInstancingGraph* InstanceGraph) const
{
	for (int32 Index = 0; Index < ArrayDim; ++Index)
	{
		void* const Element = static_cast<uint8*>(Data) + Index * ElementSize;
		if (IsSet(Element))
		{
			ValueProperty->InstanceSubobjects(Element, nullptr, InOwner, InstanceGraph);
		}
	}
}
