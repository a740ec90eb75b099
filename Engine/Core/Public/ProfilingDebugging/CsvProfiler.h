#pragma once

#include "CoreTypes.h"

/** Adds up the time that the game thread spends in one scope of the code, for all worlds together. */
class CORE_API FCsvTimingStat
{
public:
	explicit FCsvTimingStat(const char* InName);
	~FCsvTimingStat();

	/** Returns the seconds spent so far in the scopes of this name. */
	static double GetTotalSeconds(const char* Name);

	class CORE_API FScope
	{
	public:
		explicit FScope(FCsvTimingStat& InStat);
		~FScope();

	private:
		FCsvTimingStat& Stat;
		double StartTime;
	};

private:
	const char* Name;
	double Seconds = 0.0;
};

/**
 * Measures the rest of the scope, which must run on the game thread. Measuring reads the clock twice, which is too slow for a
 * scope that runs for each of many items.
 */
#define CSV_SCOPED_TIMING_STAT_GLOBAL(StatName) \
	static FCsvTimingStat CsvStat_##StatName(#StatName); \
	const FCsvTimingStat::FScope CsvScope_##StatName(CsvStat_##StatName)
