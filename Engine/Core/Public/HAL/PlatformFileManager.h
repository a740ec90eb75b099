#pragma once

#include "GenericPlatform/GenericPlatformFile.h"

/** Holds the file system that the process uses. */
class CORE_API FPlatformFileManager
{
public:
	static FPlatformFileManager& Get();

	IPlatformFile& GetPlatformFile();
	/** Replaces the current file system. The caller keeps both alive. */
	void SetPlatformFile(IPlatformFile& NewTopmostPlatformFile);

private:
	FPlatformFileManager() = default;
};
