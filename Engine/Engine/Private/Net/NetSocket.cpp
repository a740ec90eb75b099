#include "Net/NetSocket.h"

#include "Containers/Map.h"
#include "Containers/StringConv.h"
#include "Math/RandomStream.h"
#include "Misc/AssertionMacros.h"
#include "Net/NetSocketObserver.h"

#include <arpa/inet.h>
#include <cerrno>
#include <cstring>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace
{
	constexpr uint8 Ip4Prefix[12] = { 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xff, 0xff };

	FNetAddress FromSystem(const sockaddr_in6& System)
	{
		FNetAddress Result;
		FMemory::Memcpy(Result.Bytes, &System.sin6_addr, sizeof(Result.Bytes));
		Result.Port = ntohs(System.sin6_port);
		return Result;
	}

	/** A UDP socket for IPv4 and IPv6. */
	class FUdpSocket final : public INetSocket
	{
	public:
		explicit FUdpSocket(int InHandle)
			: Handle(InHandle)
		{}
		~FUdpSocket() override { close(Handle); }

		FNetAddress GetLocalAddress() const override
		{
			sockaddr_in6 System = {};
			socklen_t Size = sizeof(System);
			getsockname(Handle, reinterpret_cast<sockaddr*>(&System), &Size);
			return FromSystem(System);
		}

		void SendTo(const FNetAddress& Address, const uint8* Data, int32 Num) override
		{
			sockaddr_in6 System = {};
			System.sin6_family = AF_INET6;
			System.sin6_port = htons(Address.Port);
			FMemory::Memcpy(&System.sin6_addr, Address.Bytes, sizeof(Address.Bytes));
			// A datagram that the system does not accept is lost, as any datagram may be.
			[[maybe_unused]] const ssize_t Sent = sendto(
				Handle, Data, size_t(Num), MSG_DONTWAIT | MSG_NOSIGNAL, reinterpret_cast<sockaddr*>(&System), sizeof(System));
		}

		int32 ReceiveFrom(FNetAddress& OutAddress, uint8* Data, int32 MaxNum) override
		{
			for (;;)
			{
				sockaddr_in6 System = {};
				socklen_t Size = sizeof(System);
				const ssize_t Num = recvfrom(Handle, Data, size_t(MaxNum), MSG_DONTWAIT | MSG_TRUNC, reinterpret_cast<sockaddr*>(&System), &Size);
				if (Num < 0 && errno == ECONNREFUSED)
				{
					continue; // reports that nobody has received an earlier datagram
				}
				if (Num > MaxNum)
				{
					continue; // nobody sends such a large datagram
				}
				OutAddress = FromSystem(System);
				return int32(Num);
			}
		}

	private:
		int Handle;
	};

	class FLocalSocket;

	/** Connects the sockets inside of the process. Game thread only. */
	struct FLocalNetwork
	{
		TMap<uint16, FLocalSocket*> Sockets;
		FNetLineConditions Conditions;
		TMap<uint16, FNetLineConditions> ConditionsOfPorts;
		FRandomStream Random{ 1 };
		TFunction<void(const FNetAddress&, const uint8*, int32)> Observer;

		/** Returns the conditions for a datagram. If both ports have some of their own, those of the receiver count. */
		const FNetLineConditions& GetConditions(uint16 From, uint16 To) const
		{
			const FNetLineConditions* const OfReceiver = ConditionsOfPorts.Find(To);
			const FNetLineConditions* const OfSender = ConditionsOfPorts.Find(From);
			return OfReceiver ? *OfReceiver : OfSender ? *OfSender : Conditions;
		}

		uint16 FindFreePort() const
		{
			uint16 Port = 49152;
			while (Sockets.Contains(Port))
			{
				++Port;
			}
			return Port;
		}

		void Spoil(TArray<uint8>& Data)
		{
			if (Random.GetFraction() < 0.2f)
			{
				Data.SetNum(Random.RandHelper(Data.Num()));
			}
			for (int32 Count = Data.Num() > 0 ? Random.RandHelper(6) : 0; Count >= 0 && Data.Num() > 0; --Count)
			{
				Data[Random.RandHelper(Data.Num())] ^= uint8(1 << Random.RandHelper(8));
			}
		}

		static FLocalNetwork& Get()
		{
			static FLocalNetwork Network;
			return Network;
		}
	};

	/** Keeps the received datagrams until the clock of its world has reached their time of arrival. */
	class FLocalSocket final : public INetSocket
	{
	public:
		explicit FLocalSocket(uint16 InPort) { Address.Port = InPort; }
		~FLocalSocket() override
		{
			FLocalNetwork::Get().Sockets.Remove(Address.Port);
			FLocalNetwork::Get().ConditionsOfPorts.Remove(Address.Port);
		}

		FNetAddress GetLocalAddress() const override { return Address; }
		void SetTime(double Seconds) override { Now = Seconds; }
		void SetAddress(const FNetAddress& Host, uint16 Port)
		{
			Address = Host;
			Address.Port = Port;
		}

		void SendTo(const FNetAddress& To, const uint8* Data, int32 Num) override
		{
			FLocalNetwork& Network = FLocalNetwork::Get();
			if (Network.Observer)
			{
				Network.Observer(To, Data, Num);
			}
			FLocalSocket* const Receiver = Network.Sockets.FindRef(To.Port);
			const FNetLineConditions& Conditions = Network.GetConditions(Address.Port, To.Port);
			const bool bIsDead = Conditions.Port == To.Port ? Conditions.bIsDeaf : Conditions.Port == Address.Port && Conditions.bIsMute;
			if (!Receiver || Network.Random.GetFraction() < Conditions.Loss || bIsDead || Receiver->Waiting.Num() >= MaxWaiting)
			{
				return;
			}
			double QueueDelay = 0.0;
			if (Conditions.BytesPerSecond > 0.0)
			{
				FLocalSocket& LineOwner = Conditions.Port == Address.Port ? *this : *Receiver;
				double& QueueEnd = LineOwner.QueueEnds[&LineOwner == Receiver];
				QueueDelay = FMath::Max(QueueEnd - LineOwner.Now, 0.0) + Num / Conditions.BytesPerSecond;
				if (QueueDelay > MaxQueueDelay)
				{
					return;
				}
				QueueEnd = LineOwner.Now + QueueDelay;
			}
			const int32 Copies = Network.Random.GetFraction() < Conditions.Duplicates ? 2 : 1;
			for (int32 Copy = 0; Copy < Copies; ++Copy)
			{
				FDatagram Datagram;
				Datagram.From = Address;
				Datagram.Arrival = Receiver->Now + QueueDelay + Conditions.Delay + Network.Random.GetFraction() * Conditions.Jitter;
				Datagram.Data.Append(Data, Num);
				if (Network.Random.GetFraction() < Conditions.Damage)
				{
					Network.Spoil(Datagram.Data);
				}

				// Sorts by the time of arrival. Datagrams with the same time stay in the order in which they were sent.
				int32 Place = Receiver->Waiting.Num();
				while (Place > 0 && Receiver->Waiting[Place - 1].Arrival > Datagram.Arrival)
				{
					--Place;
				}
				Receiver->Waiting.Insert(MoveTemp(Datagram), Place);
			}
		}

		int32 ReceiveFrom(FNetAddress& OutAddress, uint8* Data, int32 MaxNum) override
		{
			if (NumTaken == Waiting.Num() || Waiting[NumTaken].Arrival > Now)
			{
				Waiting.RemoveAt(0, NumTaken);
				NumTaken = 0;
				return -1;
			}
			const FDatagram& Datagram = Waiting[NumTaken++];
			OutAddress = Datagram.From;
			FMemory::Memcpy(Data, Datagram.Data.GetData(), FMath::Min(MaxNum, Datagram.Data.Num()));
			return FMath::Min(MaxNum, Datagram.Data.Num());
		}

	private:
		static constexpr int32 MaxWaiting = 16384; // the buffer of a real socket is limited too
		static constexpr double MaxQueueDelay = 1.0;

		struct FDatagram
		{
			FNetAddress From;
			double Arrival;
			TArray<uint8> Data;
		};

		FNetAddress Address;
		double Now = 0.0;
		TArray<FDatagram> Waiting;
		int32 NumTaken = 0;
		double QueueEnds[2] = {}; // When the narrow line of this socket has carried all that was sent so far: from the socket, and to it.
	};
}

bool FNetAddress::Resolve(const FString& Host, int32 Port, FNetAddress& OutAddress)
{
	addrinfo Wanted = {};
	Wanted.ai_family = AF_INET6;
	Wanted.ai_socktype = SOCK_DGRAM;
	Wanted.ai_flags = AI_V4MAPPED | AI_ALL;
	addrinfo* Found = nullptr;
	if (getaddrinfo(TCHAR_TO_UTF8(*Host), nullptr, &Wanted, &Found) != 0 || !Found)
	{
		return false;
	}
	// Prefers an IPv4 address, because most servers only listen on IPv4.
	const addrinfo* Best = Found;
	for (const addrinfo* It = Found; It; It = It->ai_next)
	{
		if (FMemory::Memcmp(&reinterpret_cast<const sockaddr_in6*>(It->ai_addr)->sin6_addr, Ip4Prefix, sizeof(Ip4Prefix)) == 0)
		{
			Best = It;
			break;
		}
	}
	OutAddress = FromSystem(*reinterpret_cast<const sockaddr_in6*>(Best->ai_addr));
	OutAddress.Port = uint16(Port);
	freeaddrinfo(Found);
	return true;
}

FString FNetAddress::ToString(bool bAppendPort) const
{
	char Text[INET6_ADDRSTRLEN] = {};
	const bool bIsIp4 = FMemory::Memcmp(Bytes, Ip4Prefix, sizeof(Ip4Prefix)) == 0;
	inet_ntop(bIsIp4 ? AF_INET : AF_INET6, bIsIp4 ? Bytes + sizeof(Ip4Prefix) : Bytes, Text, sizeof(Text));
	const FString Host = UTF8_TO_TCHAR(Text);
	if (!bAppendPort)
	{
		return Host;
	}
	return bIsIp4 ? FString::Printf(TEXT("%s:%d"), *Host, int32(Port)) : FString::Printf(TEXT("[%s]:%d"), *Host, int32(Port));
}

FNetAddress FNetAddress::GetHost() const
{
	constexpr int32 NetworkSize = 8;
	const bool bIsIp4 = FMemory::Memcmp(Bytes, Ip4Prefix, sizeof(Ip4Prefix)) == 0;
	FNetAddress Host;
	FMemory::Memcpy(Host.Bytes, Bytes, bIsIp4 ? sizeof(Bytes) : NetworkSize);
	return Host;
}

TUniquePtr<INetSocket> NetSockets::OpenUdp(int32 Port, FString& OutError)
{
	const int Handle = socket(AF_INET6, SOCK_DGRAM | SOCK_CLOEXEC, 0);
	if (Handle < 0)
	{
		OutError = TEXT("the system gives no socket");
		return nullptr;
	}
	const int Off = 0;
	setsockopt(Handle, IPPROTO_IPV6, IPV6_V6ONLY, &Off, sizeof(Off));
	const int BufferSize = 4 * 1024 * 1024; // large, because a joining player receives much data at once
	setsockopt(Handle, SOL_SOCKET, SO_RCVBUF, &BufferSize, sizeof(BufferSize));
	setsockopt(Handle, SOL_SOCKET, SO_SNDBUF, &BufferSize, sizeof(BufferSize));

	sockaddr_in6 System = {};
	System.sin6_family = AF_INET6;
	System.sin6_port = htons(uint16(Port));
	System.sin6_addr = in6addr_any;
	if (bind(Handle, reinterpret_cast<sockaddr*>(&System), sizeof(System)) != 0)
	{
		OutError = errno == EADDRINUSE ? FString::Printf(TEXT("port %d is taken"), Port)
									   : FString::Printf(TEXT("port %d cannot be opened: %s"), Port, UTF8_TO_TCHAR(std::strerror(errno)));
		close(Handle);
		return nullptr;
	}
	return MakeUnique<FUdpSocket>(Handle);
}

TUniquePtr<INetSocket> NetSockets::OpenLocal(int32 Port, FString& OutError)
{
	TMap<uint16, FLocalSocket*>& Sockets = FLocalNetwork::Get().Sockets;
	const uint16 Taken = Port == 0 ? FLocalNetwork::Get().FindFreePort() : uint16(Port);
	if (Sockets.Contains(Taken))
	{
		OutError = FString::Printf(TEXT("port %d is taken"), Port);
		return nullptr;
	}
	TUniquePtr<FLocalSocket> Socket = MakeUnique<FLocalSocket>(Taken);
	Sockets.Add(Taken, Socket.Get());
	return Socket;
}

void NetSockets::SetLocalConditions(const FNetLineConditions& Conditions)
{
	FLocalNetwork& Network = FLocalNetwork::Get();
	if (Conditions.Port != 0)
	{
		Network.ConditionsOfPorts.Add(uint16(Conditions.Port), Conditions);
	}
	else
	{
		Network.ConditionsOfPorts.Reset();
		Network.Conditions = Conditions;
	}
	Network.Random.Initialize(Conditions.Seed);
}

int32 NetSockets::MoveLocal(int32 Port, const FNetAddress& Host)
{
	FLocalNetwork& Network = FLocalNetwork::Get();
	const uint16 NewPort = Network.FindFreePort();
	FLocalSocket* Socket = nullptr;
	verify(Network.Sockets.RemoveAndCopyValue(uint16(Port), Socket));
	Socket->SetAddress(Host, NewPort);
	Network.Sockets.Add(NewPort, Socket);
	FNetLineConditions Conditions;
	if (Network.ConditionsOfPorts.RemoveAndCopyValue(uint16(Port), Conditions))
	{
		Conditions.Port = NewPort;
		Network.ConditionsOfPorts.Add(NewPort, Conditions);
	}
	return NewPort;
}

void NetSockets::SetLocalObserver(TFunction<void(const FNetAddress& Receiver, const uint8* Data, int32 Num)> Observer)
{
	FLocalNetwork::Get().Observer = MoveTemp(Observer);
}
