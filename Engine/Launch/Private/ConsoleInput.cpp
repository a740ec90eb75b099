#include "ConsoleInput.h"

#include "Containers/StringConv.h"
#include "CoreGlobals.h"

#include <cerrno>
#include <poll.h>
#include <unistd.h>

TArray<FString> FConsoleInput::ReadLines()
{
	TArray<FString> Lines;
	pollfd Input{ STDIN_FILENO, POLLIN, 0 };
	// The number of reads is limited, so that endless input does not stop the game.
	constexpr int32 MaxReadsPerCall = 4;
	for (int32 NumReads = 0; NumReads < MaxReadsPerCall && bIsOpen && poll(&Input, 1, 0) > 0; ++NumReads)
	{
		char Buffer[4096];
		const ssize_t NumRead = read(STDIN_FILENO, Buffer, sizeof(Buffer));
		if (NumRead < 0)
		{
			bIsOpen = errno == EINTR || errno == EAGAIN || errno == EIO; // EIO is reported while the process is in the background
			break;
		}
		if (NumRead == 0)
		{
			// The input has ended, and the process goes on without it. At a terminal, that is only Ctrl-D, and more can follow.
			bIsOpen = isatty(STDIN_FILENO);
			Pending += Pending.empty() ? "" : "\n";
		}
		Pending.append(Buffer, static_cast<size_t>(NumRead));

		size_t Begin = 0;
		for (size_t End; (End = Pending.find('\n', Begin)) != std::string::npos; Begin = End + 1)
		{
			if (!bIsSkipping)
			{
				Lines.Add(FString(UTF8_TO_TCHAR(Pending.substr(Begin, End - Begin).c_str())).TrimStartAndEnd());
			}
			bIsSkipping = false;
		}
		Pending.erase(0, Begin);
		if (Pending.size() > MaxLineLength)
		{
			UE_CLOG(!bIsSkipping, LogConsoleResponse, Warning, TEXT("The line is too long for a command"));
			bIsSkipping = true;
			Pending.clear();
		}
	}
	return Lines;
}
