#pragma once

#include "CoreTypes.h"

/** What is recorded when the engine is built: see BuildSettings.cpp for the definitions that a build may give. */
namespace BuildSettings
{
	CORE_API int GetCurrentChangelist();
	CORE_API const TCHAR* GetBranchName();
	/** Branch and changelist in one text. */
	CORE_API const TCHAR* GetBuildVersion();
}
