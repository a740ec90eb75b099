#include "LaunchEngineLoop.h"

#include "AkAudioDevice.h"
#include "Async/TaskGraphInterfaces.h"
#include "Async/WorkersAwake.h"
#include "Containers/Ticker.h"
#include "CoreGlobals.h"
#include "Engine/GameEngine.h"
#include "Framework/Application/SlateApplication.h"
#include "HAL/IConsoleManager.h"
#include "HAL/PlatformProcess.h"
#include "HAL/PlatformTime.h"
#include "Logging/LogSuppressionInterface.h"
#include "Misc/CommandLine.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/CoreDelegates.h"
#include "Misc/QueuedThreadPool.h"
#include "Modules/ModuleManager.h"
#include "UObject/SoftObjectPath.h"

#include <atomic>

DEFINE_LOG_CATEGORY_STATIC(LogLaunch, Log, All);

static TAutoConsoleVariable<float> CVarTickRate(
	TEXT("t.TickRate"), 0.f, TEXT("Frames in a second. 0 leaves it to the net driver and the engine's configuration."));

FEngineLoop GEngineLoop;

/** The audio device of a process that is a client and not a server. */
static FAkAudioDevice ClientAudioDevice;

int32 FEngineLoop::PreInit(const TCHAR* CmdLine)
{
	FCommandLine::Set(CmdLine);
	// Each run needs different random numbers, because the names of new sessions consist of them.
	FMath::RandInit(static_cast<int32>(FPlatformTime::Cycles()));
	FMath::SRandInit(static_cast<int32>(FPlatformTime::Cycles()));
	GThreadPool->Create(4);
	FConfigCacheIni::InitializeConfigSystem();
	FLogSuppressionInterface::Get().ProcessConfigAndCommandLine();
	FConfigCacheIni::LoadConsoleVariablesFromINI();
	if (GIsClient && !GIsServer)
	{
		FSlateApplication::Create();
		FAkAudioDevice::SetDevice(&ClientAudioDevice);
	}

	// The configuration names the game's library and all other modules to load.
	TArray<FString> ModuleNames;
	GConfig->GetArray(TEXT("/Script/Engine.Launch"), TEXT("Modules"), ModuleNames, GEngineIni);
	for (const FString& ModuleName : ModuleNames)
	{
		EModuleLoadResult Result = EModuleLoadResult::Success;
		if (!FModuleManager::Get().LoadModuleWithFailureReason(FName(*ModuleName), Result))
		{
			UE_LOG(LogLaunch, Error, TEXT("The module %s cannot be loaded"), *ModuleName);
			return 1;
		}
		LoadedModules.Add(FName(*ModuleName));
	}
	return 0;
}

bool FEngineLoop::InitEngine()
{
	FCoreDelegates::OnInit.Broadcast();
	FString ClassName;
	GConfig->GetString(TEXT("/Script/Engine.Engine"), TEXT("GameEngine"), ClassName, GEngineIni);
	UClass* Class = ClassName.IsEmpty() ? UGameEngine::StaticClass() : StaticLoadClass(UGameEngine::StaticClass(), nullptr, *ClassName);
	if (!Class)
	{
		UE_LOG(LogLaunch, Error, TEXT("The configuration names the engine class '%s', which does not exist"), *ClassName);
		return false;
	}
	GEngine = NewObject<UEngine>(reinterpret_cast<UObject*>(GetTransientPackage()), Class);
	GEngine->AddToRoot();
	GEngine->Init(this);
	FCoreDelegates::OnPostEngineInit.Broadcast();
	GIsRunning = true;
	LastTickTime = FPlatformTime::Seconds();
	return true;
}

int32 FEngineLoop::Init()
{
	if (!InitEngine())
	{
		return 1;
	}
	IConsoleManager::Get().CallAllConsoleVariableSinks(); // The first world needs the console variables from the command line.
	GEngine->Start();
	FCoreDelegates::OnFEngineLoopInitComplete.Broadcast();
	LastTickTime = FPlatformTime::Seconds();
	return IsEngineExitRequested() ? 1 : 0;
}

void FEngineLoop::Tick()
{
	const float GivenTickRate = CVarTickRate.GetValueOnGameThread();
	const float MaxTickRate = GivenTickRate > 0.f ? GivenTickRate : GEngine->GetMaxTickRate(static_cast<float>(FPlatformTime::Seconds() - LastTickTime));
	if (MaxTickRate > 0.f)
	{
		// Sleeps a second at most, however slow the tick rate is, because the console, signals and players are only handled between two frames.
		const double Wait = LastTickTime + FMath::Min(1.0 / MaxTickRate, 1.0) - FPlatformTime::Seconds();
		if (Wait > 0.0)
		{
			FPlatformProcess::Sleep(static_cast<float>(Wait));
		}
	}
	const double Now = FPlatformTime::Seconds();
	// After a very long frame, the game runs slower for a moment instead of jumping ahead.
	const float Delta = static_cast<float>(FMath::Clamp(Now - LastTickTime, 0.0005, 0.4));
	LastTickTime = Now;
	ProcessFrame(Delta);
}

void FEngineLoop::Tick(float DeltaSeconds)
{
	LastTickTime = FPlatformTime::Seconds();
	ProcessFrame(DeltaSeconds);
}

void FEngineLoop::ProcessFrame(float DeltaSeconds)
{
	const FWorkersAwake Workers;
	std::atomic_ref(GFrameCounter).fetch_add(1, std::memory_order_relaxed); // atomic, because any thread may log, and each log line reads the counter
	++GFrameNumber;
	FCoreDelegates::OnBeginFrame.Broadcast();
	IConsoleManager::Get().CallAllConsoleVariableSinks();
	FTaskGraphInterface::Get().ProcessThreadUntilIdle(ENamedThreads::GameThread);
	FTSTicker::GetCoreTicker().Tick(DeltaSeconds);
	GEngine->Tick(DeltaSeconds, false);
	FCoreDelegates::OnEndFrame.Broadcast();
}

void FEngineLoop::Exit()
{
	GIsRunning = false;
	IConsoleManager::Get().CallAllConsoleVariableSinks(); // Applies the console variables that were changed in the last frame.
	FCoreDelegates::OnPreExit.Broadcast();
	if (GEngine)
	{
		FCoreDelegates::OnEnginePreExit.Broadcast();
		GEngine->PreExit();
	}
	// Worker threads finish their work first, because it may need the modules.
	GThreadPool->Destroy();
	FTaskGraphInterface::Get().WaitUntilWorkersAreIdle();
	FTaskGraphInterface::Get().ProcessThreadUntilIdle(ENamedThreads::GameThread);
	if (GEngine)
	{
		GEngine->RemoveFromRoot();
		GEngine = nullptr;
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	}
	FCoreDelegates::OnExit.Broadcast();
	// These two hold objects that belong to the modules.
	FSlateApplication::Shutdown();
	FAkAudioDevice::SetDevice(nullptr);
	for (int32 Index = LoadedModules.Num() - 1; Index >= 0; --Index)
	{
		FModuleManager::Get().UnloadModule(LoadedModules[Index], true);
	}
	LoadedModules.Empty();
}
