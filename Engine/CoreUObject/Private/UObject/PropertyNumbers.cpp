/*
 * Moves numbers, enumerations and bools between memory, archives, network bits and property text.
 * Text passes through FNumberText, which cuts out the characters, and ParseNumber, which refuses
 * what the target type cannot hold. The two enumeration properties share ImportEnum, ExportEnum
 * and SerializeEnum, and store names in tagged archives but raw numbers in binary ones.
 * FEnumProperty owns an integer property of matching size and reaches its memory through it. When
 * saved data has another type, SerializeFromMismatchedTag reads that stored type from the archive
 * and converts it.
 */
#include "PropertyPrivate.h"

#include "HAL/UnrealMemory.h"
#include "Math/UnrealMathUtility.h"
#include "Serialization/Archive.h"
#include "UObject/PropertyTag.h"

#include <charconv>
#include <limits>

IMPLEMENT_FIELD(FNumericProperty, TEXT("NumericProperty"))
IMPLEMENT_FIELD(FInt8Property, TEXT("Int8Property"))
IMPLEMENT_FIELD(FInt16Property, TEXT("Int16Property"))
IMPLEMENT_FIELD(FIntProperty, TEXT("IntProperty"))
IMPLEMENT_FIELD(FInt64Property, TEXT("Int64Property"))
IMPLEMENT_FIELD(FUInt16Property, TEXT("UInt16Property"))
IMPLEMENT_FIELD(FUInt32Property, TEXT("UInt32Property"))
IMPLEMENT_FIELD(FUInt64Property, TEXT("UInt64Property"))
IMPLEMENT_FIELD(FFloatProperty, TEXT("FloatProperty"))
IMPLEMENT_FIELD(FDoubleProperty, TEXT("DoubleProperty"))
IMPLEMENT_FIELD(FByteProperty, TEXT("ByteProperty"))
IMPLEMENT_FIELD(FEnumProperty, TEXT("EnumProperty"))
IMPLEMENT_FIELD(FBoolProperty, TEXT("BoolProperty"))

namespace
{
	// The last branch answers "uint64" for whatever type was not matched before, so a new number
	// type needs its own branch here or it gets the wrong name.
	template<class T> const TCHAR* CppName()
	{
		if constexpr (std::is_same_v<T, float>)
			return TEXT("float");
		else if constexpr (std::is_same_v<T, double>)
			return TEXT("double");
		else if constexpr (std::is_same_v<T, int8>)
			return TEXT("int8");
		else if constexpr (std::is_same_v<T, int16>)
			return TEXT("int16");
		else if constexpr (std::is_same_v<T, int32>)
			return TEXT("int32");
		else if constexpr (std::is_same_v<T, int64>)
			return TEXT("int64");
		else if constexpr (std::is_same_v<T, uint8>)
			return TEXT("uint8");
		else if constexpr (std::is_same_v<T, uint16>)
			return TEXT("uint16");
		else if constexpr (std::is_same_v<T, uint32>)
			return TEXT("uint32");
		else
			return TEXT("uint64");
	}

	// Without a precision, std::to_chars writes the shortest text that reads back as the same
	// value, so a float or double survives export and import unchanged. The longest results, about
	// 24 characters for a double and 20 for a 64-bit integer, fit well into the buffer.
	template<class T> FString NumberToText(T Value)
	{
		char Text[64];
		const std::to_chars_result Result = std::to_chars(Text, Text + sizeof(Text), Value);
		FString Out;
		Out.Reserve(int32(Result.ptr - Text));
		for (const char* Char = Text; Char != Result.ptr; ++Char)
		{
			Out.AppendChar(TCHAR(*Char));
		}
		return Out;
	}

	/** Holds the characters of a number at the start of a text, with one byte for each. */
	struct FNumberText
	{
		// There is no terminating zero. Readers have to stop at Length.
		char Text[80];
		int32 Length = 0;

		explicit FNumberText(const TCHAR* Buffer)
		{
			// std::from_chars does not accept a leading plus, so it is left out of Text but still
			// counted as read: "+5" gives Length 1 and NumRead 2.
			const bool bPlus = *Buffer == '+';
			// Letters are taken along for hexadecimal digits, exponents, "inf" and an "f" suffix.
			// It also means that "12abc" is kept whole and refused later, instead of being read as
			// 12. The limit of 128 keeps the cast to char free of loss.
			for (Buffer += bPlus;
				Length < int32(sizeof(Text)) && (FChar::IsAlnum(*Buffer) || *Buffer == '.' || *Buffer == '-' || *Buffer == '+') && *Buffer < 128; ++Buffer)
			{
				Text[Length++] = char(*Buffer);
			}
			NumRead = Length + bPlus;
		}

		// Counts the characters taken from the source text, including a skipped plus, so that the
		// caller can move its position on.
		int32 NumRead;
	};

	// Sign and magnitude are returned apart, because no single 64-bit type holds both the smallest
	// int64 and the largest uint64. The caller checks the range for its own type.
	bool ParseWhole(const FNumberText& Number, bool& bOutNegative, uint64& OutMagnitude)
	{
		const char* Begin = Number.Text;
		const char* const End = Number.Text + Number.Length;
		bOutNegative = Begin != End && *Begin == '-';
		Begin += bOutNegative;
		// At least one character must follow the prefix. A bare "0x" is read as decimal 0, stops
		// at the "x" and fails at the end. The prefix may come after a minus, so "-0x10" gives
		// magnitude 16.
		const bool bHex = End - Begin > 2 && Begin[0] == '0' && (Begin[1] == 'x' || Begin[1] == 'X');
		// The unsigned overload takes no sign, so "--5" fails here. Empty text and numbers above
		// 64 bits fail as well.
		const std::from_chars_result Result = std::from_chars(Begin + (bHex ? 2 : 0), End, OutMagnitude, bHex ? 16 : 10);
		if (Result.ec != std::errc())
		{
			return false;
		}
		// "3.000" also counts as a whole number.
		const char* Rest = Result.ptr;
		// A fraction may consist of zeros alone: "3.000" and "3." reach the end and pass, while
		// "3.5" stops at the 5 and fails.
		if (!bHex && Rest != End && *Rest == '.')
		{
			for (++Rest; Rest != End && *Rest == '0';)
			{
				++Rest;
			}
		}
		return Rest == End;
	}

	// Out keeps its old value when the text is refused.
	template<class T> bool ParseNumber(const FNumberText& Number, T& Out)
	{
		if constexpr (std::is_floating_point_v<T>)
		{
			int32 Length = Number.Length;
			// Drops the suffix of a C++ literal, so "1.5f" is parsed as "1.5". The character
			// before it must be a digit or a point, which leaves the "f" of "inf" in place.
			if (Length > 1 && (Number.Text[Length - 1] == 'f' || Number.Text[Length - 1] == 'F')
				&& (FChar::IsDigit(Number.Text[Length - 2]) || Number.Text[Length - 2] == '.'))
			{
				--Length;
			}
			T Value = 0;
			const std::from_chars_result Result = std::from_chars(Number.Text, Number.Text + Length, Value);
			// The whole text must be used up, so "1.5x" fails, and so does a number outside the
			// range of T, such as 1e99 for a float.
			if (Length == 0 || Result.ptr != Number.Text + Length || Result.ec != std::errc())
			{
				return false;
			}
			Out = Value;
			return true;
		}
		else
		{
			bool bNegative;
			uint64 Magnitude;
			if (!ParseWhole(Number, bNegative, Magnitude))
			{
				return false;
			}
			// A signed type reaches one further below zero than above: int8 allows 127, or 128
			// after a minus. For an unsigned type the negative limit is 0, which accepts "-0" and
			// refuses "-1".
			const uint64 Limit = bNegative ? (std::is_signed_v<T> ? uint64(std::numeric_limits<T>::max()) + 1 : 0) : uint64(std::numeric_limits<T>::max());
			if (Magnitude > Limit)
			{
				return false;
			}
			// The negation is done in unsigned arithmetic, where wrapping is defined. For int8 and
			// magnitude 128 it gives 2^64 - 128, which the cast turns into -128. Negating a signed
			// value would overflow for the smallest int64.
			Out = bNegative ? T(0 - Magnitude) : T(Magnitude);
			return true;
		}
	}
}

bool FNumericProperty::SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const
{
	// The value was stored as another type of number or as a bool. It is converted if it fits.
	const auto ReadWhole = [&]<class T>(T Stored)
	{
		// The argument only selects the type to read. Its zero is overwritten by the archive.
		Ar << Stored;
		IsInteger() ? SetIntPropertyValue(Value, int64(Stored)) : SetFloatingPointPropertyValue(Value, double(Stored));
		return true;
	};
	const auto ReadFraction = [&]<class T>(T Stored)
	{
		// The number is read before it is checked, so the archive stands behind it even if the
		// conversion is refused.
		Ar << Stored;
		if (!IsInteger())
		{
			SetFloatingPointPropertyValue(Value, double(Stored));
			return true;
		}
		// Converting a larger number to 64 bits has no defined result.
		if (!(Stored > T(-9.2e18) && Stored < T(9.2e18)))
		{
			// The condition is written as a negation so that NaN ends here too, since comparisons
			// with NaN are false.
			return false;
		}
		// The cast cuts the fraction off towards zero: 2.9 becomes 2 and -2.9 becomes -2.
		SetIntPropertyValue(Value, int64(Stored));
		return true;
	};

	static const FName BoolType = TEXT("BoolProperty");
	const FName Type = Tag.Type;
	if (Type == FIntProperty::StaticClass()->GetFName())
		return ReadWhole(int32());
	if (Type == FFloatProperty::StaticClass()->GetFName())
		return ReadFraction(float());
	if (Type == FDoubleProperty::StaticClass()->GetFName())
		return ReadFraction(double());
	// A byte with an enumeration name was stored as a name and not as one byte, so it must not be
	// read as a number here.
	if (Type == FByteProperty::StaticClass()->GetFName() && Tag.EnumName.IsNone())
		return ReadWhole(uint8());
	if (Type == FInt64Property::StaticClass()->GetFName())
		return ReadWhole(int64());
	if (Type == FUInt32Property::StaticClass()->GetFName())
		return ReadWhole(uint32());
	if (Type == FUInt64Property::StaticClass()->GetFName())
		return ReadWhole(uint64());
	if (Type == FInt8Property::StaticClass()->GetFName())
		return ReadWhole(int8());
	if (Type == FInt16Property::StaticClass()->GetFName())
		return ReadWhole(int16());
	if (Type == FUInt16Property::StaticClass()->GetFName())
		return ReadWhole(uint16());
	if (Type == BoolType)
	{
		// The value of a bool is kept in the tag itself, so nothing is read from the archive.
		SetIntPropertyValue(Value, int64(Tag.BoolVal != 0));
		return true;
	}
	// For an unknown type nothing has been read yet.
	return false;
}

template<class T> FString TNumericProperty<T>::GetCPPType() const { return CppName<T>(); }

template<class T> uint32 TNumericProperty<T>::GetValueTypeHash(const void* Value) const { return GetTypeHash(*static_cast<const T*>(Value)); }

template<class T> void TNumericProperty<T>::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const { Ar << *static_cast<T*>(Value); }

// Returns the position behind the number, or the result of Fail. Leading spaces are not skipped,
// so Buffer must point at the number or its opening quote.
template<class T> const TCHAR* TNumericProperty<T>::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	// A number may be in quotes, as some tools write it.
	const bool bQuoted = *Buffer == '"';
	const FNumberText Number(Buffer + bQuoted);
	// NumRead does not count the opening quote, hence the 1. For "12" in quotes NumRead is 2 and
	// the closing quote is at index 3.
	if (!ParseNumber(Number, *static_cast<T*>(Value)) || (bQuoted && Buffer[Number.NumRead + 1] != '"'))
	{
		if constexpr (std::is_floating_point_v<T>)
		{
			return Reader.Fail(Buffer, TEXT("a number"));
		}
		else
		{
			// The message states the range of the type, for instance "a whole number from 0 to
			// 255" for uint8.
			return Reader.Fail(Buffer,
				TEXT("a whole number from ") + NumberToText(std::numeric_limits<T>::min()) + TEXT(" to ") + NumberToText(std::numeric_limits<T>::max()));
		}
	}
	return Buffer + Number.NumRead + (bQuoted ? 2 : 0);
}

template<class T>
void TNumericProperty<T>::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	ValueStr += NumberToText(*static_cast<const T*>(Value));
}

// The member templates are defined in this source file, so other source files can link to them
// only for the types that are instantiated here.
template class TNumericProperty<int8>;
template class TNumericProperty<int16>;
template class TNumericProperty<int32>;
template class TNumericProperty<int64>;
template class TNumericProperty<uint8>;
template class TNumericProperty<uint16>;
template class TNumericProperty<uint32>;
template class TNumericProperty<uint64>;
template class TNumericProperty<float>;
template class TNumericProperty<double>;

// ---------------------------------------------------------------------------------------------------------------------
// Enumerations. They are stored by name, so that their numbers may change.

namespace
{
	// Builds the text for error messages, such as "a value of EColor (Red, Green)". At most 12
	// names are listed.
	FString DescribeEnum(const UEnum* Enum)
	{
		constexpr int32 MaxNames = 12;

		FString Result = TEXT("a value of ") + Enum->GetName();
		const int32 Num = Enum->NumEnums();
		for (int32 Index = 0; Index < Num && Index < MaxNames; ++Index)
		{
			Result += Index == 0 ? TEXT(" (") : TEXT(", ");
			Result += Enum->GetNameStringByIndex(Index);
		}
		// An enumeration without values has opened no parenthesis, so none is closed. From 13
		// values on, an ellipsis shows that names were left out.
		return Num == 0 ? Result : Result + (Num > MaxNames ? TEXT(", …)") : TEXT(")"));
	}

	/** Reads an enumeration value that is written as "Value", as "EEnum::Value" or as a number. */
	const TCHAR* ImportEnum(const UEnum* Enum, const TCHAR* Buffer, int64& OutValue, FPropertyTextReader& Reader)
	{
		const bool bQuoted = *Buffer == '"';
		const TCHAR* const Begin = Buffer + bQuoted;
		const TCHAR* End = Begin;
		// The colon belongs to the form "EEnum::Value", and the minus to negative numbers.
		while (FChar::IsAlnum(*End) || *End == '_' || *End == ':' || *End == '-')
		{
			++End;
		}
		const FString Name(int32(End - Begin), Begin);
		if (Name.IsEmpty() || (bQuoted && *End != '"'))
		{
			return Reader.Fail(Buffer, DescribeEnum(Enum));
		}
		// INDEX_NONE is -1, which may also be the true value of a name. The index is looked up as
		// well to tell that value from an unknown name.
		const int64 Value = Enum->GetValueByNameString(Name);
		const bool bNamed = Value != INDEX_NONE || Enum->GetIndexByNameString(Name) != INDEX_NONE;
		if (bNamed)
		{
			OutValue = Value;
		}
		else if (!ParseNumber(FNumberText(Begin), OutValue) || !Enum->IsValidEnumValue(OutValue))
		{
			// A number is accepted only if the enumeration has it as a value.
			return Reader.Fail(Buffer, DescribeEnum(Enum));
		}
		return End + bQuoted;
	}

	void ExportEnum(const UEnum* Enum, int64 Value, FString& ValueStr)
	{
		const int32 Index = Enum->GetIndexByValue(Value);
		if (Index != INDEX_NONE)
		{
			ValueStr += Enum->GetNameStringByIndex(Index);
		}
		else
		{
			// A value without a name is written as its number, so the text still shows what was
			// stored.
			ValueStr += NumberToText(Value);
		}
	}

	/** Writes or reads an enumeration value by its name. A name that no longer exists gives the last value, "_MAX". */
	int64 SerializeEnum(const UEnum* Enum, FArchive& Ar, int64 Value)
	{
		FName Name;
		if (Ar.IsLoading())
		{
			Ar << Name;
			const int32 Index = Enum->GetIndexByName(Name);
			// When loading, the Value argument plays no part. An enumeration without values has no
			// maximum, so it gives 0.
			return Index != INDEX_NONE ? Enum->GetValueByIndex(Index) : Enum->NumEnums() > 0 ? Enum->GetMaxEnumValue() : 0;
		}
		Name = Enum->GetNameByValue(Value);
		Ar << Name;
		// Saving returns the value unchanged, so callers can store the result without asking for
		// the direction.
		return Value;
	}

	/** Returns the number of bits that the largest value needs. */
	int32 GetNumEnumBits(const UEnum* Enum)
	{
		const uint64 Max = uint64(Enum->GetMaxEnumValue());
		// A largest value of 5 has 61 leading zeros and needs 3 bits. Zero is handled apart,
		// because __builtin_clzll is undefined for it. A negative maximum becomes a huge unsigned
		// number and gives 64, which callers limit to the size of the field.
		return Max == 0 ? 1 : 64 - __builtin_clzll(Max);
	}
}

FByteProperty::FByteProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table, UEnum* InEnum)
	: TNumericProperty<uint8>(InOwner, Table)
	, Enum(InEnum)
{}

FString FByteProperty::GetCPPType() const { return Enum ? TEXT("TEnumAsByte<") + Enum->CppType + TEXT(">") : FString(TEXT("uint8")); }

bool FByteProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const
{
	// Both ends derive the bit count from their own enumeration, so its largest value has to agree
	// between them. Without an enumeration the full byte is sent.
	Ar.SerializeBits(Data, Enum ? FMath::Min(GetNumEnumBits(Enum), 8) : 8);
	return true;
}

void FByteProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const
{
	uint8& Byte = *static_cast<uint8*>(Value);
	// Names are used only when really loading or saving in tagged form. Binary archives, and those
	// that neither load nor save, get the raw byte.
	if (Enum && (Ar.IsLoading() || Ar.IsSaving()) && !Ar.WantBinaryPropertySerialization())
	{
		Byte = uint8(SerializeEnum(Enum, Ar, Byte));
	}
	else
	{
		Ar << Byte;
	}
}

bool FByteProperty::SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const
{
	static const FName EnumType = TEXT("EnumProperty");
	// Accepts a name saved by an FEnumProperty, or by a byte property that had an enumeration. A
	// byte saved as a plain number goes on to the numeric conversion.
	if (Enum && (Tag.Type == EnumType || (Tag.Type == GetID() && !Tag.EnumName.IsNone())))
	{
		*static_cast<uint8*>(Value) = uint8(SerializeEnum(Enum, Ar, 0));
		return true;
	}
	return Super::SerializeFromMismatchedTag(Tag, Ar, Value);
}

const TCHAR* FByteProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	if (!Enum)
	{
		return TNumericProperty<uint8>::ImportElement(Buffer, Value, Reader);
	}
	// ImportEnum may change its output before it fails, for instance for a number that the
	// enumeration lacks. The local variable keeps the property untouched in that case.
	int64 Number = 0;
	const TCHAR* const End = ImportEnum(Enum, Buffer, Number, Reader);
	if (End)
	{
		*static_cast<uint8*>(Value) = uint8(Number);
	}
	return End;
}

void FByteProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	if (Enum)
	{
		ExportEnum(Enum, *static_cast<const uint8*>(Value), ValueStr);
	}
	else
	{
		TNumericProperty<uint8>::ExportElement(ValueStr, Value, DefaultValue, Parent, PortFlags, ExportRootScope);
	}
}

FEnumProperty::FEnumProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table, UEnum* InEnum)
	: FProperty(InOwner, Table)
	, Enum(InEnum)
{
	using ReflectedTypes::EPropertyKind;
	ReflectedTypes::FProperty Underlying{};
	Underlying.Name = "UnderlyingType";
	Underlying.Size = Table.Size;
	Underlying.ArrayDim = 1;
	// The size alone selects the integer type: 1 and 2 bytes give unsigned types, 4 gives Int32,
	// and other sizes give Int64.
	Underlying.Kind = Table.Size == 1 ? EPropertyKind::UInt8
		: Table.Size == 2             ? EPropertyKind::UInt16
		: Table.Size == 4             ? EPropertyKind::Int32
									  : EPropertyKind::Int64;
	// This property is the owner of the new one, and the destructor deletes it.
	UnderlyingProp = static_cast<FNumericProperty*>(CreateProperty(this, Underlying));
}

FEnumProperty::~FEnumProperty() { delete UnderlyingProp; }

FString FEnumProperty::GetCPPType() const { return Enum->CppType; }

// The base comparison has to come first, because the cast is valid only for another FEnumProperty.
bool FEnumProperty::SameType(const FProperty* Other) const { return Super::SameType(Other) && static_cast<const FEnumProperty*>(Other)->Enum == Enum; }

void FEnumProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const
{
	if ((Ar.IsLoading() || Ar.IsSaving()) && !Ar.WantBinaryPropertySerialization())
	{
		UnderlyingProp->SetIntPropertyValue(Value, SerializeEnum(Enum, Ar, UnderlyingProp->GetSignedIntPropertyValue(Value)));
	}
	else
	{
		UnderlyingProp->SerializeItem(Ar, Value, Defaults);
	}
}

bool FEnumProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const
{
	// Loading fills only the low bits of Value, so the others must start as zero.
	uint64 Value = Ar.IsLoading() ? 0 : UnderlyingProp->GetUnsignedIntPropertyValue(Data);
	// With a largest value of 5, a one-byte enumeration sends min(3, 8) = 3 bits.
	Ar.SerializeBits(&Value, FMath::Min(GetNumEnumBits(Enum), ElementSize * 8));
	if (Ar.IsLoading())
	{
		UnderlyingProp->SetIntPropertyValue(Data, Value);
	}
	return true;
}

bool FEnumProperty::SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const
{
	// The enumeration was a plain one when the value was saved. Its name was stored in the same way.
	if (Tag.Type == FByteProperty::StaticClass()->GetFName() && !Tag.EnumName.IsNone())
	{
		UnderlyingProp->SetIntPropertyValue(Value, SerializeEnum(Enum, Ar, 0));
		return true;
	}
	// A tag of this same type is turned down without reading. Numbers and bools are converted by
	// the integer property.
	return Tag.Type != GetID() && UnderlyingProp->SerializeFromMismatchedTag(Tag, Ar, Value);
}

const TCHAR* FEnumProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	int64 Number = 0;
	const TCHAR* const End = ImportEnum(Enum, Buffer, Number, Reader);
	if (End)
	{
		UnderlyingProp->SetIntPropertyValue(Value, Number);
	}
	return End;
}

void FEnumProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	ExportEnum(Enum, UnderlyingProp->GetSignedIntPropertyValue(Value), ValueStr);
}

// ---------------------------------------------------------------------------------------------------------------------

FBoolProperty::FBoolProperty(FFieldVariant InOwner, const ReflectedTypes::FProperty& Table)
	: FProperty(InOwner, Table)
{
	ElementSize = 1;
	// Without a SetBit function the offset from the base constructor stays as it is.
	if (!Table.SetBit)
	{
		return;
	}
	// The position of a bit field is unknown. It is found by setting the field in an empty struct.
	const UStruct* const Struct = GetOwnerStruct();
	const int32 Size = Struct->GetStructureSize();
	uint8* const Container = static_cast<uint8*>(FMemory::Malloc(Size, 16));
	// The memory must be all zero, because the search below takes the first byte that is not zero
	// as the place of the field. No constructor is run on it.
	FMemory::Memzero(Container, Size);
	Table.SetBit(Container);
	for (int32 Offset = 0; Offset < Size; ++Offset)
	{
		if (Container[Offset])
		{
			// If SetBit sets the third bit of byte 40, the loop finds the value 4 there, so the
			// offset becomes 40 and the mask 4.
			Offset_Internal = Offset;
			Mask = SetBits = Container[Offset];
			break;
		}
	}
	FMemory::Free(Container);
}

FString FBoolProperty::GetCPPType() const { return IsNativeBool() ? TEXT("bool") : TEXT("uint8"); }

void FBoolProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const
{
	// The value goes through a separate byte, because the byte in memory may hold other bit fields
	// too.
	uint8 Byte = GetPropertyValue(Value);
	Ar << Byte;
	if (Ar.IsLoading())
	{
		SetPropertyValue(Value, Byte != 0);
	}
}

bool FBoolProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data, TArray<uint8>* MetaData) const
{
	uint8 Bit = GetPropertyValue(Data);
	Ar.SerializeBits(&Bit, 1);
	if (Ar.IsLoading())
	{
		// Only one bit was transferred, so only that bit is looked at.
		SetPropertyValue(Data, (Bit & 1) != 0);
	}
	return true;
}

const TCHAR* FBoolProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	FString Word;
	const bool bQuoted = *Buffer == '"';
	const TCHAR* const End = FPropertyTextReader::ReadIdentifier(Buffer + bQuoted, Word);
	// Letter case is ignored, so "TRUE" and "true" mean the same.
	const auto Is = [&Word](const TCHAR* Text) { return Word.Equals(Text, ESearchCase::IgnoreCase); };
	if (Is(TEXT("true")) || Is(TEXT("1")) || Is(TEXT("yes")) || Is(TEXT("on")))
	{
		SetPropertyValue(Value, true);
	}
	else if (Is(TEXT("false")) || Is(TEXT("0")) || Is(TEXT("no")) || Is(TEXT("off")))
	{
		SetPropertyValue(Value, false);
	}
	else
	{
		return Reader.Fail(Buffer, TEXT("True or False"));
	}
	return End + bQuoted;
}

void FBoolProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	// Both words are among those that ImportElement reads.
	ValueStr += GetPropertyValue(Value) ? TEXT("True") : TEXT("False");
}
