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
	static void SetProjectName(const TCHAR* Name);
	static bool HasProjectName() { return *GetProjectName() != 0; }
	static FString GetName() { return GetProjectName(); }

	static const TCHAR* GetBuildVersion();
	static FString GetBranchName();
	static EBuildConfiguration GetBuildConfiguration();

	/** Differs for every start of the process. */
	static FGuid GetInstanceId();
	static FGuid GetSessionId() { return GetInstanceId(); }

	static bool IsGame() { return true; }
	static bool IsInstalled() { return false; }
	static bool IsEngineInstalled() { return false; }
	static bool IsStandalone() { return true; }
	/** Nobody answers questions here. */
	static bool IsUnattended() { return true; }
	static bool HasFocus() { return false; }
	static bool CanEverRender() { return false; }
	static bool CanEverRenderAudio() { return false; }
	static bool ShouldUseNullRHI() { return true; }
	/** The graphics interface by name; "Null" unless a test says otherwise. */
	static FString GetGraphicsRHI();
	static void SetGraphicsRHI(const FString& Name);

	// Seconds. The current frame's time stands still while the frame runs.
	static double GetCurrentTime() { return CurrentTime; }
	static void SetCurrentTime(double Seconds) { CurrentTime = Seconds; }
	static double GetLastTime() { return LastTime; }
	static void UpdateLastTime() { LastTime = CurrentTime; }
	static double GetDeltaTime() { return DeltaTime; }
	static void SetDeltaTime(double Seconds) { DeltaTime = Seconds; }
	static double GetIdleTime() { return IdleTime; }
	static void SetIdleTime(double Seconds) { IdleTime = Seconds; }
	static bool UseFixedTimeStep() { return bUseFixedTimeStep; }
	static void SetUseFixedTimeStep(bool bValue) { bUseFixedTimeStep = bValue; }
	static double GetFixedDeltaTime() { return FixedDeltaTime; }
	static void SetFixedDeltaTime(double Seconds) { FixedDeltaTime = Seconds; }

private:
	static double CurrentTime;
	static double LastTime;
	static double DeltaTime;
	static double IdleTime;
	static double FixedDeltaTime;
	static bool bUseFixedTimeStep;
};
