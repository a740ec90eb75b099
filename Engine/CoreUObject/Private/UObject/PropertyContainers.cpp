/*
 * Implements array, set and map properties, whose element types are known only at run time.
 * CreateElementProperty makes a property for each element type, and the script helpers join these
 * with the raw memory of a container: the container handles bytes, slots and hashes, while the
 * element property constructs, copies, compares and destroys the values. Loading from an archive
 * and importing a whole list replace what the container held, whereas ImportChangedList and
 * NetSerializeItem change it in place. Sets and maps have gaps in their slots and find elements by
 * hash, so loops run to GetMaxIndex and test each index, and elements changed in place need a
 * Rehash.
 */
#include "PreparedTag.h"
#include "PropertyPrivate.h"

#include "HAL/UnrealMemory.h"
#include "Math/UnrealMathUtility.h"
#include "Serialization/Archive.h"
#include "UObject/ReferenceSchema.h"

IMPLEMENT_FIELD(FArrayProperty, TEXT("ArrayProperty"))
IMPLEMENT_FIELD(FSetProperty, TEXT("SetProperty"))
IMPLEMENT_FIELD(FMapProperty, TEXT("MapProperty"))

FProperty* CreateElementProperty(FProperty* Container, const ReflectedTypes::FProperty& ContainerTable, int32 Index)
{
	// The entry is copied because it is adjusted below. Index 0 is the element of an array or set
	// or the key of a map, and 1 is the value of a map.
	ReflectedTypes::FProperty Element = ContainerTable.Inner[Index];
	Element.Name = ContainerTable.Name;
	// An element is reached by a pointer to the element itself, so it has no offset and is a
	// single value.
	Element.Offset = 0;
	Element.ArrayDim = 1;
	FProperty* const Result = CreateProperty(Container, Element);
	// These three flags pass from the container to its elements. They are read from Container, so
	// its FProperty base must be complete by now, which the constructors ensure by creating
	// elements in their member initializers.
	Result->SetPropertyFlags(EPropertyFlags(uint64(Container->GetPropertyFlags()) & (CPF_InstancedReference | CPF_ExportObject | CPF_PersistentInstance)));
	return Result;
}

namespace
{
	/**
	 * Reads elements that are enclosed in brackets and separated by commas. ReadElement gets the start of an
	 * element and returns its end, or null if it has reported an error; the next element is then read all the same.
	 */
	template<class TFunction> const TCHAR* ImportList(const TCHAR* Buffer, FPropertyTextReader& Reader, const TCHAR* Expected, TFunction ReadElement)
	{
		// Depth is checked before any element is read, since a list in a list comes back here
		// through ReadElement.
		if (*Buffer != '(' || Reader.IsTooDeep())
		{
			return Reader.Fail(Buffer, Expected);
		}
		const FPropertyTextReader::FBrackets Brackets(Reader);
		const TCHAR* At = FPropertyTextReader::SkipSpace(Buffer + 1);
		// Each pass leaves At at the start of an element or at the closing bracket. "()" therefore
		// gives no element, and "(A,)" gives one, because the bracket after the comma ends the
		// loop.
		for (int32 Index = 0; *At != ')'; ++Index)
		{
			FPropertyTextReader::FScope Scope(Reader, Index);
			const TCHAR* End = ReadElement(At);
			const bool bMistake = !End;
			// Null does not tell where the element went wrong, so SkipValue starts again at the
			// beginning of the element.
			End = FPropertyTextReader::SkipSpace(End ? End : FPropertyTextReader::SkipValue(At));
			if (bMistake && !*End)
			{
				return nullptr; // the rest belongs to the same error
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

	// Passes a count through the archive in either direction. A loaded count that CheckCount turns
	// down becomes 0, so that a loop over Num does nothing even if the caller ignores the result.
	bool ReadCount(FArchive& Ar, int32& Num, int32 MinBytesEach)
	{
		Ar << Num;
		if (Ar.IsLoading() && !Ar.CheckCount(Num, MinBytesEach))
		{
			Num = 0;
		}
		return !Ar.IsError();
	}

	/** The least number of bytes for an element, by which counts are checked before anything is read. */
	constexpr int32 MinElementBytes = 1;
}

// Changes a container by one element. '-' removes what equals the text, '.' appends to an array
// even if the element is there already, and other signs add it if it is missing. For an array
// (1,2,1), '-' with 1 leaves (2), '.' with 2 gives (1,2,1,2), and '+' with 2 changes nothing.
// Value is a single container, not a whole fixed-size array of them.
const TCHAR* FProperty::ImportChangedList(const TCHAR* Buffer, void* Value, TCHAR Sign, UObject* OwnerObject, int32 PortFlags, FOutputDevice* ErrorText) const
{
	FPropertyTextReader Reader(OwnerObject, PortFlags, ErrorText);
	FPropertyTextReader::FScope Scope(Reader, GetFName());
	Buffer = FPropertyTextReader::SkipSpace(Buffer);

	const TCHAR* End = nullptr;
	if (const FArrayProperty* const ArrayProperty = CastField<FArrayProperty>(this))
	{
		FScriptArrayHelper Array(ArrayProperty, Value);
		const FPropertyTempValue Element(ArrayProperty->Inner);
		End = ArrayProperty->Inner->ImportElement(Buffer, Element.Get(), Reader);
		bool bAdd = End && Sign != '-';
		// The loop runs backwards, because a removal moves the later elements down, and a loop
		// going up would step over one of them.
		for (int32 Index = Array.Num() - 1; Index >= 0 && End && Sign != '.'; --Index)
		{
			if (ArrayProperty->Inner->Identical(Array.GetRawPtr(Index), Element.Get()))
			{
				bAdd = false;
				if (Sign == '-')
				{
					Array.RemoveValues(Index);
				}
			}
		}
		if (bAdd)
		{
			// AddValue is evaluated before GetRawPtr looks up the address, so the pointer is right
			// even if the array had to move its memory.
			ArrayProperty->Inner->CopySingleValue(Array.GetRawPtr(Array.AddValue()), Element.Get());
		}
	}
	else if (const FSetProperty* const SetProperty = CastField<FSetProperty>(this))
	{
		FScriptSetHelper Set(SetProperty, Value);
		const FPropertyTempValue Element(SetProperty->ElementProp);
		End = SetProperty->ElementProp->ImportElement(Buffer, Element.Get(), Reader);
		// All signs but '-' mean the same for a set, as it holds no element twice.
		if (End && Sign != '-')
		{
			Set.AddElement(Element.Get());
		}
		else if (const int32 Index = End ? Set.FindElementIndex(Element.Get()) : INDEX_NONE; Index != INDEX_NONE)
		{
			Set.RemoveAt(Index);
		}
	}
	else if (const FMapProperty* const MapProperty = CastField<FMapProperty>(this))
	{
		// ImportPair replaces the value of a key that is there already, so all signs but '-' set a
		// pair. With '-', the text is a key without a value.
		if (Sign != '-')
		{
			End = MapProperty->ImportPair(Buffer, Value, Reader);
		}
		else
		{
			FScriptMapHelper Map(MapProperty, Value);
			const FPropertyTempValue Key(MapProperty->KeyProp);
			End = MapProperty->KeyProp->ImportElement(Buffer, Key.Get(), Reader);
			if (const int32 Index = End ? Map.FindMapIndexWithKey(Key.Get()) : INDEX_NONE; Index != INDEX_NONE)
			{
				Map.RemoveAt(Index);
			}
		}
	}
	else
	{
		Reader.Fail(Buffer, FString::Printf(TEXT("%s=Value, since this is no list"), *GetName()));
	}
	// ImportList goes on after a bad element and may still return an end, so End alone does not
	// prove success. The number of mistakes decides.
	return Reader.GetNumMistakes() == 0 ? End : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Arrays

void FScriptArrayHelper::Resize(int32 Count)
{
	const int32 OldNum = Num();
	// Elements that both sizes have in common stay as they are. Going from 5 to 3 destroys the
	// elements 3 and 4, and going from 3 to 5 creates them.
	if (Count > OldNum)
	{
		AddValues(Count - OldNum);
	}
	else if (Count < OldNum)
	{
		RemoveValues(Count, OldNum - Count);
	}
}

int32 FScriptArrayHelper::AddValue() { return AddValues(1); }

// Returns the index of the first new element, which is the old count: adding 3 to an array of 4
// returns 4. Pointers into the array that were taken earlier may be stale afterwards.
int32 FScriptArrayHelper::AddValues(int32 Count)
{
	const int32 OldNum = Num();
	InsertValues(OldNum, Count);
	return OldNum;
}

void FScriptArrayHelper::InsertValues(int32 Index, int32 Count)
{
	if (Count <= 0)
	{
		return;
	}
	// The array supplies zeroed room. For types with CPF_ZeroConstructor this is already a valid
	// value, and the others are initialized on top of the zeros.
	Array->InsertZeroed(Index, Count, ElementSize, ElementAlignment);
	if (!InnerProperty->HasAnyPropertyFlags(CPF_ZeroConstructor))
	{
		for (int32 New = Index; New < Index + Count; ++New)
		{
			InnerProperty->InitializeElement(GetRawPtr(New));
		}
	}
}

void FScriptArrayHelper::RemoveValues(int32 Index, int32 Count)
{
	// The elements must be destroyed first, since Remove gets just sizes and closes the gap by
	// moving bytes.
	for (int32 Old = Index; Old < Index + Count; ++Old)
	{
		InnerProperty->DestroyElement(GetRawPtr(Old));
	}
	Array->Remove(Index, Count, ElementSize, ElementAlignment);
}

void FScriptArrayHelper::EmptyValues(int32 Slack)
{
	const int32 OldNum = Num();
	for (int32 Old = 0; Old < OldNum; ++Old)
	{
		InnerProperty->DestroyElement(GetRawPtr(Old));
	}
	// An array that is empty already and needs no slack is left alone, so memory that it has
	// reserved stays with it.
	if (OldNum || Slack)
	{
		Array->Empty(Slack, ElementSize, ElementAlignment);
	}
}

FArrayProperty::FArrayProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table)
	: FProperty(InOwner, Table)
	, Inner(CreateElementProperty(this, Table))
{}

FString FArrayProperty::GetCPPType() const { return TEXT("TArray<") + Inner->GetCPPType() + TEXT(">"); }

bool FArrayProperty::SameType(const FProperty* Other) const
{
	// The cast relies on Super::SameType having turned down properties of another class, so the
	// order of the two conditions matters.
	return Super::SameType(Other) && Inner->SameType(static_cast<const FArrayProperty*>(Other)->Inner);
}

void FArrayProperty::InitializeElement(void* Value) const { ::new (Value) FScriptArray(); }

void FArrayProperty::DestroyElement(void* Value) const
{
	// The destructor of FScriptArray knows no element type. Without this call, whatever the
	// elements own would leak.
	FScriptArrayHelper(this, Value).EmptyValues();
	static_cast<FScriptArray*>(Value)->~FScriptArray();
}

void FArrayProperty::CopySingleValue(void* Dest, const void* Src) const
{
	if (Dest == Src)
	{
		return;
	}
	const FScriptArrayHelper From(this, Src);
	FScriptArrayHelper To(this, Dest);
	const int32 Num = From.Num();
	// Resize keeps the elements that are there and initializes the missing ones, so each
	// CopySingleValue below assigns to a live value.
	To.Resize(Num);
	if (Num && Inner->HasAnyPropertyFlags(CPF_IsPlainOldData))
	{
		// Plain data needs no call for each element: 1000 elements of 4 bytes are one copy of 4000
		// bytes. The product is computed in SIZE_T because it may exceed an int32.
		FMemory::Memcpy(To.GetRawPtr(), From.GetRawPtr(), SIZE_T(Num) * Inner->ElementSize);
		return;
	}
	for (int32 Index = 0; Index < Num; ++Index)
	{
		Inner->CopySingleValue(To.GetRawPtr(Index), From.GetRawPtr(Index));
	}
}

bool FArrayProperty::Identical(const void* A, const void* B, uint32 PortFlags) const
{
	const FScriptArrayHelper ArrayA(this, A);
	const int32 Num = ArrayA.Num();
	// A null B stands for an empty array. The set and the map treat it in the same way.
	if (!B)
	{
		return Num == 0;
	}
	const FScriptArrayHelper ArrayB(this, B);
	if (Num != ArrayB.Num())
	{
		return false;
	}
	for (int32 Index = 0; Index < Num; ++Index)
	{
		if (!Inner->Identical(ArrayA.GetRawPtr(Index), ArrayB.GetRawPtr(Index), PortFlags))
		{
			return false;
		}
	}
	return true;
}

// The data is the count, one tag if the elements are structs and the archive is not binary, and
// then the elements in order. Defaults is not used, so an array is stored whole even if one
// element differs.
void FArrayProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const
{
	FScriptArrayHelper Array(this, Value);
	int32 Num = Array.Num();
	if (!ReadCount(Ar, Num, MinElementBytes))
	{
		return;
	}

	// Arrays of bytes, such as images, are written and read in one block.
	const FByteProperty* const Byte = CastField<FByteProperty>(Inner);
	const bool bIsBytes = Byte && !Byte->Enum;

	// An array of structs has one tag with the type of its elements. If this type has changed, the array is skipped.
	const FStructProperty* const Struct = CastField<FStructProperty>(Inner);
	// Archives that neither load nor save get no tag, and they take the path of the writer below.
	// Reader and writer must agree on this condition, or the bytes of the tag would be taken for
	// elements.
	const bool bTagged = Struct && (Ar.IsLoading() || Ar.IsSaving()) && !Ar.WantBinaryPropertySerialization();
	// Read consumes data, so it comes last in the condition. If it does not find the expected tag,
	// the full tag is read instead, which relies on Read having left the archive at the start of
	// the tag.
	if (FPreparedTag::FChanging Changing; bTagged && Ar.IsLoading() && !FTagReader(Ar).Read(Inner->GetTag(), Changing))
	{
		FPropertyTag Tag;
		Ar << Tag;
		if (Ar.IsError() || Tag.StructName != Struct->Struct->GetFName())
		{
			Array.EmptyValues();
			// The size comes from the data, so it is checked before it moves the position. After
			// the seek the archive stands behind the elements, and the next property can be read.
			if (!Ar.IsError() && Ar.CheckCount(Tag.Size))
			{
				Ar.Seek(Ar.Tell() + Tag.Size);
			}
			return;
		}
	}

	if (Ar.IsLoading())
	{
		// The array grows in steps, because a false count may be larger than the data.
		constexpr int32 Step = 4096;
		Array.EmptyValues(FMath::Min(Num, Step));
		for (int32 Index = 0; Index < Num && !Ar.IsError(); ++Index)
		{
			if (Index == Array.Num())
			{
				// For 10000 elements, the array grows to 4096 at index 0, to 8192 at index 4096
				// and, with the remaining 1808, to 10000 at index 8192. After the first step the
				// size at most doubles, so few steps are needed, yet memory stays in proportion to
				// what has been read.
				Array.AddValues(FMath::Min(Num - Index, FMath::Max(Step, Index)));
			}
			if (bIsBytes)
			{
				// One call fills everything from Index to the end of the current step. Index is
				// then set to the last byte read, so that ++Index meets Array.Num() and the next
				// step is added.
				Ar.Serialize(Array.GetRawPtr(Index), Array.Num() - Index);
				Index = Array.Num() - 1;
				continue;
			}
			Inner->SerializeItem(Ar, Array.GetRawPtr(Index), nullptr);
		}
		if (Ar.IsError())
		{
			// An array that was read in part is not kept.
			Array.EmptyValues();
		}
		return;
	}

	const auto WriteElements = [&]
	{
		if (bIsBytes)
		{
			Ar.Serialize(Array.GetRawPtr(), Num);
			return;
		}
		for (int32 Index = 0; Index < Num; ++Index)
		{
			Inner->SerializeItem(Ar, Array.GetRawPtr(Index), nullptr);
		}
	};
	if (!bTagged)
	{
		WriteElements();
		return;
	}
	FTagWriter Tags(Ar);
	// The elements are written between BeginValue and EndValue, so that the tag can hold their
	// size. A loader whose struct type differs needs this size to skip them.
	const FTagWriter::FValue All = Tags.BeginValue(Inner->GetTag());
	WriteElements();
	Tags.EndValue(All);
}

bool FArrayProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const
{
	// The count is sent as a uint16, so this is the largest number possible. A longer array is an
	// error rather than being cut short, which the receiver could not notice.
	constexpr int32 MaxNum = 65535;

	FScriptArrayHelper Array(this, Data);
	uint16 Num = uint16(FMath::Min(Array.Num(), MaxNum));
	if (Ar.IsSaving() && Array.Num() > MaxNum)
	{
		Ar.SetError();
		return false;
	}
	Ar << Num;
	// The elements that are there already keep what is not sent, such as the members of a struct that only this machine knows.
	bool bResolved = true;
	int32 NumDone = 0;
	for (; NumDone < Num && !Ar.IsError(); ++NumDone)
	{
		if (Ar.IsLoading() && NumDone == Array.Num())
		{
			Array.AddValue();
		}
		// An unresolved element does not end the loop, because the following ones must still be
		// read to keep the archive in step. The result is false if a single one was unresolved.
		bResolved &= Inner->NetSerializeItem(Ar, Map, Array.GetRawPtr(NumDone), nullptr);
	}
	// With 5 elements here and 3 received, the last two go. After an error NumDone may be less
	// than Num, and then the elements that were not reached are removed as well.
	if (Ar.IsLoading() && NumDone < Array.Num())
	{
		Array.RemoveValues(NumDone, Array.Num() - NumDone);
	}
	return bResolved;
}

const TCHAR* FArrayProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	FScriptArrayHelper Array(this, Value);
	Array.EmptyValues();
	// Empty text means an empty array. Buffer is returned unmoved, since null would mean a
	// mistake.
	if (!*Buffer)
	{
		return Buffer;
	}
	return ImportList(Buffer, Reader, TEXT("a list like (A,B)"),
		[&](const TCHAR* At)
		{
			// The element is read directly into its place in the array and taken out again on a
			// mistake. If the middle element of three is bad, the array ends up with the first and
			// the third, without a gap.
			const int32 Index = Array.AddValue();
			const TCHAR* const End = Inner->ImportElement(At, Array.GetRawPtr(Index), Reader);
			if (!End)
			{
				Array.RemoveValues(Index);
			}
			return End;
		});
}

void FArrayProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	const FScriptArrayHelper Array(this, Value);
	ValueStr.AppendChar('(');
	for (int32 Index = 0; Index < Array.Num(); ++Index)
	{
		if (Index)
		{
			ValueStr.AppendChar(',');
		}
		// The elements get no default value, so they are not written as a difference.
		// PPF_Delimited tells them that their text stands between commas and brackets.
		Inner->ExportElement(ValueStr, Array.GetRawPtr(Index), nullptr, Parent, PortFlags | PPF_Delimited, ExportRootScope);
	}
	ValueStr.AppendChar(')');
}

void FArrayProperty::AppendReferences(FReferenceSchema& Schema, int32 Offset) const
{
	// Without references in its elements, the array gets no entry and need not be visited at all.
	// The entry keeps pointers to this property and to Elements, so both must outlive the schema.
	if (const FReferenceSchema* Elements = Schema.OfElement(Inner))
	{
		Schema.Add(
			{ .Offset = uint32(Offset), .Kind = FReferenceSchema::EKind::Array, .Size = uint32(Inner->ElementSize), .Property = this, .Elements = Elements });
	}
}

void FArrayProperty::InstanceSubobjects(void* Data, const void* DefaultData, UObject* InOwner, FObjectInstancingGraph* InstanceGraph) const
{
	// ArrayDim is more than 1 for a member that is a fixed-size array of containers. Each of them
	// is ElementSize bytes behind the one before, and each has elements of its own.
	for (int32 Element = 0; Element < ArrayDim; ++Element)
	{
		const FScriptArrayHelper Array(this, static_cast<uint8*>(Data) + Element * ElementSize);
		for (int32 Index = 0; Index < Array.Num(); ++Index)
		{
			Inner->InstanceSubobjects(Array.GetRawPtr(Index), nullptr, InOwner, InstanceGraph);
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Sets

void FScriptSetHelper::AddElement(const void* Element)
{
	const int32 Size = ElementProp->ElementSize;
	// The set knows the layout but not the type, so hashing, comparing, constructing and
	// destroying are passed in as functions.
	Set->Add(
		Element, SetLayout, [this](const void* Key) { return ElementProp->GetValueTypeHash(Key); },
		[this](const void* A, const void* B) { return ElementProp->Identical(A, B, 0); },
		[this, Element, Size](void* New)
		{
			// New is raw memory, but CopySingleValue assigns to a live value. The slot is
			// therefore zeroed and initialized first, the same start that InsertValues gives to
			// array elements.
			FMemory::Memzero(New, Size);
			ElementProp->InitializeElement(New);
			ElementProp->CopySingleValue(New, Element);
		},
		[this](void* Old) { ElementProp->DestroyElement(Old); });
}

// Hash and comparison must be the same as in AddElement, or elements that are there would not be
// found.
int32 FScriptSetHelper::FindElementIndex(const void* Element) const
{
	return Set->FindIndex(
		Element, SetLayout, [this](const void* Key) { return ElementProp->GetValueTypeHash(Key); },
		[this](const void* A, const void* B) { return ElementProp->Identical(A, B, 0); });
}

void FScriptSetHelper::RemoveAt(int32 Index, int32 Count)
{
	// Count is a number of elements, not of slots. With elements in the slots 0, 2 and 3,
	// RemoveAt(0, 2) removes those in 0 and 2. At least Count elements must exist from Index on,
	// since nothing else ends the loop.
	for (int32 Removed = 0; Removed < Count; ++Index)
	{
		if (IsValidIndex(Index))
		{
			ElementProp->DestroyElement(GetElementPtr(Index));
			Set->RemoveAt(Index, SetLayout);
			++Removed;
		}
	}
}

void FScriptSetHelper::EmptyElements(int32 Slack)
{
	for (int32 Index = 0, Max = GetMaxIndex(); Index < Max; ++Index)
	{
		if (IsValidIndex(Index))
		{
			ElementProp->DestroyElement(GetElementPtr(Index));
		}
	}
	// GetMaxIndex is tested instead of Num, so that a set that has lost its elements but still has
	// slots is reset too.
	if (GetMaxIndex() || Slack)
	{
		Set->Empty(Slack, SetLayout);
	}
}

// Needed after elements were changed in place, because the table still files them under their old
// hashes and lookups would miss them.
void FScriptSetHelper::Rehash()
{
	Set->Rehash(SetLayout, [this](const void* Key) { return ElementProp->GetValueTypeHash(Key); });
}

// SetLayout is computed from ElementProp. Members are initialized in the order of their
// declaration, so ElementProp must be declared before it.
FSetProperty::FSetProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table)
	: FProperty(InOwner, Table)
	, ElementProp(CreateElementProperty(this, Table))
	, SetLayout(FScriptSet::GetScriptLayout(ElementProp->ElementSize, ElementProp->GetMinAlignment()))
{}

FString FSetProperty::GetCPPType() const { return TEXT("TSet<") + ElementProp->GetCPPType() + TEXT(">"); }

bool FSetProperty::SameType(const FProperty* Other) const
{
	return Super::SameType(Other) && ElementProp->SameType(static_cast<const FSetProperty*>(Other)->ElementProp);
}

void FSetProperty::InitializeElement(void* Value) const { ::new (Value) FScriptSet(); }

void FSetProperty::DestroyElement(void* Value) const
{
	FScriptSetHelper(this, Value).EmptyElements();
	static_cast<FScriptSet*>(Value)->~FScriptSet();
}

void FSetProperty::CopySingleValue(void* Dest, const void* Src) const
{
	// Without this check, a set copied to itself would be emptied before it is read.
	if (Dest == Src)
	{
		return;
	}
	const FScriptSetHelper From(this, Src);
	FScriptSetHelper To(this, Dest);
	To.EmptyElements(From.Num());
	// Gaps in the source are passed over and not copied, so an element may have another index in
	// the copy.
	for (int32 Index = 0; Index < From.GetMaxIndex(); ++Index)
	{
		if (From.IsValidIndex(Index))
		{
			To.AddElement(From.GetElementPtr(Index));
		}
	}
}

bool FSetProperty::Identical(const void* A, const void* B, uint32 PortFlags) const
{
	const FScriptSetHelper SetA(this, A);
	if (!B)
	{
		return SetA.Num() == 0;
	}
	const FScriptSetHelper SetB(this, B);
	if (SetA.Num() != SetB.Num())
	{
		return false;
	}
	for (int32 Index = 0; Index < SetA.GetMaxIndex(); ++Index)
	{
		// Neither set holds duplicates, so equal counts and finding each element of A in B are
		// enough, whatever the order. The lookup compares with flags of 0, so PortFlags has no
		// effect here.
		if (SetA.IsValidIndex(Index) && SetB.FindElementIndex(SetA.GetElementPtr(Index)) == INDEX_NONE)
		{
			return false;
		}
	}
	return true;
}

// Writes two lists, each led by its count: what the defaults have and the value lacks, and then
// the reverse. For defaults {1,2} and a value {2,3}, these are 1 and 3; the loader copies {1,2},
// removes 1 and adds 3. Without defaults the first list is empty and the second is the whole set.
void FSetProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const
{
	FScriptSetHelper Set(this, Value);
	Defaults = Ar.DoIntraPropertyDelta() ? Defaults : nullptr; // writers and readers must decide this in the same way
	if (Ar.IsLoading())
	{
		// First come the elements that were removed from the defaults, and then those that were added.
		Defaults ? CopySingleValue(Value, Defaults) : Set.EmptyElements();
		FPropertyTempValue Element(ElementProp);
		for (const bool bRemove : { true, false })
		{
			int32 Num = 0;
			ReadCount(Ar, Num, MinElementBytes);
			for (int32 Index = 0; Index < Num; ++Index)
			{
				// One temporary serves all elements. It is cleared each time, so that nothing of
				// the previous element remains where the data does not set it.
				ElementProp->ClearElement(Element.Get());
				ElementProp->SerializeItem(Ar, Element.Get(), nullptr);
				if (Ar.IsError())
				{
					return;
				}
				if (!bRemove)
				{
					Set.AddElement(Element.Get());
				}
				else if (const int32 Found = Set.FindElementIndex(Element.Get()); Found != INDEX_NONE)
				{
					// An element that is not found is passed over. This happens if the defaults no
					// longer contain it since the data was saved.
					Set.RemoveAt(Found);
				}
			}
		}
		return;
	}

	// An archive that is not saving gets the empty set as defaults, so it sees each element of the
	// value rather than a difference.
	const bool bDelta = Defaults && Ar.IsSaving();
	static const FScriptSet Empty;
	const FScriptSetHelper DefaultSet(this, bDelta ? Defaults : &Empty);
	const auto WriteMissing = [&](const FScriptSetHelper& From, const FScriptSetHelper& In)
	{
		// The count precedes the elements in the data, so the indices are collected before
		// anything is written.
		TArray<int32> Indices;
		for (int32 Index = 0; Index < From.GetMaxIndex(); ++Index)
		{
			// The test for an empty set saves hashing each element when there is nothing to find.
			if (From.IsValidIndex(Index) && (In.Num() == 0 || In.FindElementIndex(From.GetElementPtr(Index)) == INDEX_NONE))
			{
				Indices.Add(Index);
			}
		}
		int32 Num = Indices.Num();
		Ar << Num;
		for (const int32 Index : Indices)
		{
			ElementProp->SerializeItem(Ar, From.GetElementPtr(Index), nullptr);
		}
	};
	WriteMissing(DefaultSet, Set);
	WriteMissing(Set, DefaultSet);
}

const TCHAR* FSetProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	FScriptSetHelper Set(this, Value);
	Set.EmptyElements();
	if (!*Buffer)
	{
		return Buffer;
	}
	return ImportList(Buffer, Reader, TEXT("a list like (A,B)"),
		[&](const TCHAR* At)
		{
			// Unlike an array element, this one is read into a temporary, because its place
			// depends on its hash, which is known only when the element is complete. "(1,1)" gives
			// a set with one element.
			const FPropertyTempValue Element(ElementProp);
			const TCHAR* const End = ElementProp->ImportElement(At, Element.Get(), Reader);
			if (End)
			{
				Set.AddElement(Element.Get());
			}
			return End;
		});
}

void FSetProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	const FScriptSetHelper Set(this, Value);
	ValueStr.AppendChar('(');
	// Index cannot tell whether a comma is due, since slot 0 may be a gap.
	bool bFirst = true;
	for (int32 Index = 0; Index < Set.GetMaxIndex(); ++Index)
	{
		if (Set.IsValidIndex(Index))
		{
			if (!bFirst)
			{
				ValueStr.AppendChar(',');
			}
			bFirst = false;
			ElementProp->ExportElement(ValueStr, Set.GetElementPtr(Index), nullptr, Parent, PortFlags | PPF_Delimited, ExportRootScope);
		}
	}
	ValueStr.AppendChar(')');
}

void FSetProperty::AppendReferences(FReferenceSchema& Schema, int32 Offset) const
{
	if (const FReferenceSchema* Elements = Schema.OfElement(ElementProp))
	{
		FReferenceSchema::FEntry Entry{ .Offset = uint32(Offset), .Kind = FReferenceSchema::EKind::Set, .Property = this, .Elements = Elements };
		// The entry points to the layout inside this property instead of copying it.
		Entry.SetLayout = &SetLayout;
		Schema.Add(Entry);
	}
}

void FSetProperty::InstanceSubobjects(void* Data, const void* DefaultData, UObject* InOwner, FObjectInstancingGraph* InstanceGraph) const
{
	for (int32 Element = 0; Element < ArrayDim; ++Element)
	{
		FScriptSetHelper Set(this, static_cast<uint8*>(Data) + Element * ElementSize);
		for (int32 Index = 0; Index < Set.GetMaxIndex(); ++Index)
		{
			if (Set.IsValidIndex(Index))
			{
				ElementProp->InstanceSubobjects(Set.GetElementPtr(Index), nullptr, InOwner, InstanceGraph);
			}
		}
		// Instancing may replace objects inside the elements and so change their hashes. The loop
		// goes by index and needs no hashes, so one rebuild after it is enough.
		Set.Rehash();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Maps

void FScriptMapHelper::AddPair(const void* Key, const void* Value) { ValueProp->CopySingleValue(FindOrAdd(Key), Value); }

int32 FScriptMapHelper::FindMapIndexWithKey(const void* Key) const
{
	return Map->FindPairIndex(
		Key, MapLayout, [this](const void* Other) { return KeyProp->GetValueTypeHash(Other); },
		[this](const void* A, const void* B) { return KeyProp->Identical(A, B, 0); });
}

// Takes the key itself and returns null if it is missing. The pointer leads into the map, so it
// should not be kept while pairs are added or removed.
uint8* FScriptMapHelper::FindValueFromHash(const void* Key) const
{
	const int32 Index = FindMapIndexWithKey(Key);
	return Index != INDEX_NONE ? GetValuePtr(Index) : nullptr;
}

// Returns the place of the value for Key. A new key gets an initialized value, while a key that is
// there keeps its old one, so callers must overwrite or clear what they get.
uint8* FScriptMapHelper::FindOrAdd(const void* Key)
{
	return static_cast<uint8*>(Map->FindOrAdd(
		Key, MapLayout, [this](const void* Other) { return KeyProp->GetValueTypeHash(Other); },
		[this](const void* A, const void* B) { return KeyProp->Identical(A, B, 0); },
		[this, Key](void* NewKey, void* NewValue)
		{
			FMemory::Memzero(NewKey, KeyProp->ElementSize);
			KeyProp->InitializeElement(NewKey);
			KeyProp->CopySingleValue(NewKey, Key);
			FMemory::Memzero(NewValue, ValueProp->ElementSize);
			ValueProp->InitializeElement(NewValue);
		}));
}

void FScriptMapHelper::RemoveAt(int32 Index, int32 Count)
{
	// Count is a number of pairs, and gaps are stepped over without being counted, as in
	// FScriptSetHelper::RemoveAt.
	for (int32 Removed = 0; Removed < Count; ++Index)
	{
		if (IsValidIndex(Index))
		{
			KeyProp->DestroyElement(GetKeyPtr(Index));
			ValueProp->DestroyElement(GetValuePtr(Index));
			Map->RemoveAt(Index, MapLayout);
			++Removed;
		}
	}
}

void FScriptMapHelper::EmptyValues(int32 Slack)
{
	for (int32 Index = 0, Max = GetMaxIndex(); Index < Max; ++Index)
	{
		if (IsValidIndex(Index))
		{
			KeyProp->DestroyElement(GetKeyPtr(Index));
			ValueProp->DestroyElement(GetValuePtr(Index));
		}
	}
	if (GetMaxIndex() || Slack)
	{
		Map->Empty(Slack, MapLayout);
	}
}

void FScriptMapHelper::Rehash()
{
	Map->Rehash(MapLayout, [this](const void* Key) { return KeyProp->GetValueTypeHash(Key); });
}

// MapLayout needs the size and alignment of both properties, so KeyProp and ValueProp must be
// declared before it.
FMapProperty::FMapProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table)
	: FProperty(InOwner, Table)
	, KeyProp(CreateElementProperty(this, Table))
	, ValueProp(CreateElementProperty(this, Table, 1))
	, MapLayout(FScriptMap::GetScriptLayout(KeyProp->ElementSize, KeyProp->GetMinAlignment(), ValueProp->ElementSize, ValueProp->GetMinAlignment()))
{}

FString FMapProperty::GetCPPType() const { return TEXT("TMap<") + KeyProp->GetCPPType() + TEXT(",") + ValueProp->GetCPPType() + TEXT(">"); }

bool FMapProperty::SameType(const FProperty* Other) const
{
	return Super::SameType(Other) && KeyProp->SameType(static_cast<const FMapProperty*>(Other)->KeyProp)
		&& ValueProp->SameType(static_cast<const FMapProperty*>(Other)->ValueProp);
}

void FMapProperty::InitializeElement(void* Value) const { ::new (Value) FScriptMap(); }

void FMapProperty::DestroyElement(void* Value) const
{
	FScriptMapHelper(this, Value).EmptyValues();
	static_cast<FScriptMap*>(Value)->~FScriptMap();
}

void FMapProperty::CopySingleValue(void* Dest, const void* Src) const
{
	if (Dest == Src)
	{
		return;
	}
	const FScriptMapHelper From(this, Src);
	FScriptMapHelper To(this, Dest);
	To.EmptyValues(From.Num());
	for (int32 Index = 0; Index < From.GetMaxIndex(); ++Index)
	{
		if (From.IsValidIndex(Index))
		{
			To.AddPair(From.GetKeyPtr(Index), From.GetValuePtr(Index));
		}
	}
}

bool FMapProperty::Identical(const void* A, const void* B, uint32 PortFlags) const
{
	const FScriptMapHelper MapA(this, A);
	if (!B)
	{
		return MapA.Num() == 0;
	}
	const FScriptMapHelper MapB(this, B);
	if (MapA.Num() != MapB.Num())
	{
		return false;
	}
	for (int32 Index = 0; Index < MapA.GetMaxIndex(); ++Index)
	{
		if (MapA.IsValidIndex(Index))
		{
			// Pairs are matched by key, as equal maps may hold them in different slots. PortFlags
			// applies to the values, while keys are compared with the flags used for hashing
			// lookups.
			const uint8* const Other = MapB.FindValueFromHash(MapA.GetKeyPtr(Index));
			if (!Other || !ValueProp->Identical(MapA.GetValuePtr(Index), Other, PortFlags))
			{
				return false;
			}
		}
	}
	return true;
}

// Writes the keys that the value lacks, and then the pairs that are new or changed, each list led
// by its count. For defaults {A:1, B:2} and a value {B:5, C:3}, these are the key A and the pairs
// (B,5) and (C,3). The loader copies the defaults, removes A, overwrites B and adds C.
void FMapProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const
{
	FScriptMapHelper Map(this, Value);
	Defaults = Ar.DoIntraPropertyDelta() ? Defaults : nullptr; // writers and readers must decide this in the same way
	if (Ar.IsLoading())
	{
		// First come the keys that were removed from the defaults, and then the pairs that differ.
		Defaults ? CopySingleValue(Value, Defaults) : Map.EmptyValues();
		FPropertyTempValue Key(KeyProp);
		for (const bool bRemove : { true, false })
		{
			int32 Num = 0;
			ReadCount(Ar, Num, MinElementBytes);
			for (int32 Index = 0; Index < Num; ++Index)
			{
				KeyProp->ClearElement(Key.Get());
				KeyProp->SerializeItem(Ar, Key.Get(), nullptr);
				if (Ar.IsError())
				{
					return;
				}
				if (!bRemove)
				{
					uint8* const Place = Map.FindOrAdd(Key.Get());
					// Place may hold a value copied from the defaults. It is cleared because the
					// data was written without defaults, and anything that it leaves out must not
					// come from the old value.
					ValueProp->ClearElement(Place);
					ValueProp->SerializeItem(Ar, Place, nullptr);
				}
				else if (const int32 Found = Map.FindMapIndexWithKey(Key.Get()); Found != INDEX_NONE)
				{
					Map.RemoveAt(Found);
				}
			}
		}
		return;
	}

	const bool bDelta = Defaults && Ar.IsSaving();
	static const FScriptMap Empty;
	const FScriptMapHelper DefaultMap(this, bDelta ? Defaults : &Empty);

	TArray<int32> Indices;
	for (int32 Index = 0; Index < DefaultMap.GetMaxIndex(); ++Index)
	{
		// Without a delta DefaultMap is empty, so this finds nothing and a count of 0 is written.
		// The loader thus meets the same two lists in each case.
		if (DefaultMap.IsValidIndex(Index) && Map.FindMapIndexWithKey(DefaultMap.GetKeyPtr(Index)) == INDEX_NONE)
		{
			Indices.Add(Index);
		}
	}
	int32 Num = Indices.Num();
	Ar << Num;
	for (const int32 Index : Indices)
	{
		KeyProp->SerializeItem(Ar, DefaultMap.GetKeyPtr(Index), nullptr);
	}

	Indices.Reset();
	for (int32 Index = 0; Index < Map.GetMaxIndex(); ++Index)
	{
		if (Map.IsValidIndex(Index))
		{
			const uint8* const Default = DefaultMap.Num() ? DefaultMap.FindValueFromHash(Map.GetKeyPtr(Index)) : nullptr;
			// A pair that equals its default is left out, since the loader already has it from its
			// copy of the defaults.
			if (!Default || !ValueProp->Identical(Map.GetValuePtr(Index), Default, Ar.GetPortFlags()))
			{
				Indices.Add(Index);
			}
		}
	}
	Num = Indices.Num();
	Ar << Num;
	for (const int32 Index : Indices)
	{
		KeyProp->SerializeItem(Ar, Map.GetKeyPtr(Index), nullptr);
		ValueProp->SerializeItem(Ar, Map.GetValuePtr(Index), nullptr);
	}
}

// Reads one pair and returns the place behind its bracket. The pair is added after the closing
// bracket has been found, so a broken pair leaves the map as it was. If the key is there already,
// its value is replaced.
const TCHAR* FMapProperty::ImportPair(const TCHAR* Buffer, void* Map, FPropertyTextReader& Reader) const
{
	if (*Buffer != '(')
	{
		return Reader.Fail(Buffer, TEXT("a pair like (Key,Value)"));
	}
	const FPropertyTextReader::FBrackets Brackets(Reader);
	const FPropertyTempValue Key(KeyProp);
	const TCHAR* At = KeyProp->ImportElement(FPropertyTextReader::SkipSpace(Buffer + 1), Key.Get(), Reader);
	if (!At)
	{
		// The mistake has been reported by the key's own import. ImportList then skips the whole
		// pair from its opening bracket.
		return nullptr;
	}
	At = FPropertyTextReader::SkipSpace(At);
	if (*At != ',')
	{
		return Reader.Fail(At, TEXT(", and a value"));
	}
	const FPropertyTempValue Value(ValueProp);
	At = ValueProp->ImportElement(FPropertyTextReader::SkipSpace(At + 1), Value.Get(), Reader);
	if (!At)
	{
		return nullptr;
	}
	At = FPropertyTextReader::SkipSpace(At);
	if (*At != ')')
	{
		return Reader.Fail(At, TEXT(")"));
	}
	FScriptMapHelper(this, Map).AddPair(Key.Get(), Value.Get());
	return At + 1;
}

const TCHAR* FMapProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	FScriptMapHelper(this, Value).EmptyValues();
	if (!*Buffer)
	{
		return Buffer;
	}
	// ImportList handles the outer brackets and the commas between pairs, and ImportPair the inner
	// ones, as in ((A,1),(B,2)).
	return ImportList(Buffer, Reader, TEXT("a list of pairs like ((Key,Value))"), [&](const TCHAR* At) { return ImportPair(At, Value, Reader); });
}

void FMapProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	const FScriptMapHelper Map(this, Value);
	ValueStr.AppendChar('(');
	bool bFirst = true;
	for (int32 Index = 0; Index < Map.GetMaxIndex(); ++Index)
	{
		if (Map.IsValidIndex(Index))
		{
			ValueStr += bFirst ? TEXT("(") : TEXT(",(");
			bFirst = false;
			KeyProp->ExportElement(ValueStr, Map.GetKeyPtr(Index), nullptr, Parent, PortFlags | PPF_Delimited, ExportRootScope);
			// ImportPair skips the space after this comma, so the text can be read back. Two pairs
			// are written as ((A, 1),(B, 2)).
			ValueStr += TEXT(", ");
			ValueProp->ExportElement(ValueStr, Map.GetValuePtr(Index), nullptr, Parent, PortFlags | PPF_Delimited, ExportRootScope);
			ValueStr.AppendChar(')');
		}
	}
	ValueStr.AppendChar(')');
}

void FMapProperty::AppendReferences(FReferenceSchema& Schema, int32 Offset) const
{
	// One side with references is enough for an entry. The other side then gets an empty schema
	// instead of null, so that both can be followed without a test.
	const FReferenceSchema* const Keys = Schema.OfElement(KeyProp);
	const FReferenceSchema* const Values = Schema.OfElement(ValueProp);
	if (Keys || Values)
	{
		FReferenceSchema::FEntry Entry{ .Offset = uint32(Offset),
			.Kind = FReferenceSchema::EKind::Map,
			.Property = this,
			.Elements = Keys ? Keys : &FReferenceSchema::Nothing(),
			.Values = Values ? Values : &FReferenceSchema::Nothing() };
		Entry.MapLayout = &MapLayout;
		Schema.Add(Entry);
	}
}

void FMapProperty::InstanceSubobjects(void* Data, const void* DefaultData, UObject* InOwner, FObjectInstancingGraph* InstanceGraph) const
{
	for (int32 Element = 0; Element < ArrayDim; ++Element)
	{
		FScriptMapHelper Map(this, static_cast<uint8*>(Data) + Element * ElementSize);
		for (int32 Index = 0; Index < Map.GetMaxIndex(); ++Index)
		{
			if (Map.IsValidIndex(Index))
			{
				KeyProp->InstanceSubobjects(Map.GetKeyPtr(Index), nullptr, InOwner, InstanceGraph);
				ValueProp->InstanceSubobjects(Map.GetValuePtr(Index), nullptr, InOwner, InstanceGraph);
			}
		}
		// Only keys are hashed, so replacing objects in the values does not call for a rebuild.
		if (KeyProp->ContainsInstancedObjectProperty())
		{
			Map.Rehash();
		}
	}
}
