/*
 * Checks strings, number parsing, encodings, archives and names, mostly against literal results.
 * Many cases sit on a border: text appended to itself, values beyond a type's range, broken UTF-8
 * and archive counts that do not match their data. Strings and names compare without case by
 * default, so the tests use Equals or a case-sensitive comparison where spelling matters.
 */
#include "CoreMinimal.h"

#include "Containers/StringConv.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"

#include <gtest/gtest.h>

#include <thread>

TEST(String, ComparesWithoutCaseUnlessAskedToBeExact)
{
	const FString Upper(TEXT("Iron Plate"));
	const FString Lower(TEXT("iron plate"));
	EXPECT_EQ(Upper, Lower);
	// Equal keys need equal hashes, or the map below would keep two entries.
	EXPECT_EQ(GetTypeHash(Upper), GetTypeHash(Lower));
	EXPECT_FALSE(Upper.Equals(Lower));
	// Compare is exact by default, and 'I' (73) comes before 'i' (105). The operator below ignores
	// case; an exact order would put 'B' (66) before 'a' (97).
	EXPECT_LT(Upper.Compare(Lower), 0);
	EXPECT_LT(FString(TEXT("apple")), FString(TEXT("Banana")));

	// Only the letters of ASCII have cases, also where characters are compared in groups.
	EXPECT_NE(FString(TEXT("ÅNGSTRÖM")), FString(TEXT("ångström")));
	// '[' and '{' differ by 0x20 just as a capital differs from its small letter, as do '@' and
	// '`'. Folding by that bit alone would make them equal.
	EXPECT_NE(FString(TEXT("[[[[")), FString(TEXT("{{{{")));
	EXPECT_NE(FString(TEXT("@@@@")), FString(TEXT("````")));
	EXPECT_EQ(FString(TEXT("AZaz09_")), FString(TEXT("azAZ09_")));

	TMap<FString, int32> Map;
	Map.Add(Upper, 1);
	Map.Add(Lower, 2);
	EXPECT_EQ(Map.Num(), 1);
}

TEST(String, AppendsAndCutsPartsOfItself)
{
	FString Text(TEXT("abc"));
	for (int32 Round = 0; Round < 6; ++Round)
	{
		// The source lies in the buffer that has to grow, so it must still be readable when the
		// buffer moves.
		Text += Text;
		Text.Append(FStringView(Text).Mid(1, 1));
	}
	// Each round turns a length n into 2n + 1: 3, 7, 15, 31, 63, 127, 255.
	EXPECT_EQ(Text.Len(), 3 * 64 + 63);
	EXPECT_TRUE(Text.StartsWith(TEXT("abcabcb"), ESearchCase::CaseSensitive));
	Text.MidInline(3, 4);
	EXPECT_EQ(Text, TEXT("abcb"));
	// The source points into the string's own buffer, two characters in, so the assignment must
	// cope with overlap.
	Text = *Text + 2;
	EXPECT_EQ(Text, TEXT("cb"));
	Text.RemoveAt(0, 100);
	EXPECT_TRUE(Text.IsEmpty());
	// Even an empty string yields a pointer to a terminator, not null.
	EXPECT_EQ(**Text, 0);
}

TEST(String, SearchesSplitsAndReplaces)
{
	const FString Path(TEXT("/Game/Maps/Island.Island"));
	EXPECT_EQ(Path.Find(TEXT("island")), 11);
	EXPECT_EQ(Path.Find(TEXT("island"), ESearchCase::CaseSensitive), INDEX_NONE);
	EXPECT_EQ(Path.Find(TEXT("island"), ESearchCase::IgnoreCase, ESearchDir::FromEnd), 18);
	// Searching backwards from 18 passes over the match that starts there and finds the one before
	// it.
	EXPECT_EQ(Path.Find(TEXT("Island"), ESearchCase::IgnoreCase, ESearchDir::FromEnd, 18), 11);
	EXPECT_EQ(Path.Replace(TEXT("ISLAND"), TEXT("X")), TEXT("/Game/Maps/X.X"));

	FString Text(TEXT("key=a=b"));
	FString Value;
	// Text is source and left result at once, and only the first "=" splits.
	EXPECT_TRUE(Text.Split(TEXT("="), &Text, &Value));
	EXPECT_EQ(Text, TEXT("key"));
	EXPECT_EQ(Value, TEXT("a=b"));
	EXPECT_FALSE(Text.Split(TEXT("="), &Text, &Value));

	struct
	{
		const TCHAR* Text;
		const TCHAR* Delimiter;
		bool bCull;
		int32 Num;
	} const Cases[] = {
		{ TEXT(""), TEXT(","), true, 0 },
		{ TEXT(""), TEXT(","), false, 0 },
		{ TEXT("a"), TEXT(","), true, 1 },
		{ TEXT(",a,,b,"), TEXT(","), true, 2 },
		{ TEXT(",a,,b,"), TEXT(","), false, 5 },
		{ TEXT("a::b:c"), TEXT("::"), true, 2 },
	};
	for (const auto& Case : Cases)
	{
		TArray<FString> Parts;
		// ",a,,b," has five parts, three of them empty, so two remain after culling. Empty text
		// has no parts in either mode, and a single ":" does not match "::".
		EXPECT_EQ(FString(Case.Text).ParseIntoArray(Parts, Case.Delimiter, Case.bCull), Case.Num) << FTCHARToUTF8(Case.Text).Get();
		EXPECT_EQ(Parts.Num(), Case.Num);
	}
	TArray<FString> Lines;
	// "\r\n" is one line end, while the two "\n" in a row leave an empty line between them.
	FString(TEXT("one\r\ntwo\n\nthree")).ParseIntoArrayLines(Lines, false);
	EXPECT_EQ(FString::Join(Lines, TEXT("|")), TEXT("one|two||three"));

	EXPECT_TRUE(FString(TEXT("Island_01.sav")).MatchesWildcard(TEXT("island_??.*")));
	// The single "?" cannot cover both digits of "01".
	EXPECT_FALSE(FString(TEXT("Island_01.sav")).MatchesWildcard(TEXT("*_?.sav")));
	EXPECT_EQ(FString(TEXT("Saved/")) / TEXT("/Logs"), TEXT("Saved/Logs"));
	// Pairs are read from left to right, so in "\\\\n" the two backslashes become one and the n
	// stays a letter.
	EXPECT_EQ(FString(TEXT("\\n\\\"\\\\n")).ReplaceEscapedCharWithChar(), TEXT("\n\"\\n"));
	EXPECT_EQ(FString(TEXT("\n\"\\n")).ReplaceCharWithEscapedChar(), TEXT("\\n\\\"\\\\n"));
}

TEST(String, FormatsTypedArguments)
{
	// 0.125 lies exactly halfway and goes to the even digit, 0.12.
	EXPECT_EQ(FString::Printf(TEXT("%s %i %u %lld %02d %.2f%%"), TEXT("x"), -1, 2u, 1ll << 40, 7, 0.125), TEXT("x -1 2 1099511627776 07 0.12%"));
	EXPECT_EQ(FString::Printf(TEXT("[%5s|%-5s|%.1s|%*d|%c|%x|%X]"), TEXT("ab"), TEXT("ab"), TEXT("ab"), 4, 42, u'ö', 255, uint8(255)),
		TEXT("[   ab|ab   |a|  42|ö|ff|FF]"));
	// The same 32 bits read with the other sign: 4000000000 - 2^32 = -294967296.
	EXPECT_EQ(FString::Printf(TEXT("%u %d %hs %g"), -1, 4000000000u, "narrow", 1e20), TEXT("4294967295 -294967296 narrow 1e+20"));
	EXPECT_EQ(FString::Printf(TEXT("%s"), static_cast<const TCHAR*>(nullptr)), TEXT("(null)"));
	EXPECT_EQ(FString::Printf(TEXT("%.0f"), 1e308).Len(), 309);
	EXPECT_EQ(FString::Printf(TEXT("%900d"), 1).Len(), 900);

	// A format that is only known now cannot stop the compiler: the fault stands in the text.
	const TCHAR* Format = TEXT("%s and %d%");
	// %s uses up the only argument although the kind is wrong, so nothing is left for %d.
	const FString Marked = FString::Printf(Format, 1);
	EXPECT_TRUE(Marked.Contains(TEXT("%s: argument of another kind"))) << FTCHARToUTF8(Marked).Get();
	EXPECT_TRUE(Marked.Contains(TEXT("%d: no argument"))) << FTCHARToUTF8(Marked).Get();
}

TEST(String, ReadsAndWritesNumbers)
{
	struct
	{
		double Number;
		int32 MinDigits;
		const TCHAR* Text;
	} const Cases[] = {
		{ 1.0, 1, TEXT("1.0") },
		{ 4.0, 0, TEXT("4") },
		{ 2.5, 0, TEXT("2.5") },
		{ -0.0, 1, TEXT("0.0") },
		{ 1e21, 1, TEXT("1000000000000000000000.0") },
		{ 0.1, 3, TEXT("0.100") },
		{ 1.0 / 3.0, 0, TEXT("0.333333") },
		{ -1e-9, 1, TEXT("0.0") },
		{ 0.1f, 1, TEXT("0.1") },
		{ -100, 0, TEXT("-100") },
	};
	for (const auto& Case : Cases)
	{
		// At most six decimals are written, and trailing zeros are cut down to MinDigits. So -1e-9
		// rounds to zero and also loses its sign.
		EXPECT_EQ(FString::SanitizeFloat(Case.Number, Case.MinDigits), Case.Text);
	}

	EXPECT_EQ(FCString::Atoi(TEXT("  -12abc")), -12);
	// Too large a number stops at the int32 limit instead of wrapping.
	EXPECT_EQ(FCString::Atoi(TEXT("99999999999")), 2147483647);
	// The smallest int64 is written as a difference because its positive part does not fit a
	// signed literal.
	EXPECT_EQ(FCString::Strtoi64(TEXT("-9223372036854775808"), nullptr, 10), -9223372036854775807ll - 1);
	// Base 0 takes the base from the prefix, here 16.
	EXPECT_EQ(FCString::Strtoi(TEXT("0xff"), nullptr, 0), 255);
	EXPECT_EQ(FCString::Atod(TEXT(" +1.5e3 m")), 1500.0);
	EXPECT_EQ(FCString::Atof(TEXT("no")), 0.f);
	EXPECT_EQ(FCString::Atod(TEXT("1e-999")), 0.0);
	EXPECT_GT(FCString::Atod(TEXT("1e999")), 1e308);
	for (const TCHAR* True : { TEXT("true"), TEXT("Yes"), TEXT("ON"), TEXT("1"), TEXT("-3") })
	{
		EXPECT_TRUE(FCString::ToBool(True));
	}
	for (const TCHAR* False : { TEXT(""), TEXT("0"), TEXT("truely"), TEXT("off") })
	{
		// A word must match as a whole, and text that is no number counts as zero.
		EXPECT_FALSE(FCString::ToBool(False));
	}

	const uint8 Bytes[] = { 0x00, 0xab, 0x7f };
	EXPECT_EQ(BytesToHex(Bytes, 3), TEXT("00AB7F"));
	uint8 Read[3] = {};
	EXPECT_EQ(HexToBytes(TEXT("00ab7F"), Read), 3);
	EXPECT_EQ(0, memcmp(Bytes, Read, 3));
}

TEST(String, ConvertsEncodings)
{
	const FString Text(TEXT("aö€😀"));
	const FTCHARToUTF8 Utf8(*Text);
	EXPECT_STREQ(Utf8.Get(), "aö€😀");
	EXPECT_TRUE(FString(UTF8_TO_TCHAR(Utf8.Get())).Equals(Text));
	// One question mark for each UTF-16 unit outside ASCII: one each for ö and €, two for the
	// emoji's surrogate pair.
	EXPECT_STREQ(TCHAR_TO_ANSI(*Text), "a????");

	// Overlong, cut short, a surrogate, beyond Unicode: never more than a replacement character.
	for (const char* Broken : { "\xc0\x80", "\xe2\x82", "\xed\xa0\x80", "\xf5\x80\x80\x80", "\xff", "\x80" })
	{
		// How many replacements a broken sequence gives is left open; only their kind is checked.
		for (const TCHAR Char : FString(UTF8_TO_TCHAR(Broken)))
		{
			EXPECT_EQ(Char, 0xfffd);
		}
	}
	// The first half of a surrogate pair without its second half.
	const TCHAR Lone[] = { u'a', 0xd83d, 0 };
	EXPECT_STREQ(TCHAR_TO_UTF8(Lone), "a\xef\xbf\xbd");
}

namespace
{
	FString RoundTrip(FString Text, int32 ExpectedBytes)
	{
		TArray<uint8> Bytes;
		FMemoryWriter Writer(Bytes);
		Writer << Text;
		EXPECT_EQ(Bytes.Num(), ExpectedBytes);
		FMemoryReader Reader(Bytes);
		// Starts with other content to show that reading replaces it.
		FString Read(TEXT("old"));
		Reader << Read;
		EXPECT_FALSE(Reader.IsError());
		return Read;
	}
}

TEST(String, KeepsItsFormInArchives)
{
	EXPECT_TRUE(RoundTrip(TEXT(""), 4).IsEmpty());
	// Four bytes of count, then the characters with their terminator: 4 + 4 * 1 = 8 for ASCII, 4 +
	// 4 * 2 = 12 once a character needs the wide form.
	EXPECT_TRUE(RoundTrip(TEXT("Abc"), 8).Equals(TEXT("Abc")));
	EXPECT_TRUE(RoundTrip(TEXT("Åbc"), 12).Equals(TEXT("Åbc")));

	// Counts that lie, and a text without its end.
	for (const TArray<uint8>& Bytes :
		{ TArray<uint8>{ 0xff, 0xff, 0xff, 0x7f, 'a' }, TArray<uint8>{ 0, 0, 0, 0x80 }, TArray<uint8>{ 2, 0, 0, 0, 'a', 'b' }, TArray<uint8>{ 2, 0 } })
	{
		// The cases are a count far beyond the data, the lowest int32, which has no positive
		// counterpart, a text without terminator, and a count that is itself cut short. Each must
		// give an error and an empty string, not the old text.
		FMemoryReader Reader(Bytes);
		FString Read(TEXT("old"));
		Reader << Read;
		EXPECT_TRUE(Reader.IsError());
		EXPECT_TRUE(Read.IsEmpty());
	}
}

TEST(Name, KeepsItsSpellingAndItsNumber)
{
	const FName Name(TEXT("Light_12"));
	const FName Other(TEXT("LIGHT_12"));
	EXPECT_EQ(Name, Other);
	EXPECT_EQ(GetTypeHash(Name), GetTypeHash(Other));
	EXPECT_TRUE(Other.ToString().Equals(TEXT("LIGHT_12")));
	EXPECT_FALSE(Name.IsEqual(Other, ENameCase::CaseSensitive));
	// The number is stored plus one, so that 0 can mean "no number".
	EXPECT_EQ(Name.GetNumber(), 13);
	EXPECT_EQ(Name.GetPlainNameString(), TEXT("Light"));
	EXPECT_EQ(FName(Name, 0), FName(TEXT("Light")));

	for (const TCHAR* Text : { TEXT("Light_012"), TEXT("Light_0"), TEXT("_1"), TEXT("Light_"), TEXT("7"), TEXT("Light_99999999999"), TEXT("Light_2147483646"),
			 TEXT("Light_2147483647"), TEXT("a_1_2") })
	{
		const FName Each(Text);
		// Only suffixes that can be rebuilt exactly may become numbers: "_012" would come back as
		// "_12", and 2147483647 plus one no longer fits an int32.
		EXPECT_TRUE(Each.ToString().Equals(Text));
		EXPECT_EQ(Each.GetStringLength(), FCString::Strlen(Text));
		EXPECT_TRUE(Each == Text);
	}

	EXPECT_TRUE(FName().IsNone());
	EXPECT_EQ(FName(TEXT("none")), NAME_None);
	EXPECT_EQ(FName(TEXT("")), FName());
	EXPECT_EQ(FName().ToString(), TEXT("None"));
	EXPECT_EQ(FName(TEXT("IntProperty")), NAME_IntProperty);
	// FNAME_Find only looks the name up and does not create it.
	EXPECT_TRUE(FName(TEXT("Nobody made this name"), FNAME_Find).IsNone());
	// Numbers compare by value, so 2 comes before 10 although the character '2' comes after '1'.
	EXPECT_TRUE(FName(TEXT("a_2")).LexicalLess(FName(TEXT("A_10"))));
	EXPECT_TRUE(FName(TEXT("a")).LexicalLess(FName(TEXT("B"))));
	EXPECT_EQ(FName(FString::ChrN(5000, u'x')).GetStringLength(), uint32(NAME_SIZE - 1));
	EXPECT_EQ(FName::NameToDisplayString(TEXT("bUseLargeBox2"), true), TEXT("Use Large Box 2"));

	FText Reason;
	EXPECT_TRUE(Name.IsValidObjectName(Reason));
	EXPECT_FALSE(FName(TEXT("a.b/c.d")).IsValidObjectName(Reason));
	// The dot occurs twice in the name but is listed once.
	EXPECT_TRUE(Reason.ToString().EndsWith(TEXT(": ./"))) << Reason.ToString().Len();
}

TEST(Name, IsOneNameWhicheverThreadMadeIt)
{
	constexpr int32 NumThreads = 8;
	constexpr int32 NumNames = 20000;
	TArray<FName> Names[NumThreads];
	std::thread Threads[NumThreads];
	for (int32 Thread = 0; Thread < NumThreads; ++Thread)
	{
		// Each thread fills its own array, so only the table of names is shared between them.
		Threads[Thread] = std::thread(
			[Thread, &List = Names[Thread]]
			{
				for (int32 Index = 0; Index < NumNames; ++Index)
				{
					// Odd and even threads differ in case only. The names must compare equal, yet
					// each must keep the spelling it was made with.
					const FString Text = FString::Printf(TEXT("%s%dx"), Thread % 2 ? TEXT("Worker") : TEXT("WORKER"), Index);
					List.Add(FName(Text));
					if (!List.Last().ToString().Equals(Text))
					{
						ADD_FAILURE() << "spelling lost";
					}
				}
			});
	}
	for (std::thread& Thread : Threads)
	{
		Thread.join();
	}
	for (int32 Thread = 1; Thread < NumThreads; ++Thread)
	{
		EXPECT_EQ(Names[Thread], Names[0]);
	}
}
