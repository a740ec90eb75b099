#pragma once

#include "Containers/UnrealString.h"
#include "Misc/CoreMiscDefines.h"

#include <atomic>

/** Information about the machine, the user and the program. */
struct CORE_API FPlatformMisc
{
	/** Ends the process. With bForce, it ends at once and without any clean-up, and otherwise after the current frame. */
	static void RequestExit(bool bForce);
	static void RequestExitWithStatus(bool bForce, uint8 ReturnCode);

	/** Returns the name of the program that was built. The game's module sets it when it is loaded. */
	static const TCHAR* GetUBTTargetName();
	static void SetUBTTargetName(const TCHAR* InTargetName);

	static FString GetEnvironmentVariable(const TCHAR* VariableName);
	static void SetEnvironmentVar(const TCHAR* VariableName, const TCHAR* Value);

	static void Prefetch(const void* Address, int32 Offset = 0) { __builtin_prefetch(static_cast<const uint8*>(Address) + Offset); }

	static FString GetCPUBrand();
	static FString GetPrimaryGPUBrand() { return FString(); }
	/** Returns an id that stays the same for this user on this machine. The switch "-LoginId=" replaces it, so that one user can play as several players. */
	static FString GetLoginId();
	/** Returns the hardware address of the first network card, or nothing without one. */
	static TArray<uint8> GetMacAddress();

	/** Returns the id itself, because the id of a platform user is the index of his input devices. */
	static int32 GetUserIndexForPlatformUser(FPlatformUserId UserId) { return UserId.GetInternalId(); }
	static FPlatformUserId GetPlatformUserForUserIndex(int32 LocalUserIndex) { return FPlatformUserId::CreateFromInternalId(LocalUserIndex); }
};
