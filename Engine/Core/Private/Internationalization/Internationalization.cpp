/*
 * Looks up cultures by name through ICU, keeps the ones it creates until the process ends, and
 * holds the current, default and invariant culture. GetCulture leads to one registry shared by all
 * threads, which uses ICU's canonical form of the name as its key. Changing the current culture
 * raises the text revision, which makes generated texts build their strings anew.
 */
#include "Internationalization/Internationalization.h"

#include "Containers/StringConv.h"
#include "Formatters.h"
#include "TextData.h"

#include <unicode/uloc.h>

#include <map>
#include <string>

/** All cultures that were asked for by name. */
class FCultureRegistry
{
public:
	static FCultureRegistry& Get()
	{
		// Created by new and never deleted, so cultures stay usable while other static objects are
		// destroyed at exit.
		static FCultureRegistry& Registry = *new FCultureRegistry();
		return Registry;
	}

	FCulturePtr Find(const FString& Name)
	{
		for (const TCHAR Char : Name)
		{
			if (!FChar::IsIdentifier(Char) && Char != u'-')
			{
				return nullptr;
			}
		}
		// "en-US-POSIX" and "en_us_posix" name the same culture.
		char Locale[ULOC_FULLNAME_CAPACITY];
		UErrorCode Error = U_ZERO_ERROR;
		uloc_canonicalize(TCHAR_TO_ANSI(*Name), Locale, sizeof(Locale), &Error);
		// The warning means that the name filled the buffer without a terminator, and U_FAILURE
		// does not count it. A language unknown to ICU has no ISO3 code, so invented names end
		// here.
		if (U_FAILURE(Error) || Error == U_STRING_NOT_TERMINATED_WARNING || !*uloc_getISO3Language(Locale))
		{
			return nullptr;
		}
		// There are fewer real cultures than this. Texts from outside could name any number, and no culture is ever freed.
		constexpr size_t MaxCultures = 1000;
		const std::scoped_lock Lock(Mutex);
		const auto Known = Cultures.find(Locale);
		if (Known != Cultures.end() || Cultures.size() >= MaxCultures)
		{
			return Known != Cultures.end() ? Known->second : nullptr;
		}
		FString CultureName(Locale);
		CultureName.ReplaceCharInline(u'_', u'-');
		return Cultures.emplace(Locale, new FCulture(CultureName, new FFormatters(Locale))).first->second;
	}

	std::atomic<FCulturePtr> Current;
	FCulturePtr Default;
	FCulturePtr Invariant;

private:
	FCultureRegistry()
	{
		Current = Find(TEXT("en"));
		Invariant = Find(TEXT("en-US-POSIX"));
		Default = Find(FString(uloc_getDefault()));
		Default = Default ? Default : Invariant;
	}

	std::mutex Mutex;
	std::map<std::string, FCulturePtr> Cultures;
};

FInternationalization& FInternationalization::Get()
{
	static FInternationalization& Instance = *new FInternationalization();
	return Instance;
}

FCulturePtr FInternationalization::GetCulture(const FString& Name) { return Name.IsEmpty() ? nullptr : FCultureRegistry::Get().Find(Name); }

FCultureRef FInternationalization::GetCurrentCulture() const { return FCultureRegistry::Get().Current.load(std::memory_order_acquire); }

FCultureRef FInternationalization::GetDefaultCulture() const { return FCultureRegistry::Get().Default; }

bool FInternationalization::SetCurrentCulture(const FString& Name)
{
	const FCulturePtr Culture = GetCulture(Name);
	if (!Culture)
	{
		return false;
	}
	// exchange returns the former culture, so setting the same culture again neither rebuilds
	// texts nor notifies. The revision rises after the switch, so a text built for the new
	// revision sees the new culture.
	if (FCultureRegistry::Get().Current.exchange(Culture) != Culture)
	{
		FTextData::Revision.fetch_add(1);
		CultureChanged.Broadcast();
	}
	return true;
}

FString FCulture::GetDisplayName() const { return FInternationalization::Get().GetCurrentCulture()->Formatters->DisplayName(Formatters->GetLocale()); }
