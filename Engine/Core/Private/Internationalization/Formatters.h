#pragma once

#include "Internationalization/Text.h"

#include <atomic>
#include <mutex>
#include <shared_mutex>
#include <vector>

struct UCollator;
struct UNumberFormatter;
struct UPluralRules;

/** Formats and sorts texts for one culture. Its tools are created when they are first needed and never destroyed, and any thread may use them. */
class FFormatters
{
public:
	explicit FFormatters(const char* InLocale);

	FString Number(const FFormatArgumentValue& Value, const FNumberFormattingOptions& Options, bool bPercent);
	int32 Compare(const FString& A, const FString& B, ETextComparisonLevel Level);
	FString ToLower(const FString& Text) const;
	FString ToUpper(const FString& Text) const;
	/** Returns the plural category of a number, such as "one", "few" or "other". */
	FString PluralForm(double Value, bool bOrdinal);
	/** Returns the name of another locale in the language of this one. */
	FString DisplayName(const char* OfLocale) const;

	const char* GetLocale() const { return Locale; }

private:
	struct FNumberForm
	{
		FNumberFormattingOptions Options;
		bool bPercent;
		UNumberFormatter* Formatter;
	};

	/** Returns null if too many number formats are in use already. */
	UNumberFormatter* FindNumberForm(const FNumberFormattingOptions& Options, bool bPercent);
	UNumberFormatter* OpenNumberForm(const FNumberFormattingOptions& Options, bool bPercent) const;

	char Locale[160];
	std::shared_mutex NumberMutex;
	std::vector<FNumberForm> NumberForms;
	std::mutex Mutex;
	std::atomic<UCollator*> Collators[6] = {};
	std::atomic<UPluralRules*> PluralRules[2] = {};
};
