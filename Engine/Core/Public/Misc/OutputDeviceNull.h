/*
 * Drops log lines for callers that must pass a device.
 */
#pragma once

#include "Misc/OutputDevice.h"

/** Ignores all lines. */
class FOutputDeviceNull : public FOutputDevice
{
public:
	void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override {}
};
