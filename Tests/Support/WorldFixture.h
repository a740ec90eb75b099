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

/** One game in the test's process: an instance, and the world that it is in at the time. */
class FTestWorld
{
public:
	/** How a game is opened. Without a class the one that the configuration names. */
	struct FOptions
	{
		ENetMode NetMode = NM_DedicatedServer;
		UClass* GameInstanceClass = nullptr;
		/** Takes players over UDP, on a port that is free, and not over a line inside the process. */
		bool bOverUdp = false;
		/** Whether OpenClient waits until the player stands in the world, or only until he has his controller. */
		bool bWaitForBody = true;
	};

	FTestWorld(const FString& URL, const FOptions& Options);
	~FTestWorld();
	FTestWorld(const FTestWorld&) = delete;
	FTestWorld& operator=(const FTestWorld&) = delete;

	/** The reason why the map could not be opened, or nothing. */
	const FString& GetError() const { return Error; }
	UGameInstance* GetGameInstance() const { return GameInstance; }
	FWorldContext& GetContext() const;
	UWorld* Get() const;
	UWorld* operator->() const { return Get(); }
	operator UWorld*() const { return Get(); }

	/** The player at this world's own machine. */
	APlayerController* GetPlayer() const;
	/** Lets a player in, with URL options like "?Name=Ada"; the name is also his identity. Null if he is turned away; GetError tells why. */
	APlayerController* Join(const FString& LoginOptions = FString(), const FString& AccountId = FString());
	/** His connection is gone. */
	void Leave(APlayerController* Controller);
	/** Runs a console command in this world and returns what it answered. */
	FString Exec(const TCHAR* Command);

private:
	UGameInstance* GameInstance = nullptr;
	FString Error;
};

/**
 * Plays in worlds: any number of them side by side, with given time, a calendar and a seed that a test may set. What the test
 * changes through the functions below is put back at its end; its worlds are ended.
 */
class FWorldFixture : public testing::Test
{
public:
	static constexpr float DefaultStep = 1.f / 30.f;

	FWorldFixture();
	virtual ~FWorldFixture() override;

	/** Opens a map as a game of its own. It has begun play on return, as far as its game mode lets it. */
	FTestWorld& OpenWorld(const FString& URL = TEXT("/Tests/Maps/Empty"), const FTestWorld::FOptions& Options = FTestWorld::FOptions());
	/**
	 * Opens a world as a client of another one, with URL options like "?Name=Ada". Its player stands in the world on return, or
	 * the time has run out. NetSockets::SetLocalConditions makes the line a bad one.
	 */
	FTestWorld& OpenClient(
		FTestWorld& Server, const FString& LoginOptions = FString(), const FTestWorld::FOptions& Options = FTestWorld::FOptions(), double MaxSeconds = 30.0);
	void CloseWorld(FTestWorld& World);

	/** One frame of all worlds. */
	void Tick(float DeltaSeconds = DefaultStep);
	/** Frames until the time has passed; the last one is as short as it has to be. */
	void Advance(double Seconds, float Step = DefaultStep);
	/** Frames until the condition holds, with all background work done between them. @return false when the time ran out. */
	bool AdvanceUntil(TFunctionRef<bool()> Condition, double MaxSeconds = 60.0, float Step = DefaultStep);

	/** Sets the calendar; it moves on with the frames. */
	void SetDate(const FDateTime& UtcNow);
	void SetSeed(int32 Seed);
	/** Lets the first player of a world get the configured start items. Without this, all players start with nothing. */
	void EnableStartItems();
	/** Lets the first player of a new world land in the pod. Without this, every game is opened with "?skiponboarding". */
	void EnableOnboarding() { bSkipOnboarding = false; }

	/** A default object to be changed by this test. */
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
