#pragma once

#include "UObject/ObjectMacros.h"
#include "SceneUtils.generated.h"

/** The values of the console variable r.AntiAliasingMethod. */
UENUM()
enum EAntiAliasingMethod : int
{
	AAM_None,
	AAM_FXAA,
	AAM_TemporalAA,
	AAM_MSAA,
	AAM_TSR
};
