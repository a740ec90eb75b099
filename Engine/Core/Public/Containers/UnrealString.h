#pragma once

#include "Containers/Array.h"
#include "Containers/ContainersFwd.h"
#include "Containers/StringView.h"
#include "Misc/CString.h"

#include <iosfwd>

class FArchive;
struct FStringFormatArg;

/**
 * A text of UTF-16 characters that owns its memory.
 *
 * Operators, hashes and searches ignore the case of ASCII letters. Equals and Compare are exact, unless told otherwise.
 */
class CORE_API FString
{
public:
	using ElementType = TCHAR;

	FString() = default;
	FString(const FString&) = default;
	FString(FString&&) = default;
	FString& operator=(const FString&) = default;
	FString& operator=(FString&&) = default;

	FString(std::nullptr_t) {}
	FString(const TCHAR* Text);
	/** Takes each byte as one character. Use UTF8_TO_TCHAR for UTF-8. */
	FString(const ANSICHAR* Text);
	explicit FString(const UTF8CHAR* Text);
	explicit FString(FStringView View)
		: FString(View.Len(), View.GetData())
	{}
	explicit FString(FAnsiStringView View)
		: FString(View.Len(), View.GetData())
	{}
	FString(int32 Length, const TCHAR* Text);
	FString(int32 Length, const ANSICHAR* Text);
	/** Copies a text, and makes room for more characters. */
	FString(const FString& Other, int32 ExtraSlack);

	FString& operator=(const TCHAR* Text);
	FString& operator=(FStringView View) { return Assign(View.GetData(), View.Len()); }

	// Access
	const TCHAR* operator*() const { return Data.Num() ? Data.GetData() : TEXT(""); }
	operator FStringView() const { return FStringView(**this, Len()); }
	int32 Len() const { return Data.Num() ? Data.Num() - 1 : 0; }
	bool IsEmpty() const { return Data.Num() <= 1; }
	bool IsValidIndex(int32 Index) const { return Index >= 0 && Index < Len(); }
	TCHAR& operator[](int32 Index) { return Data[Index]; }
	const TCHAR& operator[](int32 Index) const { return Data[Index]; }
	/** Returns the characters with their terminator, or an empty array for an empty text. Code that changes the array must keep that form. */
	TArray<TCHAR>& GetCharArray() { return Data; }
	const TArray<TCHAR>& GetCharArray() const { return Data; }
	SIZE_T GetAllocatedSize() const { return Data.GetAllocatedSize(); }

	TCHAR* begin() { return Data.GetData(); }
	TCHAR* end() { return Data.GetData() + Len(); }
	const TCHAR* begin() const { return Data.GetData(); }
	const TCHAR* end() const { return Data.GetData() + Len(); }

	// Changing
	void Empty(int32 Slack = 0) { Data.Empty(Slack ? Slack + 1 : 0); }
	void Reset(int32 NewReservedSize = 0) { Data.Reset(NewReservedSize ? NewReservedSize + 1 : 0); }
	void Reserve(int32 Length) { Data.Reserve(Length + 1); }
	void Shrink() { Data.Shrink(); }

	FString& Append(const TCHAR* Text, int32 Length);
	FString& Append(const ANSICHAR* Text, int32 Length);
	FString& Append(FStringView View) { return Append(View.GetData(), View.Len()); }
	FString& AppendChar(TCHAR Char) { return Append(&Char, 1); }
	FString& AppendChars(const TCHAR* Text, int32 Length) { return Append(Text, Length); }
	void AppendInt(int32 Number);
	template<typename... Types> FString& Appendf(TFormatString<std::type_identity_t<Types>...> Format, Types... Args)
	{
		const FPrintfArgument Arguments[] = { Args..., FPrintfArgument() };
		return AppendFormatted(Format.Text, Arguments, sizeof...(Types));
	}
	/** All functions that format texts call this one, which does not depend on the types of the arguments. */
	FString& AppendFormatted(const TCHAR* Format, const FPrintfArgument* Args, int32 NumArgs);

	FString& operator+=(FStringView View) { return Append(View); }
	FString& operator+=(const TCHAR* Text) { return Append(FStringView(Text)); }
	FString& operator+=(const ANSICHAR* Text) { return Append(Text, FCStringAnsi::Strlen(Text)); }
	FString& operator+=(TCHAR Char) { return AppendChar(Char); }
	FString& operator+=(ANSICHAR Char) { return AppendChar(static_cast<TCHAR>(Char)); }

	void RemoveAt(int32 Index, int32 Count = 1, bool bAllowShrinking = true);
	bool RemoveFromStart(FStringView Prefix, ESearchCase::Type Case = ESearchCase::IgnoreCase);
	bool RemoveFromEnd(FStringView Suffix, ESearchCase::Type Case = ESearchCase::IgnoreCase);

	/** Appends a part of a path, with exactly one slash before it. */
	void PathAppend(const TCHAR* Text, int32 Length);
	FString& operator/=(FStringView Path)
	{
		PathAppend(Path.GetData(), Path.Len());
		return *this;
	}

	// These functions return parts of the text. Counts beyond its ends are clamped.
	[[nodiscard]] FString Left(int32 Count) const { return FString(View().Left(Count)); }
	[[nodiscard]] FString LeftChop(int32 Count) const { return FString(View().LeftChop(Count)); }
	[[nodiscard]] FString Right(int32 Count) const { return FString(View().Right(Count)); }
	[[nodiscard]] FString RightChop(int32 Count) const { return FString(View().RightChop(Count)); }
	[[nodiscard]] FString Mid(int32 Start, int32 Count = 0x7fffffff) const { return FString(View().Mid(Start, Count)); }
	void LeftInline(int32 Count, bool bAllowShrinking = true) { Keep(View().Left(Count), bAllowShrinking); }
	void RightInline(int32 Count, bool bAllowShrinking = true) { Keep(View().Right(Count), bAllowShrinking); }
	void LeftChopInline(int32 Count, bool bAllowShrinking = true) { Keep(View().LeftChop(Count), bAllowShrinking); }
	void RightChopInline(int32 Count, bool bAllowShrinking = true) { Keep(View().RightChop(Count), bAllowShrinking); }
	void MidInline(int32 Start, int32 Count = 0x7fffffff, bool bAllowShrinking = true) { Keep(View().Mid(Start, Count), bAllowShrinking); }

	// Search
	/** @param StartPosition where to start. In a search from the end, only matches that end before it count. INDEX_NONE searches everything. */
	int32 Find(FStringView Text, ESearchCase::Type Case = ESearchCase::IgnoreCase, ESearchDir::Type Direction = ESearchDir::FromStart,
		int32 StartPosition = INDEX_NONE) const;
	bool Contains(FStringView Text, ESearchCase::Type Case = ESearchCase::IgnoreCase, ESearchDir::Type Direction = ESearchDir::FromStart) const
	{
		return Find(Text, Case, Direction) != INDEX_NONE;
	}
	bool FindChar(TCHAR Char, int32& OutIndex) const { return View().FindChar(Char, OutIndex); }
	bool FindLastChar(TCHAR Char, int32& OutIndex) const { return View().FindLastChar(Char, OutIndex); }
	template<typename Predicate> int32 FindLastCharByPredicate(Predicate Pred, int32 Count) const
	{
		int32 Index = (Count < Len() ? Count : Len()) - 1;
		while (Index >= 0 && !Pred(Data[Index]))
		{
			--Index;
		}
		return Index;
	}
	template<typename Predicate> int32 FindLastCharByPredicate(Predicate Pred) const { return FindLastCharByPredicate(Pred, Len()); }
	bool StartsWith(FStringView Prefix, ESearchCase::Type Case = ESearchCase::IgnoreCase) const { return View().StartsWith(Prefix, Case); }
	bool EndsWith(FStringView Suffix, ESearchCase::Type Case = ESearchCase::IgnoreCase) const { return View().EndsWith(Suffix, Case); }
	/** '*' stands for any characters, '?' for exactly one. */
	bool MatchesWildcard(FStringView Wildcard, ESearchCase::Type Case = ESearchCase::IgnoreCase) const;

	// Comparison
	bool Equals(const FString& Other, ESearchCase::Type Case = ESearchCase::CaseSensitive) const { return View().Equals(Other, Case); }
	int32 Compare(const FString& Other, ESearchCase::Type Case = ESearchCase::CaseSensitive) const { return View().Compare(Other, Case); }

	friend bool operator==(const FString& A, const FString& B) { return A.Len() == B.Len() && UE::Core::Private::EqualsIgnoringCase(*A, *B, A.Len()); }
	friend bool operator==(const FString& A, const TCHAR* B) { return FCString::Stricmp(*A, B ? B : TEXT("")) == 0; }
	friend std::weak_ordering operator<=>(const FString& A, const FString& B) { return A.Compare(B, ESearchCase::IgnoreCase) <=> 0; }
	friend std::weak_ordering operator<=>(const FString& A, const TCHAR* B) { return FCString::Stricmp(*A, B ? B : TEXT("")) <=> 0; }
	friend uint32 GetTypeHash(const FString& Text) { return UE::Core::Private::HashIgnoringCase(*Text, Text.Len()); }

	// Splitting and joining
	/**
	 * Splits the text at the first or last separator. Without a separator, returns false and leaves both outputs unchanged. An
	 * output may be this text itself.
	 */
	bool Split(FStringView Separator, FString* Left, FString* Right, ESearchCase::Type Case = ESearchCase::IgnoreCase,
		ESearchDir::Type Direction = ESearchDir::FromStart) const;
	bool Split(FStringView Separator, FString* Left, FString* Right, ESearchDir::Type Direction) const
	{
		return Split(Separator, Left, Right, ESearchCase::IgnoreCase, Direction);
	}
	/** These functions return the number of parts. With bCullEmpty, they leave out empty parts. */
	int32 ParseIntoArray(TArray<FString>& OutArray, const TCHAR* Delimiter, bool bCullEmpty = true) const;
	int32 ParseIntoArray(TArray<FString>& OutArray, const TCHAR* const* Delimiters, int32 NumDelimiters, bool bCullEmpty = true) const;
	int32 ParseIntoArrayWS(TArray<FString>& OutArray, const TCHAR* ExtraDelimiter = nullptr, bool bCullEmpty = true) const;
	int32 ParseIntoArrayLines(TArray<FString>& OutArray, bool bCullEmpty = true) const;

	template<typename RangeType> [[nodiscard]] static FString Join(const RangeType& Range, const TCHAR* Separator)
	{
		return JoinBy(Range, Separator, [](const auto& Element) -> const auto& { return Element; });
	}
	template<typename RangeType, typename ProjectionType>
	[[nodiscard]] static FString JoinBy(const RangeType& Range, const TCHAR* Separator, ProjectionType Projection)
	{
		FString Result;
		bool bFirst = true;
		for (const auto& Element : Range)
		{
			if (!bFirst)
			{
				Result += Separator;
			}
			bFirst = false;
			Result += Projection(Element);
		}
		return Result;
	}

	// Changed copies, and functions that change the text itself
	[[nodiscard]] FString ToUpper() const&
	{
		FString Result(*this);
		Result.ToUpperInline();
		return Result;
	}
	[[nodiscard]] FString ToLower() const&
	{
		FString Result(*this);
		Result.ToLowerInline();
		return Result;
	}
	void ToUpperInline();
	void ToLowerInline();
	[[nodiscard]] FString TrimStart() const { return FString(View().TrimStart()); }
	[[nodiscard]] FString TrimEnd() const { return FString(View().TrimEnd()); }
	[[nodiscard]] FString TrimStartAndEnd() const { return FString(View().TrimStartAndEnd()); }
	void TrimStartInline() { Keep(View().TrimStart(), false); }
	void TrimEndInline() { Keep(View().TrimEnd(), false); }
	void TrimStartAndEndInline() { Keep(View().TrimStartAndEnd(), false); }
	/** Removes the character from the start and from the end of the text, once each. */
	void TrimCharInline(TCHAR Char, bool* bOutRemoved = nullptr);
	[[nodiscard]] FString TrimChar(TCHAR Char, bool* bOutRemoved = nullptr) const
	{
		FString Result(*this);
		Result.TrimCharInline(Char, bOutRemoved);
		return Result;
	}
	[[nodiscard]] FString TrimQuotes(bool* bOutRemoved = nullptr) const { return TrimChar(u'"', bOutRemoved); }
	[[nodiscard]] FString RightPad(int32 Length) const;
	[[nodiscard]] FString Replace(const TCHAR* From, const TCHAR* To, ESearchCase::Type Case = ESearchCase::IgnoreCase) const;
	/** @return how many times the text was replaced */
	int32 ReplaceInline(const TCHAR* From, const TCHAR* To, ESearchCase::Type Case = ESearchCase::IgnoreCase);
	FString& ReplaceCharInline(TCHAR From, TCHAR To, ESearchCase::Type Case = ESearchCase::IgnoreCase);
	/** Replaces line feeds, carriage returns, tabs, quotes and backslashes by their escape sequences. The other function does the reverse. */
	[[nodiscard]] FString ReplaceCharWithEscapedChar() const;
	[[nodiscard]] FString ReplaceEscapedCharWithChar() const;
	[[nodiscard]] FString Reverse() const;
	void ReverseInline();

	// Numbers and bytes
	bool IsNumeric() const { return !IsEmpty() && FCString::IsNumeric(**this); }
	bool ToBool() const { return FCString::ToBool(**this); }
	bool IsPureAnsi() const { return FCString::IsPureAnsi(**this, Len()); }
	[[nodiscard]] static FString FromInt(int64 Number);
	/** Writes at most six digits behind the point, without zeros at their end, and never an exponent. */
	[[nodiscard]] static FString SanitizeFloat(double Number, int32 MinFractionalDigits = 1);
	[[nodiscard]] static FString Chr(TCHAR Char) { return FString(1, &Char); }
	[[nodiscard]] static FString ChrN(int32 Count, TCHAR Char);
	static bool ToHexBlob(const FString& Source, uint8* Dest, uint32 DestSize);

	// Formatting
	template<typename... Types> [[nodiscard]] static FString Printf(TFormatString<std::type_identity_t<Types>...> Format, Types... Args)
	{
		const FPrintfArgument Arguments[] = { Args..., FPrintfArgument() };
		FString Result;
		Result.AppendFormatted(Format.Text, Arguments, sizeof...(Types));
		return Result;
	}
	/** Replaces "{0}" or "{Name}" by the arguments. A backquote before a brace makes it a normal character. */
	[[nodiscard]] static FString Format(const TCHAR* Format, const TMap<FString, FStringFormatArg>& NamedArguments);
	[[nodiscard]] static FString Format(const TCHAR* Format, const TArray<FStringFormatArg>& OrderedArguments);

	/**
	 * Writes or reads a signed count that includes the terminator, and then the characters. A positive count means one byte for
	 * each character, a negative one UTF-16.
	 */
	friend CORE_API FArchive& operator<<(FArchive& Ar, FString& Text);

	friend FString operator+(const FString& A, const FString& B) { return Concat(A, B); }
	friend FString operator+(const FString& A, FStringView B) { return Concat(A, B); }
	friend FString operator+(const FString& A, const TCHAR* B) { return Concat(A, B); }
	friend FString operator+(const FString& A, TCHAR B) { return Concat(A, FStringView(&B, 1)); }
	friend FString operator+(FString&& A, const FString& B)
	{
		A.Append(B);
		return static_cast<FString&&>(A);
	}
	friend FString operator+(FString&& A, FStringView B)
	{
		A.Append(B);
		return static_cast<FString&&>(A);
	}
	friend FString operator+(FString&& A, const TCHAR* B)
	{
		A.Append(B);
		return static_cast<FString&&>(A);
	}
	friend FString operator+(FString&& A, TCHAR B)
	{
		A.AppendChar(B);
		return static_cast<FString&&>(A);
	}
	friend FString operator+(FStringView A, const FString& B) { return Concat(A, B); }
	friend FString operator+(const TCHAR* A, const FString& B) { return Concat(A, B); }
	friend FString operator+(TCHAR A, const FString& B) { return Concat(FStringView(&A, 1), B); }
	friend FString operator/(const FString& A, const FString& B) { return JoinPath(A, B); }
	friend FString operator/(const FString& A, const TCHAR* B) { return JoinPath(A, B); }
	friend FString operator/(const TCHAR* A, const FString& B) { return JoinPath(A, B); }

private:
	FStringView View() const { return *this; }
	FString& Assign(const TCHAR* Text, int32 Length);
	void Keep(FStringView Part, bool bAllowShrinking);
	static FString Concat(FStringView A, FStringView B);
	static FString JoinPath(FStringView A, FStringView B);

	TArray<TCHAR> Data;
};

/** Lets GoogleTest print a text when a test fails. */
CORE_API void PrintTo(const FString& Text, std::ostream* Out);
CORE_API void PrintTo(const FStringView& Text, std::ostream* Out);

/** Returns the value of a hexadecimal digit, or 0 for any other character. */
CORE_API uint8 TCharToNibble(TCHAR Hex);
CORE_API bool CheckTCharIsHex(TCHAR Char);
/** @return the number of bytes written. If the number of digits is odd, the first one is a byte alone. OutBytes must hold (length + 1) / 2 bytes. */
CORE_API int32 HexToBytes(const FString& HexString, uint8* OutBytes);
CORE_API FString BytesToHex(const uint8* Bytes, int32 Count);
CORE_API FString BytesToHexLower(const uint8* Bytes, int32 Count);

// The text forms of simple values, for use in templates
CORE_API FString LexToString(bool Value);
CORE_API FString LexToString(int64 Value);
CORE_API FString LexToString(uint64 Value);
template<typename T>
	requires(std::is_integral_v<T> && !std::is_same_v<T, bool>)
FString LexToString(T Value)
{
	if constexpr (std::is_signed_v<T>)
	{
		return LexToString(static_cast<int64>(Value));
	}
	else
	{
		return LexToString(static_cast<uint64>(Value));
	}
}
CORE_API FString LexToString(float Value);
CORE_API FString LexToString(double Value);
inline FString LexToString(FString&& Value) { return static_cast<FString&&>(Value); }
inline const FString& LexToString(const FString& Value) { return Value; }
inline FString LexToString(const TCHAR* Value) { return FString(Value); }

inline void LexFromString(bool& Out, const TCHAR* Text) { Out = FCString::ToBool(Text); }
inline void LexFromString(float& Out, const TCHAR* Text) { Out = FCString::Atof(Text); }
inline void LexFromString(double& Out, const TCHAR* Text) { Out = FCString::Atod(Text); }
inline void LexFromString(FString& Out, const TCHAR* Text) { Out = Text; }
template<typename T>
	requires std::is_integral_v<T>
void LexFromString(T& Out, const TCHAR* Text)
{
	if constexpr (std::is_signed_v<T>)
	{
		Out = static_cast<T>(FCString::Strtoi64(Text, nullptr, 10));
	}
	else
	{
		Out = static_cast<T>(FCString::Strtoui64(Text, nullptr, 10));
	}
}

/** Converts a text to a number. Unlike LexFromString, returns false and leaves Out unchanged if the text is not a number. */
template<typename T> bool LexTryParseString(T& Out, const TCHAR* Text)
{
	if constexpr (std::is_arithmetic_v<T> && !std::is_same_v<T, bool>)
	{
		if (!FCString::IsNumeric(Text))
		{
			return false;
		}
	}
	LexFromString(Out, Text);
	return true;
}
