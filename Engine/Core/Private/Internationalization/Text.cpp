/*
 * Implements FText as a counted pointer to immutable data, together with the kinds of data behind
 * it. Plain and localized texts hold their string, while table entries, formats, numbers and case
 * changes hold their inputs and build the string when it is read. Such a read compares the cached
 * result with FTextData::Revision and builds again if a culture or string table has changed since.
 * A null pointer stands for the empty text, so Data is tested before it is used.
 */
#include "Internationalization/Text.h"

#include "Containers/Map.h"
#include "Formatters.h"
#include "Internationalization/Culture.h"
#include "Internationalization/Internationalization.h"
#include "Internationalization/StringTableRegistry.h"
#include "Misc/DateTime.h"
#include "Serialization/Archive.h"
#include "TextData.h"

std::atomic<uint32> FTextData::Revision{ 0 };

namespace
{
	constexpr uint32 Transient = static_cast<uint32>(ETextFlag::Transient);
	constexpr uint32 Invariant = static_cast<uint32>(ETextFlag::CultureInvariant);
	constexpr uint32 FromCode = static_cast<uint32>(ETextFlag::InitializedFromString);

	// A null culture means the one that is current at the time of the call, which lets generated
	// texts follow a change of culture.
	FFormatters& FormattersOf(FCulturePtr Culture) { return (Culture ? Culture : FInternationalization::Get().GetCurrentCulture())->GetFormatters(); }
}

// New data starts with one owner, so only copying adds another. The destructor of the last owner
// deletes the data through Release.
FText::FText(const FText& Other)
	: Data(Other.Data)
{
	if (Data)
	{
		Data->AddOwner();
	}
}

FText& FText::operator=(const FText& Other)
{
	// Copy ends up with the former data and releases it on return. The new owner is added before
	// that, so assigning a text to itself keeps its data alive.
	FText Copy(Other);
	std::swap(Data, Copy.Data);
	return *this;
}

FText::~FText()
{
	if (Data)
	{
		Data->Release();
	}
}

const FText& FText::GetEmpty()
{
	static const FText Empty;
	return Empty;
}

FText FText::FromString(FString Text) { return Text.IsEmpty() ? FText() : FText(new FPlainText(MoveTemp(Text), Transient | FromCode)); }

FText FText::AsCultureInvariant(FString Text) { return Text.IsEmpty() ? FText() : FText(new FPlainText(MoveTemp(Text), Invariant)); }

FText FText::AsCultureInvariant(FText Text) { return Text.IsCultureInvariant() ? Text : AsCultureInvariant(Text.ToString()); }

FText FText::FromStringTable(FName TableId, const FString& Key, EStringTableLoadingPolicy LoadingPolicy) { return FText(new FStringTableText(TableId, Key)); }

FText FText::AsLocalizable_Advanced(const TCHAR* Namespace, const TCHAR* Key, const TCHAR* Source)
{
	return Source && *Source ? FText(new FLocalizedText(Namespace, Key, Source)) : FText();
}

// The reference points into the shared data or to a static string. It stays valid as long as some
// text owns that data, even after the string has been built again.
const FString& FText::ToString() const
{
	static const FString Empty;
	return Data ? Data->GetDisplayString() : Empty;
}

FString FText::BuildSourceString() const { return Data ? Data->BuildSourceString() : FString(); }

// The source text is kept instead of the changed string, so the case is applied again after a
// change of culture.
FText FText::ToLower() const { return Data ? FText(new FTransformedText(*this, false)) : FText(); }

FText FText::ToUpper() const { return Data ? FText(new FTransformedText(*this, true)) : FText(); }

int32 FText::CompareTo(const FText& Other, ETextComparisonLevel Level) const
{
	return Data == Other.Data ? 0 : FormattersOf(nullptr).Compare(ToString(), Other.ToString(), Level);
}

bool FText::IdenticalTo(const FText& Other, ETextIdenticalModeFlags Flags) const
{
	if (Data == Other.Data)
	{
		return true;
	}
	if (!Data || !Other.Data)
	{
		return IsEmpty() && Other.IsEmpty();
	}
	// The kinds must match before IsSameOrigin runs, because its overrides cast Other to their own
	// class without a check.
	return Data->Kind == Other.Data->Kind && Data->IsSameOrigin(*Other.Data, Flags);
}

bool FText::IsFromStringTable() const { return Data && Data->Kind == ETextKind::StringTableEntry; }

bool FText::HasFlag(ETextFlag Flag) const { return Data && (Data->Flags & static_cast<uint32>(Flag)); }

FText FText::NumberText(bool bPercent, const FFormatArgumentValue& Value, const FNumberFormattingOptions* Options, FCulturePtr Culture)
{
	return FText(new FNumberText(bPercent, Value, Options, Culture));
}

FText FText::Format(const FText& Pattern, const FFormatNamedArguments& Arguments)
{
	TArray<FString> Names;
	TArray<FFormatArgumentValue> Values;
	for (const auto& [Name, Value] : Arguments)
	{
		Names.Add(Name);
		Values.Add(Value);
	}
	return FText(new FFormattedText(Pattern, MoveTemp(Names), MoveTemp(Values), true));
}

FText FText::Format(const FText& Pattern, const FFormatOrderedArguments& Arguments)
{
	return FText(new FFormattedText(Pattern, TArray<FString>(), TArray<FFormatArgumentValue>(Arguments), false));
}

FText FText::Join(const FText& Delimiter, const TArray<FText>& Parts)
{
	FFormatOrderedArguments Arguments;
	for (const FText& Part : Parts)
	{
		Arguments.Add(Part);
	}
	return Join(Delimiter, Arguments);
}

FText FText::Join(const FText& Delimiter, const FFormatOrderedArguments& Parts)
{
	// The delimiter is passed as the last argument, so that braces in it are not read as a part of the pattern.
	FFormatOrderedArguments Arguments = Parts;
	Arguments.Add(Delimiter);
	FString Pattern;
	for (int32 Index = 0; Index < Parts.Num(); ++Index)
	{
		// Three parts give "{0}{3}{1}{3}{2}": the delimiter is argument 3, right behind the parts
		// 0 to 2.
		Pattern += Index ? FString::Printf(TEXT("{%d}{%d}"), Parts.Num(), Index) : FString(TEXT("{0}"));
	}
	return Parts.IsEmpty() ? FText() : Format(AsCultureInvariant(MoveTemp(Pattern)), Arguments);
}

FText UE::Core::Private::FormatOrdered(const FText& Pattern, const FFormatArgumentValue* Arguments, int32 Num)
{
	return FText(new FFormattedText(Pattern, TArray<FString>(), TArray<FFormatArgumentValue>(Arguments, Num), false));
}

FString FFormatArgumentValue::ToFormattedString(bool bSource) const
{
	if (Type == EType::Text)
	{
		return bSource ? Text.BuildSourceString() : Text.ToString();
	}
	// A gender has no string of its own and only picks a form in a modifier. Numbers use the
	// current culture with grouping.
	return Type == EType::Gender ? FString() : FormattersOf(nullptr).Number(*this, FNumberFormattingOptions::DefaultWithGrouping(), false);
}

bool FFormatArgumentValue::IdenticalTo(const FFormatArgumentValue& Other, ETextIdenticalModeFlags Flags) const
{
	return Type == Other.Type && (Type == EType::Text ? Text.IdenticalTo(Other.Text, Flags) : Number.UInt == Other.Number.UInt);
}

const FNumberFormattingOptions& FNumberFormattingOptions::DefaultWithGrouping()
{
	static const FNumberFormattingOptions Options;
	return Options;
}

// Text data

bool FPlainText::IsSameOrigin(const FTextData& Other, ETextIdenticalModeFlags Mode) const
{
	// True if the texts share at least one of the two flags, so two texts from FromString count as
	// well as two invariant ones. Without LexicalCompareInvariants, plain texts with separate data
	// never match here.
	const bool bBothInvariant = Flags & Other.Flags & (Invariant | Transient);
	return bBothInvariant && EnumHasAnyFlags(Mode, ETextIdenticalModeFlags::LexicalCompareInvariants) && Text.Equals(Other.GetDisplayString());
}

bool FLocalizedText::IsSameOrigin(const FTextData& Other, ETextIdenticalModeFlags Mode) const
{
	const FLocalizedText& OtherText = static_cast<const FLocalizedText&>(Other);
	return Namespace.Equals(OtherText.Namespace) && Key.Equals(OtherText.Key) && Source.Equals(OtherText.Source);
}

FGeneratedText::~FGeneratedText()
{
	for (FResult* Result = Latest.load(); Result;)
	{
		// exchange steps on to the older result before the current one is deleted, so Older is not
		// read from freed memory.
		delete std::exchange(Result, Result->Older);
	}
}

// Returns the cached string without a lock, or builds and publishes a new one. Suppose the cached
// result has revision 5 and a string table changes: the revision becomes 6, and the next read
// builds again and puts its result in front of the old one. The old one is kept until the
// destructor runs, so earlier references remain valid.
const FString& FGeneratedText::GetDisplayString() const
{
	// Read before Build, so a change during the build leaves the result with an old number and the
	// next read builds again.
	const uint32 Wanted = Revision.load(std::memory_order_acquire);
	FResult* Known = Latest.load(std::memory_order_acquire);
	if (Known && Known->Revision == Wanted)
	{
		return Known->Text;
	}
	FResult* Fresh = new FResult{ Wanted, Build(false), Known };
	// On failure, Known receives the current head of the list. If another thread has published the
	// wanted revision there, this result is dropped and the published one is returned. Otherwise
	// it is linked in front of the new head and tried again, which also covers the failures
	// without a cause that the weak exchange allows.
	while (!Latest.compare_exchange_weak(Known, Fresh, std::memory_order_acq_rel))
	{
		if (Known && Known->Revision == Wanted)
		{
			delete Fresh;
			return Known->Text;
		}
		Fresh->Older = Known;
	}
	return Fresh->Text;
}

bool FStringTableText::IsSameOrigin(const FTextData& Other, ETextIdenticalModeFlags Mode) const
{
	const FStringTableText& OtherText = static_cast<const FStringTableText&>(Other);
	return TableId == OtherText.TableId && Key.Equals(OtherText.Key);
}

FString FStringTableText::Build(bool bSource) const
{
	FString Text;
	// The placeholder is cached like any other result. It disappears once the table or entry is
	// added, because that raises the revision.
	return FStringTableRegistry::Get().FindSourceString(TableId, Key, Text) ? Text : FString(TEXT("<MISSING STRING TABLE ENTRY>"));
}

FFormattedText::FFormattedText(const FText& InPattern, TArray<FString>&& InNames, TArray<FFormatArgumentValue>&& InValues, bool bNamed)
	: FGeneratedText(bNamed ? ETextKind::NamedFormat : ETextKind::OrderedFormat, Transient)
	, Pattern(InPattern)
	, Names(MoveTemp(InNames))
	, Values(MoveTemp(InValues))
{}

bool FFormattedText::IsSameOrigin(const FTextData& Other, ETextIdenticalModeFlags Mode) const
{
	const FFormattedText& OtherText = static_cast<const FFormattedText&>(Other);
	// Without DeepCompare, two formats built separately differ even if their parts are equal.
	// Names are compared by position, so the same named arguments in another order differ too.
	if (!EnumHasAnyFlags(Mode, ETextIdenticalModeFlags::DeepCompare) || !Pattern.IdenticalTo(OtherText.Pattern, Mode) || Names != OtherText.Names
		|| Values.Num() != OtherText.Values.Num())
	{
		return false;
	}
	for (int32 Index = 0; Index < Values.Num(); ++Index)
	{
		if (!Values[Index].IdenticalTo(OtherText.Values[Index], Mode))
		{
			return false;
		}
	}
	return true;
}

FString FFormattedText::Build(bool bSource) const
{
	const auto Find = [this](FStringView Name) -> const FFormatArgumentValue*
	{
		if (Kind == ETextKind::NamedFormat)
		{
			for (int32 Index = 0; Index < Names.Num(); ++Index)
			{
				if (Name == Names[Index])
				{
					return &Values[Index];
				}
			}
			return nullptr;
		}
		int32 Order = 0;
		for (const TCHAR Char : Name)
		{
			// Stopping once Order exceeds the number of values keeps it from overflowing. With 3
			// values, "999" is refused at its second digit, while "12" becomes 12 and is refused
			// by the range check below.
			if (!FChar::IsDigit(Char) || Order > Values.Num())
			{
				return nullptr;
			}
			Order = Order * 10 + FChar::ConvertCharDigitToInt(Char);
		}
		return !Name.IsEmpty() && Order < Values.Num() ? &Values[Order] : nullptr;
	};
	return FormatTextPattern(bSource ? Pattern.BuildSourceString() : Pattern.ToString(), Find, bSource);
}

FNumberText::FNumberText(bool bPercent, const FFormatArgumentValue& InValue, const FNumberFormattingOptions* InOptions, FCulturePtr InCulture)
	: FGeneratedText(bPercent ? ETextKind::Percent : ETextKind::Number, Transient)
	, Value(InValue)
	, bHasOptions(InOptions != nullptr)
	, Options(InOptions ? *InOptions : FNumberFormattingOptions().SetMaximumFractionalDigits(bPercent ? 0 : 3))
	, Culture(InCulture)
{}

bool FNumberText::IsSameOrigin(const FTextData& Other, ETextIdenticalModeFlags Mode) const
{
	const FNumberText& OtherText = static_cast<const FNumberText&>(Other);
	// bHasOptions is not compared, so explicit options that equal the defaults match a text made
	// without any.
	return EnumHasAnyFlags(Mode, ETextIdenticalModeFlags::DeepCompare) && Value.IdenticalTo(OtherText.Value, Mode) && Options == OtherText.Options
		&& Culture == OtherText.Culture;
}

FString FNumberText::Build(bool bSource) const { return FormattersOf(Culture).Number(Value, Options, Kind == ETextKind::Percent); }

bool FTransformedText::IsSameOrigin(const FTextData& Other, ETextIdenticalModeFlags Mode) const
{
	const FTransformedText& OtherText = static_cast<const FTransformedText&>(Other);
	return EnumHasAnyFlags(Mode, ETextIdenticalModeFlags::DeepCompare) && bUpper == OtherText.bUpper && Source.IdenticalTo(OtherText.Source, Mode);
}

FString FTransformedText::Build(bool bSource) const
{
	const FString& Text = Source.ToString();
	return bUpper ? FormattersOf(nullptr).ToUpper(Text) : FormattersOf(nullptr).ToLower(Text);
}

// Inspection

const FString* FTextInspector::GetNamespace(const FText& Text)
{
	// The pointer leads into the text's data, so it is valid only while some text owns that data.
	return Text.Data && Text.Data->Kind == ETextKind::Localized ? &static_cast<const FLocalizedText*>(Text.Data)->Namespace : nullptr;
}

const FString* FTextInspector::GetKey(const FText& Text)
{
	if (Text.IsFromStringTable())
	{
		return &static_cast<const FStringTableText*>(Text.Data)->Key;
	}
	return Text.Data && Text.Data->Kind == ETextKind::Localized ? &static_cast<const FLocalizedText*>(Text.Data)->Key : nullptr;
}

const FString* FTextInspector::GetSourceString(const FText& Text) { return &Text.ToString(); }

bool FTextInspector::GetTableIdAndKey(const FText& Text, FName& OutTableId, FString& OutKey)
{
	if (!Text.IsFromStringTable())
	{
		return false;
	}
	const FStringTableText* Entry = static_cast<const FStringTableText*>(Text.Data);
	OutTableId = Entry->TableId;
	OutKey = Entry->Key;
	return true;
}

uint32 FTextInspector::GetFlags(const FText& Text) { return Text.Data ? Text.Data->Flags : 0; }

FString LexToString(const FText& Text) { return Text.ToString(); }

void LexFromString(FText& Out, const TCHAR* Text) { Out = FText::FromString(Text); }
