#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"
#include "Templates/UniquePtr.h"

/** Where datagrams come from and go to. IPv4 addresses are kept in their IPv6 form. */
struct ENGINE_API FNetAddress
{
	uint8 Bytes[16] = {};
	uint16 Port = 0;

	/** Looks a host up; false if nobody knows it. */
	static bool Resolve(const FString& Host, int32 Port, FNetAddress& OutAddress);
	FString ToString(bool bAppendPort = true) const;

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
	static constexpr int32 MaxDatagram = 1200; // goes through any network in one piece

	virtual ~INetSocket() = default;
	virtual FNetAddress GetLocalAddress() const = 0;
	virtual void SendTo(const FNetAddress& Address, const uint8* Data, int32 Num) = 0;
	/** The size of the next datagram, or -1 if there is none. Never waits. */
	virtual int32 ReceiveFrom(FNetAddress& OutAddress, uint8* Data, int32 MaxNum) = 0;
	/** The clock of the owner's world. A line inside the process delays by it. */
	virtual void SetTime(double Seconds) {}
};

/** What a line inside the process does to datagrams. The same seed gives the same faults. */
struct FNetLineConditions
{
	double Delay = 0.0; // seconds, one way
	double Jitter = 0.0; // seconds added at random; later datagrams may overtake earlier ones
	double Loss = 0.0; // share of datagrams that never arrive
	double Duplicates = 0.0; // share that arrives twice
	double Damage = 0.0; // share that arrives cut short, or with other bits
	int32 Port = 0; // of the socket whose datagrams fare like this, in and out; 0 for all
	int32 Seed = 1;
};

namespace NetSockets
{
	/** UDP on all of the machine's addresses. Port 0 takes a free one. Null, and an error text, if the port is taken. */
	ENGINE_API TUniquePtr<INetSocket> OpenUdp(int32 Port, FString& OutError);
	/** A line to the other sockets of the process that were opened like this. */
	ENGINE_API TUniquePtr<INetSocket> OpenLocal(int32 Port, FString& OutError);
	/** Holds for everything that is sent on lines inside the process from now on. */
	ENGINE_API void SetLocalConditions(const FNetLineConditions& Conditions);
}
