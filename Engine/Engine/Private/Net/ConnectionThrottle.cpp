#include "ConnectionThrottle.h"

#include "Engine/Engine.h"
#include "EngineLogs.h"
#include "UObject/GarbageCollection.h"

static FNetAddress GetHost(FNetAddress Address)
{
	Address.Port = 0;
	return Address;
}

bool FConnectionThrottle::Admit(const FNetAddress& Address)
{
	const FNetAddress Host = GetHost(Address);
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

void FConnectionThrottle::KeepAllowance(const FNetAddress& Address, const FCallAllowance& Allowance, double Now)
{
	AllowancesByHost.RemoveAll([Now](const TPair<FNetAddress, FCallAllowance>& Entry) { return Entry.Value.IsUntouched(Now); });
	if (!Allowance.IsUntouched(Now))
	{
		AllowancesByHost.AddDefaulted_GetRef().Key = GetHost(Address);
		AllowancesByHost.Last().Value.InheritFrom(Allowance);
	}
}

void FConnectionThrottle::RestoreAllowance(const FNetAddress& Address, FCallAllowance& Allowance)
{
	const FNetAddress Host = GetHost(Address);
	const int32 Index = AllowancesByHost.IndexOfByPredicate([&Host](const TPair<FNetAddress, FCallAllowance>& Entry) { return Entry.Key == Host; });
	if (Index != INDEX_NONE)
	{
		Allowance.InheritFrom(AllowancesByHost[Index].Value);
		AllowancesByHost.RemoveAt(Index);
	}
}

bool FConnectionThrottle::TakeLogLine() { return ++NumLogLines <= MaxLogLines; }
