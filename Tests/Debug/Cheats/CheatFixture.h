#pragma once

#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Containers/StringConv.h"
#include "CountActors.h"
#include "Debug/KRCheatManager.h"
#include "Engine/GameInstance.h"
#include "FindActor.h"
#include "GameFramework/PlayerState.h"
#include "KRGameState.h"
#include "Player/KRPlayerController.h"
#include "StateOf.h"

/** Plays with cheats, on a server and with players who type them at their own machines. */
class FCheatFixture : public FBuildingFixture
{
public:
	/** Lets a player join, who looks at the ground in front of him. */
	FTestWorld& Join(FTestWorld& Server, const TCHAR* Name)
	{
		FTestWorld& Client = OpenClient(Server, FString(TEXT("?Name=")) + Name);
		Client.GetPlayer()->SetControlRotation(FRotator(-30.0, 0.0, 0.0));
		Advance(0.5);
		return Client;
	}

	/** Lets a player join who has been given a cheat manager. */
	FTestWorld& JoinWithCheats(FTestWorld& Server, const TCHAR* Name)
	{
		FTestWorld& Client = Join(Server, Name);
		ControllerOf(Server, Name)->AddCheats(true);
		EXPECT_TRUE(AdvanceUntil([&] { return GetCheats(Client) != nullptr; }));
		return Client;
	}

	/** Types a line at the player's machine, and lets the server answer. Returns what the console printed. */
	FString Type(const FTestWorld& Client, const FString& Line)
	{
		const FString Output = Client.GetPlayer()->ConsoleCommand(Line);
		Advance(0.4);
		return Output;
	}

	static UKRCheatManager* GetCheats(const FTestWorld& Client) { return CastChecked<AKRPlayerController>(Client.GetPlayer())->GetReplicatedCheatManager(); }

	/** Returns the controller of a player as the server has it. */
	static AKRPlayerController* ControllerOf(UWorld* Server, const TCHAR* Name) { return StateOf(Server, Name)->GetOwningController(); }
	static AKRCharacterPlayer* BodyOf(UWorld* Server, const TCHAR* Name) { return CastChecked<AKRCharacterPlayer>(ControllerOf(Server, Name)->GetPawn()); }
};
