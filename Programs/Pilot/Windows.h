#pragma once

#include "Commands.h"
#include "Player/KRPlayerController.h"
#include "WindowCalls.h"

// What the commands for windows share.

inline constexpr const TCHAR* NoAnswer = TEXT("The server has not done it.");
inline constexpr const TCHAR* NoCalls = TEXT("The server has not sent the remote calls of the windows.");

inline UWindowCalls* FindCalls(const FPilot& Pilot) { return Pilot.GetController().GetRemoteCallObjectOfClass<UWindowCalls>(); }

/** Returns the thing whose window is open if it is of this class, or null. */
template<class T> T* FindOpen(const FPilot& Pilot) { return FindCalls(Pilot) ? Cast<T>(FindCalls(Pilot)->GetUsedActor()) : nullptr; }

/** Returns no obstacle if the player can open his inventory. The first objectives keep it closed, and would miss what he does in it. */
inline FObstacle CheckInventoryWindow(const FPilot& Pilot)
{
	return Unless(!Pilot.GetController().GetDisabledInputGate().mInventory, TEXT("The inventory cannot be opened now."));
}

/** Returns no obstacle if the shards in a machine allow a clock speed or a yield, of which 1 is the usual one. */
inline FObstacle CheckShards(float Wanted, float Max)
{
	return Unless(Wanted <= Max + 0.001f, FString::Printf(TEXT("With the shards in it, the machine reaches %d %%."), FMath::RoundToInt32(Max * 100.f)));
}

/** Adds a step that waits until the open thing shows what was asked for. */
template<class T, class ConditionType> void ThenAwait(FPilot& Pilot, ConditionType Condition)
{
	Pilot.Then([&Pilot, Condition] { return Unless(FindOpen<T>(Pilot) && Condition(*FindOpen<T>(Pilot)), NoAnswer); });
}
