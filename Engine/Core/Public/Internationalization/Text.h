#pragma once

#include "Containers/ContainersFwd.h"
#include "Containers/UnrealString.h"
#include "UObject/NameTypes.h"

#include <utility>

class FCulture;
class FFormatArgumentValue;
class FTextData;
// Cultures live as long as the process.
using FCulturePtr = const FCulture*;
using FCultureRef = const FCulture*;

enum class ETextFlag
{
	None = 0,
	Transient = 1 << 0, // made at run time: has no key to translate by
	CultureInvariant = 1 << 1,
	InitializedFromString = 1 << 4,
};

enum class ETextComparisonLevel
{
	Default, // that of the culture, which is Tertiary nearly everywhere
	Primary, // letters
	Secondary, // and accents
	Tertiary, // and cases
	Quaternary, // and punctuation
	Quinary, // every difference
};

enum class ETextIdenticalModeFlags : uint8
{
	None = 0,
	DeepCompare = 1 << 0, // generated texts are the same if their arguments are
	LexicalCompareInvariants = 1 << 1, // texts without a key are the same if they read the same
};
constexpr ETextIdenticalModeFlags operator|(ETextIdenticalModeFlags A, ETextIdenticalModeFlags B) { return ETextIdenticalModeFlags(uint8(A) | uint8(B)); }
constexpr bool EnumHasAnyFlags(ETextIdenticalModeFlags Flags, ETextIdenticalModeFlags Contains) { return (uint8(Flags) & uint8(Contains)) != 0; }

enum class EStringTableLoadingPolicy : uint8
{
	Find,
	FindOrLoad,
	FindOrFullyLoad
};

enum class ETextGender : uint8
{
	Masculine,
	Feminine,
	Neuter
};

enum ERoundingMode : int
{
	HalfToEven,
	HalfFromZero,
	HalfToZero,
	FromZero,
	ToZero,
	ToNegativeInfinity,
	ToPositiveInfinity,
};

/** How a number becomes text. */
struct CORE_API FNumberFormattingOptions
{
	bool AlwaysSign = false;
	bool UseGrouping = true;
	ERoundingMode RoundingMode = HalfToEven;
	int32 MinimumIntegralDigits = 1;
	int32 MaximumIntegralDigits = 324;
	int32 MinimumFractionalDigits = 0;
	int32 MaximumFractionalDigits = 3;

	FNumberFormattingOptions& SetAlwaysSign(bool Value)
	{
		AlwaysSign = Value;
		return *this;
	}
	FNumberFormattingOptions& SetUseGrouping(bool Value)
	{
		UseGrouping = Value;
		return *this;
	}
	FNumberFormattingOptions& SetRoundingMode(ERoundingMode Value)
	{
		RoundingMode = Value;
		return *this;
	}
	FNumberFormattingOptions& SetMinimumIntegralDigits(int32 Value)
	{
		MinimumIntegralDigits = Value;
		return *this;
	}
	FNumberFormattingOptions& SetMaximumIntegralDigits(int32 Value)
	{
		MaximumIntegralDigits = Value;
		return *this;
	}
	FNumberFormattingOptions& SetMinimumFractionalDigits(int32 Value)
	{
		MinimumFractionalDigits = Value;
		return *this;
	}
	FNumberFormattingOptions& SetMaximumFractionalDigits(int32 Value)
	{
		MaximumFractionalDigits = Value;
		return *this;
	}

	static const FNumberFormattingOptions& DefaultWithGrouping();

	friend bool operator==(const FNumberFormattingOptions&, const FNumberFormattingOptions&) = default;
	friend uint32 GetTypeHash(const FNumberFormattingOptions& Options);
	friend CORE_API FArchive& operator<<(FArchive& Ar, FNumberFormattingOptions& Options);
};

using FFormatNamedArguments = TMap<FString, FFormatArgumentValue>;
using FFormatOrderedArguments = TArray<FFormatArgumentValue>;

/**
 * A text for players: a plain one, one that is known by namespace and key or by string table and key, or one that is generated
 * from a pattern, a number or a date.
 *
 * It remembers how it came about, so what it shows follows the culture and the string tables of the process. Cheap to copy,
 * and safe to copy and read on every thread. Something missing shows as a visible placeholder.
 */
class CORE_API FText
{
public:
	FText() = default;
	FText(const FText& Other);
	FText(FText&& Other) noexcept
		: Data(std::exchange(Other.Data, nullptr))
	{}
	FText& operator=(const FText& Other);
	FText& operator=(FText&& Other) noexcept
	{
		std::swap(Data, Other.Data);
		return *this;
	}
	~FText();
	explicit FText(FTextData* InData)
		: Data(InData)
	{}

	static const FText& GetEmpty();
	static FText FromString(FString Text);
	static FText FromString(const TCHAR* Text) { return FromString(FString(Text)); }
	static FText AsCultureInvariant(FString Text);
	static FText AsCultureInvariant(const TCHAR* Text) { return AsCultureInvariant(FString(Text)); }
	static FText AsCultureInvariant(FText Text);
	static FText FromStringTable(FName TableId, const FString& Key, EStringTableLoadingPolicy LoadingPolicy = EStringTableLoadingPolicy::FindOrLoad);
	/** What NSLOCTEXT and LOCTEXT make. */
	static FText AsLocalizable_Advanced(const TCHAR* Namespace, const TCHAR* Key, const TCHAR* Source);

	const FString& ToString() const;
	/** The text as it was written, before any translation. */
	FString BuildSourceString() const;
	bool IsEmpty() const { return !Data || ToString().IsEmpty(); }
	bool IsNumeric() const { return ToString().IsNumeric(); }
	FText ToLower() const;
	FText ToUpper() const;

	/** In the order of the current culture. */
	int32 CompareTo(const FText& Other, ETextComparisonLevel Level = ETextComparisonLevel::Default) const;
	int32 CompareToCaseIgnored(const FText& Other) const { return CompareTo(Other, ETextComparisonLevel::Secondary); }
	bool EqualTo(const FText& Other, ETextComparisonLevel Level = ETextComparisonLevel::Default) const { return CompareTo(Other, Level) == 0; }
	/** Whether both are the same text, not only read the same: one shared text, or the same keys. */
	bool IdenticalTo(const FText& Other, ETextIdenticalModeFlags Flags = ETextIdenticalModeFlags::None) const;

	bool IsCultureInvariant() const { return HasFlag(ETextFlag::CultureInvariant); }
	bool IsInitializedFromString() const { return HasFlag(ETextFlag::InitializedFromString); }
	bool IsFromStringTable() const;

	// Numbers: any arithmetic type. No culture means the current one.
	template<typename T>
		requires std::is_arithmetic_v<T>
	static FText AsNumber(T Value, const FNumberFormattingOptions* Options = nullptr, FCulturePtr Culture = nullptr)
	{
		return NumberText(false, Value, Options, Culture);
	}
	/** 0.5 is "50%". */
	template<typename T>
		requires std::is_floating_point_v<T>
	static FText AsPercent(T Value, const FNumberFormattingOptions* Options = nullptr, FCulturePtr Culture = nullptr)
	{
		return NumberText(true, Value, Options, Culture);
	}

	/**
	 * Puts arguments into a pattern: "{0}" by order, "{Name}" by name, a backquote before a brace for the brace itself.
	 * "{Count}|plural(one=item,other=items)", "|ordinal(...)" and "|gender(he,she,it)" choose a word by the argument.
	 * An argument that is not given leaves its place visible.
	 */
	static FText Format(const FText& Pattern, const FFormatNamedArguments& Arguments);
	static FText Format(const FText& Pattern, const FFormatOrderedArguments& Arguments);
	template<typename... ArgTypes>
		requires(std::is_constructible_v<FFormatArgumentValue, ArgTypes> && ...)
	static FText Format(const FText& Pattern, ArgTypes&&... Args)
	{
		return FormatOrdered(Pattern, std::forward<ArgTypes>(Args)...);
	}
	template<typename... ArgTypes> static FText FormatOrdered(const FText& Pattern, ArgTypes&&... Args);

	static FText Join(const FText& Delimiter, const TArray<FText>& Parts);
	static FText Join(const FText& Delimiter, const FFormatOrderedArguments& Parts);

	static void SerializeText(FArchive& Ar, FText& Value);

private:
	friend class FTextInspector;
	friend class FTextStringHelper;

	bool HasFlag(ETextFlag Flag) const;
	static FText NumberText(bool bPercent, const FFormatArgumentValue& Value, const FNumberFormattingOptions* Options, FCulturePtr Culture);

	FTextData* Data = nullptr; // null for the empty text; counts its owners
};

/** What can be put into a pattern: a number, a text or a grammatical gender. */
class CORE_API FFormatArgumentValue
{
public:
	enum class EType : int8
	{
		Int,
		UInt,
		Float,
		Double,
		Text,
		Gender
	};

	FFormatArgumentValue() = default;
	template<typename T>
		requires std::is_arithmetic_v<T>
	FFormatArgumentValue(T Value)
	{
		if constexpr (std::is_same_v<T, float>)
		{
			Type = EType::Float;
			Number.Double = Value;
		}
		else if constexpr (std::is_floating_point_v<T>)
		{
			Type = EType::Double;
			Number.Double = Value;
		}
		else if constexpr (std::is_signed_v<T>)
		{
			Type = EType::Int;
			Number.Int = Value;
		}
		else
		{
			Type = EType::UInt;
			Number.UInt = Value;
		}
	}
	FFormatArgumentValue(FText Value)
		: Type(EType::Text)
		, Text(std::move(Value))
	{}
	FFormatArgumentValue(ETextGender Value)
		: Type(EType::Gender)
	{
		Number.UInt = static_cast<uint64>(Value);
	}

	EType GetType() const { return Type; }
	int64 GetIntValue() const { return Number.Int; }
	uint64 GetUIntValue() const { return Number.UInt; }
	float GetFloatValue() const { return static_cast<float>(Number.Double); }
	double GetDoubleValue() const { return Number.Double; }
	ETextGender GetGenderValue() const { return static_cast<ETextGender>(Number.UInt); }

	bool IdenticalTo(const FFormatArgumentValue& Other, ETextIdenticalModeFlags Flags) const;
	/** As it stands in the text: numbers in the form of the current culture. */
	FString ToFormattedString(bool bSource = false) const;

	friend CORE_API FArchive& operator<<(FArchive& Ar, FFormatArgumentValue& Value);

private:
	EType Type = EType::Int;
	union
	{
		int64 Int = 0;
		uint64 UInt;
		double Double;
	} Number;
	FText Text;
};

namespace UE::Core::Private
{
	// Out of line: the containers of arguments stay out of this header.
	CORE_API FText FormatOrdered(const FText& Pattern, const FFormatArgumentValue* Arguments, int32 Num);
}

template<typename... ArgTypes> FText FText::FormatOrdered(const FText& Pattern, ArgTypes&&... Args)
{
	const FFormatArgumentValue Arguments[] = { FFormatArgumentValue(std::forward<ArgTypes>(Args))..., FFormatArgumentValue() };
	return UE::Core::Private::FormatOrdered(Pattern, Arguments, sizeof...(Args));
}

/** Reads where a text came from. */
class CORE_API FTextInspector
{
public:
	/** Null for a text without a key. */
	static const FString* GetNamespace(const FText& Text);
	static const FString* GetKey(const FText& Text);
	static const FString* GetSourceString(const FText& Text);
	static const FString& GetDisplayString(const FText& Text) { return Text.ToString(); }
	static bool GetTableIdAndKey(const FText& Text, FName& OutTableId, FString& OutKey);
	static uint32 GetFlags(const FText& Text);
};

/** The form of texts in configuration and content: "plain", NSLOCTEXT("Namespace", "Key", "Source"), LOCTABLE("Table", "Key") or INVTEXT("plain"). */
class CORE_API FTextStringHelper
{
public:
	/** @return behind what was read, or null if it is no text */
	static const TCHAR* ReadFromBuffer(
		const TCHAR* Buffer, FText& OutValue, const TCHAR* TextNamespace = nullptr, const TCHAR* PackageNamespace = nullptr, bool bRequiresQuotes = false);
	static bool WriteToBuffer(FString& Buffer, const FText& Value, bool bRequiresQuotes = false, bool bStripPackageNamespace = false);
	static bool IsComplexText(const TCHAR* Buffer);
};

CORE_API void PrintTo(const FText& Text, std::ostream* Out);
CORE_API FString LexToString(const FText& Text);
CORE_API void LexFromString(FText& Out, const TCHAR* Text);

// Texts in code. LOCTEXT takes its namespace from LOCTEXT_NAMESPACE, which each file defines and undefines.
#define NSLOCTEXT(InNamespace, InKey, InText) FText::AsLocalizable_Advanced(TEXT(InNamespace), TEXT(InKey), TEXT(InText))
#define LOCTEXT(InKey, InText) NSLOCTEXT(LOCTEXT_NAMESPACE, InKey, InText)
#define INVTEXT(InText) FText::AsCultureInvariant(FString(TEXT(InText)))
#define LOCTABLE(InTableId, InKey) FText::FromStringTable(FName(TEXT(InTableId)), TEXT(InKey))
