#pragma once

#include "CoreMinimal.h"

/** Names one playback of a camera animation. */
struct FCameraAnimationHandle
{
	bool IsValid() const { return InstanceSerial != 0; }
	bool operator==(const FCameraAnimationHandle&) const = default;

	uint32 InstanceSerial = 0;
};
