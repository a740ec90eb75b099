/*
 * Runs a clock for each client that alternates between a pause and a trouble drawn from a table.
 * Tick counts the clock down, and when it runs out ends the current trouble or begins the next;
 * Line.Trouble is null during a pause. Conditions are set with the client's local port, while a
 * machine that stands still is a world whose ticking is switched off. Choices, lengths and seeds
 * come from one random stream, so they also depend on the order of the calls.
 */
#include "RoughLines.h"

#include "Engine/GameInstance.h"
#include "Engine/NetDriver.h"
#include "Net/NetSocketObserver.h"
#include "WorldFixture.h"

struct FLineTrouble
{
	const char* Name;
	double MinSeconds, MaxSeconds;
	FNetLineConditions Conditions;
	bool bMachineStandsStill = false;
	bool bPortChanges = false;
};

static const FLineTrouble Troubles[] = {
	{ "A burst of losses", 1.0, 3.0, { .Loss = 1.0 } },
	{ "A long silence", 10.0, 25.0, { .Loss = 1.0 } },
	{ "Nothing reaches him", 3.0, 25.0, { .Delay = 0.05, .Loss = 0.03, .bIsDeaf = true } },
	{ "Nothing that he sends arrives", 3.0, 25.0, { .Delay = 0.05, .Loss = 0.03, .bIsMute = true } },
	{ "A narrow line", 10.0, 20.0, { .Delay = 0.1, .Loss = 0.01, .BytesPerSecond = 4000.0 } },
	{ "Packets that overtake each other", 5.0, 15.0, { .Delay = 0.05, .Jitter = 0.4, .Loss = 0.1, .Duplicates = 0.2 } },
	{ "A machine that stands still", 1.0, 15.0, {}, true },
	{ "Another port", 0.0, 0.0, {}, false, true },
};

static int32 GetPort(const FTestWorld& Client) { return Client->GetNetDriver()->GetSocket()->GetLocalAddress().Port; }

/** Returns whether the player is in a server's world, and not on his way to one. */
static bool IsConnected(const FTestWorld& Client)
{
	return Client.Get() && Client->GetNetDriver() && Client->GetNetDriver()->GetSocket() && Client.GetPlayer();
}

void FRoughLines::SetConditions(const FTestWorld& Client, FNetLineConditions Conditions)
{
	Conditions.Port = GetPort(Client);
	Conditions.Seed = Random.RandRange(1, 1000000);
	NetSockets::SetLocalConditions(Conditions);
}

void FRoughLines::WakeUp(FLine& Line)
{
	if (UWorld* const World = Line.StandingWorld.Get())
	{
		World->bShouldTick = true;
	}
	Line.StandingWorld = nullptr;
}

void FRoughLines::SetAll(const FNetLineConditions& Conditions)
{
	Usual = Conditions;
	NetSockets::SetLocalConditions(Conditions);
	for (auto& [Game, Line] : Lines)
	{
		// Each world must wake before Lines is emptied, since nothing else here remembers which
		// ones stand still.
		WakeUp(Line);
	}
	Lines.Reset();
}

std::string FRoughLines::Tick(FTestWorld& Client, double Seconds)
{
	constexpr float MinPause = 5.f, MaxPause = 20.f;
	if (!IsConnected(Client))
	{
		return {};
	}
	// This must be asked before FindOrAdd adds the line. A new line waits 0 to 20 seconds, so
	// players who join together do not all get their first trouble at once.
	const bool bIsNew = !Lines.Contains(Client.GetGameInstance());
	FLine& Line = Lines.FindOrAdd(Client.GetGameInstance());
	Line.SecondsLeft = bIsNew ? Random.FRandRange(0.f, MaxPause) : Line.SecondsLeft - Seconds;
	if (Line.SecondsLeft > 0.0)
	{
		return {};
	}
	if (Line.Trouble)
	{
		const char* const Name = Line.Trouble->Name;
		WakeUp(Line);
		SetConditions(Client, Usual);
		Line = { .SecondsLeft = Random.FRandRange(MinPause, MaxPause) };
		return std::string(Name) + " has ended.";
	}
	Line.Trouble = &Troubles[Random.RandHelper(int32(std::size(Troubles)))];
	Line.SecondsLeft = Random.FRandRange(float(Line.Trouble->MinSeconds), float(Line.Trouble->MaxSeconds));
	if (Line.Trouble->bPortChanges)
	{
		// This trouble lasts 0 seconds, so the next Tick of a connected client ends it and sets
		// the usual conditions for the port that he has then.
		NetSockets::MoveLocal(GetPort(Client));
	}
	else if (Line.Trouble->bMachineStandsStill)
	{
		Client->bShouldTick = false;
		Line.StandingWorld = Client.Get();
	}
	else
	{
		SetConditions(Client, Line.Trouble->Conditions);
	}
	return std::string(Line.Trouble->Name) + " for " + std::to_string(int32(Line.SecondsLeft)) + " s.";
}

bool FRoughLines::IsStandingStill(const FTestWorld& Client) const
{
	const FLine* const Line = Lines.Find(Client.GetGameInstance());
	return Line && Line->StandingWorld.IsValid();
}
