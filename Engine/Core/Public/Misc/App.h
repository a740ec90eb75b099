#pragma once

#include "Containers/UnrealString.h"
#include "Misc/Guid.h"

enum class EBuildConfiguration : uint8
{
	Unknown,
	Debug,
	DebugGame,
	Development,
	Shipping,
	Test
};

CORE_API const TCHAR* LexToString(EBuildConfiguration Configuration);

/** Information about the process, and the time of its current frame. The host program sets it on the game thread. */
class CORE_API FApp
{
public:
	static const TCHAR* GetProjectName();
	static FString GetName() { return GetProjectName(); }

	static const TCHAR* GetBuildVersion();
	static FString GetBranchName();
	static EBuildConfiguration GetBuildConfiguration();

	/** Returns an id that is new each time the process starts. */
	static FGuid GetInstanceId();
	static FGuid GetSessionId() { return GetInstanceId(); }

	static bool IsEngineInstalled() { return false; }
	/** Returns true, because nobody is there to answer questions. */
	static bool IsUnattended() { return true; }
	static bool HasFocus() { return false; }
	/** Returns the name of the graphics interface. It is "Null", unless a test has set another. */
	static FString GetGraphicsRHI();
	static void SetGraphicsRHI(const FString& Name);

	// Returns the time of the current frame in seconds. It does not change during the frame.
	static double GetCurrentTime() { return CurrentTime; }
	static double GetDeltaTime() { return DeltaTime; }

private:
	static double CurrentTime;
	static double LastTime;
	static double DeltaTime;
};
