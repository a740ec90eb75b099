#pragma once

#include "CoreMinimal.h"

/** Groups of console variables that are set together, one section of the scalability configuration for each level. */
namespace Scalability
{
	/** Returns the name of a level's section, as in "Group@Level". The highest level is called "Cine". */
	ENGINE_API FString GetScalabilitySectionString(const TCHAR* InGroupName, int32 InQualityLevel, int32 InNumLevels);
}
