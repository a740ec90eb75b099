#pragma once

#include "EngineLogs.h"
#include "Net/NetSocket.h"

/** The limits of the protocol. Both ends must use the same ones. Some of them protect the memory of this process from the other end. */
namespace NetLimits
{
	constexpr int32 MaxHeaderBytes = 144;
	constexpr int32 MaxPayloadBytes = INetSocket::MaxDatagram - MaxHeaderBytes - 16; // leaves 16 bytes for the authentication tag
	constexpr int64 MaxPartBits = (MaxPayloadBytes - 32) * 8; // the size of a part of a bunch, without its header
	constexpr int64 MaxBunchBytes = 4 * 1024 * 1024;
	constexpr int64 MaxPartsBeforeOthers = 8; // A channel with more parts than this to send uses the bulk queue.
	constexpr int64 MaxClientTextBytes = 64 * 1024; // the size of a text in a server call; signs and to-do lists are the longest that players write

	constexpr int32 SequenceRange = 1024; // the range of the numbers of reliable bunches; at most half of it may be unacknowledged

	constexpr int32 MaxChannels = 1024 * 1024;

	constexpr int64 MaxHeldBytes = 8 * 1024 * 1024; // the size of the incomplete and early messages that a server keeps for each client
	constexpr int64 MaxHeldBytesOfLogin = 256 * 1024; // the same limit for a client that has not joined yet
	constexpr int64 MaxQueuedBytes = 64 * 1024 * 1024; // the size of the reliable messages that the other end has not acknowledged
	constexpr int32 MaxPendingConnections = 256; // The number of clients that are joining. After a restart, all players load the map at the same time.
	constexpr int32 MaxClientPaths = 64 * 1024; // the number of object paths that one client may send
}

/** The first byte of a datagram. */
enum class ENetDatagram : uint8
{
	UnknownSession, // no connection of the server belongs to the proof that a client has sent
	Hello, // a client asks for a cookie
	Cookie,
	Response, // the client returns the cookie
	Accepted,
	Packet,
	SealedPacket,
	Goodbye,
	SealedGoodbye,
};
