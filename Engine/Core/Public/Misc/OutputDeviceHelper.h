#pragma once

#include "Misc/OutputDevice.h"

/** The form of a line in files and on consoles. */
struct CORE_API FOutputDeviceHelper
{
	/** "[2025.01.31-12.00.00:123][ 42]LogSave: Warning: text"; time and frame only if wanted. */
	static FString FormatLogLine(ELogVerbosity::Type Verbosity, const FName& Category, const TCHAR* Message, bool bWithTime = false);
	/**
	 * Writes control characters as text, such as "\x1b", so that a name or another text of a player cannot steer a terminal. Tabs stay.
	 * @param LineFeed what takes the place of each line feed.
	 */
	static FString MakePrintable(const TCHAR* Text, const TCHAR* LineFeed);
};
