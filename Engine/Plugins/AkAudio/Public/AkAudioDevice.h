#pragma once

#include "CoreMinimal.h"

/** The audio engine. A process without sound has none: Get gives null. */
class AKAUDIO_API FAkAudioDevice
{
public:
	static FAkAudioDevice* Get() { return Device; }
	/** For processes that play, and tests of them. */
	static void SetDevice(FAkAudioDevice* InDevice) { Device = InDevice; }

	void StopAllSounds(bool bInShouldStopUISounds = false) { ++NumStops; }
	int32 GetNumStops() const { return NumStops; }

private:
	static FAkAudioDevice* Device;

	int32 NumStops = 0;
};
