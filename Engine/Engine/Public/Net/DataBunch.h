#pragma once

#include "UObject/CoreNet.h"

class UChannel;
class UNetConnection;

/** Why a channel is closed: tells the other end what becomes of the actor. */
enum class EChannelCloseReason : uint8
{
	Destroyed, // the actor is gone
	Relevancy, // the client no longer needs to know of it
	TearOff, // it lives on by itself there
	LevelUnloaded,
	ConnectionClosed,
	MAX
};

/** Bits that go out together on one channel. */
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
};

/** Bits as they came in on one channel. */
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
	int32 Sequence = 0; // of reliable ones, within the channel
	uint32 RequiredExports = 0; // how many paths must have been told before the bunch can be read
};
