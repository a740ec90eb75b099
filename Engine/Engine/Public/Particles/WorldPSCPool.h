#pragma once

#include "CoreMinimal.h"

/** Whether a particle component comes from a pool, and who returns it there. The stand-in has no pool: a released component is destroyed. */
enum class EPSCPoolMethod : uint8
{
	None,
	AutoRelease,
	ManualRelease,
};
