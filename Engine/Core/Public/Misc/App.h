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

/** What the process is, and the time of its current frame. The host writes it, on the game thread. */
class CORE_API FApp
{
public:
	static const TCHAR* GetProjectName();
	static FString GetName() { return GetProjectName(); }

	static const TCHAR* GetBuildVersion();
	static FString GetBranchName();
	static EBuildConfiguration GetBuildConfiguration();

	/** Differs for every start of the process. */
	static FGuid GetInstanceId();
	static FGuid GetSessionId() { return GetInstanceId(); }

	static bool IsEngineInstalled() { return false; }
	/** Nobody answers questions here. */
	static bool IsUnattended() { return true; }
	static bool HasFocus() { return false; }
	/** The graphics interface by name; "Null" unless a test says otherwise. */
	static FString GetGraphicsRHI();
	static void SetGraphicsRHI(const FString& Name);

	// Seconds. The current frame's time stands still while the frame runs.
	static double GetCurrentTime() { return CurrentTime; }
	static double GetDeltaTime() { return DeltaTime; }

private:
	static double CurrentTime;
	static double LastTime;
	static double DeltaTime;
};
