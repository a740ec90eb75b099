/*
 * Checks FText by what it prints, compares equal to and stores: patterns with arguments, string
 * tables, cultures, identity, archives and configuration strings. Much of this rests on a text
 * remembering how it was made, so that one built early prints differently once its table or the
 * current culture changes. Culture and string tables are shared by the whole process, so the tests
 * that change them restore the culture or unregister the table before they end. RoundTrip sends
 * texts through an archive and back, and the last test gives damaged bytes to the same reading
 * function.
 */
#include "CoreMinimal.h"

#include "Containers/StringConv.h"
#include "HAL/TimeSource.h"
#include "Internationalization/Internationalization.h"
#include "Internationalization/StringTableRegistry.h"
#include "Misc/DateTime.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <thread>

namespace
{
	/** Puts the culture back. */
	struct FScopedCulture
	{
		// Member initializers run before the constructor body, so Old holds the earlier culture
		// although it is declared last. Scopes may nest, since each restores the culture it found.
		explicit FScopedCulture(const TCHAR* Name) { EXPECT_TRUE(FInternationalization::Get().SetCurrentCulture(Name)); }
		~FScopedCulture() { FInternationalization::Get().SetCurrentCulture(Old); }
		const FString Old = FInternationalization::Get().GetCurrentCulture()->GetName();
	};

	// Writes a text to memory and reads it back. SerializeText works in both directions through
	// the same reference parameter, so the constant input is copied first.
	FText RoundTrip(const FText& Text)
	{
		TArray<uint8> Bytes;
		FMemoryWriter Writer(Bytes);
		FText Copy = Text;
		FText::SerializeText(Writer, Copy);
		FMemoryReader Reader(Bytes);
		// Starts with other content, so that a read which leaves its target alone shows up in the
		// caller's comparison.
		FText Read = INVTEXT("old");
		FText::SerializeText(Reader, Read);
		EXPECT_FALSE(Reader.IsError());
		// The reader must stop exactly at the end; in a longer archive, a byte too many or too few
		// would shift whatever follows.
		EXPECT_EQ(Reader.Tell(), Bytes.Num());
		return Read;
	}
}

// No culture is set here, so the results need a current culture that groups digits with commas and
// has English plural rules.
TEST(Text, PutsArgumentsIntoPatterns)
{
	const FText Name = INVTEXT("Iron Plate");
	// A backtick makes a brace literal. Placeholders without an argument, an unclosed brace and an
	// unknown modifier stay in the result as written. A quoted option may hold commas, parentheses
	// and further placeholders. 1234 takes the "other" form both as a plural and as an ordinal
	// (1234th).
	struct
	{
		const TCHAR* Pattern;
		const TCHAR* Expected;
	} const Cases[] = {
		{ TEXT("{0}: {1}"), TEXT("Iron Plate: 1,234") },
		{ TEXT("{1}{1} {0"), TEXT("1,2341,234 {0") },
		{ TEXT("`{0`} {0} {2} {x}"), TEXT("{0} Iron Plate {2} {x}") },
		{ TEXT("{1}|plural(one=plate,other=plates)"), TEXT("plates") },
		{ TEXT("{1}|plural(one=plate,other=\"{1} (of {0})\")!"), TEXT("1,234 (of Iron Plate)!") },
		{ TEXT("{1}|ordinal(one=st,two=nd,few=rd,other=th)"), TEXT("th") },
		{ TEXT("{1}|unknown(a) {0}|"), TEXT("1,234|unknown(a) Iron Plate|") },
		{ TEXT("{}"), TEXT("{}") },
	};
	for (const auto& Case : Cases)
	{
		EXPECT_EQ(FText::Format(FText::FromString(Case.Pattern), Name, 1234).ToString(), Case.Expected);
	}

	FFormatNamedArguments Arguments;
	// The value looks like a placeholder itself but must come out as it is, because arguments are
	// not expanded again. The pattern spells the name in lower case, so names are matched without
	// regard to case.
	Arguments.Add(TEXT("StationName"), FText::FromString(TEXT("{0}")));
	Arguments.Add(TEXT("Count"), 0.5);
	EXPECT_EQ(FText::Format(INVTEXT("{stationname}, {Count}"), Arguments).ToString(), TEXT("{0}, 0.5"));
	Arguments.Add(TEXT("Who"), ETextGender::Feminine);
	EXPECT_EQ(FText::Format(INVTEXT("{Who}|gender(he,she,it)"), Arguments).ToString(), TEXT("she"));
	EXPECT_EQ(FText::Join(INVTEXT(", "), TArray<FText>{ Name, INVTEXT("{0}"), Name }).ToString(), TEXT("Iron Plate, {0}, Iron Plate"));
}

// Entry and Filled are made while their table does not exist, and are never made again. Each later
// change of their strings comes from looking the entry up anew.
TEST(Text, FollowsStringTablesWhateverWasLoadedFirst)
{
	const FText Entry = FText::FromStringTable(TEXT("TextTest_UI"), TEXT("Greeting/Pattern"));
	const FText Filled = FText::Format(Entry, INVTEXT("Ada"));
	EXPECT_EQ(Entry.ToString(), TEXT("<MISSING STRING TABLE ENTRY>"));
	EXPECT_EQ(Filled.ToString(), TEXT("<MISSING STRING TABLE ENTRY>"));

	// mkdtemp writes the final name into this buffer, so it has to be a writable array and not a
	// pointer to a literal.
	char Folder[] = "/tmp/TextTestXXXXXX";
	ASSERT_NE(mkdtemp(Folder), nullptr);
	const std::string File = std::string(Folder) + "/Table.csv";
	std::FILE* Out = std::fopen(File.c_str(), "wb");
	// The table mixes a byte order mark, CRLF and LF endings, an extra column, an empty line and a
	// row without text. Doubled quotes stand for one quote, and the backslash followed by n in the
	// file becomes a line break.
	std::fputs("\xef\xbb\xbfKey,Notes,SourceString\r\n\"Greeting/Pattern\",,\"Hello, \"\"{0}\"\" – \\n2nd\"\r\ngreeting/pattern,,other\n\nNoText\n", Out);
	std::fclose(Out);
	FStringTableRegistry::Get().Internal_LocTableFromFile(TEXT("TextTest_UI"), TEXT("Ns"), TEXT("Table.csv"), FString(Folder));

	EXPECT_EQ(Filled.ToString(), TEXT("Hello, \"Ada\" – \n2nd"));
	// Table names ignore case but keys do not: the lower-case key finds its own row, "other", and
	// not the greeting.
	EXPECT_EQ(FText::FromStringTable(TEXT("texttest_ui"), TEXT("greeting/pattern")).ToString(), TEXT("other"));
	EXPECT_EQ(FStringTableRegistry::Get().FindStringTable(TEXT("TextTest_UI"))->GetNamespace(), TEXT("Ns"));

	// What was once handed out stays, also when another thread reads while the table changes.
	const FString& Old = Filled.ToString();
	std::thread Reader(
		[&Filled]
		{
			for (int32 Round = 0; Round < 2000; ++Round)
			{
				// The first text ends in "2nd" and the later ones in "Ada", so a miss here is no
				// error yet. Both forms contain "Ada".
				if (!FText(Filled).ToString().EndsWith(TEXT("Ada")) && Round > 0)
				{
					// Either of the two forms is whole.
					EXPECT_TRUE(Filled.ToString().Contains(TEXT("Ada")));
				}
			}
		});
	for (int32 Round = 0; Round < 200; ++Round)
	{
		FStringTableRegistry::Get().Internal_SetLocTableEntry(TEXT("TextTest_UI"), TEXT("Greeting/Pattern"), FString::Printf(TEXT("%d {0}"), Round));
	}
	// The thread has to end before the final string is checked and before Filled goes out of
	// scope.
	Reader.join();
	EXPECT_EQ(Old, TEXT("Hello, \"Ada\" – \n2nd"));
	EXPECT_EQ(Filled.ToString(), TEXT("199 Ada"));

	// A file that is not there leaves a table whose entries are missing.
	FStringTableRegistry::Get().Internal_LocTableFromFile(TEXT("TextTest_UI"), TEXT("Ns"), TEXT("None.csv"), FString(Folder));
	EXPECT_EQ(Entry.ToString(), TEXT("<MISSING STRING TABLE ENTRY>"));
	FStringTableRegistry::Get().UnregisterStringTable(TEXT("TextTest_UI"));
	// The file goes first, since a folder can only be removed when it is empty.
	std::remove(File.c_str());
	std::remove(Folder);
}

TEST(Text, WritesNumbersAsTheCultureDoes)
{
	const FScopedCulture English(TEXT("en"));
	// Made under "en" and kept, to show below that the same object follows a change of culture.
	const FText Number = FText::AsNumber(-1234567.891);
	EXPECT_EQ(Number.ToString(), TEXT("-1,234,567.891"));
	EXPECT_EQ(FText::AsPercent(0.256).ToString(), TEXT("26%"));
	// The largest 64-bit value has no exact double, so this fails if unsigned integers are
	// converted to floating point on the way.
	EXPECT_EQ(FText::AsNumber(~0ull).ToString(), TEXT("18,446,744,073,709,551,615"));

	// By default a half goes to the even neighbour, so 2.5 gives 2, while HalfFromZero gives 3. A
	// maximum of integral digits cuts from the left: 12345.6 with three becomes 345.6. A negative
	// value that rounds to zero loses its sign.
	struct
	{
		double Value;
		FNumberFormattingOptions Options;
		const TCHAR* Expected;
	} const Cases[] = {
		{ 2.5, FNumberFormattingOptions().SetMaximumFractionalDigits(0), TEXT("2") },
		{ 2.5, FNumberFormattingOptions().SetMaximumFractionalDigits(0).SetRoundingMode(HalfFromZero), TEXT("3") },
		{ -2.1, FNumberFormattingOptions().SetMaximumFractionalDigits(0).SetRoundingMode(ToNegativeInfinity), TEXT("-3") },
		{ 5, FNumberFormattingOptions().SetMinimumIntegralDigits(3).SetMinimumFractionalDigits(2).SetAlwaysSign(true), TEXT("+005.00") },
		{ 12345.6, FNumberFormattingOptions().SetUseGrouping(false).SetMaximumIntegralDigits(3), TEXT("345.6") },
		{ -0.0001, FNumberFormattingOptions(), TEXT("0") },
	};
	for (const auto& Case : Cases)
	{
		EXPECT_EQ(FText::AsNumber(Case.Value, &Case.Options).ToString(), Case.Expected);
	}

	{
		const FScopedCulture German(TEXT("de-DE"));
		EXPECT_EQ(Number.ToString(), TEXT("-1.234.567,891"));
		// A culture passed in explicitly wins over the current one, which is German here.
		EXPECT_EQ(FText::AsNumber(0.5, nullptr, FInternationalization::Get().GetCulture(TEXT("en"))).ToString(), TEXT("0.5"));
	}
	EXPECT_EQ(Number.ToString(), TEXT("-1,234,567.891"));

	for (const TCHAR* Bad : { TEXT(""), TEXT("xx"), TEXT("en!"), TEXT("en@calendar=x"), TEXT("../en") })
	{
		EXPECT_FALSE(FInternationalization::Get().SetCurrentCulture(Bad)) << FTCHARToUTF8(Bad).Get();
	}
	const FScopedCulture Posix(TEXT("en-us-posix"));
	// Equals is used because == on FString ignores case, and the corrected case of the name is the
	// point here.
	EXPECT_TRUE(FInternationalization::Get().GetCurrentCulture()->GetName().Equals(TEXT("en-US-POSIX")));
}

// At the primary level only base letters count, so neither the umlaut nor the case matters.
// Collation puts "ü" before "Z" although its code point is higher, and upper case may lengthen a
// text: "straße" has six letters, "STRASSE" seven.
TEST(Text, SortsAndFoldsAsTheCultureDoes)
{
	const FText Upper = INVTEXT("Über");
	const FText Lower = INVTEXT("über");
	EXPECT_FALSE(Upper.EqualTo(Lower));
	EXPECT_TRUE(Upper.EqualTo(INVTEXT("uber"), ETextComparisonLevel::Primary));
	EXPECT_LT(Lower.CompareTo(INVTEXT("Z")), 0);
	EXPECT_TRUE(Upper.ToLower().ToString().Equals(TEXT("über")));
	EXPECT_TRUE(INVTEXT("straße").ToUpper().ToString().Equals(TEXT("STRASSE")));
}

TEST(Text, KnowsWhetherItIsTheSameText)
{
	const FText Key = NSLOCTEXT("Ns", "Key", "Text");
	EXPECT_TRUE(Key.IdenticalTo(NSLOCTEXT("Ns", "Key", "Text")));
	EXPECT_FALSE(Key.IdenticalTo(NSLOCTEXT("Ns", "Other", "Text")));
	EXPECT_TRUE(LOCTABLE("T", "K").IdenticalTo(LOCTABLE("T", "K")));
	EXPECT_TRUE(FText().IdenticalTo(FText::FromString(TEXT(""))));

	// A copy shares the identity of its source, but two texts made separately from the same string
	// do not. LexicalCompareInvariants compares their strings instead.
	const FText Plain = FText::FromString(TEXT("a"));
	EXPECT_TRUE(Plain.IdenticalTo(FText(Plain)));
	EXPECT_FALSE(Plain.IdenticalTo(FText::FromString(TEXT("a"))));
	EXPECT_TRUE(Plain.IdenticalTo(FText::FromString(TEXT("a")), ETextIdenticalModeFlags::LexicalCompareInvariants));
	EXPECT_FALSE(FText::AsNumber(1).IdenticalTo(FText::AsNumber(1)));
	EXPECT_TRUE(FText::Format(Key, 1).IdenticalTo(FText::Format(Key, 1), ETextIdenticalModeFlags::DeepCompare));
	// Key has no placeholder, so both sides print "Text". They differ all the same, because
	// DeepCompare looks at the arguments and not at the result.
	EXPECT_FALSE(FText::Format(Key, 1).IdenticalTo(FText::Format(Key, 2), ETextIdenticalModeFlags::DeepCompare));
}

TEST(Text, KeepsItsOriginInArchivesAndInConfiguration)
{
	const FNumberFormattingOptions Options = FNumberFormattingOptions().SetMinimumFractionalDigits(2);
	FFormatNamedArguments Arguments;
	Arguments.Add(TEXT("A"), 1.5f);
	Arguments.Add(TEXT("B"), LOCTABLE("T", "K"));
	const FText Texts[] = {
		FText(),
		FText::FromString(TEXT("plain \"ö\"\n")),
		INVTEXT("x"),
		NSLOCTEXT("N", "K", "S"),
		LOCTABLE("T", "K"),
		FText::AsNumber(5, &Options),
		FText::AsPercent(0.5),
		FText::Format(NSLOCTEXT("N", "K", "{A} {B}"), Arguments),
		FText::Format(INVTEXT("{0}"), -1),
		INVTEXT("abc").ToUpper(),
	};
	for (const FText& Text : Texts)
	{
		const FText Read = RoundTrip(Text);
		// Both flags are needed: DeepCompare for the generated texts, the lexical comparison for
		// plain strings, which lose their identity in the archive.
		EXPECT_TRUE(Read.IdenticalTo(Text, ETextIdenticalModeFlags::DeepCompare | ETextIdenticalModeFlags::LexicalCompareInvariants))
			<< FTCHARToUTF8(*Text.ToString()).Get();
		EXPECT_EQ(Read.ToString(), Text.ToString());
	}
	// Only the first five texts are used: the empty one, the plain and invariant strings, the
	// keyed text and the table reference.
	for (const FText& Text : TArrayView<const FText>(Texts, 5))
	{
		FString Buffer;
		FTextStringHelper::WriteToBuffer(Buffer, Text, true);
		FText Read;
		const TCHAR* End = FTextStringHelper::ReadFromBuffer(*Buffer, Read, nullptr, nullptr, true);
		ASSERT_NE(End, nullptr) << FTCHARToUTF8(*Buffer).Get();
		// Reading returns the position after the text, which has to be the terminating zero here.
		EXPECT_EQ(*End, 0);
		EXPECT_TRUE(Read.IdenticalTo(Text, ETextIdenticalModeFlags::LexicalCompareInvariants)) << FTCHARToUTF8(*Buffer).Get();
	}
	FText Untouched = INVTEXT("old");
	// The third argument of NSLOCTEXT is missing. A failed read returns null and leaves its target
	// as it was.
	EXPECT_EQ(FTextStringHelper::ReadFromBuffer(TEXT("NSLOCTEXT(\"a\", \"b\")"), Untouched), nullptr);
	EXPECT_EQ(Untouched.ToString(), TEXT("old"));
}

TEST(Text, RefusesBytesThatNestOrLie)
{
	// A format of a format of a format...
	TArray<uint8> Nested;
	for (int32 Index = 0; Index < 100000; ++Index)
	{
		// One level of nesting takes five bytes, so the array holds 100,000 levels in 500,000
		// bytes. A reader that recursed without a limit would run out of stack.
		Nested.Append({ 0, 0, 0, 0, 2 });
	}
	// The fixed seed repeats the same bytes in each run with the same C library, so a failure can
	// be reproduced.
	std::srand(1);
	for (int32 Round = 0; Round < 300; ++Round)
	{
		TArray<uint8> Bytes = Nested;
		if (Round > 0)
		{
			Bytes.SetNum(64);
			for (uint8& Byte : Bytes)
			{
				// About three bytes in four become zero and the rest are random.
				Byte = std::rand() % 4 ? 0 : static_cast<uint8>(std::rand());
			}
			// This is the place where Nested has its 2. The value runs from -1 to 11: round 1
			// gives 0, and round 13 gives -1, stored as 255.
			Bytes[4] = static_cast<uint8>(Round % 13 - 1);
		}
		FMemoryReader Reader(Bytes);
		FText Text;
		FText::SerializeText(Reader, Text);
		// Only the nested bytes of round 0 must fail. Random bytes may happen to form a valid
		// text, so for them it is enough that reading and printing come to an end.
		EXPECT_TRUE(Round > 0 || Reader.IsError());
		Text.ToString();
	}
}
