#pragma once

#include "CoreTypes.h"

/** How important a line of the log is. The lowest numbers are the most important. */
namespace ELogVerbosity
{
	enum Type : uint8
	{
		NoLogging = 0,
		Fatal, // the process ends after it
		Error,
		Warning,
		Display, // is shown on the console too
		Log,
		Verbose,
		VeryVerbose,

		All = VeryVerbose,
		NumVerbosity,
		VerbosityMask = 0xf
	};
}

CORE_API const TCHAR* ToString(ELogVerbosity::Type Verbosity);

/** Reads the name of a verbosity, also "Off" and "All", and ignores case. An unknown name gives Log. */
CORE_API ELogVerbosity::Type ParseLogVerbosityFromString(const class FString& VerbosityString);
