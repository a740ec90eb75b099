#pragma once

#include <sched.h>

/**
 * Keeps each process whose tests include this header on one core, the one on which the system has started it. This is for small worlds that run for very many
 * frames: on a busy machine, the frames wait longer for workers on other cores than the work takes. It happens before the first worker starts.
 */
inline const bool IsOnOneCore = []
{
	cpu_set_t Core;
	CPU_ZERO(&Core);
	CPU_SET(sched_getcpu(), &Core);
	return sched_setaffinity(0, sizeof(Core), &Core) == 0;
}();
