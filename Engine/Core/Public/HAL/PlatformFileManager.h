#pragma once

#include "GenericPlatform/GenericPlatformFile.h"

/** Holds the file system that the process works with. */
class CORE_API FPlatformFileManager
{
public:
	static FPlatformFileManager& Get();

	IPlatformFile& GetPlatformFile();
	/** Puts another file system in the place of the current one. The caller keeps both alive. */
	void SetPlatformFile(IPlatformFile& NewTopmostPlatformFile);

private:
	FPlatformFileManager() = default;
};
