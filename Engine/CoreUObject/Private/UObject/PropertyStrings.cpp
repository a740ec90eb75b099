#include "PropertyPrivate.h"

#include "Internationalization/Text.h"
#include "Serialization/Archive.h"
#include "UObject/PropertyTag.h"

IMPLEMENT_FIELD(FNameProperty, TEXT("NameProperty"))
IMPLEMENT_FIELD(FStrProperty, TEXT("StrProperty"))
IMPLEMENT_FIELD(FTextProperty, TEXT("TextProperty"))

namespace
{
	/** Reads a text. It needs no quotes if it is the whole value. */
	const TCHAR* ImportString(const TCHAR* Buffer, FString& Out, FPropertyTextReader& Reader)
	{
		if (!Reader.IsWholeValue())
		{
			const TCHAR* const End = FPropertyTextReader::ReadText(Buffer, Out);
			return End ? End : Reader.Fail(Buffer, TEXT("a closing quote"));
		}
		if (*Buffer == '"')
		{
			const TCHAR* const End = FPropertyTextReader::ReadText(Buffer, Out);
			if (End && !*FPropertyTextReader::SkipSpace(End))
			{
				return End;
			}
		}
		Out = Buffer;
		return Buffer + Out.Len();
	}

	void ExportString(const FString& Text, FString& ValueStr, int32 PortFlags)
	{
		const bool bNeedsQuotes = (PortFlags & PPF_Delimited)
			|| (!Text.IsEmpty()
				&& (Text[0] == '"' || FChar::IsWhitespace(Text[0]) || FChar::IsWhitespace(Text[Text.Len() - 1]) || Text.Contains(TEXT("\n"))
					|| Text.Contains(TEXT("\r"))));
		ValueStr += bNeedsQuotes ? FPropertyTextReader::Quote(Text) : Text;
	}

	/** Reads a text that was saved by another type of text property. */
	bool ReadOtherText(const FPropertyTag& Tag, FArchive& Ar, FString& Out)
	{
		if (Tag.Type == FStrProperty::StaticClass()->GetFName())
		{
			Ar << Out;
			return true;
		}
		if (Tag.Type == FNameProperty::StaticClass()->GetFName())
		{
			FName Name;
			Ar << Name;
			Out = Name.ToString();
			return true;
		}
		if (Tag.Type == FTextProperty::StaticClass()->GetFName())
		{
			FText Text;
			Ar << Text;
			Out = Text.ToString();
			return true;
		}
		return false;
	}
}

FString FNameProperty::GetCPPType() const { return TEXT("FName"); }

bool FNameProperty::Identical(const void* A, const void* B, uint32 PortFlags) const { return GetPropertyValue(A) == (B ? GetPropertyValue(B) : FName()); }

uint32 FNameProperty::GetValueTypeHash(const void* Value) const { return GetTypeHash(GetPropertyValue(Value)); }

void FNameProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const { Ar << *static_cast<FName*>(Value); }

bool FNameProperty::SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const
{
	FString Text;
	if (!ReadOtherText(Tag, Ar, Text) || Text.Len() >= NAME_SIZE)
	{
		return false;
	}
	*static_cast<FName*>(Value) = FName(*Text);
	return true;
}

const TCHAR* FNameProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	FString Text;
	const TCHAR* const End = ImportString(Buffer, Text, Reader);
	if (!End)
	{
		return nullptr;
	}
	Text.TrimStartAndEndInline();
	if (Text.Len() >= NAME_SIZE)
	{
		return Reader.Fail(Buffer, FString::Printf(TEXT("a name of less than %d letters"), int32(NAME_SIZE)));
	}
	*static_cast<FName*>(Value) = FName(*Text);
	return End;
}

void FNameProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	ExportString(GetPropertyValue(Value).ToString(), ValueStr, PortFlags);
}

// ---------------------------------------------------------------------------------------------------------------------

FString FStrProperty::GetCPPType() const { return TEXT("FString"); }

bool FStrProperty::Identical(const void* A, const void* B, uint32 PortFlags) const
{
	return B ? GetPropertyValue(A).Equals(GetPropertyValue(B), ESearchCase::CaseSensitive) : GetPropertyValue(A).IsEmpty();
}

uint32 FStrProperty::GetValueTypeHash(const void* Value) const { return GetTypeHash(GetPropertyValue(Value)); }

void FStrProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const { Ar << *static_cast<FString*>(Value); }

bool FStrProperty::SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const
{
	return ReadOtherText(Tag, Ar, *static_cast<FString*>(Value));
}

const TCHAR* FStrProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	return ImportString(Buffer, *static_cast<FString*>(Value), Reader);
}

void FStrProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	ExportString(GetPropertyValue(Value), ValueStr, PortFlags);
}

// ---------------------------------------------------------------------------------------------------------------------

void FTextProperty::SetPropertyValue(void* Value, const FText& NewValue) { *static_cast<FText*>(Value) = NewValue; }

FString FTextProperty::GetCPPType() const { return TEXT("FText"); }

int32 FTextProperty::GetMinAlignment() const { return alignof(FText); }

void FTextProperty::InitializeElement(void* Value) const { ::new (Value) FText(); }

void FTextProperty::DestroyElement(void* Value) const { static_cast<FText*>(Value)->~FText(); }

void FTextProperty::CopySingleValue(void* Dest, const void* Src) const { *static_cast<FText*>(Dest) = *static_cast<const FText*>(Src); }

bool FTextProperty::Identical(const void* A, const void* B, uint32 PortFlags) const
{
	return B ? GetPropertyValue(A).IdenticalTo(GetPropertyValue(B), ETextIdenticalModeFlags::DeepCompare | ETextIdenticalModeFlags::LexicalCompareInvariants)
			 : GetPropertyValue(A).IsEmpty();
}

void FTextProperty::SerializeItem(FArchive& Ar, void* Value, const void* Defaults) const { Ar << *static_cast<FText*>(Value); }

bool FTextProperty::SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar, void* Value) const
{
	FString Text;
	if (!ReadOtherText(Tag, Ar, Text))
	{
		return false;
	}
	*static_cast<FText*>(Value) = FText::FromString(MoveTemp(Text));
	return true;
}

const TCHAR* FTextProperty::ImportElement(const TCHAR* Buffer, void* Value, FPropertyTextReader& Reader) const
{
	if (FTextStringHelper::IsComplexText(Buffer))
	{
		const TCHAR* const End = FTextStringHelper::ReadFromBuffer(Buffer, *static_cast<FText*>(Value));
		return End ? End : Reader.Fail(Buffer, TEXT("a text like NSLOCTEXT(\"Namespace\", \"Key\", \"Text\")"));
	}
	FString Text;
	const TCHAR* const End = ImportString(Buffer, Text, Reader);
	if (End)
	{
		*static_cast<FText*>(Value) = FText::FromString(MoveTemp(Text));
	}
	return End;
}

void FTextProperty::ExportElement(
	FString& ValueStr, const void* Value, const void* DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	const FText& Text = GetPropertyValue(Value);
	const bool bHasKey = Text.IsFromStringTable() || FTextInspector::GetKey(Text);
	if (!bHasKey && !Text.IsCultureInvariant())
	{
		ExportString(Text.ToString(), ValueStr, PortFlags);
	}
	else if (!FTextStringHelper::WriteToBuffer(ValueStr, Text, (PortFlags & PPF_Delimited) != 0))
	{
		ExportString(Text.ToString(), ValueStr, PortFlags);
	}
}
