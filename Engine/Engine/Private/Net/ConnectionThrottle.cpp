/*
 * Counts new connections by host until the next garbage collection, and refuses some or all of
 * them when there are too many. It also keeps what departed clients have spent and hands it to the
 * next connection of the same host. Tick has to run regularly, because it alone resets the counts.
 */
#include "ConnectionThrottle.h"

#include "Engine/Engine.h"
#include "EngineLogs.h"
#include "HAL/PlatformTime.h"
#include "UObject/GarbageCollection.h"

bool FConnectionThrottle::Admit(const FNetAddress& Address)
{
	const FNetAddress Host = Address.GetHost();
	// Below 1024 connections each host is admitted. From there on a host that already has 16 is
	// refused, and at 4096 everyone is. A refused attempt is not counted.
	if (NumConnections >= MaxConnections || (NumConnections >= FloodConnections && ConnectionsByHost.FindRef(Host) >= MaxConnectionsOfHostInFlood))
	{
		return false;
	}
	++ConnectionsByHost.FindOrAdd(Host, 0);
	++NumConnections;
	return true;
}

void FConnectionThrottle::Tick(double Now)
{
	// Any collection resets the counts, also one that was not requested here.
	if (SeenCollections != GetNumGarbageCollections())
	{
		SeenCollections = GetNumGarbageCollections();
		ConnectionsByHost.Reset();
		NumConnections = 0;
	}
	if (NumConnections >= FloodConnections && Now >= NextCollectionTime && GEngine)
	{
		NextCollectionTime = Now + MinCollectionInterval;
		GEngine->ForceGarbageCollection();
	}
	if (Now >= LogIntervalEnd)
	{
		UE_CLOG(NumLogLines > MaxLogLines, LogNet, Warning, TEXT("%lld lines about clients that never joined were left out"), NumLogLines - MaxLogLines);
		NumLogLines = 0;
		LogIntervalEnd = Now + LogInterval;
	}
}

bool FConnectionThrottle::FSpentAllowances::IsWorthKeeping(double Now) const
{
	constexpr double LogLinesOfUsualVisit = 100.0;
	// One log line is forgiven per second: 400 lines count as 150 after 250 seconds and are kept,
	// but not after 300.
	return !Calls.IsUntouched(Now) || Log.NumSpent - (FPlatformTime::Seconds() - Log.Time) > LogLinesOfUsualVisit;
}

void FConnectionThrottle::KeepAllowances(const FCallAllowance& Calls, const FClientLogAllowance& Log, int32 NameBytes, double Now)
{
	FSpentAllowances& Spent = SpentAllowances.AddDefaulted_GetRef();
	Spent.Calls.InheritFrom(Calls);
	Spent.Log = Log;
	if (NameBytes > 0)
	{
		int32& NameBytesOfHost = NameBytesByHost.FindOrAdd(Calls.Host, 0);
		// The larger value suffices, because a returning client starts with the old sum.
		NameBytesOfHost = FMath::Max(NameBytesOfHost, NameBytes);
	}
	SpentAllowances.RemoveAll([Now](const FSpentAllowances& Each) { return !Each.IsWorthKeeping(Now); });
}

void FConnectionThrottle::RestoreAllowances(const FNetAddress& Address, FCallAllowance& Calls, FClientLogAllowance& Log, int32& NameBytes)
{
	Calls.Host = Address.GetHost();
	NameBytes = NameBytesByHost.FindRef(Calls.Host);
	const int32 Index = SpentAllowances.IndexOfByPredicate([&Calls](const FSpentAllowances& Each) { return Each.Calls.Host == Calls.Host; });
	if (Index != INDEX_NONE)
	{
		Calls.InheritFrom(SpentAllowances[Index].Calls);
		Log = SpentAllowances[Index].Log;
		// Removed so that only one connection inherits this debt.
		SpentAllowances.RemoveAt(Index);
	}
}

bool FConnectionThrottle::TakeLogLine() { return ++NumLogLines <= MaxLogLines; }
