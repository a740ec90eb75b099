#pragma once

#include "Containers/ContainersFwd.h"
#include "Containers/UnrealString.h"
#include "UObject/NameTypes.h"

#include <utility>

class FCulture;
class FFormatArgumentValue;
class FTextData;
// Cultures are never destroyed, so a plain pointer is enough.
using FCulturePtr = const FCulture*;
using FCultureRef = const FCulture*;

enum class ETextFlag
{
	None = 0,
	Transient = 1 << 0, // was made at run time and has no key, so it cannot be translated
	CultureInvariant = 1 << 1,
	InitializedFromString = 1 << 4,
};

enum class ETextComparisonLevel
{
	Default, // the default of the culture, which is nearly always Tertiary
	Primary, // compares letters only
	Secondary, // compares letters and accents
	Tertiary, // compares letters, accents and cases
	Quaternary, // compares punctuation too
	Quinary, // compares every difference
};

enum class ETextIdenticalModeFlags : uint8
{
	None = 0,
	DeepCompare = 1 << 0, // two generated texts are identical if they have the same pattern and arguments
	LexicalCompareInvariants = 1 << 1, // two texts without a key are identical if they look the same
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

/** How a number is written as text. */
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
 * A text for players. It is a plain text, an entry that is found by namespace and key or by string table
 * and key, or a text that is generated from a pattern, a number or a date.
 *
 * It remembers its origin, so it changes with the current culture and with the string tables. Copying it
 * is cheap, and any thread may copy and read it. If something is missing, the text shows a placeholder.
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
	/** The macros NSLOCTEXT and LOCTEXT call this function. */
	static FText AsLocalizable_Advanced(const TCHAR* Namespace, const TCHAR* Key, const TCHAR* Source);

	const FString& ToString() const;
	/** Returns the text as it was written, without translation. */
	FString BuildSourceString() const;
	bool IsEmpty() const { return !Data || ToString().IsEmpty(); }
	bool IsNumeric() const { return ToString().IsNumeric(); }
	FText ToLower() const;
	FText ToUpper() const;

	/** Compares by the alphabet of the current culture. */
	int32 CompareTo(const FText& Other, ETextComparisonLevel Level = ETextComparisonLevel::Default) const;
	int32 CompareToCaseIgnored(const FText& Other) const { return CompareTo(Other, ETextComparisonLevel::Secondary); }
	bool EqualTo(const FText& Other, ETextComparisonLevel Level = ETextComparisonLevel::Default) const { return CompareTo(Other, Level) == 0; }
	/** Returns whether both texts have the same origin: they share their data or have the same key. Two texts that only look the same are not identical. */
	bool IdenticalTo(const FText& Other, ETextIdenticalModeFlags Flags = ETextIdenticalModeFlags::None) const;

	bool IsCultureInvariant() const { return HasFlag(ETextFlag::CultureInvariant); }
	bool IsInitializedFromString() const { return HasFlag(ETextFlag::InitializedFromString); }
	bool IsFromStringTable() const;

	// Formats any arithmetic type. Without a culture, uses the current one.
	template<typename T>
		requires std::is_arithmetic_v<T>
	static FText AsNumber(T Value, const FNumberFormattingOptions* Options = nullptr, FCulturePtr Culture = nullptr)
	{
		return NumberText(false, Value, Options, Culture);
	}
	/** Writes 0.5 as "50%". */
	template<typename T>
		requires std::is_floating_point_v<T>
	static FText AsPercent(T Value, const FNumberFormattingOptions* Options = nullptr, FCulturePtr Culture = nullptr)
	{
		return NumberText(true, Value, Options, Culture);
	}

	/**
	 * Puts arguments into a pattern. "{0}" stands for an argument by its order and "{Name}" by its name; a backquote before
	 * a brace makes it a normal character. "{Count}|plural(one=item,other=items)", "|ordinal(...)" and "|gender(he,she,it)"
	 * choose a word that fits the argument. If an argument is missing, its placeholder stays in the text.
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

	FTextData* Data = nullptr; // null for the empty text; all copies share it and count their references
};

/** An argument of a pattern: a number, a text or a grammatical gender. */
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
	/** Returns the argument as text. Numbers are written as the current culture does. */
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
	// Is defined in the source file, so that this header need not include the containers of arguments.
	CORE_API FText FormatOrdered(const FText& Pattern, const FFormatArgumentValue* Arguments, int32 Num);
}

template<typename... ArgTypes> FText FText::FormatOrdered(const FText& Pattern, ArgTypes&&... Args)
{
	const FFormatArgumentValue Arguments[] = { FFormatArgumentValue(std::forward<ArgTypes>(Args))..., FFormatArgumentValue() };
	return UE::Core::Private::FormatOrdered(Pattern, Arguments, sizeof...(Args));
}

/** Tells the namespace, key and source of a text. */
class CORE_API FTextInspector
{
public:
	/** Returns null if the text has no key. */
	static const FString* GetNamespace(const FText& Text);
	static const FString* GetKey(const FText& Text);
	static const FString* GetSourceString(const FText& Text);
	static const FString& GetDisplayString(const FText& Text) { return Text.ToString(); }
	static bool GetTableIdAndKey(const FText& Text, FName& OutTableId, FString& OutKey);
	static uint32 GetFlags(const FText& Text);
};

/**
 * Reads and writes texts as configuration and content store them: "plain", NSLOCTEXT("Namespace", "Key", "Source"),
 * LOCTABLE("Table", "Key") or INVTEXT("plain").
 */
class CORE_API FTextStringHelper
{
public:
	/** @return the position behind the text, or null if there is none */
	static const TCHAR* ReadFromBuffer(
		const TCHAR* Buffer, FText& OutValue, const TCHAR* TextNamespace = nullptr, const TCHAR* PackageNamespace = nullptr, bool bRequiresQuotes = false);
	static bool WriteToBuffer(FString& Buffer, const FText& Value, bool bRequiresQuotes = false, bool bStripPackageNamespace = false);
	static bool IsComplexText(const TCHAR* Buffer);
};

CORE_API void PrintTo(const FText& Text, std::ostream* Out);
CORE_API FString LexToString(const FText& Text);
CORE_API void LexFromString(FText& Out, const TCHAR* Text);

// These macros create texts in code. LOCTEXT takes its namespace from the macro LOCTEXT_NAMESPACE, which each file defines and undefines.
#define NSLOCTEXT(InNamespace, InKey, InText) FText::AsLocalizable_Advanced(TEXT(InNamespace), TEXT(InKey), TEXT(InText))
#define LOCTEXT(InKey, InText) NSLOCTEXT(LOCTEXT_NAMESPACE, InKey, InText)
#define INVTEXT(InText) FText::AsCultureInvariant(FString(TEXT(InText)))
#define LOCTABLE(InTableId, InKey) FText::FromStringTable(FName(TEXT(InTableId)), TEXT(InKey))
