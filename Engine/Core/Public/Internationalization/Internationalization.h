#pragma once

#include "Delegates/Delegate.h"
#include "Internationalization/Culture.h"
#include "Internationalization/Text.h"

/**
 * The cultures of the process: language, and the form of numbers and dates. Reading is safe on every thread.
 *
 * The process starts in English on every machine; whoever starts it sets the configured culture.
 */
class CORE_API FInternationalization
{
public:
	static FInternationalization& Get();
	static bool IsAvailable() { return true; }

	/** Null if the name is no culture. */
	FCulturePtr GetCulture(const FString& Name);
	FCultureRef GetCurrentCulture() const;
	FCultureRef GetCurrentLanguage() const { return GetCurrentCulture(); }
	/** That of the operating system. */
	FCultureRef GetDefaultCulture() const;

	/** Texts that exist follow. An unknown name changes nothing and gives false. On the game thread. */
	bool SetCurrentCulture(const FString& Name);

	FSimpleMulticastDelegate& OnCultureChanged() { return CultureChanged; }

private:
	FInternationalization() = default;

	FSimpleMulticastDelegate CultureChanged;
};
