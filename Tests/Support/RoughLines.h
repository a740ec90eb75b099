#pragma once

#include "Containers/Map.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "UObject/ObjectKey.h"
#include "UObject/WeakObjectPtr.h"

#include <string>

class FTestWorld;
class UWorld;

/**
 * Spoils the lines of players in ways that a steady share of lost packets does not show. Each player has his own troubles, one after the other: silences, a line
 * that is dead in one direction, a narrow one, packets that overtake each other, a machine that stands still, and a router that gives him another port.
 */
class FRoughLines
{
public:
	explicit FRoughLines(int32 Seed)
		: Random(Seed)
	{}

	/** Gives all lines these conditions, and ends the troubles. */
	void SetAll(const FNetLineConditions& Conditions);
	/** Lets time pass. Returns a line of text if the player's trouble has begun or ended, or nothing. */
	std::string Tick(FTestWorld& Client, double Seconds);
	/** Returns whether the player's machine stands still, so that he cannot do anything either. */
	bool IsStandingStill(const FTestWorld& Client) const;

private:
	struct FLine
	{
		const struct FLineTrouble* Trouble = nullptr;
		double SecondsLeft = 0.0;
		/** The world that does not tick because the machine stands still. */
		TWeakObjectPtr<UWorld> StandingWorld;
	};

	static void WakeUp(FLine& Line);
	void SetConditions(const FTestWorld& Client, FNetLineConditions Conditions);

	FRandomStream Random;
	FNetLineConditions Usual;
	TMap<FObjectKey, FLine> Lines; // by the game instance of the client
};
