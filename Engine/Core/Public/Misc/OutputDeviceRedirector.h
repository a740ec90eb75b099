#pragma once

#include "Misc/OutputDevice.h"

/** Hands every line of the log to all output devices. Lines may come from any thread; the devices see one at a time. */
class CORE_API FOutputDeviceRedirector final : public FOutputDevice
{
public:
	static FOutputDeviceRedirector* Get();

	/** A device that is added twice gets each line once. */
	void AddOutputDevice(FOutputDevice* OutputDevice);
	void RemoveOutputDevice(FOutputDevice* OutputDevice);

	void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override;
	void Flush() override;
	void TearDown() override;

private:
	FOutputDeviceRedirector() = default;
};
