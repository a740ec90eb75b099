/*
 * Supplies the time through a replaceable source. Callers go through ITimeSource::Get, which
 * returns the source that was set, or the machine's clocks if there is none. Local time is the UTC
 * time of that source plus its offset at that moment.
 */
#include "HAL/PlatformTime.h"

#include "Misc/DateTime.h"

#include <ctime>

namespace
{
	constexpr int64 TicksPerSecond = 10'000'000;
	// 719162 days lie between the zero of the tick count and the start of 1970; a tick is 100
	// nanoseconds.
	constexpr int64 UnixEpochTicks = 719162ll * 24 * 3600 * TicksPerSecond;

	class FMachineTimeSource final : public ITimeSource
	{
	public:
		double GetSeconds() override
		{
			// The monotonic clock does not jump when the system time is changed, so differences
			// between two readings remain usable.
			const timespec Now = Read(CLOCK_MONOTONIC);
			return double(Now.tv_sec) + double(Now.tv_nsec) * 1e-9;
		}

		int64 GetUtcTicks() override
		{
			const timespec Now = Read(CLOCK_REALTIME);
			return UnixEpochTicks + int64(Now.tv_sec) * TicksPerSecond + Now.tv_nsec / 100;
		}

		int64 GetLocalOffsetTicks(int64 UtcTicks) override
		{
			const std::time_t Moment = std::time_t((UtcTicks - UnixEpochTicks) / TicksPerSecond);
			tm Local = {};
			localtime_r(&Moment, &Local);
			// The offset belongs to the given moment, so daylight saving is included: one hour
			// east of UTC gives 3600 * 10,000,000 ticks.
			return int64(Local.tm_gmtoff) * TicksPerSecond;
		}

	private:
		static timespec Read(clockid_t Clock)
		{
			timespec Now = {};
			clock_gettime(Clock, &Now);
			return Now;
		}
	};

	// Constant initialisation makes this null before any static constructor runs, so the time can
	// already be read there.
	constinit std::atomic<ITimeSource*> CurrentSource = nullptr;
}

ITimeSource& ITimeSource::GetMachine()
{
	static FMachineTimeSource& Machine = *new FMachineTimeSource();
	return Machine;
}

ITimeSource& ITimeSource::Get()
{
	ITimeSource* Source = CurrentSource.load(std::memory_order_acquire);
	return Source ? *Source : GetMachine();
}

// Only the pointer is stored, so the source must outlive its use. Null brings back the machine's
// clocks.
void ITimeSource::Set(ITimeSource* Source) { CurrentSource.store(Source, std::memory_order_release); }

int64 FPlatformTime::LocalTicks()
{
	ITimeSource& Source = ITimeSource::Get();
	// Read once, so that the offset is looked up for the same moment to which it is added.
	const int64 Utc = Source.GetUtcTicks();
	return Utc + Source.GetLocalOffsetTicks(Utc);
}
