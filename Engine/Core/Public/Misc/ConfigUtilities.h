#pragma once

#include "Containers/UnrealString.h"
#include "HAL/IConsoleManager.h"
#include "Templates/Function.h"

namespace UE::ConfigUtilities
{
	/** Converts a word for true or false, such as "Yes" or "Off", to "1" or "0". Returns any other value unchanged. */
	CORE_API const TCHAR* ConvertValueFromHumanFriendlyValue(const TCHAR* Value);

	/** Visits the lines of a section that name a registered console variable. Truth words arrive as "1" and "0". */
	CORE_API void ForEachCVarInSectionFromIni(const TCHAR* InSectionName, const TCHAR* InIniBaseName,
		TFunction<void(IConsoleVariable* CVar, const FString& KeyString, const FString& ValueString)> InEvaluationFunction);

	/** Sets the console variables that a section names; those not registered yet get their value later. */
	CORE_API void ApplyCVarSettingsFromIni(const TCHAR* InSectionBaseName, const TCHAR* InIniFilename, uint32 SetBy, bool bAllowCheating = true);
}
