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

	void SkipTo(FArchive& Ar, int64 Position)
	{
		if (Ar.Tell() != Position)
		{
			Ar.Seek(Position);
		}
	}
}

FProperty::~FProperty()
{
	delete Tag;
}

const FPropertyTag& FProperty::MakeTag() const
{
	const FPropertyTag* const New = new FPropertyTag(this);
	const FPropertyTag* Known = nullptr;
	if (!__atomic_compare_exchange_n(&Tag, &Known, New, false, __ATOMIC_ACQ_REL, __ATOMIC_ACQUIRE))
	{
		delete New;		// another thread was faster
		return *Known;
	}
	return *New;
}

FPropertyTag::FPropertyTag(const FProperty* Property) : Name(Property->GetFName()), Type(Property->GetID())
{
	const FTagTypes& Types = FTagTypes::Get();
	if (Type == Types.Struct)
	{
		StructName = static_cast<const FStructProperty*>(Property)->Struct->GetFName();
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

namespace
{
	/** Numbers that lie side by side pass in one call: tagged data is made of many small values. */
	template<class T> void SerializeTogether(FArchive& Ar, T& Numbers)
	{
		if (LIKELY(!Ar.IsByteSwapping()))
		{
			Ar.Serialize(&Numbers, sizeof(Numbers));
		}
		else
		{
			Numbers.SerializeEach(Ar);
		}
	}

	struct FTagSize
	{
		int32 Size;
		int32 ArrayIndex;

		void SerializeEach(FArchive& Ar) { Ar << Size << ArrayIndex; }
	};

#pragma pack(push, 1)
	struct FStructTagEnd
	{
		FGuid StructGuid;
		uint8 bHasPropertyGuid;

		void SerializeEach(FArchive& Ar)
		{
			FGuid Guid = StructGuid;
			Ar << Guid << bHasPropertyGuid;
			StructGuid = Guid;
		}
	};
	struct FBoolTagEnd
	{
		uint8 BoolVal;
		uint8 bHasPropertyGuid;

		void SerializeEach(FArchive& Ar) { Ar << BoolVal << bHasPropertyGuid; }
	};
#pragma pack(pop)
}

void FPropertyTag::Serialize(FArchive& Ar)
{
	Ar << Name;
	if (Ar.IsError() || Name.IsNone())
	{
		Name = FName();
		return;
	}
	Ar << Type;
	FTagSize TagSize{ Size, ArrayIndex };
	SerializeTogether(Ar, TagSize);
	Size = TagSize.Size;
	ArrayIndex = TagSize.ArrayIndex;
	SerializeRest(Ar);
}

int64 FPropertyTag::Write(FArchive& Ar, int32 InSize, int32 InArrayIndex, uint8 InBoolVal) const
{
	FPropertyTag& This = const_cast<FPropertyTag&>(*this);	// operators take what they write by reference
	Ar << This.Name << This.Type;
	const int64 SizeOffset = InSize ? INDEX_NONE : Ar.Tell();
	FTagSize TagSize{ InSize, InArrayIndex };
	SerializeTogether(Ar, TagSize);
	if (Type == FTagTypes::Get().Bool)
	{
		FBoolTagEnd End{ InBoolVal, 0 };
		SerializeTogether(Ar, End);
	}
	else
	{
		This.SerializeRest(Ar);
	}
	return SizeOffset;
}

void FPropertyTag::SerializeRest(FArchive& Ar)
{
	const FTagTypes& Types = FTagTypes::Get();
	uint8 bGuid = HasPropertyGuid;
	if (Type == Types.Struct)
	{
		Ar << StructName;
		FStructTagEnd End{ StructGuid, bGuid };
		SerializeTogether(Ar, End);
		bGuid = End.bHasPropertyGuid;
		if (Ar.IsLoading())
		{
			StructGuid = End.StructGuid;
		}
	}
	else if (Type == Types.Bool)
	{
		FBoolTagEnd End{ BoolVal, bGuid };
		SerializeTogether(Ar, End);
		BoolVal = End.BoolVal;
		bGuid = End.bHasPropertyGuid;
	}
	else
	{
		if (Type == Types.Byte || Type == Types.Enum)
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
		Ar << bGuid;
	}
	if (Ar.IsLoading())
	{
		HasPropertyGuid = bGuid != 0;
	}
	if (bGuid && !Ar.IsError())
	{
		Ar << PropertyGuid;
	}
}

void FPropertyTag::WriteSize(FArchive& Ar, int64 SizeOffset, int64 Begin)
{
	const int64 End = Ar.Tell();
	const int64 Length = End - Begin;
	if (Length > MAX_int32)
	{
		Ar.SetError();
		return;
	}
	int32 Size = int32(Length);
	if (Size != 0)
	{
		Ar.Seek(SizeOffset);
		Ar << Size;
		Ar.Seek(End);
	}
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
				const FPropertyTag& Tag = Property->GetTag();
				if (const FBoolProperty* const Bool = CastField<FBoolProperty>(Property))
				{
					Tag.Write(Ar, 0, Index, Bool->GetPropertyValue(Value));
					continue;
				}
				const int32 FixedSize = Property->GetFixedSerializedSize();
				const int64 SizeOffset = Tag.Write(Ar, FixedSize, Index);
				if (FixedSize)
				{
					Property->SerializeItem(Ar, Value, Default);
					continue;
				}
				const int64 Begin = Ar.Tell();
				FProperty* const Outer = Ar.GetSerializedProperty();
				Ar.SetSerializedProperty(Property);
				Property->SerializeItem(Ar, Value, Default);
				Ar.SetSerializedProperty(Outer);
				FPropertyTag::WriteSize(Ar, SizeOffset, Begin);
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
			if (Tag.HasSameType(Property->GetTag()))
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
