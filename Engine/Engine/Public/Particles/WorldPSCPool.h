#pragma once

#include "CoreMinimal.h"

/** Whether a particle component comes from a pool, and who hands it back. Nothing is really pooled: a released component is destroyed. */
enum class EPSCPoolMethod : uint8
{
	None,
	AutoRelease,
	ManualRelease,
};
