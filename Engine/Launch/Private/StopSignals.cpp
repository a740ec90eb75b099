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
			std::signal(Signal, SIG_IGN); // the program was started with "nohup", which ignores this signal
		}
	}
	std::signal(SIGPIPE, SIG_IGN); // a write to a closed pipe or socket must fail, and not end the process
	std::signal(SIGTTIN, SIG_IGN); // a background process that reads from the terminal must get an error, and not be stopped
	std::signal(SIGXFSZ, SIG_IGN); // A write above the limit for the size of files must fail, and not end the process.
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
