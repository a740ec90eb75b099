#include "HAL/ProcessorQuota.h"

#include "Math/NumericLimits.h"

#include <algorithm>
#include <fstream>
#include <string>

/** Returns the quota of one control group in cores. */
static double ReadProcessorQuota(const std::filesystem::path& Group)
{
	// Both numbers are in microseconds. Where there is no quota, the newer file has the word "max", and the older one -1.
	double Quota = -1, Period = 0;
	std::ifstream Both(Group / "cpu.max");
	if (!(Both >> Quota >> Period))
	{
		Quota = -1;
		std::ifstream(Group / "cpu.cfs_quota_us") >> Quota;
		std::ifstream(Group / "cpu.cfs_period_us") >> Period;
	}
	return Quota > 0 && Period > 0 ? Quota / Period : MAX_flt;
}

double FindProcessorQuota(const std::filesystem::path& Root)
{
	double Least = MAX_flt;
	std::ifstream Groups(Root / "proc/self/cgroup");
	for (std::string Line; std::getline(Groups, Line);)
	{
		// Such as "0::/system.slice/game.service", or "4:cpu,cpuacct:/docker/1f2e" on an older system.
		const size_t Controllers = Line.find(':') + 1, Path = Line.find(":/") + 2;
		if (Controllers == 0 || Path < Controllers + 2)
		{
			continue;
		}
		const std::string Names = "," + Line.substr(Controllers, Path - 2 - Controllers) + ",";
		std::filesystem::path Mount = Root / "sys/fs/cgroup";
		if (Names != ",,")
		{
			if (Names.find(",cpu,") == std::string::npos)
			{
				continue;
			}
			Mount /= "cpu";
		}
		// The quota of a group also holds for those in it. A container may see its own group at the top, whatever the path says.
		std::filesystem::path Group = Mount / Line.substr(Path);
		for (Least = std::min(Least, ReadProcessorQuota(Group)); Group != Mount; Least = std::min(Least, ReadProcessorQuota(Group)))
		{
			Group = Group.parent_path();
		}
	}
	return Least;
}
