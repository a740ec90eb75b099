#include "StopSignals.h"

#include <atomic>
#include <csignal>

namespace
{
	constexpr int Signals[] = { SIGINT, SIGTERM, SIGHUP };
	std::atomic<int> Received = 0;

	void OnSignal(int Signal)
	{
		Received = Signal;
		for (const int Each : Signals)
		{
			std::signal(Each, SIG_DFL);
		}
	}
}

void StopSignals::Catch()
{
	Received = 0;
	for (const int Signal : Signals)
	{
		if (std::signal(Signal, OnSignal) == SIG_IGN)
		{
			std::signal(Signal, SIG_IGN); // "nohup" wants it so
		}
	}
	std::signal(SIGPIPE, SIG_IGN); // whoever read the log or sat at the other end of a socket may go away
	std::signal(SIGTTIN, SIG_IGN); // in the background the terminal's input is not ours
	std::signal(SIGXFSZ, SIG_IGN); // A file above the size limit is a failed write, which is reported.
}

const char* StopSignals::GetReceived()
{
	switch (Received)
	{
	case 0: return nullptr;
	case SIGINT: return "SIGINT";
	case SIGTERM: return "SIGTERM";
	default: return "SIGHUP";
	}
}
