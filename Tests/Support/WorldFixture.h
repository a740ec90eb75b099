#pragma once

#include "CoreMinimal.h"
#include "Engine/Engine.h"
#include "Engine/World.h"
#include "GameFramework/OnlineReplStructs.h"
#include "LaunchEngineLoop.h"
#include "LogLines.h"
#include "Misc/DateTime.h"

#include <gtest/gtest.h>
#include <memory>
#include <vector>

class APlayerController;
class FProperty;
class UGameInstance;

/** A game in the process of the test: a game instance with its current world. Servers and clients alike are such games. */
class FTestWorld
{
public:
	/** How a game is opened. */
	struct FOptions
	{
		ENetMode NetMode = NM_DedicatedServer;
		/** If it is null, the game instance has the class that the configuration names. */
		UClass* GameInstanceClass = nullptr;
		/** Whether server and clients are connected by UDP, or by lines inside the process. Both sides need the same value. */
		bool bOverUdp = false;
		/** Whether OpenClient waits until the player has a body, or only until he has a controller. */
		bool bWaitForBody = true;
	};

	FTestWorld(const FString& URL, const FOptions& Options);
	~FTestWorld();
	FTestWorld(const FTestWorld&) = delete;
	FTestWorld& operator=(const FTestWorld&) = delete;

	/** Returns why the map could not be opened or the last player could not join. Returns an empty text if nothing has failed. */
	const FString& GetError() const { return Error; }
	UGameInstance* GetGameInstance() const { return GameInstance; }
	FWorldContext& GetContext() const;
	/** Returns the current world, which changes when the game travels. It is null if there is none. */
	UWorld* Get() const;
	UWorld* operator->() const { return Get(); }
	operator UWorld*() const { return Get(); }

	/** Returns the controller of the player at this machine: of the client's player, or of a host. It is null if there is none. */
	APlayerController* GetPlayer() const;
	/**
	 * On a server, lets a player join who has no client, and returns his controller. The options are those of a URL, such as "?Name=Ada"; a player who joins
	 * again by the same name gets his body back. Returns null if the server refuses him, and GetError then tells why.
	 */
	APlayerController* Join(const FString& LoginOptions = FString(), const FString& AccountId = FString());
	/** Removes a player from the server as if his connection were lost. */
	void Leave(APlayerController* Controller);
	/** Runs a console command in this world, and returns its answer. */
	FString Exec(const TCHAR* Command);

private:
	UGameInstance* GameInstance = nullptr;
	FString Error;
};

/**
 * The base of all tests that play in a world. A test may open several worlds, such as a server and its clients. They all share one time, which passes only when
 * the test calls Tick, Advance or AdvanceUntil. At the end of the test, the fixture closes the worlds, and restores what was changed by its functions.
 */
class FWorldFixture : public testing::Test
{
public:
	static constexpr float DefaultStep = 1.f / 30.f;

	FWorldFixture();
	virtual ~FWorldFixture() override;

	/** Opens a map as a new game, by default as a dedicated server. Unless its game mode delays that, the world has begun play on return. */
	FTestWorld& OpenWorld(const FString& URL = TEXT("/Tests/Maps/Empty"), const FTestWorld::FOptions& Options = FTestWorld::FOptions());
	/**
	 * Opens a game that joins a server as a client, with URL options such as "?Name=Ada". Returns when its player has a body, when the server has refused him, or
	 * when the time is up. NetSockets::SetLocalConditions sets how long packets take and how many are lost.
	 */
	FTestWorld& OpenClient(
		FTestWorld& Server, const FString& LoginOptions = FString(), const FTestWorld::FOptions& Options = FTestWorld::FOptions(), double MaxSeconds = 30.0);
	void CloseWorld(FTestWorld& World);

	/** Runs one frame of all worlds. */
	void Tick(float DeltaSeconds = DefaultStep);
	/** Runs frames until the time has passed. */
	void Advance(double Seconds, float Step = DefaultStep);
	/** Runs frames until the condition holds, and lets the background tasks end after each. Returns false if the time is up before that. */
	bool AdvanceUntil(TFunctionRef<bool()> Condition, double MaxSeconds = 60.0, float Step = DefaultStep);

	/** Sets the date and time of day, which then advance with the frames. */
	void SetDate(const FDateTime& UtcNow);
	/** Seeds the random numbers that the game draws. Without this, their seed is 1. */
	void SetSeed(int32 Seed);
	/** Gives the first player of a new world the start items of the configuration. Without this, all players start with nothing. */
	void EnableStartItems();
	/** Lets the first player of a new world land in the starting pod. Without this, every game is opened with "?skiponboarding". */
	void EnableOnboarding() { bSkipOnboarding = false; }

	/** Returns the default object of a class, whose properties the test may change. */
	template<class T> T* ChangeDefaults(UClass* Class = T::StaticClass())
	{
		T* Defaults = GetMutableDefault<T>(Class);
		RememberValues(Defaults);
		return Defaults;
	}
	void SetConsoleVariable(const TCHAR* Name, const TCHAR* Value);
	void SetConfig(const TCHAR* Section, const TCHAR* Key, const TCHAR* Value, const FString& Filename);

private:
	struct FRememberedValues
	{
		UObject* Object;
		std::vector<std::pair<const FProperty*, void*>> Values;
	};
	struct FRememberedConfig
	{
		FString Section, Key, Filename;
		FString Value;
		bool bExisted;
	};

	void RememberValues(UObject* Object);

	std::vector<std::unique_ptr<FTestWorld>> Worlds;
	std::vector<FRememberedValues> RememberedValues;
	std::vector<FRememberedConfig> RememberedConfig;
	TMap<FString, FString> ConsoleVariables;
	bool bSkipOnboarding = true;
};
