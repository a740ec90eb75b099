#pragma once

#include "Containers/UnrealString.h"

/** A language with its region: what texts are sorted by, and how it writes numbers and dates. */
class CORE_API FCulture
{
public:
	/** "en", "sv-SE", "en-US-POSIX" */
	const FString& GetName() const { return Name; }
	/** Returns the name of the culture in the current language. */
	FString GetDisplayName() const;

	/** The tools behind this culture, for the code that formats texts. */
	class FFormatters& GetFormatters() const { return *Formatters; }

private:
	friend class FCultureRegistry;
	FCulture(const FString& InName, class FFormatters* InFormatters)
		: Name(InName)
		, Formatters(InFormatters)
	{}

	FString Name;
	class FFormatters* Formatters;
};
