#pragma once

#include "Misc/OutputDevice.h"

/** The form of a line in files and on consoles. */
struct CORE_API FOutputDeviceHelper
{
	/** "[2025.01.31-12.00.00:123][ 42]LogSave: Warning: text"; time and frame only if wanted. */
	static FString FormatLogLine(ELogVerbosity::Type Verbosity, const FName& Category, const TCHAR* Message, bool bWithTime = false);
};
