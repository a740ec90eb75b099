#pragma once

#include "Containers/UnrealString.h"

/** A language with its region, such as "sv-SE". It decides how texts are sorted, and how numbers and dates are written. */
class CORE_API FCulture
{
public:
	/** Returns a name such as "en", "sv-SE" or "en-US-POSIX". */
	const FString& GetName() const { return Name; }
	/** Returns the name of the culture in the current language. */
	FString GetDisplayName() const;

	/** Returns the objects that format texts for this culture. */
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
