/*
 * Implements the string class, its serialization and the conversions between text, numbers and
 * hex. The characters lie in an array that is either completely empty or ends with a zero, and
 * every change of length here has to keep it so. Most editing ends in Assign, Append or RemoveAt,
 * which keep this rule, and the first two also accept a piece of the string itself as their
 * source. Searching is left to the shared text functions, and operations such as splitting,
 * parsing and replacing build their results apart before they overwrite anything.
 */
#include "Containers/UnrealString.h"

#include "Containers/StringConv.h"
#include "Serialization/Archive.h"

#include <charconv>
#include <cstring>
#include <functional>

FString::FString(const TCHAR* Text)
{
	if (Text && *Text)
	{
		Append(Text, FCString::Strlen(Text));
	}
}

FString::FString(const ANSICHAR* Text)
{
	if (Text && *Text)
	{
		Append(Text, FCStringAnsi::Strlen(Text));
	}
}

FString::FString(const UTF8CHAR* Text)
{
	if (Text && *Text)
	{
		const FUTF8ToTCHAR Converted(reinterpret_cast<const ANSICHAR*>(Text));
		Append(Converted.Get(), Converted.Length());
	}
}

FString::FString(int32 Length, const TCHAR* Text) { Append(Text, Length); }

FString::FString(int32 Length, const ANSICHAR* Text) { Append(Text, Length); }

FString::FString(const FString& Other, int32 ExtraSlack)
{
	// The extra character is the terminating zero.
	Data.Reserve(Other.Len() + ExtraSlack + 1);
	Append(Other);
}

FString& FString::operator=(const TCHAR* Text) { return Assign(Text, Text ? FCString::Strlen(Text) : 0); }

FString& FString::Assign(const TCHAR* Text, int32 Length)
{
	if (Length <= 0)
	{
		Data.Empty();
		return *this;
	}
	const TCHAR* Old = Data.GetData();
	// The function objects are used because they order any two pointers, while a plain < is
	// unspecified for pointers into different arrays.
	if (Old && std::greater_equal<>()(Text, Old) && std::less<>()(Text, Old + Data.Num()))
	{
		// The new text is a part of this text.
		std::memmove(Data.GetData(), Text, Length * sizeof(TCHAR));
		// The characters are moved before the array is cut, because they may lie behind its new
		// end. The memory is kept.
		Data.SetNumUninitialized(Length + 1, false);
	}
	else
	{
		Data.Reset(Length + 1);
		Data.AddUninitialized(Length + 1);
		std::memcpy(Data.GetData(), Text, Length * sizeof(TCHAR));
	}
	Data.GetData()[Length] = 0;
	return *this;
}

void FString::Keep(FStringView Part, bool bAllowShrinking)
{
	// Part may be a view of this string, since Assign copes with overlapping memory.
	Assign(Part.GetData(), Part.Len());
	if (bAllowShrinking)
	{
		Data.Shrink();
	}
}

FString& FString::Append(const TCHAR* Text, int32 Length)
{
	if (Length <= 0)
	{
		return *this;
	}
	const TCHAR* Old = Data.GetData();
	const bool bIsOwn = Old && std::greater_equal<>()(Text, Old) && std::less<>()(Text, Old + Data.Num());
	// Adding elements can move the array to other memory. Text would then point to freed memory,
	// so its offset is kept and applied to the new address.
	const SSIZE_T OwnOffset = bIsOwn ? Text - Old : 0;

	const int32 OldLength = Len();
	// Only the first characters need room for a zero too. Later the old zero is overwritten: "ab"
	// has 3 elements, and appending "cd" adds 2, which makes 5 with the new zero.
	Data.AddUninitialized(Data.Num() ? Length : Length + 1);
	TCHAR* Chars = Data.GetData();
	std::memcpy(Chars + OldLength, bIsOwn ? Chars + OwnOffset : Text, Length * sizeof(TCHAR));
	Chars[OldLength + Length] = 0;
	return *this;
}

FString& FString::Append(const ANSICHAR* Text, int32 Length)
{
	if (Length <= 0)
	{
		return *this;
	}
	const int32 OldLength = Len();
	Data.AddUninitialized(Data.Num() ? Length : Length + 1);
	TCHAR* Chars = Data.GetData() + OldLength;
	for (int32 Index = 0; Index < Length; ++Index)
	{
		// The cast keeps a character such as 0xE9 as 0x00E9. A signed char would be extended to
		// 0xFFE9.
		Chars[Index] = static_cast<uint8>(Text[Index]);
	}
	Chars[Length] = 0;
	return *this;
}

void FString::AppendInt(int32 Number)
{
	// The longest number, -2147483648, has 11 characters. to_chars writes no zero, so the length
	// is passed on.
	char Digits[16];
	Append(Digits, static_cast<int32>(std::to_chars(Digits, Digits + sizeof(Digits), Number).ptr - Digits));
}

void FString::RemoveAt(int32 Index, int32 Count, bool bAllowShrinking)
{
	if (Index < 0)
	{
		// The part in front of the text is taken off the count: an index of -2 with a count of 5
		// removes the first 3 characters.
		Count += Index;
		Index = 0;
	}
	// Index + Count could overflow for a very large count, so the count is compared with what is
	// left. An index behind the end makes it negative, and nothing is removed.
	Count = Count < Len() - Index ? Count : Len() - Index;
	if (Count <= 0)
	{
		return;
	}
	if (Count == Len())
	{
		// RemoveAt would leave the zero alone in the array, but an empty text has no elements.
		Data.Reset();
	}
	else
	{
		Data.RemoveAt(Index, Count, false);
	}
	if (bAllowShrinking)
	{
		Data.Shrink();
	}
}

bool FString::RemoveFromStart(FStringView Prefix, ESearchCase::Type Case)
{
	// An empty prefix starts every text, but nothing would be removed, so the result is false.
	const bool bRemove = !Prefix.IsEmpty() && StartsWith(Prefix, Case);
	if (bRemove)
	{
		RemoveAt(0, Prefix.Len(), false);
	}
	return bRemove;
}

bool FString::RemoveFromEnd(FStringView Suffix, ESearchCase::Type Case)
{
	const bool bRemove = !Suffix.IsEmpty() && EndsWith(Suffix, Case);
	if (bRemove)
	{
		RemoveAt(Len() - Suffix.Len(), Suffix.Len(), false);
	}
	return bRemove;
}

void FString::PathAppend(const TCHAR* Text, int32 Length)
{
	if (Length <= 0)
	{
		// Appending nothing only makes sure that a text that is not empty ends with a slash.
		if (!IsEmpty() && !View().EndsWith(u'/'))
		{
			AppendChar(u'/');
		}
		return;
	}
	if (!IsEmpty())
	{
		const bool bHasSlash = Data[Len() - 1] == u'/' || Data[Len() - 1] == u'\\';
		// Exactly one slash is put between the parts: "a" and "b", "a/" and "b", "a" and "/b", and
		// "a/" and "/b" all give "a/b".
		if (!bHasSlash && *Text != u'/')
		{
			AppendChar(u'/');
		}
		else if (bHasSlash && *Text == u'/')
		{
			++Text;
			--Length;
		}
	}
	Append(Text, Length);
}

FString FString::Concat(FStringView A, FStringView B)
{
	FString Result;
	if (A.Len() + B.Len() > 0)
	{
		Result.Data.Reserve(A.Len() + B.Len() + 1);
		Result.Append(A).Append(B);
	}
	return Result;
}

FString FString::JoinPath(FStringView A, FStringView B)
{
	FString Result;
	// The two extra characters are a possible slash and the zero.
	Result.Data.Reserve(A.Len() + B.Len() + 2);
	Result.Append(A);
	Result.PathAppend(B.GetData(), B.Len());
	return Result;
}

int32 FString::Find(FStringView Text, ESearchCase::Type Case, ESearchDir::Type Direction, int32 StartPosition) const
{
	const TCHAR* Chars = **this;
	if (Direction == ESearchDir::FromStart)
	{
		// A negative start, also INDEX_NONE, means the beginning, and one behind the end finds
		// only an empty text.
		const int32 Start = StartPosition < 0 ? 0 : StartPosition > Len() ? Len() : StartPosition;
		const int32 Index = UE::Core::Private::FindText(Chars + Start, Len() - Start, Text.GetData(), Text.Len(), Case);
		return Index == INDEX_NONE ? INDEX_NONE : Start + Index;
	}
	// Backwards, the start position is the end of the searched part, so a match has to lie
	// completely before it. In "abab", searching "ab" from position 3 finds 0 and not 2.
	const int32 End = StartPosition == INDEX_NONE || StartPosition > Len() ? Len() : StartPosition;
	return UE::Core::Private::FindLastText(Chars, End, Text.GetData(), Text.Len(), Case);
}

bool FString::MatchesWildcard(FStringView Wildcard, ESearchCase::Type Case) const
{
	// A star first matches nothing, and one more character each time the rest does not fit. Only the last star is tried again, so even a hostile pattern costs
	// little time.
	const FStringView Text = *this;
	int32 At = 0;
	int32 Pattern = 0;
	int32 StarPattern = INDEX_NONE;
	int32 StarText = 0;
	while (At < Text.Len())
	{
		if (Pattern < Wildcard.Len() && Wildcard[Pattern] == u'*')
		{
			StarPattern = Pattern++;
			StarText = At;
		}
		else if (Pattern < Wildcard.Len()
			&& (Wildcard[Pattern] == u'?' || Wildcard[Pattern] == Text[At]
				|| (Case == ESearchCase::IgnoreCase && FChar::ToLower(Wildcard[Pattern]) == FChar::ToLower(Text[At]))))
		{
			++Pattern;
			++At;
		}
		else if (StarPattern != INDEX_NONE)
		{
			Pattern = StarPattern + 1;
			// The star takes one more character, and the rest of the pattern starts over. With
			// "*ab" and "aab", 'b' fails at index 1, so the star takes the first 'a' and "ab" is
			// matched from index 1.
			At = ++StarText;
		}
		else
		{
			return false;
		}
	}
	// Stars at the end may match nothing. Any other character left in the pattern means that the
	// text was too short.
	while (Pattern < Wildcard.Len() && Wildcard[Pattern] == u'*')
	{
		++Pattern;
	}
	return Pattern == Wildcard.Len();
}

bool FString::Split(FStringView Separator, FString* Left, FString* Right, ESearchCase::Type Case, ESearchDir::Type Direction) const
{
	const int32 Index = Separator.IsEmpty() || IsEmpty() ? INDEX_NONE : Find(Separator, Case, Direction);
	if (Index == INDEX_NONE)
	{
		return false;
	}
	// Both parts are made before either is written, because Left or Right may point to this
	// string.
	FString NewLeft = this->Left(Index);
	FString NewRight = RightChop(Index + Separator.Len());
	if (Left)
	{
		*Left = MoveTemp(NewLeft);
	}
	if (Right)
	{
		*Right = MoveTemp(NewRight);
	}
	return true;
}

int32 FString::ParseIntoArray(TArray<FString>& OutArray, const TCHAR* Delimiter, bool bCullEmpty) const
{
	return ParseIntoArray(OutArray, &Delimiter, 1, bCullEmpty);
}

int32 FString::ParseIntoArray(TArray<FString>& OutArray, const TCHAR* const* Delimiters, int32 NumDelimiters, bool bCullEmpty) const
{
	// The output array may contain this text.
	TArray<FString> Parts;
	const FStringView Text = *this;
	int32 Begin = 0;
	const auto AddPart = [&](int32 End)
	{
		if (End > Begin || !bCullEmpty)
		{
			Parts.Emplace(Text.Mid(Begin, End - Begin));
		}
	};
	for (int32 At = 0; At < Text.Len();)
	{
		int32 Matched = 0;
		// The first delimiter in the array that fits wins, so a longer one must stand before its
		// own beginning. An empty delimiter has length 0 and never matches.
		for (int32 Index = 0; Index < NumDelimiters && !Matched; ++Index)
		{
			const FStringView Delimiter(Delimiters[Index]);
			Matched = Text.RightChop(At).StartsWith(Delimiter) ? Delimiter.Len() : 0;
		}
		if (Matched)
		{
			AddPart(At);
			Begin = At + Matched;
		}
		At += Matched ? Matched : 1;
	}
	// What follows the last delimiter is a part too: "a,b," gives "a", "b" and, unless empty parts
	// are culled, "". An empty text gives no parts at all.
	if (!Text.IsEmpty())
	{
		AddPart(Text.Len());
	}
	OutArray = MoveTemp(Parts);
	return OutArray.Num();
}

int32 FString::ParseIntoArrayWS(TArray<FString>& OutArray, const TCHAR* ExtraDelimiter, bool bCullEmpty) const
{
	const TCHAR* Delimiters[] = { TEXT(" "), TEXT("\t"), TEXT("\r"), TEXT("\n"), ExtraDelimiter };
	// The extra delimiter is last, so a count of 4 leaves it out if it is null or empty.
	return ParseIntoArray(OutArray, Delimiters, ExtraDelimiter && *ExtraDelimiter ? 5 : 4, bCullEmpty);
}

int32 FString::ParseIntoArrayLines(TArray<FString>& OutArray, bool bCullEmpty) const
{
	// "\r\n" has to be first. Otherwise it would count as two line ends with an empty line between
	// them.
	const TCHAR* Delimiters[] = { TEXT("\r\n"), TEXT("\r"), TEXT("\n") };
	return ParseIntoArray(OutArray, Delimiters, 3, bCullEmpty);
}

void FString::ToUpperInline()
{
	for (TCHAR& Char : *this)
	{
		Char = FChar::ToUpper(Char);
	}
}

void FString::ToLowerInline()
{
	for (TCHAR& Char : *this)
	{
		Char = FChar::ToLower(Char);
	}
}

void FString::TrimCharInline(TCHAR Char, bool* bOutRemoved)
{
	FStringView Rest = *this;
	if (Rest.StartsWith(Char))
	{
		// At most one character goes from each end. If the text is that one character, nothing is
		// left for the second test.
		Rest.RemovePrefix(1);
	}
	if (Rest.EndsWith(Char))
	{
		Rest.RemoveSuffix(1);
	}
	const bool bRemoved = Rest.Len() != Len();
	if (bRemoved)
	{
		Keep(Rest, false);
	}
	if (bOutRemoved)
	{
		*bOutRemoved = bRemoved;
	}
}

FString FString::RightPad(int32 Length) const { return Length > Len() ? *this + ChrN(Length - Len(), u' ') : *this; }

FString FString::Replace(const TCHAR* From, const TCHAR* To, ESearchCase::Type Case) const
{
	FString Result(*this);
	Result.ReplaceInline(From, To, Case);
	return Result;
}

int32 FString::ReplaceInline(const TCHAR* From, const TCHAR* To, ESearchCase::Type Case)
{
	const FStringView Search(From);
	const FStringView Replacement(To);
	if (Search.IsEmpty())
	{
		return 0;
	}
	int32 Count = 0;
	int32 Begin = 0;
	FString Result;
	// The search goes on behind each match in the unchanged text, so replacements are not searched
	// again: replacing "aa" by "a" in "aaa" gives "aa" and a count of 1. From and To may point
	// into this text, because it is only overwritten at the end.
	for (int32 At; (At = Find(Search, Case, ESearchDir::FromStart, Begin)) != INDEX_NONE; Begin = At + Search.Len())
	{
		Result.Append(View().Mid(Begin, At - Begin)).Append(Replacement);
		++Count;
	}
	if (Count)
	{
		Result.Append(View().RightChop(Begin));
		*this = MoveTemp(Result);
	}
	return Count;
}

FString& FString::ReplaceCharInline(TCHAR From, TCHAR To, ESearchCase::Type Case)
{
	for (TCHAR& Char : *this)
	{
		if (Char == From || (Case == ESearchCase::IgnoreCase && FChar::ToLower(Char) == FChar::ToLower(From)))
		{
			Char = To;
		}
	}
	return *this;
}

namespace
{
	// Each pair is the real character and the letter that follows the backslash. Both directions
	// of the conversion use this table.
	constexpr TCHAR Escapes[][2] = { { u'\n', u'n' }, { u'\r', u'r' }, { u'\t', u't' }, { u'\'', u'\'' }, { u'"', u'"' }, { u'\\', u'\\' } };
}

FString FString::ReplaceCharWithEscapedChar() const
{
	FString Result;
	Result.Reserve(Len());
	for (const TCHAR Char : *this)
	{
		TCHAR Letter = 0;
		for (const TCHAR(&Escape)[2] : Escapes)
		{
			Letter = Escape[0] == Char ? Escape[1] : Letter;
		}
		if (Letter)
		{
			Result.AppendChar(u'\\');
		}
		Result.AppendChar(Letter ? Letter : Char);
	}
	return Result;
}

FString FString::ReplaceEscapedCharWithChar() const
{
	FString Result;
	Result.Reserve(Len());
	const FStringView Text = *this;
	for (int32 At = 0; At < Text.Len(); ++At)
	{
		TCHAR Char = Text[At];
		// A backslash at the end, or before a letter that is not in the table, stays as it is.
		if (Char == u'\\' && At + 1 < Text.Len())
		{
			for (const TCHAR(&Escape)[2] : Escapes)
			{
				if (Escape[1] == Text[At + 1])
				{
					Char = Escape[0];
					// The letter is skipped as well. So two backslashes and an n become one
					// backslash and an n, and not a line break.
					++At;
					break;
				}
			}
		}
		Result.AppendChar(Char);
	}
	return Result;
}

FString FString::Reverse() const
{
	FString Result(*this);
	Result.ReverseInline();
	return Result;
}

void FString::ReverseInline()
{
	for (int32 Low = 0, High = Len() - 1; Low < High; ++Low, --High)
	{
		std::swap(Data[Low], Data[High]);
	}
}

FString FString::FromInt(int64 Number) { return LexToString(Number); }

FString FString::SanitizeFloat(double Number, int32 MinFractionalDigits)
{
	FString Result = Printf(TEXT("%f"), Number);
	int32 Point;
	if (!Result.FindChar(u'.', Point))
	{
		return Result; // the number is infinite or not a number
	}
	int32 Length = Result.Len();
	// For 2.5 the text "2.500000" is cut to "2.5". For 3 only "3." is left, which becomes "3", or
	// "3.00" if two digits are asked for.
	while (Length > Point + 1 && Result[Length - 1] == u'0')
	{
		--Length;
	}
	int32 Fraction = Length - Point - 1;
	Result.LeftInline(Fraction == 0 && MinFractionalDigits <= 0 ? Point : Length, false);
	for (; Fraction < MinFractionalDigits; ++Fraction)
	{
		Result.AppendChar(u'0');
	}
	// A small negative number was rounded to 0 and has only kept its sign.
	const bool bIsZero = Result.FindLastCharByPredicate([](TCHAR Char) { return Char >= u'1' && Char <= u'9'; }) == INDEX_NONE;
	if (bIsZero)
	{
		Result.RemoveFromStart(TEXT("-"));
	}
	return Result;
}

FString FString::ChrN(int32 Count, TCHAR Char)
{
	FString Result;
	if (Count > 0)
	{
		Result.Data.Init(Char, Count + 1);
		Result.Data[Count] = 0;
	}
	return Result;
}

bool FString::ToHexBlob(const FString& Source, uint8* Dest, uint32 DestSize)
{
	if (Source.Len() % 2 != 0 || DestSize < static_cast<uint32>(Source.Len()) / 2)
	{
		return false;
	}
	// All characters are checked before the first byte is written, so Dest is unchanged if the
	// result is false.
	for (const TCHAR Char : Source)
	{
		if (!CheckTCharIsHex(Char))
		{
			return false;
		}
	}
	HexToBytes(Source, Dest);
	return true;
}

static void WriteString(FArchive& Ar, FString& Text)
{
	TArray<TCHAR>& Chars = Text.GetCharArray();
	const int32 Length = Chars.Num();
	const bool bWide = Ar.IsForcingUnicode() || !Text.IsPureAnsi();
	if (Ar.GetMaxSerializeSize() > 0 && int64(Length) * (bWide ? 2 : 1) > Ar.GetMaxSerializeSize())
	{
		Ar.SetError(); // the text is too long to be read again
		return;
	}
	// A negative count tells the reader that each character has two bytes. The zero is counted
	// too: "Hi" is written as 3 and three bytes, or as -3 and six bytes, and an empty text as 0
	// alone.
	int32 Count = bWide ? -Length : Length;
	Ar << Count;
	if (bWide && !Ar.IsByteSwapping())
	{
		Ar.Serialize(Chars.GetData(), static_cast<int64>(Length) * sizeof(TCHAR));
	}
	else if (bWide)
	{
		// The characters are written one by one so that the archive can swap the bytes of each.
		for (TCHAR Char : Chars)
		{
			Ar << Char;
		}
	}
	else if (Length)
	{
		TArray<ANSICHAR, TInlineAllocator<256>> Narrow;
		Narrow.SetNumUninitialized(Length);
		for (int32 Index = 0; Index < Length; ++Index)
		{
			Narrow[Index] = static_cast<ANSICHAR>(Chars[Index]);
		}
		Ar.Serialize(Narrow.GetData(), Length);
	}
}

/** Reads characters of two bytes, or of one, into an array that has their number. */
static void ReadChars(FArchive& Ar, TArray<TCHAR>& OutChars, bool bWide)
{
	TCHAR* const Chars = OutChars.GetData();
	const int64 Length = OutChars.Num();
	if (!bWide)
	{
		// The bytes are read into the upper half of the memory, and then widened from the front. So each byte is read before it is overwritten.
		uint8* Narrow = reinterpret_cast<uint8*>(Chars) + Length;
		Ar.Serialize(Narrow, Length);
		for (int64 Index = 0; Index < Length; ++Index)
		{
			Chars[Index] = Narrow[Index];
		}
		return;
	}
	Ar.Serialize(Chars, Length * 2);
	if (Ar.IsByteSwapping())
	{
		for (int64 Index = 0; Index < Length; ++Index)
		{
			Chars[Index] = static_cast<TCHAR>(Chars[Index] << 8 | Chars[Index] >> 8);
		}
	}
}

FArchive& operator<<(FArchive& Ar, FString& Text)
{
	if (!Ar.IsLoading())
	{
		WriteString(Ar, Text);
		return Ar;
	}

	Text.Empty();
	int32 Count = 0;
	Ar << Count;
	const bool bWide = Count < 0;
	// The count is widened before its sign changes, because the lowest int32 has no positive
	// counterpart.
	const int64 Length = bWide ? -static_cast<int64>(Count) : Count;
	if (Ar.IsError() || Length == 0)
	{
		return Ar;
	}
	if ((Ar.GetMaxSerializeSize() > 0 && Length * (bWide ? 2 : 1) > Ar.GetMaxSerializeSize()) || Length > 0x3fffffff)
	{
		Ar.SetError();
		return Ar;
	}
	// The length comes from the data, so it has to pass these checks before memory is allocated
	// for it.
	if (!Ar.CheckCount(Length, bWide ? 2 : 1))
	{
		return Ar;
	}

	Text.Data.SetNumZeroed(static_cast<int32>(Length));
	ReadChars(Ar, Text.Data, bWide);
	// The stored zero is required, because the rest of the class relies on it.
	if (Ar.IsError() || Text.Data.Last() != 0)
	{
		Ar.SetError();
		Text.Empty();
	}
	else if (Length == 1)
	{
		// A single zero is an empty text, which is kept without any elements.
		Text.Empty();
	}
	return Ar;
}

uint8 TCharToNibble(TCHAR Hex)
{
	if (FChar::IsDigit(Hex))
	{
		return static_cast<uint8>(Hex - u'0');
	}
	// Setting 0x20 turns an upper case letter into a lower case one: 'B' (0x42) becomes 0x62,
	// which gives 11. Characters that are not hex digits give 0.
	return FChar::IsHexDigit(Hex) ? static_cast<uint8>((Hex | 0x20) - u'a' + 10) : 0;
}

bool CheckTCharIsHex(TCHAR Char) { return FChar::IsHexDigit(Char); }

int32 HexToBytes(const FString& HexString, uint8* OutBytes)
{
	const int32 Length = HexString.Len();
	int32 Count = 0;
	int32 At = 0;
	if (Length % 2 == 1)
	{
		// With an odd length the first digit is a byte of its own: "ABC" gives 0x0A and 0xBC.
		// OutBytes needs room for half the length, rounded up.
		OutBytes[Count++] = TCharToNibble(HexString[At++]);
	}
	for (; At < Length; At += 2)
	{
		OutBytes[Count++] = static_cast<uint8>(TCharToNibble(HexString[At]) << 4 | TCharToNibble(HexString[At + 1]));
	}
	return Count;
}

namespace
{
	FString ToHex(const uint8* Bytes, int32 Count, const char* Digits)
	{
		FString Result;
		Result.Reserve(Count * 2);
		for (int32 Index = 0; Index < Count; ++Index)
		{
			Result.AppendChar(static_cast<TCHAR>(Digits[Bytes[Index] >> 4])).AppendChar(static_cast<TCHAR>(Digits[Bytes[Index] & 15]));
		}
		return Result;
	}
}

FString BytesToHex(const uint8* Bytes, int32 Count) { return ToHex(Bytes, Count, "0123456789ABCDEF"); }

FString BytesToHexLower(const uint8* Bytes, int32 Count) { return ToHex(Bytes, Count, "0123456789abcdef"); }

FString LexToString(bool Value) { return Value ? TEXT("true") : TEXT("false"); }

namespace
{
	template<typename T> FString IntegerToString(T Value)
	{
		// The longest values of both 64 bit types have 20 characters.
		char Digits[24];
		return FString(static_cast<int32>(std::to_chars(Digits, Digits + sizeof(Digits), Value).ptr - Digits), Digits);
	}
}

FString LexToString(int64 Value) { return IntegerToString(Value); }

FString LexToString(uint64 Value) { return IntegerToString(Value); }

FString LexToString(float Value) { return FString::Printf(TEXT("%f"), Value); }

FString LexToString(double Value) { return FString::Printf(TEXT("%f"), Value); }
