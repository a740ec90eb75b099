#include "StopSignals.h"

#include <atomic>
#include <csignal>
#include <ctime>

namespace
{
	constexpr int Signals[] = { SIGINT, SIGTERM, SIGHUP };
	std::atomic<int> Received = 0;
	/** When the last signal arrived that counted, in milliseconds. */
	std::atomic<int64> TimeOfLast = 0;

	int64 GetMilliseconds()
	{
		timespec Time = {};
		clock_gettime(CLOCK_MONOTONIC, &Time);
		return int64(Time.tv_sec) * 1000 + Time.tv_nsec / 1000000;
	}

	void OnSignal(int Signal)
	{
		// A terminal that closes, "timeout" and some service managers send their one signal twice. A shell that takes its time to end lets the second
		// SIGHUP come much later.
		constexpr int64 MillisecondsOfEcho = 500;
		const int64 Now = GetMilliseconds();
		if (Now - TimeOfLast < MillisecondsOfEcho || (Signal == SIGHUP && Received != 0))
		{
			return;
		}
		TimeOfLast = Now;
		if (Received.exchange(Signal) != 0)
		{
			std::signal(Signal, SIG_DFL);
			std::raise(Signal); // Ends the process when this function returns.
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
