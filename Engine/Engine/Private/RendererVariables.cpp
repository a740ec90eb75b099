#include "HAL/IConsoleManager.h"

// The renderer's console variables that the game reads. Nothing is rendered here, so they only keep their values.

static TAutoConsoleVariable<int32> CVarDistanceFieldShadowing(
	TEXT("r.DistanceFieldShadowing"), 1, TEXT("Whether shadows may be computed from distance fields."));

static TAutoConsoleVariable<int32> CVarAllowDiffuseIndirect(
	TEXT("r.Lumen.DiffuseIndirect.Allow"), 1, TEXT("Whether diffuse indirect lighting may be computed while the game runs."));
