/*
 * Adds up the time spent in scopes. Stats enter themselves in a shared list, where their totals
 * are found by name.
 */
#include "ProfilingDebugging/CsvProfiler.h"

#include "HAL/PlatformTime.h"

#include <cstring>
#include <vector>

static std::vector<const FCsvTimingStat*>& GetCsvTimingStats()
{
	// Created at the first call, so stats that are static objects can register whatever the order
	// in which files are initialized.
	static std::vector<const FCsvTimingStat*> Stats;
	return Stats;
}

FCsvTimingStat::FCsvTimingStat(const char* InName)
	: Name(InName)
{
	GetCsvTimingStats().push_back(this);
}

FCsvTimingStat::~FCsvTimingStat() { std::erase(GetCsvTimingStats(), this); }

double FCsvTimingStat::GetTotalSeconds(const char* Name)
{
	double Total = 0.0;
	for (const FCsvTimingStat* const Stat : GetCsvTimingStats())
	{
		// Several stats may have the same name, and their times are added together.
		Total += std::strcmp(Stat->Name, Name) == 0 ? Stat->Seconds : 0.0;
	}
	return Total;
}

FCsvTimingStat::FScope::FScope(FCsvTimingStat& InStat)
	: Stat(InStat)
	, StartTime(FPlatformTime::Seconds())
{}

FCsvTimingStat::FScope::~FScope() { Stat.Seconds += FPlatformTime::Seconds() - StartTime; }
