#pragma once

#include "CoreMinimal.h"
#include "Misc/OutputDevice.h"

/**
 * Shows the log on standard output while it lives: the few lines that matter to the person at the terminal, in plain form, and the answers to that
 * person's commands. With the switch -log it shows every line as the log file has it.
 */
class LAUNCH_API FTerminal final : public FOutputDevice
{
public:
	/** Shows the lines of this verbosity and the more severe ones, except those that the configuration lists under LogOnlyLines and LogOnlyWarnings. */
	explicit FTerminal(ELogVerbosity::Type InLeastVerbosity);
	virtual ~FTerminal() override;

	/** Runs a command. Most commands answer in the log, so what the game thread logs meanwhile is shown as the answer. */
	void ShowAnswerOf(TFunctionRef<void()> Command);

	/** Prints a text and a line end. Never waits for a reader; text that nobody reads is dropped after a while. */
	static void Print(const FString& Text);

	virtual void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override;

private:
	bool IsLogOnly(const TCHAR* Text, ELogVerbosity::Type Verbosity) const;

	const ELogVerbosity::Type LeastVerbosity;
	const bool bShowsWholeLog;
	/** A line that is no warning stays off the terminal if it contains one of these texts. */
	TArray<FString> LogOnlyLines;
	/** The same for warnings. Errors are always shown. */
	TArray<FString> LogOnlyWarnings;
	/** Read and written on the game thread only. */
	bool bIsRunningCommand = false;
};
