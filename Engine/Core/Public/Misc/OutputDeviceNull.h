#pragma once

#include "Misc/OutputDevice.h"

/** Takes lines and forgets them. */
class FOutputDeviceNull : public FOutputDevice
{
public:
	void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override {}
};
