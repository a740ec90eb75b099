#include "PreparedTag.h"
#include "PropertyPrivate.h"

#include "Logging/LogMacros.h"
#include "Serialization/Archive.h"

DEFINE_LOG_CATEGORY_STATIC(LogTaggedProperties, Log, All);

namespace
{
	// The names of the types whose tags have additional fields.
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

FProperty::~FProperty() { delete Tag; }

const FPreparedTag& FProperty::MakeTag() const
{
	const FPreparedTag* const New = new FPreparedTag(this);
	const FPreparedTag* Known = nullptr;
	if (!__atomic_compare_exchange_n(&Tag, &Known, New, false, __ATOMIC_ACQ_REL, __ATOMIC_ACQUIRE))
	{
		delete New; // another thread has been faster
		return *Known;
	}
	return *New;
}

FPropertyTag::FPropertyTag(const FProperty* Property)
	: Name(Property->GetFName())
	, Type(Property->GetID())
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
	/** Copies several numbers in one call, because tagged data has many small values. */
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
	FPropertyTag& This = const_cast<FPropertyTag&>(*this); // the operators take a reference, but change nothing when they write
	Ar << This.Name;
	if (Name.IsNone())
	{
		return Ar.Tell();
	}
	Ar << This.Type;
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

namespace
{
	/** Returns whether an archive needs a property. It is called for every value, so it must be fast. */
	FORCEINLINE bool IsWanted(const FProperty* Property, FArchive& Ar)
	{
		constexpr uint64 Exceptions = CPF_Transient | CPF_Deprecated | CPF_SkipSerialization | CPF_EditorOnly;

		if ((Ar.IsSaveGame() && !Property->HasAnyPropertyFlags(CPF_SaveGame)) || Ar.ShouldSkipProperty(Property))
		{
			return false;
		}
		if (LIKELY(!Property->HasAnyPropertyFlags(Exceptions)))
		{
			return true;
		}
		if (Property->HasAnyPropertyFlags(CPF_SkipSerialization | CPF_EditorOnly))
		{
			return false;
		}
		if (Property->HasAnyPropertyFlags(CPF_Transient) && Ar.IsPersistent() && !Ar.IsSerializingDefaults())
		{
			return false;
		}
		// Deprecated properties are no longer written, but still read, so that PostLoad can convert them.
		return !Property->HasAnyPropertyFlags(CPF_Deprecated) || !Ar.IsSaving();
	}

	/** Returns the first property that the archive may need. */
	FProperty* GetFirstMember(const UStruct* Type, const FArchive& Ar) { return Ar.IsSaveGame() ? Type->SaveGameLink : Type->PropertyLink; }
	FProperty* GetNextMember(const FProperty* Property, const FArchive& Ar)
	{
		return Ar.IsSaveGame() ? Property->SaveGameLinkNext : Property->PropertyLinkNext;
	}
}

bool FProperty::ShouldSerializeValue(FArchive& Ar) const { return IsWanted(this, Ar); }

void UStruct::SerializeBin(FArchive& Ar, void* Data) const
{
	for (const FProperty* Property = GetFirstMember(this, Ar); Property; Property = GetNextMember(Property, Ar))
	{
		if (!IsWanted(Property, Ar))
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
	/** Tells the archive which property is being serialized, and restores the outer one at the end of the scope. */
	struct FSerializedPropertyScope
	{
		explicit FSerializedPropertyScope(FArchive& InAr)
			: Ar(InAr)
			, Outer(InAr.GetSerializedProperty())
		{}
		~FSerializedPropertyScope() { Ar.SetSerializedProperty(Outer); }

		FArchive& Ar;
		FProperty* Outer;
	};

	void SaveTaggedProperties(const UStruct* Type, FArchive& Ar, uint8* Data, const UStruct* DefaultsType, const uint8* Defaults)
	{
		FTagWriter Tags(Ar);
		const FSerializedPropertyScope Scope(Ar);
		const bool bDelta = Defaults && Ar.DoDelta();
		const int32 DefaultsSize = Defaults && DefaultsType ? DefaultsType->GetPropertiesSize() : 0;
		for (FProperty* Property = GetFirstMember(Type, Ar); Property; Property = GetNextMember(Property, Ar))
		{
			if (!IsWanted(Property, Ar))
			{
				continue;
			}
			// The defaults may belong to a base class, which lacks some of the members.
			const bool bHasDefault = Property->GetOffset_ForInternal() + Property->GetSize() <= DefaultsSize;
			for (int32 Index = 0; Index < Property->ArrayDim; ++Index)
			{
				uint8* const Value = Property->ContainerPtrToValuePtr<uint8>(Data, Index);
				const uint8* const Default = bHasDefault ? Property->ContainerPtrToValuePtr<uint8>(Defaults, Index) : nullptr;
				if (bDelta && Default && Property->Identical(Value, Default, Ar.GetPortFlags()))
				{
					continue;
				}
				const FPreparedTag& Tag = Property->GetTag();
				if (const FBoolProperty* const Bool = CastField<FBoolProperty>(Property))
				{
					Tags.Write(Tag, { .ArrayIndex = Index, .BoolVal = Bool->GetPropertyValue(Value) });
				}
				else if (Tag.NumberSize)
				{
					Tags.Write(Tag, { .Size = Tag.NumberSize, .ArrayIndex = Index }, Value);
				}
				else
				{
					const FTagWriter::FValue Place = Tags.BeginValue(Tag, Index);
					Ar.SetSerializedProperty(Property);
					Property->SerializeItem(Ar, Value, Default);
					Tags.EndValue(Place);
				}
			}
		}
		Tags.Write(FPreparedTag::End());
	}

	/** Reads the members of one object or struct. */
	class FTaggedReader
	{
	public:
		FTaggedReader(const UStruct* InType, FArchive& InAr, uint8* InData, const UStruct* DefaultsType, const uint8* InDefaults)
			: Type(InType)
			, Ar(InAr)
			, Data(InData)
			, Defaults(InDefaults)
			, DefaultsSize(InDefaults && DefaultsType ? DefaultsType->GetPropertiesSize() : 0)
			, Next(GetFirstMember(InType, InAr))
		{}

		void Read()
		{
			const FSerializedPropertyScope Scope(Ar);
			while (!ReadExpected() && ReadAny())
			{
			}
		}

	private:
		/**
		 * Reads members while their tags are those that the type writes today, which need no parsing. Returns true at
		 * the end of the data and after an error. Returns false if anything else follows, which ReadAny must read.
		 */
		bool ReadExpected()
		{
			FTagReader Tags(Ar);
			FPreparedTag::FChanging Changing;
			for (FProperty* Property = Next; Property; Property = GetNextMember(Property, Ar))
			{
				if (!IsWanted(Property, Ar))
				{
					continue;
				}
				for (int32 Num = 0; Num < Property->ArrayDim && Tags.Read(Property->GetTag(), Changing); ++Num)
				{
					if (uint32(Changing.ArrayIndex) >= uint32(Property->ArrayDim))
					{
						Tags.Skip(Changing.Size);
						continue;
					}
					Next = Property;
					uint8* const Value = Property->ContainerPtrToValuePtr<uint8>(Data, Changing.ArrayIndex);
					if (const FBoolProperty* const Bool = CastField<FBoolProperty>(Property))
					{
						Bool->SetPropertyValue(Value, Changing.BoolVal != 0);
						Tags.Skip(Changing.Size);
					}
					else if (const int32 NumberSize = Property->GetTag().NumberSize)
					{
						FMemory::Memcpy(Value, Tags.GetValue(), NumberSize);
						Tags.Skip(Changing.Size);
					}
					else
					{
						if (!ReadValue(Property, Changing.ArrayIndex, Tags.Pause() + Changing.Size))
						{
							return true;
						}
						Tags.Resume();
					}
				}
			}
			return Tags.ReadEnd();
		}

		/** Reads one member in any form. Returns false at the end of the data and after an error. */
		bool ReadAny()
		{
			FPropertyTag Tag;
			Ar << Tag;
			if (Ar.IsError() || Tag.Name.IsNone() || !Ar.CheckCount(Tag.Size))
			{
				return false;
			}
			const int64 End = Ar.Tell() + Tag.Size;
			FProperty* const Property = Find(Tag.Name);
			if (!Property || uint32(Tag.ArrayIndex) >= uint32(Property->ArrayDim) || !Property->ShouldSerializeValue(Ar))
			{
				SkipTo(Ar, End);
				return true;
			}
			Next = Property;

			uint8* const Value = Property->ContainerPtrToValuePtr<uint8>(Data, Tag.ArrayIndex);
			if (!Tag.HasSameType(Property->GetTag()))
			{
				if (!Property->SerializeFromMismatchedTag(Tag, Ar, Value))
				{
					UE_LOG(LogTaggedProperties, Verbose, TEXT("%s was saved as %s, which cannot be converted, so it keeps its default value"),
						*Property->GetFullName(), *Tag.Type.ToString());
				}
				return EndValue(Property, End);
			}
			if (const FBoolProperty* const Bool = CastField<FBoolProperty>(Property))
			{
				Bool->SetPropertyValue(Value, Tag.BoolVal != 0);
				return EndValue(Property, End);
			}
			return ReadValue(Property, Tag.ArrayIndex, End);
		}

		/** Finds the property with this name. Searches from the last one on, because members are mostly stored in their order. */
		FProperty* Find(const FName& Name) const
		{
			for (FProperty* Property = Next; Property; Property = Property->PropertyLinkNext)
			{
				if (Property->GetFName() == Name)
				{
					return Property;
				}
			}
			for (FProperty* Property = Type->PropertyLink; Property != Next; Property = Property->PropertyLinkNext)
			{
				if (Property->GetFName() == Name)
				{
					return Property;
				}
			}
			return nullptr;
		}

		/** Reads a value that the same type of property has written. Returns false after an error. */
		bool ReadValue(FProperty* Property, int32 Index, int64 End)
		{
			const bool bHasDefault = Property->GetOffset_ForInternal() + Property->GetSize() <= DefaultsSize;
			Ar.SetSerializedProperty(Property);
			Property->SerializeItem(
				Ar, Property->ContainerPtrToValuePtr<uint8>(Data, Index), bHasDefault ? Property->ContainerPtrToValuePtr<uint8>(Defaults, Index) : nullptr);
			return EndValue(Property, End);
		}

		/** Moves to the end of a value, even if the property has read less. */
		bool EndValue(const FProperty* Property, int64 End)
		{
			if (Ar.IsError())
			{
				return false;
			}
			const int64 Position = Ar.Tell();
			if (Position > End)
			{
				// The property has read a part of the next value, so the rest of the data cannot be trusted.
				UE_LOG(LogTaggedProperties, Verbose, TEXT("%s has read %lld bytes more than its tag says"), *Property->GetFullName(), Position - End);
				Ar.SetError();
				return false;
			}
			if (Position < End)
			{
				Ar.Seek(End);
			}
			return true;
		}

		const UStruct* Type;
		FArchive& Ar;
		uint8* Data;
		const uint8* Defaults;
		int32 DefaultsSize; // the defaults may belong to a base class, which is smaller
		FProperty* Next;
	};

	void LoadTaggedProperties(const UStruct* Type, FArchive& Ar, uint8* Data, const UStruct* DefaultsType, const uint8* Defaults)
	{
		// Structs that contain arrays of themselves can be nested without a limit, so hostile data could overflow the stack.
		constexpr int32 MaxDepth = 200;
		static thread_local int32 Depth = 0;
		if (Depth == MaxDepth)
		{
			Ar.SetError();
			return;
		}
		++Depth;
		FTaggedReader(Type, Ar, Data, DefaultsType, Defaults).Read();
		--Depth;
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
