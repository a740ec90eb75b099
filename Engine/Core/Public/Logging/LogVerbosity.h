#pragma once

#include "CoreTypes.h"

/** How important a line of the log is: the lower, the more. */
namespace ELogVerbosity
{
	enum Type : uint8
	{
		NoLogging = 0,
		Fatal, // the process ends after it
		Error,
		Warning,
		Display, // shown on the console too
		Log,
		Verbose,
		VeryVerbose,

		All = VeryVerbose,
		NumVerbosity,
		VerbosityMask = 0xf
	};
}

CORE_API const TCHAR* ToString(ELogVerbosity::Type Verbosity);

/** Reads a verbosity by its name, without regard to case ("Off" and "All" too). An unknown name gives Log. */
CORE_API ELogVerbosity::Type ParseLogVerbosityFromString(const class FString& VerbosityString);
