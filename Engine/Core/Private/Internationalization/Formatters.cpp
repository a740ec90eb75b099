/*
 * Wraps the ICU library to format numbers, compare texts, change case and choose plural forms for
 * one locale. Number options are turned into an ICU skeleton, whose formatter is kept in a list
 * for reuse. Collators and plural rules are opened on first use and published through atomic
 * pointers, so later calls need no lock. Text results pass through one helper that handles ICU's
 * buffer sizes.
 */
#include "Formatters.h"

#include <unicode/ucol.h>
#include <unicode/uloc.h>
#include <unicode/unumberformatter.h>
#include <unicode/upluralrules.h>
#include <unicode/ustring.h>

#include <cstdio>
#include <cstring>
#include <string>

namespace
{
	/** Calls a function that writes into a buffer and returns the length that it needs. Repeats the call if the buffer was too small. */
	template<typename FunctionType> FString ReadText(FunctionType Function)
	{
		UErrorCode Error = U_ZERO_ERROR;
		UChar Small[256];
		// A first try on the stack serves most texts. ICU returns the full length even if the
		// buffer was too small, so the second call can be given exactly that, plus one for the
		// terminator. A text of exactly 256 units has no terminator, but it is read by its length.
		const int32 Length = Function(Small, 256, &Error);
		if (Error == U_BUFFER_OVERFLOW_ERROR)
		{
			Error = U_ZERO_ERROR;
			TArray<TCHAR> Large;
			Large.SetNumUninitialized(Length + 1);
			Function(Large.GetData(), Length + 1, &Error);
			return U_SUCCESS(Error) ? FString(Length, Large.GetData()) : FString();
		}
		return U_SUCCESS(Error) ? FString(Length, Small) : FString();
	}

	std::u16string MakeSkeleton(const FNumberFormattingOptions& Options, bool bPercent)
	{
		const auto Clamp = [](int32 Value, int32 Low, int32 High) { return Value < Low ? Low : Value > High ? High : Value; };
		const int32 MinFraction = Clamp(Options.MinimumFractionalDigits, 0, 100);
		// The minimum is the lower bound here, so a maximum below it is raised: a minimum of 3 and
		// a maximum of 1 give exactly 3 digits.
		const int32 MaxFraction = Clamp(Options.MaximumFractionalDigits, MinFraction, 100);
		const int32 MinIntegral = Clamp(Options.MinimumIntegralDigits, 0, 100);
		// 0 stands for no upper limit and is written as "*" below. More than 100 digits counts as
		// unlimited.
		const int32 MaxIntegral = Options.MaximumIntegralDigits > 100 ? 0 : Clamp(Options.MaximumIntegralDigits, MinIntegral, 100);

		// ICU's percent unit adds only the sign, so the scale is needed to show 0.25 as 25%.
		std::u16string Skeleton = bPercent ? u"percent scale/100 " : u"";
		if (MaxFraction == 0)
		{
			Skeleton += u"precision-integer";
		}
		else
		{
			// A "0" is a digit that is always shown and a "#" one shown only if needed: 2 to 4
			// digits give ".00##".
			Skeleton += u"." + std::u16string(MinFraction, u'0') + std::u16string(MaxFraction - MinFraction, u'#');
		}
		// Uses the same signs for the whole part: 1 to 3 digits give "##0", and at least 1 without
		// a limit gives "*0".
		Skeleton += u" integer-width/" + (MaxIntegral ? std::u16string(MaxIntegral - MinIntegral, u'#') : std::u16string(u"*"))
			+ std::u16string(MinIntegral, u'0');
		Skeleton += Options.AlwaysSign ? u" sign-always" : u" sign-negative";
		if (!Options.UseGrouping)
		{
			Skeleton += u" group-off";
		}
		constexpr const char16_t* Roundings[] = { u"half-even", u"half-up", u"half-down", u"up", u"down", u"floor", u"ceiling" };
		// The table is indexed by the rounding mode, so its order must follow the values of that
		// option. Values outside the range take the first or last entry.
		return Skeleton + u" rounding-mode-" + Roundings[Clamp(Options.RoundingMode, 0, 6)];
	}
}

FFormatters::FFormatters(const char* InLocale) { std::snprintf(Locale, sizeof(Locale), "%s", InLocale); }

UNumberFormatter* FFormatters::FindNumberForm(const FNumberFormattingOptions& Options, bool bPercent)
{
	const auto Find = [&]() -> UNumberFormatter*
	{
		for (const FNumberForm& Form : NumberForms)
		{
			if (Form.bPercent == bPercent && Form.Options == Options)
			{
				return Form.Formatter;
			}
		}
		return nullptr;
	};
	{
		// Formats that exist already are found under a shared lock, so threads can look them up at
		// the same time.
		const std::shared_lock Lock(NumberMutex);
		if (UNumberFormatter* Found = Find())
		{
			return Found;
		}
	}
	constexpr size_t MaxForms = 100; // a game needs only a few, but texts from outside can ask for any number
	const std::unique_lock Lock(NumberMutex);
	// Another thread may have added the same format between the two locks, so the search is
	// repeated before a new one is opened.
	if (UNumberFormatter* Found = Find())
	{
		return Found;
	}
	if (NumberForms.size() >= MaxForms)
	{
		return nullptr;
	}
	// The list may move its entries as it grows, but callers receive the formatter pointer itself,
	// which stays valid.
	return NumberForms.emplace_back(FNumberForm{ Options, bPercent, OpenNumberForm(Options, bPercent) }).Formatter;
}

UNumberFormatter* FFormatters::OpenNumberForm(const FNumberFormattingOptions& Options, bool bPercent) const
{
	const std::u16string Skeleton = MakeSkeleton(Options, bPercent);
	UErrorCode Error = U_ZERO_ERROR;
	return unumf_openForSkeletonAndLocale(Skeleton.data(), static_cast<int32>(Skeleton.size()), Locale, &Error);
}

FString FFormatters::Number(const FFormatArgumentValue& Value, const FNumberFormattingOptions& Options, bool bPercent)
{
	UErrorCode Error = U_ZERO_ERROR;
	const UNumberFormatter* Formatter = FindNumberForm(Options, bPercent);
	// When the list is full, a formatter is opened for this call alone and closed at the end. Own
	// stays null otherwise, and closing null does nothing.
	UNumberFormatter* const Own = Formatter ? nullptr : OpenNumberForm(Options, bPercent);
	Formatter = Formatter ? Formatter : Own;
	UFormattedNumber* Result = unumf_openResult(&Error);
	switch (Value.GetType())
	{
	case FFormatArgumentValue::EType::Int: unumf_formatInt(Formatter, Value.GetIntValue(), Result, &Error); break;
	case FFormatArgumentValue::EType::UInt:
	{
		char Digits[24];
		// unumf_formatInt takes a signed number, so values above its range go in as decimal text.
		// The largest, 18446744073709551615, has 20 digits and fits.
		const int32 Length = std::snprintf(Digits, sizeof(Digits), "%llu", Value.GetUIntValue());
		unumf_formatDecimal(Formatter, Digits, Length, Result, &Error);
		break;
	}
	default: unumf_formatDouble(Formatter, Value.GetDoubleValue(), Result, &Error);
	}
	// ICU functions do nothing once the error code holds a failure, so one check covers opening
	// and formatting. The text has to be copied out before the result is closed.
	const FString Text = U_FAILURE(Error)
		? FString()
		: ReadText([Result](UChar* Out, int32 Size, UErrorCode* Fault) { return unumf_resultToString(Result, Out, Size, Fault); });
	unumf_closeResult(Result);
	unumf_close(Own);
	return Text;
}

int32 FFormatters::Compare(const FString& A, const FString& B, ETextComparisonLevel Level)
{
	std::atomic<UCollator*>& Slot = Collators[static_cast<int32>(Level)];
	UCollator* Collator = Slot.load(std::memory_order_acquire);
	if (!Collator)
	{
		const std::scoped_lock Lock(Mutex);
		// Checked again under the lock, since another thread may have opened the collator
		// meanwhile. Relaxed order is enough because the mutex orders the accesses.
		Collator = Slot.load(std::memory_order_relaxed);
		if (!Collator)
		{
			constexpr UCollationStrength Strengths[] = { UCOL_DEFAULT_STRENGTH, UCOL_PRIMARY, UCOL_SECONDARY, UCOL_TERTIARY, UCOL_QUATERNARY, UCOL_IDENTICAL };
			UErrorCode Error = U_ZERO_ERROR;
			Collator = ucol_open(Locale, &Error);
			if (U_FAILURE(Error))
			{
				// Without a collator the plain string comparison decides. Nothing is stored, so
				// the next call tries again.
				return A.Compare(B);
			}
			// The strength must be set before the pointer is stored, because other threads use the
			// collator without the lock from then on.
			ucol_setStrength(Collator, Strengths[static_cast<int32>(Level)]);
			Slot.store(Collator, std::memory_order_release);
		}
	}
	return ucol_strcoll(Collator, *A, A.Len(), *B, B.Len());
}

FString FFormatters::ToLower(const FString& Text) const
{
	return ReadText([&](UChar* Out, int32 Size, UErrorCode* Error) { return u_strToLower(Out, Size, *Text, Text.Len(), Locale, Error); });
}

FString FFormatters::ToUpper(const FString& Text) const
{
	return ReadText([&](UChar* Out, int32 Size, UErrorCode* Error) { return u_strToUpper(Out, Size, *Text, Text.Len(), Locale, Error); });
}

// Uses the same checked-twice opening as Compare, with one slot for cardinal and one for ordinal
// rules. In English, 2 gives "other" as a cardinal, but "two" as an ordinal, as in "2nd".
FString FFormatters::PluralForm(double Value, bool bOrdinal)
{
	std::atomic<UPluralRules*>& Slot = PluralRules[bOrdinal];
	UPluralRules* Rules = Slot.load(std::memory_order_acquire);
	if (!Rules)
	{
		const std::scoped_lock Lock(Mutex);
		Rules = Slot.load(std::memory_order_relaxed);
		if (!Rules)
		{
			UErrorCode Error = U_ZERO_ERROR;
			Rules = uplrules_openForType(Locale, bOrdinal ? UPLURAL_TYPE_ORDINAL : UPLURAL_TYPE_CARDINAL, &Error);
			if (U_FAILURE(Error))
			{
				// "other" is the category that exists in all languages, so a caller can still find
				// a form.
				return TEXT("other");
			}
			Slot.store(Rules, std::memory_order_release);
		}
	}
	return ReadText([Rules, Value](UChar* Out, int32 Size, UErrorCode* Error) { return uplrules_select(Rules, Value, Out, Size, Error); });
}

FString FFormatters::DisplayName(const char* OfLocale) const
{
	// The first locale is the one to be named and the second the language of the answer: "de" seen
	// from "fr" gives "allemand".
	return ReadText([&](UChar* Out, int32 Size, UErrorCode* Error) { return uloc_getDisplayName(OfLocale, Locale, Out, Size, Error); });
}
