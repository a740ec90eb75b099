#pragma once

#include "Containers/Map.h"
#include "Logging/ClientLogScope.h"
#include "Net/CallAllowance.h"
#include "Net/NetSocket.h"

/**
 * Limits what unknown clients can cost a server by connecting again and again.
 *
 * A closed connection is an object, whose memory only a garbage collection frees. When there are many, the throttle requests a collection, but
 * not so often that a flood could stall the game. Until it has run, the hosts with the most connections must wait, and others can still connect.
 */
class FConnectionThrottle
{
public:
	/** Counts a new connection from the address. Returns false if it must not be made now; the client tries again by itself. */
	bool Admit(const FNetAddress& Address);
	/** Asks the engine for a garbage collection if one is due, and reports the log lines that were left out. */
	void Tick(double Now);
	/** Remembers what a client had spent when its connection ended. */
	void KeepAllowances(const FCallAllowance& Calls, const FClientLogAllowance& Log, int32 NameBytes, double Now);
	/** Charges a new connection with what an earlier one from the same host has spent, so that a client gains nothing by coming back. */
	void RestoreAllowances(const FNetAddress& Address, FCallAllowance& Calls, FClientLogAllowance& Log, int32& NameBytes);
	/** Returns whether one more line about a client that has not joined may be logged. */
	bool TakeLogLine();

private:
	struct FSpentAllowances
	{
		FCallAllowance Calls;
		FClientLogAllowance Log;

		bool IsWorthKeeping(double Now) const;
	};

	static constexpr int32 FloodConnections = 1024; // the number of new connections since the last collection that counts as a flood
	static constexpr int32 MaxConnections = 4096;
	static constexpr int32 MaxConnectionsOfHostInFlood = 16;
	static constexpr double MinCollectionInterval = 10.0;
	static constexpr int32 MaxLogLines = 300; // Each player who joins takes one, also if all come at the same time.
	static constexpr double LogInterval = 60.0;

	TMap<FNetAddress, int32> ConnectionsByHost;
	int32 NumConnections = 0;
	uint32 SeenCollections = 0;
	double NextCollectionTime = 0.0;
	TArray<FSpentAllowances> SpentAllowances;
	TMap<FNetAddress, int32> NameBytesByHost; // Names are never freed, so this debt does not shrink with time.

	int64 NumLogLines = 0;
	double LogIntervalEnd = 0.0;
};
