/*
 * Reports failed conditions. Both kinds build their text with Describe, but a failed check prints
 * the call stack and ends in FMsg::Fatal, while a failed ensure logs an error and returns false to
 * its caller.
 */
#include "Misc/AssertionMacros.h"

#include "CoreGlobals.h"

#include <atomic>
#include <execinfo.h>
#include <unistd.h>

namespace
{
	std::atomic<int32> NumEnsureFailures = 0;

	FString Describe(const TCHAR* What, const ANSICHAR* Expression, const ANSICHAR* File, int32 Line, const TCHAR* Message)
	{
		// The result reads like "Assertion failed: A > 0: Text [File.cpp:12]", and a null or empty
		// Message drops the middle part.
		FString Text = FString(What) + FString(Expression);
		if (Message && *Message)
		{
			Text += TEXT(": ");
			Text += Message;
		}
		Text += TEXT(" [");
		Text += FString(File);
		Text.Appendf(TEXT(":%d]"), Line);
		return Text;
	}

	void PrintStack()
	{
		void* Frames[64];
		const int NumFrames = backtrace(Frames, 64);
		// Writes straight to the descriptor without allocating, so it does not depend on a working
		// heap.
		backtrace_symbols_fd(Frames, NumFrames, STDERR_FILENO);
	}
}

void FDebug::CheckFailed(const ANSICHAR* Expression, const ANSICHAR* File, int32 Line) { CheckFailed(Expression, File, Line, nullptr); }

void FDebug::CheckFailed(const ANSICHAR* Expression, const ANSICHAR* File, int32 Line, const TCHAR* Message)
{
	// Comes first, so the stack is already written whatever Fatal does.
	PrintStack();
	FMsg::Fatal(File, Line, LogCore.GetCategoryName(), Describe(TEXT("Assertion failed: "), Expression, File, Line, Message));
}

bool FDebug::EnsureFailed(const ANSICHAR* Expression, const ANSICHAR* File, int32 Line) { return EnsureFailed(Expression, File, Line, nullptr); }

bool FDebug::EnsureFailed(const ANSICHAR* Expression, const ANSICHAR* File, int32 Line, const TCHAR* Message)
{
	++NumEnsureFailures;
	FMsg::Log(File, Line, LogCore, ELogVerbosity::Error, Describe(TEXT("Ensure condition failed: "), Expression, File, Line, Message));
	return false;
}
