#pragma once

#include "Delegates/Delegate.h"
#include "Internationalization/Culture.h"
#include "Internationalization/Text.h"

/**
 * The cultures of the process. The current one decides the language, and how numbers and dates are written. Any thread may read them.
 *
 * The process starts in English on every machine, and the host program then sets the configured culture.
 */
class CORE_API FInternationalization
{
public:
	static FInternationalization& Get();
	static bool IsAvailable() { return true; }

	/** Returns null if there is no culture of this name. */
	FCulturePtr GetCulture(const FString& Name);
	FCultureRef GetCurrentCulture() const;
	FCultureRef GetCurrentLanguage() const { return GetCurrentCulture(); }
	/** Returns the culture of the operating system. */
	FCultureRef GetDefaultCulture() const;

	/** Changes the current culture, also for texts that already exist. Returns false and changes nothing if the name is unknown. Call it on the game thread. */
	bool SetCurrentCulture(const FString& Name);

	FSimpleMulticastDelegate& OnCultureChanged() { return CultureChanged; }

private:
	FInternationalization() = default;

	FSimpleMulticastDelegate CultureChanged;
};
