#pragma once

#include "Misc/OutputDevice.h"

#include <cstdio>

/**
 * Writes the log into a file. The log of the last run is kept beside it, with its time in the name. If
 * another process is still writing to the file, this one uses the name with "_2" or the next free number.
 */
class CORE_API FOutputDeviceFile : public FOutputDevice
{
public:
	explicit FOutputDeviceFile(const TCHAR* InFilename, bool bDisableBackup = false);
	~FOutputDeviceFile() override;

	const FString& GetFilename() const { return Filename; }
	bool IsOpened() const { return File != nullptr; }

	void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override;
	void Flush() override;
	void TearDown() override;

private:
	FString Filename;
	std::FILE* File = nullptr;
};
