#pragma once

#include "Containers/UnrealString.h"

/** Functions for the process, its folders, and shared libraries. */
struct CORE_API FPlatformProcess
{
	static void Sleep(float Seconds);
	static void YieldThread();

	static uint32 GetCurrentProcessId();
	static const TCHAR* ComputerName();
	static const TCHAR* UserName(bool bOnlyAlphaNumeric = true);

	/** Returns the folder of the program, with a slash at its end. */
	static const TCHAR* BaseDir();
	static const TCHAR* ExecutablePath();
	static const TCHAR* ExecutableName(bool bRemoveExtension = true);
	static const TCHAR* UserDir();
	/** The folder in which programs keep what belongs to the user. Empty if the user has no home folder that can be written, as in some system services. */
	static const TCHAR* UserSettingsDir();
	static const TCHAR* UserTempDir();
	static const TCHAR* GetModulePrefix() { return TEXT("lib"); }
	static const TCHAR* GetModuleExtension() { return TEXT("so"); }

	/** Loads a library. Returns null and logs the reason if that fails. */
	static void* GetDllHandle(const TCHAR* Filename);
	static void FreeDllHandle(void* DllHandle);
	/** Returns whether a library is still mapped into the process. Asks the operating system. */
	static bool IsLibraryMapped(const TCHAR* Filename);
};
