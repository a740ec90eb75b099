/*
 * Disturbs a running evening from outside: the server saves, restarts or travels, connections
 * break, the date jumps, the power goes. The incidents work on the shared Server, Players, Turns
 * and Ledger, and tell by their result whether they came about. Where the world is replaced, the
 * old one is noted or measured first, and afterwards AwaitPlayers lets up to 60 seconds pass until
 * everyone has a body again.
 */
#include "Character/KRCharacterPlayer.h"
#include "EngineUtils.h"
#include "Evening.h"
#include "GameFramework/PlayerState.h"
#include "KRGameMode.h"
#include "Player/KRPlayerController.h"
#include "Power/KRCircuitSubsystem.h"
#include "PowerGrid.h"
#include "SavedValues.h"

#include <algorithm>

// The rush stands here twice, so an even draw from the nine entries picks it twice as often as any
// other.
const std::vector<FIncident> FEvening::Incidents = {
	{ "The server saves.", &FEvening::SaveGame },
	{ "A player reconnects.", &FEvening::Reconnect },
	{ "The server restarts.", &FEvening::RestartServer },
	{ "The server travels.", &FEvening::Travel },
	{ "The season changes.", &FEvening::ChangeSeason },
	{ "The power fails.", &FEvening::OverloadCircuit },
	{ "The power returns.", &FEvening::RestorePower },
	{ "All do the same.", &FEvening::RushToOneThing },
	{ "All do the same.", &FEvening::RushToOneThing },
};

bool FEvening::SaveGame()
{
	Save(*Server);
	return true;
}

bool FEvening::Reconnect()
{
	// A copy, because pop_front destroys the player while his name is still needed to join again.
	const FString Name = Players.front().Name;
	CloseWorld(Players.front().World);
	Players.pop_front();
	Turns.erase(TCHAR_TO_UTF8(*Name));
	Advance(3.0); // If the server has not heard that he leaves, it takes him back once he has been silent for so long.
	Join(*Name);
	return true;
}

/** Parts of the paths of saved values that follow from others. */
static const FException DerivedValues[] = {
	{ TEXT(".mWireInstances"), TEXT("A wire finds its places anew from the sockets at its ends, and rounds.") },
	{ TEXT(".mCachedLength"), TEXT("A wire measures it anew.") },
};

/** Returns the saved values of all buildings that a load must not change. */
static FSavedValues GetLastingValues(UWorld* World)
{
	return GetValuesOfBuildings(World).FilterByPredicate([](const auto& Value) { return !IsExcepted(Value.Key, DerivedValues); });
}

bool FEvening::RestartServer()
{
	TArray<FString> Names;
	for (FPilotedPlayer& Player : Players)
	{
		Names.Add(Player.Name);
		CloseWorld(Player.World);
	}
	// With the clients gone, no deed of a player can fall between the two readings of the saved
	// values.
	Players.clear();
	Turns.clear();
	Advance(1.0);
	Save(*Server); // Some buildings note down only then what is saved of them.
	const FSavedValues Before = GetLastingValues(*Server);
	Server = &Restart(*Server);
	ValuesChangedByLoads += DescribeDifferences(Before, GetLastingValues(*Server));
	JoinAll(Names);
	return true;
}

// Searches on the server's side. FString compares without case, so names must differ in more than
// that. Null means either an unknown name or a controller without such a character.
AKRCharacterPlayer* FEvening::FindBody(const FString& Name) const
{
	for (FConstPlayerControllerIterator It = Server->Get()->GetPlayerControllerIterator(); It; ++It)
	{
		const AKRPlayerController* const Controller = Cast<AKRPlayerController>(It->Get());
		if (Controller && Controller->PlayerState && Controller->PlayerState->GetPlayerName() == Name)
		{
			return Cast<AKRCharacterPlayer>(Controller->GetControlledCharacter());
		}
	}
	return nullptr;
}

void FEvening::AwaitPlayers()
{
	const auto IsIn = [this](const FPilotedPlayer& Player)
	{
		const AKRPlayerController* const Controller = Cast<AKRPlayerController>(Player.World.GetPlayer());
		// Client and server may be ahead of each other, so both must know the body.
		return Controller && !Controller->IsRespawning() && Controller->GetControlledCharacter() && FindBody(Player.Name);
	};
	AdvanceUntil([&] { return std::ranges::all_of(Players, IsIn); }, 60.0);
	for (const FPilotedPlayer& Player : Players)
	{
		const AKRPlayerController* const Controller = Cast<AKRPlayerController>(Player.World.GetPlayer());
		// The first reason that applies is named. The last one also covers a player who has a body
		// on his own side while the server finds none.
		const char* const State = !Controller         ? "He has no controller."
			: Player.World->GetNetMode() != NM_Client ? "He is no longer connected."
			: Controller->IsRespawning()              ? "He waits for his body."
													  : "He has no body.";
		EXPECT_TRUE(IsIn(Player)) << TCHAR_TO_UTF8(*Player.Name) << " is not in the game. " << State << " " << TCHAR_TO_UTF8(*Player.World.GetError());
	}
}

void FEvening::JoinAll(const TArray<FString>& Names)
{
	for (const FString& Name : Names)
	{
		Players.emplace_back(OpenClient(*Server, TEXT("?Name=") + Name, FTestWorld::FOptions(), 0.0), Name, Transcript);
	}
	AwaitPlayers();
}

// OldWorld must be fetched before the travel is set off. It is only compared here, since it may be
// gone by now.
bool FEvening::AwaitNewWorld(const UWorld* OldWorld)
{
	const bool bHasWorld = AdvanceUntil([&] { return Server->Get() != OldWorld; }, 60.0);
	EXPECT_TRUE(bHasWorld) << "The server stays where it is.";
	SetLines(true); // Some players have heard nothing of the travel, and follow only now.
	AwaitPlayers();
	return bHasWorld;
}

bool FEvening::Travel()
{
	const UWorld* const OldWorld = Server->Get();
	OldWorld->GetAuthGameMode<AKRGameMode>()->RebootSession();
	return AwaitNewWorld(OldWorld);
}

bool FEvening::ChangeSeason()
{
	// The scheduled restart is overdue after so many days.
	const UWorld* const OldWorld = Server->Get();
	// The date has to move forward and change the season: from March it jumps to 10 December of
	// the same year, from December to 10 June of the next, because bIsWinter adds 1 to the year.
	const bool bIsWinter = FDateTime::Now().GetMonth() == 12;
	SetDate(FDateTime(FDateTime::Now().GetYear() + bIsWinter, bIsWinter ? 6 : 12, 10, 12));
	return AwaitNewWorld(OldWorld);
}

/** The heavy loads hang in the air, where no player reaches them. */
static constexpr double HeightOfLoads = 3000.0;

bool FEvening::OverloadCircuit()
{
	TArray<AKRBuildablePowerPole*> Masts;
	for (AKRBuildablePowerPole* const Mast : TActorRange<AKRBuildablePowerPole>(Server->Get()))
	{
		Masts.Add(Mast);
	}
	const AKRBuildablePowerPole* const Mast = PickOne(Masts);
	const AKRBuildablePowerPole* const Load = SpawnPowerLoad(*Server, Mast->GetActorLocation() + FVector(0, 0, HeightOfLoads), 1000.f);
	BookCost(*Load, 1);
	BookCost(*::Wire(Load, Mast), 1);
	return true;
}

// Sign is 1 for a building that appears without being paid for, and -1 when it vanishes without a
// refund, so that the two bookings cancel out.
void FEvening::BookCost(const AKRBuildable& Building, int32 Sign)
{
	TArray<FItemAmount> Costs;
	Building.Stat_Cost(Costs);
	for (const FItemAmount& Cost : Costs)
	{
		Ledger.BookGift(Cost.ItemClass, Sign * Cost.Amount);
	}
}

// Finds the loads by their height and not by remembered pointers, which a restart in between would
// have made useless. Fuses are reset even if no load is left, but the result is then false.
bool FEvening::RestorePower()
{
	bool bHasLoad = false;
	const auto Remove = [&](AKRBuildable& Building)
	{
		if (!Building.GetIsDismantled())
		{
			BookCost(Building, -1);
			Building.Destroy();
			bHasLoad = true;
		}
	};
	for (AKRBuildableWire* const Line : TActorRange<AKRBuildableWire>(Server->Get()))
	{
		const FVector* const Ends = Line->GetWireInstances()[0].Locations;
		// One high end is enough, as the other hangs on an ordinary mast: with ends at 700 and
		// 3700, the greater one counts.
		if (FMath::Max(Ends[0].Z, Ends[1].Z) > HeightOfLoads)
		{
			Remove(*Line);
		}
	}
	for (AKRBuildablePowerPole* const Mast : TActorRange<AKRBuildablePowerPole>(Server->Get()))
	{
		// Equality counts, for a mast at height 0 has its load at exactly 3000.
		if (Mast->GetActorLocation().Z >= HeightOfLoads)
		{
			Remove(*Mast);
		}
	}
	// The server needs a step to take the loads out of its circuits before the fuses are reset.
	Tick();
	for (const auto& [ID, Circuit] : AKRCircuitSubsystem::Get(Server->Get())->GetCircuits())
	{
		if (UKRPowerCircuit* const PowerCircuit = Cast<UKRPowerCircuit>(Circuit); PowerCircuit && PowerCircuit->IsFuseTriggered())
		{
			PowerCircuit->ResetFuse(nullptr);
		}
	}
	return bHasLoad;
}
