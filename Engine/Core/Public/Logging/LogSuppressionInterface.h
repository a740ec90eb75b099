#pragma once

#include "Containers/UnrealString.h"
#include "Logging/LogVerbosity.h"

class FLogCategoryBase;
class FOutputDevice;

/** Changes which lines the log categories of all loaded libraries write. */
class CORE_API FLogSuppressionInterface
{
public:
	static FLogSuppressionInterface& Get();

	void AssociateSuppress(FLogCategoryBase* Category);
	void DisassociateSuppress(FLogCategoryBase* Category);

	/** Applies the section [Core.Log] of the engine configuration, and then a switch such as -LogCmds="LogSave Verbose, LogTemp Off". */
	void ProcessConfigAndCommandLine();

	/** Runs commands that are separated by commas: "list [text]", "reset" or "<category|global> <verbosity>". */
	void ProcessCmdString(const FString& Command, FOutputDevice* Output = nullptr);

	/** Sets the verbosity of a category, even if it registers later. */
	void SetVerbosity(const FName& Category, ELogVerbosity::Type Verbosity);

	/** Returns whether a loaded library has a category of this name. */
	bool HasCategory(const FName& Category) const;

private:
	FLogSuppressionInterface() = default;
};
