#pragma once

#include "Misc/OutputDevice.h"

/** Passes each line of the log to all output devices. Any thread may log, and a device receives one line at a time. */
class CORE_API FOutputDeviceRedirector final : public FOutputDevice
{
public:
	static FOutputDeviceRedirector* Get();

	/** Adds a device. Adding it again has no effect. */
	void AddOutputDevice(FOutputDevice* OutputDevice);
	void RemoveOutputDevice(FOutputDevice* OutputDevice);

	void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override;
	void Flush() override;
	void TearDown() override;

private:
	FOutputDeviceRedirector() = default;
};
