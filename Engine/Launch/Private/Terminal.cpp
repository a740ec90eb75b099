/*
 * Selects log lines for the terminal and passes them to a queue that a separate thread writes to
 * standard output. Serialize chooses the lines and their form, Print gives them a line end, and
 * the writer takes the bytes under a lock that it releases while it waits for a reader. The thread
 * that logs therefore waits for a reader only in Flush, which the destructor and fatal lines call.
 */
#include "Terminal.h"

#include "Containers/StringConv.h"
#include "CoreGlobals.h"
#include "HAL/IConsoleManager.h"
#include "Misc/CommandLine.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/DateTime.h"
#include "Misc/OutputDeviceHelper.h"
#include "Misc/OutputDeviceRedirector.h"
#include "Misc/Parse.h"

#include <algorithm>
#include <cerrno>
#include <condition_variable>
#include <mutex>
#include <poll.h>
#include <string>
#include <thread>
#include <unistd.h>
#include <utility>

namespace
{
	/**
	 * Writes to standard output on its own thread, because a write blocks while nobody
	 * reads. If too much text waits, new text is dropped, and a note in the output says so.
	 */
	class FTerminalWriter
	{
	public:
		/** The writer stays until the process ends, when its thread may still wait for a reader. */
		static FTerminalWriter& Get()
		{
			// The object is never deleted. A plain static object would be destroyed at exit, while
			// the detached thread may still use its lock and its queue.
			static FTerminalWriter& Writer = *new FTerminalWriter();
			return Writer;
		}

		void Write(const FString& Text)
		{
			const FTCHARToUTF8 Bytes(*Text);
			const std::lock_guard Guard(Lock);
			// A text is dropped whole and never cut. The block that the thread is writing has
			// already left Waiting, so it does not count towards the limit.
			if (Waiting.size() + size_t(Bytes.Length()) > MaxWaiting)
			{
				++NumLeftOut;
				return;
			}
			if (NumLeftOut > 0)
			{
				Waiting.append("(").append(std::to_string(std::exchange(NumLeftOut, 0)));
				Waiting += " texts are left out here, because nobody has read them)\n";
			}
			Waiting.append(Bytes.Get(), size_t(Bytes.Length()));
			Changed.notify_all();
		}

		/** Waits until everything is written, or until nobody has read anything for a while. */
		void Flush()
		{
			std::unique_lock Guard(Lock);
			// Seen starts at -1, which NumWritten never is, so pending text gets at least one
			// wait. Each further round needs progress: if NumWritten stays the same for two
			// seconds, the loop ends and the rest is given up.
			for (int64 Seen = -1; (bIsWriting || !Waiting.empty()) && Seen != NumWritten;)
			{
				Seen = NumWritten;
				Changed.wait_for(Guard, MaxSilence, [&] { return NumWritten != Seen; });
			}
		}

	private:
		static constexpr size_t MaxWaiting = 4 * 1024 * 1024;
		static constexpr std::chrono::seconds MaxSilence{ 2 };

		FTerminalWriter()
		{
			std::thread([this] { Run(); }).detach();
		}

		void Run()
		{
			std::unique_lock Guard(Lock);
			while (true)
			{
				Changed.wait(Guard, [this] { return !Waiting.empty(); });
				const std::string Text = std::move(Waiting);
				// A string that was moved from has an unspecified value, so it must be cleared
				// before Write appends to it.
				Waiting.clear();
				// Waiting is empty from here on, so this flag is what tells Flush that text is
				// still on its way.
				bIsWriting = true;
				for (size_t Begin = 0; Begin < Text.size();)
				{
					Guard.unlock();
					pollfd Reader{ STDOUT_FILENO, POLLOUT, 0 };
					poll(&Reader, 1, -1);
					const ssize_t Num = write(STDOUT_FILENO, Text.data() + Begin, Text.size() - Begin);
					// This reads errno before the lock is taken, which could change it. After
					// EINTR or EAGAIN the same bytes are tried again; any other error gives up the
					// rest of this block.
					const bool bIsOver = Num < 0 && errno != EINTR && errno != EAGAIN;
					Guard.lock();
					Begin = bIsOver ? Text.size() : Begin + size_t(std::max<ssize_t>(Num, 0));
					++NumWritten;
				}
				bIsWriting = false;
				++NumWritten;
				Changed.notify_all();
			}
		}

		std::mutex Lock;
		std::condition_variable Changed;
		std::string Waiting;
		int32 NumLeftOut = 0;
		bool bIsWriting = false;
		int64 NumWritten = 0; // Increases whenever somebody has read something.
	};
}

FTerminal::FTerminal(ELogVerbosity::Type InLeastVerbosity)
	: LeastVerbosity(InLeastVerbosity)
	, bShowsWholeLog(FParse::Param(FCommandLine::Get(), TEXT("log")))
{
	GConfig->GetArray(TEXT("/Script/Engine.Launch"), TEXT("LogOnlyLines"), LogOnlyLines, GEngineIni);
	GConfig->GetArray(TEXT("/Script/Engine.Launch"), TEXT("LogOnlyWarnings"), LogOnlyWarnings, GEngineIni);
	// The device is added last, because Serialize may be called from then on, and it reads both
	// lists.
	GLog->AddOutputDevice(this);
}

FTerminal::~FTerminal()
{
	GLog->RemoveOutputDevice(this);
	FTerminalWriter::Get().Flush();
}

void FTerminal::ShowAnswerOf(TFunctionRef<void()> Command)
{
	// The guard restores the former value, so a command run within another one leaves the flag set
	// for the outer one.
	TGuardValue<bool> Running(bIsRunningCommand, true);
	Command();
}

void FTerminal::Print(const FString& Text)
{
	const FString Printable = FOutputDeviceHelper::MakePrintable(*Text, TEXT("\n"));
	FTerminalWriter::Get().Write(Printable.EndsWith(TEXT("\n")) ? Printable : Printable + TEXT("\n"));
}

bool FTerminal::IsLogOnly(const TCHAR* Text, ELogVerbosity::Type Verbosity) const
{
	const TArray<FString>& Parts = Verbosity == ELogVerbosity::Warning ? LogOnlyWarnings : LogOnlyLines;
	return Parts.ContainsByPredicate([Text](const FString& Part) { return FCString::Strstr(Text, *Part) != nullptr; });
}

// Smaller verbosity values are more severe, and the first branch that fits decides. A warning that
// is listed as log-only is thus not shown as a command's answer either.
void FTerminal::Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category)
{
	const auto PrintWithTime = [](const FString& Text)
	{ Print(FDateTime::Now().ToString(TEXT("%H:%M:%S  ")) + FOutputDeviceHelper::MakePrintable(*Text, TEXT("\n    "))); };
	if (Category == LogConsoleResponse.GetCategoryName())
	{
		Print(V);
	}
	else if (bShowsWholeLog)
	{
		Print(FOutputDeviceHelper::FormatLogLine(Verbosity, Category, V, true));
	}
	else if (Verbosity <= ELogVerbosity::Warning)
	{
		if (Verbosity < ELogVerbosity::Warning || !IsLogOnly(V, Verbosity))
		{
			PrintWithTime(FOutputDeviceHelper::FormatLogLine(Verbosity, Category, V, false));
		}
	}
	else if (IsInGameThread() && bIsRunningCommand && Verbosity <= ELogVerbosity::Log && !IsLogOnly(V, Verbosity))
	{
		Print(V);
	}
	else if (Verbosity <= LeastVerbosity && !IsLogOnly(V, Verbosity))
	{
		PrintWithTime(V);
	}
	if (Verbosity == ELogVerbosity::Fatal)
	{
		FTerminalWriter::Get().Flush(); // The process is about to die.
	}
}
