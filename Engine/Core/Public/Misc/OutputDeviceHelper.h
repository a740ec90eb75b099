#pragma once

#include "Misc/OutputDevice.h"

/** Formats log lines for files and consoles. */
struct CORE_API FOutputDeviceHelper
{
	/** Returns a line such as "[2025.01.31-12.00.00:123][ 42]LogSave: Warning: text". The time and the frame are optional. */
	static FString FormatLogLine(ELogVerbosity::Type Verbosity, const FName& Category, const TCHAR* Message, bool bWithTime = false);
	/**
	 * Writes control characters as text, such as "\x1b", so that a player's name or another text cannot control a terminal. Tabs are kept.
	 * @param LineFeed the replacement for each line feed
	 */
	static FString MakePrintable(const TCHAR* Text, const TCHAR* LineFeed);
};
