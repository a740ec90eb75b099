#pragma once

#include "Containers/UnrealString.h"
#include "Misc/CoreMiscDefines.h"

#include <atomic>

/** What the machine is and can do. */
struct CORE_API FPlatformMisc
{
	/** Forced: at once, without any clean-up. Otherwise after the current frame. */
	static void RequestExit(bool bForce);
	static void RequestExitWithStatus(bool bForce, uint8 ReturnCode);

	/** Name of what was built. The game's module says it while it is loaded. */
	static const TCHAR* GetUBTTargetName();
	static void SetUBTTargetName(const TCHAR* InTargetName);

	static FString GetEnvironmentVariable(const TCHAR* VariableName);
	static void SetEnvironmentVar(const TCHAR* VariableName, const TCHAR* Value);

	static void Prefetch(const void* Address, int32 Offset = 0) { __builtin_prefetch(static_cast<const uint8*>(Address) + Offset); }

	static FString GetCPUBrand();
	static FString GetPrimaryGPUBrand() { return FString(); }
	/** Stays the same for a user of this machine. The switch "-LoginId=" replaces it, so that one user can play several players. */
	static FString GetLoginId();
	/** Returns the hardware address of the first network card, or nothing without one. */
	static TArray<uint8> GetMacAddress();

	/** Here, the id of a platform user is the index of his input devices. */
	static int32 GetUserIndexForPlatformUser(FPlatformUserId UserId) { return UserId.GetInternalId(); }
	static FPlatformUserId GetPlatformUserForUserIndex(int32 LocalUserIndex) { return FPlatformUserId::CreateFromInternalId(LocalUserIndex); }
};
