#pragma once

#include "Containers/UnrealString.h"
#include "HAL/IConsoleManager.h"
#include "Templates/Function.h"

namespace UE::ConfigUtilities
{
	/** Turns a truth word ("True", "Yes", "On" or its opposite) into "1" or "0". Returns any other value as it is. */
	CORE_API const TCHAR* ConvertValueFromHumanFriendlyValue(const TCHAR* Value);

	/** Visits the lines of a section that name a registered console variable. Truth words arrive as "1" and "0". */
	CORE_API void ForEachCVarInSectionFromIni(const TCHAR* InSectionName, const TCHAR* InIniBaseName,
		TFunction<void(IConsoleVariable* CVar, const FString& KeyString, const FString& ValueString)> InEvaluationFunction);

	/** Sets the console variables that a section names; those not registered yet get their value later. */
	CORE_API void ApplyCVarSettingsFromIni(const TCHAR* InSectionBaseName, const TCHAR* InIniFilename, uint32 SetBy, bool bAllowCheating = true);
}
