/*
 * Collects logged text in memory and ignores verbosity and category. Lines run together unless
 * line terminators are switched on.
 */
#pragma once

#include "Misc/OutputDevice.h"

/** Appends all lines to a string, which is the device itself. */
class FStringOutputDevice : public FString, public FOutputDevice
{
public:
	/* The name becomes the start of the collected text. */
	explicit FStringOutputDevice(const TCHAR* OutputDeviceName = TEXT(""))
		: FString(OutputDeviceName)
	{}

	void SetAutoEmitLineTerminator(bool bInAutoEmitLineTerminator) { bAutoEmitLineTerminator = bInAutoEmitLineTerminator; }

	void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override
	{
		FString::operator+=(V);
		if (bAutoEmitLineTerminator)
		{
			FString::operator+=(TEXT("\n"));
		}
	}

private:
	bool bAutoEmitLineTerminator = false;
};
