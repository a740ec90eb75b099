#pragma once

#include "CoreTypes.h"

/** What is known about the build of the engine. BuildSettings.cpp lists the definitions that a build may pass. */
namespace BuildSettings
{
	CORE_API int GetCurrentChangelist();
	CORE_API const TCHAR* GetBranchName();
	/** Returns the branch and the changelist as one text. */
	CORE_API const TCHAR* GetBuildVersion();
}
