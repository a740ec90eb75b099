#pragma once

#include "AkAudioDevice.h"
#include "Async/TaskGraphInterfaces.h"
#include "Buildings.h"
#include "Containers/StringConv.h"
#include "Pilot.h"

#include <list>

/** A client whose player is played by a pilot. */
struct FPilotedPlayer
{
	FPilotedPlayer(FTestWorld& InWorld, const FString& InName, TArray<FString>& Transcript)
		: World(InWorld)
		, Name(InName)
		, Pilot(*InWorld.GetGameInstance(), [this, &Transcript](const FString& Text) { Transcript.Add(Name + TEXT(": ") + Text); })
	{}

	FTestWorld& World;
	FString Name;
	FPilot Pilot;
};

/** Lets clients of a server on the start map play lines of commands. They have sound, as the client program does. */
class FPlayFixture : public FBuildingFixture
{
public:
	/** The options of the address under which most command files are played: all tiers are unlocked, and building is free. */
	static constexpr const TCHAR* FreeBuilding = TEXT(
		"?startloc=Meadow?advancedGameSettings=KR.GameRules.StartingTier=DgAAAAQAAAAFAAAA,KR.PlayerRules.NoBuildCost=AgAAAAQAAAABAAAA,");

	FPlayFixture() { FAkAudioDevice::SetDevice(&Sound); }
	virtual ~FPlayFixture() override { FAkAudioDevice::SetDevice(nullptr); }

	FPilotedPlayer& Join(const TCHAR* Name) { return Players.emplace_back(OpenClient(*Server, FString(TEXT("?Name=")) + Name), Name, Transcript); }

	/** Gives all players the same lines, and lets frames pass until all are through with them or one has failed. */
	testing::AssertionResult Play(const TArray<FString>& Lines, float Step = DefaultStep)
	{
		for (FPilotedPlayer& Player : Players)
		{
			for (const FString& Line : Lines)
			{
				Player.Pilot.Type(Line);
			}
		}
		for (bool bIsBusy = true; bIsBusy;)
		{
			Tick(Step);
			FTaskGraphInterface::Get().WaitUntilWorkersAreIdle(); // A pilot's patience ends by the clock of the test.
			OnFrame();
			bIsBusy = false;
			for (FPilotedPlayer& Player : Players)
			{
				const int32 NumFailuresBefore = Player.Pilot.GetNumFailures();
				Player.Pilot.Tick(Step);
				if (Player.Pilot.GetNumFailures() != NumFailuresBefore)
				{
					return testing::AssertionFailure() << TCHAR_TO_UTF8(*GetEndOfTranscript());
				}
				bIsBusy = bIsBusy || !Player.Pilot.IsIdle();
			}
		}
		return testing::AssertionSuccess();
	}

	/** Like Play, for lines that may fail. */
	void TryToPlay(const TArray<FString>& Lines, float Step = DefaultStep) { static_cast<void>(Play(Lines, Step)); }

	FTestWorld* Server = nullptr;
	std::list<FPilotedPlayer> Players;
	/** What the pilots have printed, each line with its player's name. */
	TArray<FString> Transcript;

protected:
	virtual void OnFrame() {}

private:
	FAkAudioDevice Sound;

	FString GetEndOfTranscript() const
	{
		constexpr int32 NumLines = 40;
		FString Text;
		for (int32 Index = FMath::Max(Transcript.Num() - NumLines, 0); Index < Transcript.Num(); ++Index)
		{
			Text += TEXT("\n") + Transcript[Index];
		}
		return Text;
	}
};
