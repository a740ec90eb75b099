/*
 * Names thread priorities and supplies an affinity mask with all 64 bits set.
 */
#pragma once

#include "CoreTypes.h"

enum EThreadPriority
{
	TPri_Normal,
	TPri_AboveNormal,
	TPri_BelowNormal,
	TPri_Highest,
	TPri_Lowest,
	TPri_SlightlyBelowNormal,
	TPri_TimeCritical,
	TPri_Num,
};

struct FPlatformAffinity
{
	static uint64 GetNoAffinityMask() { return ~uint64(0); }
};
