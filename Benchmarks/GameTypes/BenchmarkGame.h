/*
 * Opens game instances and their worlds for the benchmarks, inside one engine that is started with
 * the first server game. A server opens a map, and a joining game is built from that server and
 * browses to the port of its world. Both kinds share CreateInstance and the destructor, which must
 * undo what CreateInstance did before the next game begins.
 */
#pragma once

#include "CoreGlobals.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "GenericPlatform/GenericPlatformFile.h"
#include "HAL/PlatformMisc.h"
#include "HAL/PlatformProcess.h"
#include "LaunchEngineLoop.h"
#include "Misc/Paths.h"
#include "Save/KRSaveSession.h"

#include <benchmark/benchmark.h>

/** A game of its own, in the engine that all benchmarks share. */
class FGame
{
public:
	explicit FGame(const TCHAR* URL)
	{
		/* A static local runs Start once per process. The joining constructor needs no such line,
		   since the server it takes has already started the engine. */
		[[maybe_unused]] static const bool bStarted = Start();
		CreateInstance(true);
		FURL Place(nullptr, URL, TRAVEL_Absolute);
		Place.AddOption(TEXT("skiponboarding"));
		Place.Port = 0;
		Place.Protocol = TEXT("local");
		FString Error;
		GEngine->Browse(*Instance->GetWorldContext(), Place, Error);
	}

	/** Begins to join a server of this process as a player. Joining takes some frames of the engine loop. */
	FGame(const FGame& Server, const TCHAR* LoginOptions)
	{
		CreateInstance(false);
		FString Error;
		Instance->CreateLocalPlayer(0, Error, false);
		const FString Address = FString::Printf(TEXT("local://127.0.0.1:%d/%s"), Server.GetWorld()->URL.Port, LoginOptions);
		GEngine->Browse(*Instance->GetWorldContext(), FURL(nullptr, *Address, TRAVEL_Absolute), Error);
	}

	~FGame()
	{
		/* A save still running in the background must finish before the world is ended. */
		UKRSaveSession::WaitForBackgroundSave();
		GEngine->EndWorld(*Instance->GetWorldContext());
		Instance->Shutdown();
		Instance->RemoveFromRoot();
		Instance->MarkAsGarbage();
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	}

	UWorld* GetWorld() const { return Instance->GetWorldContext()->World(); }

private:
	void CreateInstance(bool bIsDedicatedServer)
	{
		Instance = NewObject<UGameInstance>(GEngine, LoadClass<UGameInstance>(nullptr, TEXT("/Script/Tessellaris.KRGameInstance")));
		/* Instance is a plain pointer that the garbage collector does not see, so the root set
		   keeps the object alive until the destructor. */
		Instance->AddToRoot();
		Instance->InitializeAs(bIsDedicatedServer);
	}

	static bool Start()
	{
		GIsServer = true;
		GIsClient = false;
		const FString Folder = FString::Printf(TEXT("%sBenchmark-%u/"), FPlatformProcess::UserTempDir(), FPlatformProcess::GetCurrentProcessId());
		/* Set before PreInit, so that the engine starts with this folder. The process ID keeps
		   processes that run at once apart. */
		FPaths::SetProjectSavedDir(Folder);
		FPlatformMisc::SetEnvironmentVar(TEXT("XDG_CONFIG_HOME"), *(Folder + TEXT("Settings")));
		std::atexit([] { IPlatformFile::GetPlatformPhysical().DeleteDirectoryRecursively(*FPaths::ProjectSavedDir()); });
		return GEngineLoop.PreInit(TEXT("Benchmarks")) == 0 && GEngineLoop.InitEngine();
	}

	UGameInstance* Instance;
};
