/*
 * Implements the common part of all properties and builds them from the static tables of reflected
 * types. CreateProperties makes one property per table through CreateProperty, which picks the
 * class by kind, and links them into the lists of the owner. The functions for whole values repeat
 * the element functions for each element of a fixed array, while text import and
 * FPropertyTempValue handle a single element.
 */
#include "PropertyPrivate.h"

#include "Containers/StringConv.h"
#include "HAL/UnrealMemory.h"
#include "Misc/AssertionMacros.h"
#include "Serialization/Archive.h"

// Resolves the type on demand through the getter and caches it. Without a getter there is no type,
// and the result is null.
template<class T> T* TTypeReference<T>::Find() const
{
	if (!Getter)
	{
		return nullptr;
	}
	// Several threads may do this at once, but all of them write the same value.
	T* const Found = static_cast<T*>(Getter());
	// The release order makes everything written to the type before this visible to a thread that
	// reads the pointer with acquire order.
	__atomic_store_n(&Type, Found, __ATOMIC_RELEASE);
	return Found;
}

// The body of Find is only in this file, so each type that uses the template needs an
// instantiation here, or linking fails.
template class TTypeReference<UClass>;
template class TTypeReference<UScriptStruct>;
template class TTypeReference<UFunction>;

IMPLEMENT_FIELD(FProperty, TEXT("Property"))

FProperty::FProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table)
	: FField(InOwner, FName(UTF8_TO_TCHAR(Table.Name)))
	, ArrayDim(Table.ArrayDim ? Table.ArrayDim : 1)
	, ElementSize(int32(Table.Size))
	, PropertyFlags(EPropertyFlags(Table.Flags))
	, RepNotifyFunc(Table.RepNotify ? FName(UTF8_TO_TCHAR(Table.RepNotify)) : FName())
	, Offset_Internal(int32(Table.Offset))
{
	MetaData = Table.Meta;
	NumMetaData = Table.NumMeta;
}

// Compares only the property classes here, not sizes or flags. Null is never the same type.
bool FProperty::SameType(const FProperty* Other) const { return Other && GetClass() == Other->GetClass(); }

// The element must be initialized already, because it is destroyed first. Afterwards it is a valid
// initial value again.
void FProperty::ClearElement(void* Value) const
{
	DestroyElement(Value);
	InitializeElement(Value);
}

// Reached only for a property whose class does not provide a hash. The return value matters only
// where checks are compiled out.
uint32 FProperty::GetValueTypeHash(const void* Value) const
{
	checkf(false, TEXT("Values of the property %s cannot be hashed"), *GetFullName());
	return 0;
}

// Value points to the first element. With ArrayDim 3 and ElementSize 4, the elements at the
// offsets 0, 4 and 8 are initialized.
void FProperty::InitializeValue(void* Value) const
{
	for (int32 Index = 0; Index < ArrayDim; ++Index)
	{
		InitializeElement(static_cast<uint8*>(Value) + Index * ElementSize);
	}
}

void FProperty::DestroyValue(void* Value) const
{
	for (int32 Index = 0; Index < ArrayDim; ++Index)
	{
		DestroyElement(static_cast<uint8*>(Value) + Index * ElementSize);
	}
}

void FProperty::ClearValue(void* Value) const
{
	for (int32 Index = 0; Index < ArrayDim; ++Index)
	{
		ClearElement(static_cast<uint8*>(Value) + Index * ElementSize);
	}
}

void FProperty::CopyCompleteValue(void* Dest, const void* Src) const
{
	// Copying a value to itself would do nothing useful, so it is skipped as a whole.
	if (Dest != Src)
	{
		for (int32 Index = 0; Index < ArrayDim; ++Index)
		{
			CopySingleValue(static_cast<uint8*>(Dest) + Index * ElementSize, static_cast<const uint8*>(Src) + Index * ElementSize);
		}
	}
}

// The default sends the value in its normal serialized form, without using the package map.
bool FProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const
{
	SerializeItem(Ar, Data, nullptr);
	return true;
}

// Reads one element, not the whole fixed array. Returns the position behind the text that was
// read, or null on failure.
const TCHAR* FProperty::ImportText_Direct(const TCHAR* Buffer, void* Value, UObject* OwnerObject, int32 PortFlags, FOutputDevice* ErrorText) const
{
	if (!Buffer)
	{
		return nullptr;
	}
	FPropertyTextReader Reader(OwnerObject, PortFlags, ErrorText);
	FPropertyTextReader::FScope Scope(Reader, GetFName());
	const TCHAR* End = ImportElement(FPropertyTextReader::SkipSpace(Buffer), Value, Reader);
	// A single mistake makes the whole import fail, even if the reader reached the end. Value may
	// have been changed by then.
	return Reader.GetNumMistakes() == 0 ? End : nullptr;
}

FPropertyTempValue::FPropertyTempValue(const FProperty* InProperty)
	: Property(InProperty)
{
	// Small values stay in the object itself. A larger size or an alignment above 16 needs heap
	// memory, and the destructor tells the two apart by comparing the pointer with Inline.
	const bool bFits = Property->ElementSize <= int32(sizeof(Inline)) && Property->GetMinAlignment() <= 16;
	Value = bFits ? Inline : FMemory::Malloc(Property->ElementSize, Property->GetMinAlignment());
	FMemory::Memzero(Value, Property->ElementSize);
	Property->InitializeElement(Value);
}

FPropertyTempValue::~FPropertyTempValue()
{
	// The element must be destroyed before its memory is freed, because it may own memory itself.
	Property->DestroyElement(Value);
	if (Value != Inline)
	{
		FMemory::Free(Value);
	}
}

static FProperty* MakeProperty(FFieldVariant Owner, const ReflectedTypes::FProperty& Table)
{
	using ReflectedTypes::EPropertyKind;

	switch (Table.Kind)
	{
	case EPropertyKind::Int8: return new FInt8Property(Owner, Table);
	case EPropertyKind::Int16: return new FInt16Property(Owner, Table);
	case EPropertyKind::Int32: return new FIntProperty(Owner, Table);
	case EPropertyKind::Int64: return new FInt64Property(Owner, Table);
	case EPropertyKind::UInt8: return new FByteProperty(Owner, Table, nullptr);
	case EPropertyKind::UInt16: return new FUInt16Property(Owner, Table);
	case EPropertyKind::UInt32: return new FUInt32Property(Owner, Table);
	case EPropertyKind::UInt64: return new FUInt64Property(Owner, Table);
	case EPropertyKind::Float: return new FFloatProperty(Owner, Table);
	case EPropertyKind::Double: return new FDoubleProperty(Owner, Table);
	// Both forms of bool use the same class, which gets the table to tell them apart.
	case EPropertyKind::Bool:
	case EPropertyKind::BitBool: return new FBoolProperty(Owner, Table);
	case EPropertyKind::Name: return new FNameProperty(Owner, Table);
	case EPropertyKind::String: return new FStrProperty(Owner, Table);
	case EPropertyKind::Text: return new FTextProperty(Owner, Table);
	case EPropertyKind::Enum:
	{
		// An enumeration refers to no other type, so it can be built while the type that uses it is incomplete.
		UEnum* const Enum = static_cast<UEnum*>(Table.Type());
		// An enum class always gets an FEnumProperty, and so does any enumeration not stored in
		// one byte. Only an older form of enumeration in a single byte becomes an FByteProperty
		// that knows its enumeration.
		if (Enum->GetCppForm() == UEnum::ECppForm::EnumClass || Table.Size != 1)
		{
			return new FEnumProperty(Owner, Table, Enum);
		}
		return new FByteProperty(Owner, Table, Enum);
	}
	case EPropertyKind::Object: return new FObjectProperty(Owner, Table);
	case EPropertyKind::Class: return new FClassProperty(Owner, Table);
	case EPropertyKind::WeakObject: return new FWeakObjectProperty(Owner, Table);
	case EPropertyKind::SoftObject: return new FSoftObjectProperty(Owner, Table);
	case EPropertyKind::SoftClass: return new FSoftClassProperty(Owner, Table);
	case EPropertyKind::Interface: return new FInterfaceProperty(Owner, Table);
	case EPropertyKind::Struct: return new FStructProperty(Owner, Table);
	case EPropertyKind::Array: return new FArrayProperty(Owner, Table);
	case EPropertyKind::Set: return new FSetProperty(Owner, Table);
	case EPropertyKind::Map: return new FMapProperty(Owner, Table);
	case EPropertyKind::Optional: return new FOptionalProperty(Owner, Table);
	case EPropertyKind::Delegate: return new FDelegateProperty(Owner, Table);
	case EPropertyKind::MulticastDelegate: return new FMulticastInlineDelegateProperty(Owner, Table);
	}
	// Every handled kind returns from the switch, so only a kind without a case gets here. A new
	// kind needs a case above.
	const FString Name = Owner.GetName() + TEXT(".") + UTF8_TO_TCHAR(Table.Name);
	checkf(false, TEXT("%s has an unknown kind of property"), *Name);
	return nullptr;
}

FProperty* CreateProperty(FFieldVariant Owner, const ReflectedTypes::FProperty& Table)
{
	FProperty* const Property = MakeProperty(Owner, Table);
	// The cast flags come from the class of the finished property, so this is done after
	// construction and in one place for all kinds.
	Property->CastFlags = Property->GetClass()->GetCastFlags();
	return Property;
}

// Keeps the order of the tables in all three lists. The super struct must have its properties
// already, because its lists are attached as they are now.
void CreateProperties(UStruct* Owner, const ReflectedTypes::FProperty* Tables, int32 NumTables)
{
	// Each of these points to the link that is filled next, so the first property needs no special
	// case.
	FField** NextField = &Owner->ChildProperties;
	FProperty** NextLink = &Owner->PropertyLink;
	FProperty** NextSaveGameLink = &Owner->SaveGameLink;
	for (int32 Index = 0; Index < NumTables; ++Index)
	{
		FProperty* const Property = CreateProperty(Owner, Tables[Index]);
		*NextField = Property;
		*NextLink = Property;
		NextField = &Property->Next;
		NextLink = &Property->PropertyLinkNext;
		// The save game list holds only the marked properties, so it can be walked without testing
		// the others.
		if (Property->HasAnyPropertyFlags(CPF_SaveGame))
		{
			*NextSaveGameLink = Property;
			NextSaveGameLink = &Property->SaveGameLinkNext;
		}
	}
	// The link lists continue with those of the super struct, but ChildProperties does not. If the
	// owner has A and B and its super struct has C, PropertyLink gives A, B, C and ChildProperties
	// gives A, B. Without own properties, PropertyLink starts directly at C.
	const UStruct* const Super = Owner->GetSuperStruct();
	*NextLink = Super ? Super->PropertyLink : nullptr;
	*NextSaveGameLink = Super ? Super->SaveGameLink : nullptr;
}
