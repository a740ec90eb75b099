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
	/** Also tries again to open a file that could not be opened, so that the log goes on once a full disk has room. */
	void Flush() override;
	void TearDown() override;

private:
	void Open();

	const FString WantedFilename;
	const bool bMakesBackup;
	FString Filename;
	std::FILE* File = nullptr;
};
