#include "Scalability.h"

FString Scalability::GetScalabilitySectionString(const TCHAR* InGroupName, int32 InQualityLevel, int32 InNumLevels)
{
	return InNumLevels > 0 && InQualityLevel == InNumLevels - 1 ? FString::Printf(TEXT("%s@Cine"), InGroupName)
																: FString::Printf(TEXT("%s@%d"), InGroupName, InQualityLevel);
}
