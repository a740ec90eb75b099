#pragma once

#include "Containers/UnrealString.h"
#include "Logging/LogVerbosity.h"

class FLogCategoryBase;
class FOutputDevice;

/** Knows every log category of the loaded libraries and changes what they show. */
class CORE_API FLogSuppressionInterface
{
public:
	static FLogSuppressionInterface& Get();

	void AssociateSuppress(FLogCategoryBase* Category);
	void DisassociateSuppress(FLogCategoryBase* Category);

	/** Takes the section [Core.Log] of the engine configuration, then -LogCmds="LogSave Verbose, LogTemp Off". */
	void ProcessConfigAndCommandLine();

	/** Answers "list [text]", "reset", or "<category|global> <verbosity>", several apart by commas. */
	void ProcessCmdString(const FString& Command, FOutputDevice* Output = nullptr);

	/** Holds for categories that register later too. */
	void SetVerbosity(const FName& Category, ELogVerbosity::Type Verbosity);

private:
	FLogSuppressionInterface() = default;
};
