#include "ConnectionThrottle.h"

#include "Engine/Engine.h"
#include "EngineLogs.h"
#include "UObject/GarbageCollection.h"

bool FConnectionThrottle::Admit(const FNetAddress& Address)
{
	FNetAddress Host = Address;
	Host.Port = 0;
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

bool FConnectionThrottle::TakeLogLine() { return ++NumLogLines <= MaxLogLines; }
