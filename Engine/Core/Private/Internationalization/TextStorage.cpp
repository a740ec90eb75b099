/*
 * Stores texts in binary archives and converts them to and from the macro form used in
 * configuration and content. In an archive a text begins with its flags and kind. The rest is
 * written by the Save method of its data and read by LoadData, so both must keep the same order.
 * Texts can contain further texts, so loading counts its depth. For the macro form, WriteToBuffer
 * and ReadFromBuffer are the pair, and strings in quotes are escaped by one and restored by the
 * other.
 */
#include "Containers/UnrealString.h"
#include "Internationalization/Culture.h"
#include "Internationalization/Internationalization.h"
#include "Serialization/Archive.h"
#include "TextData.h"

namespace
{
	/** The patterns and arguments of a text are texts again. The depth is limited, because the data may come from outside. */
	constexpr int32 MaxDepth = 16;
	// Each thread counts its own nesting, so loads on other threads do not add to it.
	thread_local int32 LoadDepth = 0;

	struct FDepthGuard
	{
		FDepthGuard() { ++LoadDepth; }
		~FDepthGuard() { --LoadDepth; }
	};

	template<typename T> void Write(FArchive& Ar, T Value) { Ar << Value; }

	template<typename T> T Read(FArchive& Ar)
	{
		T Value{};
		Ar << Value;
		return Value;
	}

	// A null culture is stored as an empty name, which GetCulture turns back into null, so a
	// loaded number still follows the current culture.
	void WriteCulture(FArchive& Ar, FCulturePtr Culture) { Write(Ar, Culture ? Culture->GetName() : FString()); }

	FCulturePtr ReadCulture(FArchive& Ar) { return FInternationalization::Get().GetCulture(Read<FString>(Ar)); }

	FTextData* LoadFormat(FArchive& Ar, bool bNamed)
	{
		const FText Pattern = Read<FText>(Ar);
		const int32 Num = Read<int32>(Ar);
		if (!Ar.CheckCount(Num, bNamed ? 6 : 2))
		{
			return nullptr;
		}
		TArray<FString> Names;
		TArray<FFormatArgumentValue> Values;
		for (int32 Index = 0; Index < Num && !Ar.IsError(); ++Index)
		{
			if (bNamed)
			{
				Names.Add(Read<FString>(Ar));
			}
			Values.Add(Read<FFormatArgumentValue>(Ar));
		}
		return new FFormattedText(Pattern, MoveTemp(Names), MoveTemp(Values), bNamed);
	}

	FTextData* LoadNumber(FArchive& Ar, bool bPercent)
	{
		const FFormatArgumentValue Value = Read<FFormatArgumentValue>(Ar);
		const bool bHasOptions = Read<bool>(Ar);
		const FNumberFormattingOptions Options = bHasOptions ? Read<FNumberFormattingOptions>(Ar) : FNumberFormattingOptions();
		// The value goes to the number formatter, so the types behind Double, such as Gender, are
		// refused.
		if (Value.GetType() > FFormatArgumentValue::EType::Double)
		{
			Ar.SetError();
			return nullptr;
		}
		return new FNumberText(bPercent, Value, bHasOptions ? &Options : nullptr, ReadCulture(Ar));
	}

	FTextData* LoadData(FArchive& Ar, ETextKind Kind, uint32 Flags)
	{
		switch (Kind)
		{
		// The bool tells a stored string from an empty text without data. Only this kind restores
		// the flags, as the others set theirs in their constructors.
		case ETextKind::None: return Read<bool>(Ar) ? new FPlainText(Read<FString>(Ar), Flags) : nullptr;
		case ETextKind::Localized:
		{
			// Read into variables one by one, because C++ does not fix the order in which function
			// arguments are evaluated.
			const FString Namespace = Read<FString>(Ar);
			const FString Key = Read<FString>(Ar);
			return new FLocalizedText(*Namespace, *Key, *Read<FString>(Ar));
		}
		case ETextKind::NamedFormat:
		case ETextKind::OrderedFormat: return LoadFormat(Ar, Kind == ETextKind::NamedFormat);
		case ETextKind::Number:
		case ETextKind::Percent: return LoadNumber(Ar, Kind == ETextKind::Percent);
		case ETextKind::Transform:
		{
			const FText Source = Read<FText>(Ar);
			return new FTransformedText(Source, Read<uint8>(Ar) == 1);
		}
		case ETextKind::StringTableEntry:
		{
			const FName TableId = Read<FName>(Ar);
			return new FStringTableText(TableId, Read<FString>(Ar));
		}
		}
		// Reached only by a kind without a case, such as 3.
		Ar.SetError();
		return nullptr;
	}
}

void FText::SerializeText(FArchive& Ar, FText& Value)
{
	if (!Ar.IsLoading())
	{
		Write(Ar, Value.Data ? Value.Data->Flags : 0u);
		Write(Ar, static_cast<int8>(Value.Data ? Value.Data->Kind : ETextKind::None));
		if (Value.Data)
		{
			Value.Data->Save(Ar);
		}
		else
		{
			// Stands where FPlainText::Save writes true, so loading gives a text without data
			// again.
			Write(Ar, false);
		}
		return;
	}

	// Its destructor restores the count on every return below. The outermost text has depth 1, so
	// 16 levels can load and the 17th sets the error.
	const FDepthGuard Guard;
	// Cleared first, so a failed load leaves an empty text and not the former one.
	Value = FText();
	const uint32 Flags = Read<uint32>(Ar);
	const ETextKind Kind = static_cast<ETextKind>(Read<int8>(Ar));
	if (LoadDepth > MaxDepth)
	{
		Ar.SetError();
	}
	if (Ar.IsError())
	{
		return;
	}
	FText Loaded(LoadData(Ar, Kind, Flags));
	if (!Ar.IsError())
	{
		Value = MoveTemp(Loaded);
	}
}

void FPlainText::Save(FArchive& Ar) const
{
	Write(Ar, true);
	Write(Ar, Text);
}

void FLocalizedText::Save(FArchive& Ar) const
{
	Write(Ar, Namespace);
	Write(Ar, Key);
	Write(Ar, Source);
}

void FStringTableText::Save(FArchive& Ar) const
{
	Write(Ar, TableId);
	Write(Ar, Key);
}

void FFormattedText::Save(FArchive& Ar) const
{
	Write(Ar, Pattern);
	Write(Ar, Values.Num());
	for (int32 Index = 0; Index < Values.Num(); ++Index)
	{
		// LoadFormat reads each name directly before its value, so names and values must stay
		// interleaved.
		if (Kind == ETextKind::NamedFormat)
		{
			Write(Ar, Names[Index]);
		}
		Write(Ar, Values[Index]);
	}
}

void FNumberText::Save(FArchive& Ar) const
{
	Write(Ar, Value);
	Write(Ar, bHasOptions);
	if (bHasOptions)
	{
		Write(Ar, Options);
	}
	WriteCulture(Ar, Culture);
}

void FTransformedText::Save(FArchive& Ar) const
{
	Write(Ar, Source);
	Write(Ar, static_cast<uint8>(bUpper));
}

FArchive& operator<<(FArchive& Ar, FFormatArgumentValue& Value)
{
	// The same code saves and loads. When loading, the archive overwrites this variable, so it is
	// checked before it becomes an enum value.
	int8 Type = static_cast<int8>(Value.Type);
	Ar << Type;
	if (Type < 0 || Type > static_cast<int8>(FFormatArgumentValue::EType::Gender))
	{
		Ar.SetError();
		return Ar;
	}
	Value.Type = static_cast<FFormatArgumentValue::EType>(Type);
	switch (Value.Type)
	{
	case FFormatArgumentValue::EType::Text: return Ar << Value.Text;
	case FFormatArgumentValue::EType::Float:
	{
		// A float is kept as a double in memory but stored as a float, so loading widens it again.
		float Number = Value.GetFloatValue();
		Ar << Number;
		Value.Number.Double = Number;
		return Ar;
	}
	case FFormatArgumentValue::EType::Double: return Ar << Value.Number.Double;
	case FFormatArgumentValue::EType::Gender:
	{
		uint8 Gender = static_cast<uint8>(Value.Number.UInt);
		Ar << Gender;
		// Sets the whole field, because IdenticalTo compares all of UInt and not just the byte
		// that is stored.
		Value.Number.UInt = Gender;
		return Ar;
	}
	default: return Ar << Value.Number.UInt;
	}
}

FArchive& operator<<(FArchive& Ar, FNumberFormattingOptions& Options)
{
	int8 Rounding = static_cast<int8>(Options.RoundingMode);
	Ar << Options.AlwaysSign << Options.UseGrouping << Rounding;
	Ar << Options.MinimumIntegralDigits << Options.MaximumIntegralDigits << Options.MinimumFractionalDigits << Options.MaximumFractionalDigits;
	// A rounding mode outside the known range becomes mode 0 and is not treated as an error.
	Options.RoundingMode = static_cast<ERoundingMode>(Rounding < 0 || Rounding > ToPositiveInfinity ? 0 : Rounding);
	return Ar;
}

// The text form in configuration and content

namespace
{
	const TCHAR* SkipSpaces(const TCHAR* At)
	{
		while (FChar::IsWhitespace(*At))
		{
			++At;
		}
		return At;
	}

	/** Reads "text" with escape sequences, or TEXT("text"). Returns null if there is neither. */
	const TCHAR* ReadQuoted(const TCHAR* At, FString& Out)
	{
		At = SkipSpaces(At);
		const bool bInMacro = FCString::Strncmp(At, TEXT("TEXT("), 5) == 0;
		At = bInMacro ? SkipSpaces(At + 5) : At;
		if (*At++ != u'"')
		{
			return nullptr;
		}
		const TCHAR* Begin = At;
		for (; *At != u'"'; ++At)
		{
			// Steps over the character behind a backslash, so an escaped quote does not end the
			// string. A backslash right before the terminator is not stepped over, which keeps At
			// inside the buffer. The string is then refused as unclosed.
			At += *At == u'\\' && At[1];
			if (!*At)
			{
				return nullptr;
			}
		}
		Out = FString(static_cast<int32>(At - Begin), Begin).ReplaceEscapedCharWithChar();
		++At;
		if (bInMacro)
		{
			At = SkipSpaces(At);
			return *At == u')' ? At + 1 : nullptr;
		}
		return At;
	}

	/** Reads a macro with a given number of quoted arguments, such as LOCTABLE("a", "b"). */
	const TCHAR* ReadMacro(const TCHAR* At, const TCHAR* Macro, FString* Out, int32 Num)
	{
		const int32 Length = FCString::Strlen(Macro);
		if (FCString::Strncmp(At, Macro, Length) != 0)
		{
			return nullptr;
		}
		At = SkipSpaces(At + Length);
		for (int32 Index = 0; Index < Num; ++Index)
		{
			// The first argument follows the opening parenthesis, the others a comma. After
			// LOCTABLE("a", "b") the result points just behind the closing parenthesis.
			if (*At++ != (Index ? u',' : u'('))
			{
				return nullptr;
			}
			At = ReadQuoted(At, Out[Index]);
			if (!At)
			{
				return nullptr;
			}
			At = SkipSpaces(At);
		}
		return *At == u')' ? At + 1 : nullptr;
	}

	FString Quote(const FString& Text) { return TEXT("\"") + Text.ReplaceCharWithEscapedChar() + TEXT("\""); }
}

bool FTextStringHelper::IsComplexText(const TCHAR* Buffer)
{
	for (const TCHAR* Macro : { TEXT("NSLOCTEXT("), TEXT("LOCTEXT("), TEXT("LOCTABLE("), TEXT("INVTEXT(") })
	{
		if (FCString::Strncmp(Buffer, Macro, FCString::Strlen(Macro)) == 0)
		{
			return true;
		}
	}
	return false;
}

// Tries the macros, then a quoted string, and then takes the rest of the buffer as it stands.
// Returns the position behind what was read, or null, in which case OutValue is unchanged.
const TCHAR* FTextStringHelper::ReadFromBuffer(
	const TCHAR* Buffer, FText& OutValue, const TCHAR* TextNamespace, const TCHAR* PackageNamespace, bool bRequiresQuotes)
{
	Buffer = SkipSpaces(Buffer);
	FString Parts[3];
	if (const TCHAR* End = ReadMacro(Buffer, TEXT("NSLOCTEXT"), Parts, 3))
	{
		OutValue = FText::AsLocalizable_Advanced(*Parts[0], *Parts[1], *Parts[2]);
		return End;
	}
	if (const TCHAR* End = ReadMacro(Buffer, TEXT("LOCTEXT"), Parts, 2))
	{
		OutValue = FText::AsLocalizable_Advanced(TextNamespace ? TextNamespace : TEXT(""), *Parts[0], *Parts[1]);
		return End;
	}
	if (const TCHAR* End = ReadMacro(Buffer, TEXT("LOCTABLE"), Parts, 2))
	{
		OutValue = FText::FromStringTable(FName(Parts[0]), Parts[1]);
		return End;
	}
	if (const TCHAR* End = ReadMacro(Buffer, TEXT("INVTEXT"), Parts, 1))
	{
		OutValue = FText::AsCultureInvariant(Parts[0]);
		return End;
	}
	// Text that starts like a macro but could not be read above is an error. Without this check a
	// broken macro would be accepted as plain text.
	if (IsComplexText(Buffer))
	{
		return nullptr;
	}
	if (*Buffer == u'"' || bRequiresQuotes)
	{
		const TCHAR* End = ReadQuoted(Buffer, Parts[0]);
		if (End)
		{
			OutValue = FText::FromString(Parts[0]);
		}
		return End;
	}
	// Without quotes nothing marks the end, so the text runs to the terminator and escape
	// sequences are not resolved.
	OutValue = FText::FromString(Buffer);
	return Buffer + FCString::Strlen(Buffer);
}

bool FTextStringHelper::WriteToBuffer(FString& Buffer, const FText& Value, bool bRequiresQuotes, bool bStripPackageNamespace)
{
	FName TableId;
	FString Key;
	if (FTextInspector::GetTableIdAndKey(Value, TableId, Key))
	{
		Buffer += TEXT("LOCTABLE(") + Quote(TableId.ToString()) + TEXT(", ") + Quote(Key) + TEXT(")");
	}
	else if (const FString* Namespace = FTextInspector::GetNamespace(Value))
	{
		// The namespace is written out, so reading the text back does not depend on TextNamespace
		// as LOCTEXT does.
		Buffer += TEXT("NSLOCTEXT(") + Quote(*Namespace) + TEXT(", ") + Quote(*FTextInspector::GetKey(Value)) + TEXT(", ") + Quote(Value.ToString())
			+ TEXT(")");
	}
	else if (Value.IsCultureInvariant())
	{
		Buffer += TEXT("INVTEXT(") + Quote(Value.ToString()) + TEXT(")");
	}
	else
	{
		// Formats, numbers and case changes are written as the string they show now, so their
		// inputs are not kept in this form.
		Buffer += bRequiresQuotes ? Quote(Value.ToString()) : Value.ToString();
	}
	return true;
}
