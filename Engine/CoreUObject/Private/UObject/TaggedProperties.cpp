#include "UObject/PropertyTag.h"

#include "PropertyPrivate.h"

#include "Logging/LogMacros.h"
#include "Serialization/Archive.h"

DEFINE_LOG_CATEGORY_STATIC(LogTaggedProperties, Log, All);

namespace
{
	// Names of the kinds that have more in their tag, made once.
	struct FTagTypes
	{
		const FName Struct = FStructProperty::StaticClass()->GetFName();
		const FName Bool = FBoolProperty::StaticClass()->GetFName();
		const FName Byte = FByteProperty::StaticClass()->GetFName();
		const FName Enum = FEnumProperty::StaticClass()->GetFName();
		const FName Array = FArrayProperty::StaticClass()->GetFName();
		const FName Set = FSetProperty::StaticClass()->GetFName();
		const FName Map = FMapProperty::StaticClass()->GetFName();
		const FName Optional = FOptionalProperty::StaticClass()->GetFName();

		static const FTagTypes& Get()
		{
			static const FTagTypes Types;
			return Types;
		}
	};

	/** Whether the value was written by a property like this one. */
	bool Matches(const FPropertyTag& Tag, const FProperty* Property)
	{
		const FTagTypes& Types = FTagTypes::Get();
		if (Tag.Type != Property->GetID())
		{
			return false;
		}
		if (Tag.Type == Types.Struct)
		{
			return Tag.StructName == static_cast<const FStructProperty*>(Property)->Struct->GetFName();
		}
		if (Tag.Type == Types.Byte)
		{
			// A byte that became an enumeration, or ceased to be one, is stored differently.
			return Tag.EnumName.IsNone() == (static_cast<const FByteProperty*>(Property)->Enum == nullptr);
		}
		if (Tag.Type == Types.Array)
		{
			return Tag.InnerType == static_cast<const FArrayProperty*>(Property)->Inner->GetID();
		}
		if (Tag.Type == Types.Set)
		{
			return Tag.InnerType == static_cast<const FSetProperty*>(Property)->ElementProp->GetID();
		}
		if (Tag.Type == Types.Map)
		{
			const FMapProperty* const Map = static_cast<const FMapProperty*>(Property);
			return Tag.InnerType == Map->KeyProp->GetID() && Tag.ValueType == Map->ValueProp->GetID();
		}
		if (Tag.Type == Types.Optional)
		{
			return Tag.InnerType == static_cast<const FOptionalProperty*>(Property)->ValueProperty->GetID();
		}
		return true;
	}

	void SkipTo(FArchive& Ar, int64 Position)
	{
		if (Ar.Tell() != Position)
		{
			Ar.Seek(Position);
		}
	}
}

FPropertyTag::FPropertyTag(const FProperty* Property, int32 InArrayIndex, const uint8* Value)
	: Name(Property->GetFName()), Type(Property->GetID()), ArrayIndex(InArrayIndex)
{
	const FTagTypes& Types = FTagTypes::Get();
	if (Type == Types.Struct)
	{
		StructName = static_cast<const FStructProperty*>(Property)->Struct->GetFName();
	}
	else if (Type == Types.Bool)
	{
		BoolVal = Value && static_cast<const FBoolProperty*>(Property)->GetPropertyValue(Value);
	}
	else if (Type == Types.Byte)
	{
		const UEnum* const Enum = static_cast<const FByteProperty*>(Property)->Enum;
		EnumName = Enum ? Enum->GetFName() : FName();
	}
	else if (Type == Types.Enum)
	{
		EnumName = static_cast<const FEnumProperty*>(Property)->GetEnum()->GetFName();
	}
	else if (Type == Types.Array)
	{
		InnerType = static_cast<const FArrayProperty*>(Property)->Inner->GetID();
	}
	else if (Type == Types.Set)
	{
		InnerType = static_cast<const FSetProperty*>(Property)->ElementProp->GetID();
	}
	else if (Type == Types.Map)
	{
		InnerType = static_cast<const FMapProperty*>(Property)->KeyProp->GetID();
		ValueType = static_cast<const FMapProperty*>(Property)->ValueProp->GetID();
	}
	else if (Type == Types.Optional)
	{
		InnerType = static_cast<const FOptionalProperty*>(Property)->ValueProperty->GetID();
	}
}

void FPropertyTag::Serialize(FArchive& Ar)
{
	const FTagTypes& Types = FTagTypes::Get();

	Ar << Name;
	if (Ar.IsError() || Name.IsNone())
	{
		Name = FName();
		return;
	}
	Ar << Type;
	if (Ar.IsSaving())
	{
		SizeOffset = Ar.Tell();
	}
	Ar << Size << ArrayIndex;

	if (Type == Types.Struct)
	{
		Ar << StructName << StructGuid;
	}
	else if (Type == Types.Bool)
	{
		Ar << BoolVal;
	}
	else if (Type == Types.Byte || Type == Types.Enum)
	{
		Ar << EnumName;
	}
	else if (Type == Types.Array || Type == Types.Set || Type == Types.Optional)
	{
		Ar << InnerType;
	}
	else if (Type == Types.Map)
	{
		Ar << InnerType << ValueType;
	}

	uint8 bGuid = HasPropertyGuid;
	Ar << bGuid;
	HasPropertyGuid = bGuid != 0;
	if (HasPropertyGuid)
	{
		Ar << PropertyGuid;
	}
}

void FPropertyTag::WriteSize(FArchive& Ar, int64 Begin)
{
	const int64 End = Ar.Tell();
	const int64 Length = End - Begin;
	if (Length > MAX_int32)
	{
		Ar.SetError();
		return;
	}
	Size = int32(Length);
	Ar.Seek(SizeOffset);
	Ar << Size;
	Ar.Seek(End);
}

void UStruct::SerializeBin(FArchive& Ar, void* Data) const
{
	for (const FProperty* Property = PropertyLink; Property; Property = Property->PropertyLinkNext)
	{
		if (!Property->ShouldSerializeValue(Ar))
		{
			continue;
		}
		for (int32 Index = 0; Index < Property->ArrayDim; ++Index)
		{
			Property->SerializeItem(Ar, Property->ContainerPtrToValuePtr<void>(Data, Index), nullptr);
		}
	}
}

namespace
{
	void SaveTaggedProperties(const UStruct* Type, FArchive& Ar, uint8* Data, const UStruct* DefaultsType, const uint8* Defaults)
	{
		const bool bDelta = Defaults && Ar.DoDelta();
		const int32 DefaultsSize = Defaults && DefaultsType ? DefaultsType->GetPropertiesSize() : 0;
		for (FProperty* Property = Type->PropertyLink; Property; Property = Property->PropertyLinkNext)
		{
			if (!Property->ShouldSerializeValue(Ar))
			{
				continue;
			}
			// The defaults may be of a base, which lacks the members of this type.
			const bool bHasDefault = Property->GetOffset_ForInternal() + Property->GetSize() <= DefaultsSize;
			for (int32 Index = 0; Index < Property->ArrayDim; ++Index)
			{
				uint8* const Value = Property->ContainerPtrToValuePtr<uint8>(Data, Index);
				const uint8* const Default = bHasDefault ? Property->ContainerPtrToValuePtr<uint8>(Defaults, Index) : nullptr;
				if (bDelta && Default && Property->Identical(Value, Default, Ar.GetPortFlags()))
				{
					continue;
				}
				FPropertyTag Tag(Property, Index, Value);
				Ar << Tag;
				const int64 Begin = Ar.Tell();
				if (!Property->IsA<FBoolProperty>())
				{
					FProperty* const Outer = Ar.GetSerializedProperty();
					Ar.SetSerializedProperty(Property);
					Property->SerializeItem(Ar, Value, Default);
					Ar.SetSerializedProperty(Outer);
					Tag.WriteSize(Ar, Begin);
				}
			}
		}
		FName End;
		Ar << End;
	}

	void LoadTaggedProperties(const UStruct* Type, FArchive& Ar, uint8* Data, const UStruct* DefaultsType, const uint8* Defaults)
	{
		// Structures that hold lists of themselves nest as deep as the data says.
		constexpr int32 MaxDepth = 200;
		static thread_local int32 Depth = 0;
		struct FDepth
		{
			FDepth() { ++Depth; }
			~FDepth() { --Depth; }
		} Nested;
		if (Depth > MaxDepth)
		{
			Ar.SetError();
			return;
		}

		const int32 DefaultsSize = Defaults && DefaultsType ? DefaultsType->GetPropertiesSize() : 0;
		FProperty* Next = Type->PropertyLink;	// data mostly comes in the order of the members
		for (;;)
		{
			FPropertyTag Tag;
			Ar << Tag;
			if (Ar.IsError() || Tag.Name.IsNone())
			{
				return;
			}
			if (!Ar.CheckCount(Tag.Size))
			{
				return;
			}
			const int64 End = Ar.Tell() + Tag.Size;

			FProperty* Property = Next;
			while (Property && Property->GetFName() != Tag.Name)
			{
				Property = Property->PropertyLinkNext;
			}
			for (FProperty* Earlier = Property ? nullptr : Type->PropertyLink; Earlier && Earlier != Next; Earlier = Earlier->PropertyLinkNext)
			{
				if (Earlier->GetFName() == Tag.Name)
				{
					Property = Earlier;
					break;
				}
			}
			if (!Property || uint32(Tag.ArrayIndex) >= uint32(Property->ArrayDim) || !Property->ShouldSerializeValue(Ar))
			{
				SkipTo(Ar, End);
				continue;
			}
			Next = Property;

			uint8* const Value = Property->ContainerPtrToValuePtr<uint8>(Data, Tag.ArrayIndex);
			if (Matches(Tag, Property))
			{
				if (const FBoolProperty* const Bool = CastField<FBoolProperty>(Property))
				{
					Bool->SetPropertyValue(Value, Tag.BoolVal != 0);
				}
				else
				{
					const bool bHasDefault = Property->GetOffset_ForInternal() + Property->GetSize() <= DefaultsSize;
					FProperty* const Outer = Ar.GetSerializedProperty();
					Ar.SetSerializedProperty(Property);
					Property->SerializeItem(Ar, Value, bHasDefault ? Property->ContainerPtrToValuePtr<uint8>(Defaults, Tag.ArrayIndex) : nullptr);
					Ar.SetSerializedProperty(Outer);
				}
			}
			else if (!Property->SerializeFromMismatchedTag(Tag, Ar, Value))
			{
				UE_LOG(LogTaggedProperties, Verbose, TEXT("%s was stored as %s and is left at its default"), *Property->GetFullName(), *Tag.Type.ToString());
			}
			if (Ar.IsError())
			{
				return;
			}
			if (Ar.Tell() > End)
			{
				// The value took bytes of its successor: what comes next cannot be trusted.
				UE_LOG(LogTaggedProperties, Verbose, TEXT("%s is longer than its size of %d bytes"), *Property->GetFullName(), Tag.Size);
				Ar.SetError();
				return;
			}
			SkipTo(Ar, End);
		}
	}
}

void UStruct::SerializeTaggedProperties(FArchive& Ar, uint8* Data, UStruct* DefaultsStruct, uint8* Defaults, const UObject* BreakRecursionIfFullyLoad) const
{
	if (Ar.IsLoading())
	{
		LoadTaggedProperties(this, Ar, Data, DefaultsStruct, Defaults);
	}
	else if (Ar.IsSaving())
	{
		SaveTaggedProperties(this, Ar, Data, DefaultsStruct, Defaults);
	}
	else
	{
		SerializeBin(Ar, Data);
	}
}
