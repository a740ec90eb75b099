#pragma once

#include "Containers/UnrealString.h"
#include "Logging/LogVerbosity.h"

/** Limits how much the messages of one client may add to the log. */
struct FClientLogAllowance
{
	double NumSpent = 0.0;
	double Time = 0.0; // the time at which NumSpent was last updated
	int32 NumLeftOut = 0;
};

/**
 * Marks the time in which this thread does what a client has asked for. A client chooses many of the texts that are logged then, so the lines are
 * rationed, cut to a sensible length and freed of control characters. Lines that are more detailed than Log are not rationed, because an operator has
 * asked for them.
 */
class CORE_API FClientLogScope
{
public:
	/** @param Allowance what the client may still log; null if the message is not from a client. */
	explicit FClientLogScope(FClientLogAllowance* Allowance);
	~FClientLogScope();
	FClientLogScope(const FClientLogScope&) = delete;
	FClientLogScope& operator=(const FClientLogScope&) = delete;

	/** Returns false if the line must be left out. Otherwise makes it fit for the log, and sets how many lines were left out before it. */
	static bool Admit(ELogVerbosity::Type Verbosity, FString& Line, int32& OutNumLeftOut);

private:
	FClientLogAllowance* const Outer;
};
