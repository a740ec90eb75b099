#pragma once

#include "UObject/CoreNet.h"

class UChannel;
class UNetConnection;

/** Why a channel is closed. The reason tells the other end what to do with the actor. */
enum class EChannelCloseReason : uint8
{
	Destroyed, // The actor was destroyed.
	Relevancy, // The actor is no longer relevant to the client.
	TearOff, // The client's copy lives on by itself.
	LevelUnloaded,
	ConnectionClosed,
	MAX
};

/** Data that is sent as one message on one channel. */
class ENGINE_API FOutBunch : public FNetBitWriter
{
public:
	explicit FOutBunch(UChannel* InChannel, bool bInClose = false);
	explicit FOutBunch(UPackageMap* InPackageMap, int64 InMaxBits = 1024)
		: FNetBitWriter(InPackageMap, InMaxBits)
	{}

	UChannel* Channel = nullptr;
	bool bOpen = false;
	bool bClose = false;
	bool bReliable = false;
	EChannelCloseReason CloseReason = EChannelCloseReason::Destroyed;
	int32 After = 0; // The number of the last reliable bunch that the other end must read before this one, also if this one is unreliable.
};

/** Data that has arrived as one message on one channel. */
class ENGINE_API FInBunch : public FNetBitReader
{
public:
	explicit FInBunch(UNetConnection* InConnection, const uint8* Src = nullptr, int64 CountBits = 0);

	UNetConnection* Connection;
	int32 ChIndex = 0;
	bool bOpen = false;
	bool bClose = false;
	bool bReliable = false;
	bool bPartialInitial = false;
	bool bPartialFinal = false;
	EChannelCloseReason CloseReason = EChannelCloseReason::Destroyed;
	int32 Sequence = INDEX_NONE; // The number of a reliable bunch within its channel, or that of the one for which an unreliable bunch waits.
	uint32 RequiredExports = 0; // How many object paths must have been received before the bunch can be read.
};
