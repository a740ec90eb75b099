#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"
#include "Templates/UniquePtr.h"

/** The address and port of a datagram's sender or receiver. IPv4 addresses are stored in their IPv6 form. */
struct ENGINE_API FNetAddress
{
	uint8 Bytes[16] = {};
	uint16 Port = 0;

	// How datagrams get there. This is no part of the address: two addresses that differ only here are equal. The system chooses what is 0.
	uint8 Source[16] = {}; // The address of this machine from which to send. A client that has called it listens to no other.
	uint32 Zone = 0; // The number of the network card. A link-local IPv6 address may exist in the network of each card.

	/** Returns the addresses of a host, IPv4 and IPv6 in turn. There are none if its name is unknown. */
	static TArray<FNetAddress> Resolve(const FString& Host, int32 Port);
	FString ToString(bool bAppendPort = true) const;
	/** Returns the address without what its owner may choose at will, to recognise him by: without the port, and in IPv6 without the half after the network. */
	FNetAddress GetHost() const;

	bool operator==(const FNetAddress& Other) const { return Port == Other.Port && FMemory::Memcmp(Bytes, Other.Bytes, sizeof(Bytes)) == 0; }
	friend uint32 GetTypeHash(const FNetAddress& Address)
	{
		uint32 Hash = Address.Port;
		for (const uint8 Byte : Address.Bytes)
		{
			Hash = Hash * 31 + Byte;
		}
		return Hash;
	}
};

/** Sends and receives datagrams: each arrives whole or not at all, perhaps late, perhaps twice. */
class INetSocket
{
public:
	static constexpr int32 MaxDatagram = 1200; // Small enough to pass any network without fragmentation.

	virtual ~INetSocket() = default;
	virtual FNetAddress GetLocalAddress() const = 0;
	virtual void SendTo(const FNetAddress& Address, const uint8* Data, int32 Num) = 0;
	/** Receives the next datagram and returns its size, or -1 if there is none. Never blocks. */
	virtual int32 ReceiveFrom(FNetAddress& OutAddress, uint8* Data, int32 MaxNum) = 0;
	/** Sets the time of the owner's world, by which an in-process socket simulates delays. */
	virtual void SetTime(double Seconds) {}
};

/** The network faults that in-process sockets simulate. The same seed gives the same faults. */
struct FNetLineConditions
{
	double Delay = 0.0; // seconds, one way
	double Jitter = 0.0; // seconds added at random; later datagrams may overtake earlier ones
	double Loss = 0.0; // share of datagrams that never arrive
	double Duplicates = 0.0; // share that arrives twice
	double Damage = 0.0; // The share that arrives truncated or with changed bits.
	double BytesPerSecond = 0.0; // How much passes in each direction; 0 for any amount. What would have to wait for more than a second is lost.
	int32 Port = 0; // The port whose incoming and outgoing datagrams are affected; 0 for all. With the port of a server, all its clients share one line.
	bool bIsDeaf = false; // Nothing reaches the port.
	bool bIsMute = false; // Nothing that the port sends arrives.
	int32 Seed = 1;
};

namespace NetSockets
{
	/** Opens a UDP socket on all of the machine's addresses. Port 0 picks a free port. Returns null and sets OutError if the port is taken. */
	ENGINE_API TUniquePtr<INetSocket> OpenUdp(int32 Port, FString& OutError);
	/** Opens an in-process socket, which can only reach other sockets opened with this function. */
	ENGINE_API TUniquePtr<INetSocket> OpenLocal(int32 Port, FString& OutError);
	/**
	 * Sets the conditions for the datagrams that in-process sockets send from now on. Those without a port count for all lines, also for the ones that had
	 * conditions of their own.
	 */
	ENGINE_API void SetLocalConditions(const FNetLineConditions& Conditions);
}
