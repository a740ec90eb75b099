#pragma once

#include "EngineLogs.h"
#include "Net/NetSocket.h"

/** What both ends agree on, and what a peer may ask of our memory. */
namespace NetLimits
{
	constexpr int32 MaxHeaderBytes = 80;
	constexpr int32 MaxPayloadBytes = INetSocket::MaxDatagram - MaxHeaderBytes - 16; // the seal's tag comes behind
	constexpr int64 MaxPartBits = (MaxPayloadBytes - 32) * 8; // of a bunch; its header takes the rest
	constexpr int64 MaxBunchBytes = 4 * 1024 * 1024;
	constexpr int64 MaxPartsBeforeOthers = 8; // What a channel has to send beyond these shares the line with the other channels.
	constexpr int64 MaxClientTextBytes = 64 * 1024; // of each text in a server call; signs and to-do lists are the longest that players write

	constexpr int32 SequenceRange = 1024; // of reliable bunches in a channel; half of it may be on the way

	constexpr int32 MaxChannels = 1024 * 1024;

	constexpr int64 MaxHeldBytes = 8 * 1024 * 1024; // of messages that came too early or in parts, for each client
	constexpr int64 MaxHeldBytesOfLogin = 256 * 1024; // the same for a client that has not joined yet
	constexpr int64 MaxQueuedBytes = 64 * 1024 * 1024; // of reliable messages that a peer has not taken in
	constexpr int32 MaxPendingConnections = 64; // whose login is not through
	constexpr int32 MaxClientPaths = 64 * 1024; // that one client may tell
}

/** The first byte of a datagram. */
enum class ENetDatagram : uint8
{
	Hello = 1, // a client asks for a cookie
	Cookie,
	Response, // and shows it
	Accepted,
	Packet,
	SealedPacket,
	Goodbye,
	SealedGoodbye,
};
