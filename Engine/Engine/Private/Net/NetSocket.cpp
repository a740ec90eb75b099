/*
 * Carries datagrams over UDP, or between sockets inside of the process with an imitation of a bad
 * line. Both kinds are polled: a receive does not wait, and -1 means that nothing is there now. A
 * local send puts the datagram directly into the sorted queue of the receiver, which hands it out
 * once SetTime has moved its clock to the arrival. The local sockets share one network object,
 * which finds the receiver by port and holds the line conditions and the random numbers. Addresses
 * store IPv4 in its IPv6-mapped form, so one type serves both.
 */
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
	// The prefix of IPv4-mapped IPv6 addresses. The four bytes of the IPv4 address follow it in
	// network order.
	constexpr uint8 Ip4Prefix[12] = { 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xff, 0xff };

	bool IsIp4(const FNetAddress& Address) { return FMemory::Memcmp(Address.Bytes, Ip4Prefix, sizeof(Ip4Prefix)) == 0; }

	void WriteIp4(uint8 (&Bytes)[16], const in_addr& Ip4)
	{
		FMemory::Memcpy(Bytes, Ip4Prefix, sizeof(Ip4Prefix));
		FMemory::Memcpy(Bytes + sizeof(Ip4Prefix), &Ip4, sizeof(Ip4));
	}

	in_addr ReadIp4(const uint8 (&Bytes)[16])
	{
		in_addr Ip4;
		FMemory::Memcpy(&Ip4, Bytes + sizeof(Ip4Prefix), sizeof(Ip4));
		return Ip4;
	}

	/** Reads an IPv6 address, or an IPv4 address that the system has written to the same place. */
	FNetAddress FromSystem(const sockaddr_in6& System)
	{
		FNetAddress Result;
		Result.Port = ntohs(System.sin6_port); // Both have the port at the same place, too.
		if (System.sin6_family == AF_INET)
		{
			WriteIp4(Result.Bytes, reinterpret_cast<const sockaddr_in&>(System).sin_addr);
			return Result;
		}
		FMemory::Memcpy(Result.Bytes, &System.sin6_addr, sizeof(Result.Bytes));
		Result.Zone = System.sin6_scope_id;
		return Result;
	}

	/** A UDP socket for IPv4 and, if the system has it, for IPv6. */
	class FUdpSocket final : public INetSocket
	{
	public:
		FUdpSocket(int InHandle, bool bInHasIp6)
			: Handle(InHandle)
			, bHasIp6(bInHasIp6)
		{}
		~FUdpSocket() override { close(Handle); }

		FNetAddress GetLocalAddress() const override
		{
			// The larger of the two address structures, so the answer of an IPv4 socket fits too.
			sockaddr_in6 System = {};
			socklen_t Size = sizeof(System);
			getsockname(Handle, reinterpret_cast<sockaddr*>(&System), &Size);
			return FromSystem(System);
		}

		void SendTo(const FNetAddress& Address, const uint8* Data, int32 Num) override
		{
			// An IPv6 socket also reaches IPv4 receivers, because OpenUdp turns IPV6_V6ONLY off
			// and the stored bytes are already in mapped form. An IPv4 socket silently drops
			// datagrams to IPv6 addresses.
			if (bHasIp6)
			{
				sockaddr_in6 Receiver = { .sin6_family = AF_INET6, .sin6_port = htons(Address.Port), .sin6_scope_id = Address.Zone };
				FMemory::Memcpy(&Receiver.sin6_addr, Address.Bytes, sizeof(Address.Bytes));
				in6_pktinfo Source = {};
				// Sends from the local address that the peer has called. On a machine with several
				// addresses, the system could otherwise choose another one, and the peer would not
				// recognise the answer.
				FMemory::Memcpy(&Source.ipi6_addr, Address.Source, sizeof(Address.Source));
				Send(Receiver, IPPROTO_IPV6, IPV6_PKTINFO, Source, Data, Num);
			}
			else if (IsIp4(Address))
			{
				sockaddr_in Receiver = { .sin_family = AF_INET, .sin_port = htons(Address.Port), .sin_addr = ReadIp4(Address.Bytes) };
				Send(Receiver, IPPROTO_IP, IP_PKTINFO, in_pktinfo{ .ipi_spec_dst = ReadIp4(Address.Source) }, Data, Num);
			}
		}

		int32 ReceiveFrom(FNetAddress& OutAddress, uint8* Data, int32 MaxNum) override
		{
			for (;;)
			{
				sockaddr_in6 Sender = {};
				alignas(cmsghdr) uint8 Control[CMSG_SPACE(sizeof(in6_pktinfo))];
				iovec Part = { Data, size_t(MaxNum) };
				msghdr Message = { &Sender, sizeof(Sender), &Part, 1, Control, sizeof(Control), 0 };
				// MSG_TRUNC makes the call return the real length of a datagram that did not fit,
				// which the check against MaxNum needs.
				const ssize_t Num = recvmsg(Handle, &Message, MSG_DONTWAIT | MSG_TRUNC);
				if (Num < 0 && errno == ECONNREFUSED)
				{
					continue; // reports that nobody has received an earlier datagram
				}
				if (Num > MaxNum)
				{
					continue; // nobody sends such a large datagram
				}
				if (Num < 0)
				{
					// Usually this only means that nothing is waiting. An empty datagram returns 0
					// instead, so 0 is not the end of the queue.
					return -1;
				}
				OutAddress = FromSystem(Sender);
				const cmsghdr* const Called = CMSG_FIRSTHDR(&Message);
				if (Called && bHasIp6)
				{
					FMemory::Memcpy(OutAddress.Source, &reinterpret_cast<const in6_pktinfo*>(CMSG_DATA(Called))->ipi6_addr, sizeof(OutAddress.Source));
				}
				else if (Called)
				{
					WriteIp4(OutAddress.Source, reinterpret_cast<const in_pktinfo*>(CMSG_DATA(Called))->ipi_spec_dst);
				}
				return int32(Num);
			}
		}

	private:
		template<class TReceiver, class TSource>
		void Send(TReceiver& Receiver, int Level, int Option, const TSource& Source, const uint8* Data, int32 Num) const
		{
			alignas(cmsghdr) uint8 Control[CMSG_SPACE(sizeof(Source))] = {};
			iovec Part = { const_cast<uint8*>(Data), size_t(Num) };
			msghdr Message = { &Receiver, sizeof(Receiver), &Part, 1, Control, sizeof(Control), 0 };
			cmsghdr* const Header = CMSG_FIRSTHDR(&Message);
			*Header = { CMSG_LEN(sizeof(Source)), Level, Option };
			FMemory::Memcpy(CMSG_DATA(Header), &Source, sizeof(Source));
			// The system refuses a source that is empty, or that this machine no longer has. Then it chooses one. A datagram that it still does not accept is
			// lost, as any datagram may be.
			while (sendmsg(Handle, &Message, MSG_DONTWAIT | MSG_NOSIGNAL) < 0 && Message.msg_controllen > 0)
			{
				// Allows one more attempt. The loop ends after it, because the length is 0 then.
				Message.msg_controllen = 0;
			}
		}

		int Handle;
		bool bHasIp6;
	};

	class FLocalSocket;

	/** Connects the sockets inside of the process. Game thread only. */
	struct FLocalNetwork
	{
		// The map does not own the sockets. OpenLocal adds them and their destructor removes them,
		// so the key must always equal the port in the address of the socket.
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

		// Cuts one of five datagrams to a random shorter length, which may be 0. Then it flips one
		// to six random bits, because the loop also runs for a Count of 0. Two flips may hit the
		// same bit and cancel each other. Empty data has no bits to flip.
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
				// Comes before all losses and damage, so the observer also sees datagrams that
				// never arrive.
				Network.Observer(To, Data, Num);
			}
			FLocalSocket* const Receiver = Network.Sockets.FindRef(To.Port);
			const FNetLineConditions& Conditions = Network.GetConditions(Address.Port, To.Port);
			// If the conditions belong to the receiving port, only bIsDeaf matters. If they belong
			// to the sending port, only bIsMute does.
			const bool bIsDead = Conditions.Port == To.Port ? Conditions.bIsDeaf : Conditions.Port == Address.Port && Conditions.bIsMute;
			if (!Receiver || Network.Random.GetFraction() < Conditions.Loss || bIsDead || Receiver->Waiting.Num() >= MaxWaiting)
			{
				return;
			}
			double QueueDelay = 0.0;
			if (Conditions.BytesPerSecond > 0.0)
			{
				// The narrow line belongs to the port that the conditions name, or to the receiver
				// if they do not name the sender. Its two directions have separate queues, so they
				// do not slow each other.
				FLocalSocket& LineOwner = Conditions.Port == Address.Port ? *this : *Receiver;
				double& QueueEnd = LineOwner.QueueEnds[&LineOwner == Receiver];
				// A datagram waits for the earlier ones and then needs time for its own bytes. If
				// the queue ends in 0.1 seconds, 1000 bytes at 50000 bytes per second give 0.1 +
				// 0.02 = 0.12 seconds.
				QueueDelay = FMath::Max(QueueEnd - LineOwner.Now, 0.0) + Num / Conditions.BytesPerSecond;
				if (QueueDelay > MaxQueueDelay)
				{
					// QueueEnd stays as it was, because a dropped datagram does not occupy the
					// line.
					return;
				}
				QueueEnd = LineOwner.Now + QueueDelay;
			}
			const int32 Copies = Network.Random.GetFraction() < Conditions.Duplicates ? 2 : 1;
			for (int32 Copy = 0; Copy < Copies; ++Copy)
			{
				FDatagram Datagram;
				Datagram.From = Address;
				// Uses the clock of the receiver, because its ReceiveFrom compares the arrival
				// with that clock. Each copy draws its own jitter, so copies arrive apart and
				// datagrams can overtake each other.
				Datagram.Arrival = Receiver->Now + QueueDelay + Conditions.Delay + Network.Random.GetFraction() * Conditions.Jitter;
				Datagram.Data.Append(Data, Num);
				if (Network.Random.GetFraction() < Conditions.Damage)
				{
					Network.Spoil(Datagram.Data);
				}

				// Sorts by the time of arrival. Datagrams with the same time stay in the order in which they were sent.
				int32 Place = Receiver->Waiting.Num();
				// The datagrams that are already taken are still at the front, but their arrival
				// is not later than Now. While delays are not negative and the clock does not run
				// backwards, a new one cannot get in front of them.
				while (Place > 0 && Receiver->Waiting[Place - 1].Arrival > Datagram.Arrival)
				{
					--Place;
				}
				Receiver->Waiting.Insert(MoveTemp(Datagram), Place);
			}
		}

		int32 ReceiveFrom(FNetAddress& OutAddress, uint8* Data, int32 MaxNum) override
		{
			// Taken datagrams are only counted at first and removed together here, so that a
			// single read does not shift the array. Until then they still count towards
			// MaxWaiting.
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

TArray<FNetAddress> FNetAddress::Resolve(const FString& Host, int32 Port)
{
	addrinfo Wanted = {};
	Wanted.ai_family = AF_INET6;
	Wanted.ai_socktype = SOCK_DGRAM;
	// Returns IPv4 addresses in mapped form, and also when the host has IPv6 addresses.
	Wanted.ai_flags = AI_V4MAPPED | AI_ALL;
	addrinfo* Found = nullptr;
	if (getaddrinfo(TCHAR_TO_UTF8(*Host), nullptr, &Wanted, &Found) != 0)
	{
		return {};
	}
	TArray<FNetAddress> Addresses;
	int32 Ip4Place = 0, Ip6Place = 1; // IPv4 comes first, because most servers only listen on IPv4.
	for (const addrinfo* It = Found; It; It = It->ai_next)
	{
		FNetAddress Address = FromSystem(*reinterpret_cast<const sockaddr_in6*>(It->ai_addr));
		Address.Port = uint16(Port);
		// Alternates the two kinds and keeps the order within each: IPv4 aims at places 0, 2, 4
		// and IPv6 at 1, 3, 5. If the system finds A6, B6, A4, B4, the list grows from A6, B6 to
		// A4, A6, B6 and then to A4, A6, B4, B6. The minimum keeps the place inside the list while
		// one kind is still missing.
		int32& Place = IsIp4(Address) ? Ip4Place : Ip6Place;
		Addresses.Insert(Address, FMath::Min(Place, Addresses.Num()));
		Place += 2;
	}
	freeaddrinfo(Found);
	return Addresses;
}

FString FNetAddress::ToString(bool bAppendPort) const
{
	char Text[INET6_ADDRSTRLEN] = {};
	const bool bIsIp4 = IsIp4(*this);
	inet_ntop(bIsIp4 ? AF_INET : AF_INET6, bIsIp4 ? Bytes + sizeof(Ip4Prefix) : Bytes, Text, sizeof(Text));
	const FString Host = UTF8_TO_TCHAR(Text);
	if (!bAppendPort)
	{
		return Host;
	}
	// IPv6 needs the brackets, because its own colons would run into the port.
	return bIsIp4 ? FString::Printf(TEXT("%s:%d"), *Host, int32(Port)) : FString::Printf(TEXT("[%s]:%d"), *Host, int32(Port));
}

// Leaves out the port and the zone. Of an IPv6 address only the first 8 bytes remain, because a
// single customer commonly has a whole /64 network and can use any address in it. All addresses of
// such a network give the same host.
FNetAddress FNetAddress::GetHost() const
{
	constexpr int32 NetworkSize = 8;
	FNetAddress Host;
	FMemory::Memcpy(Host.Bytes, Bytes, IsIp4(*this) ? sizeof(Bytes) : NetworkSize);
	return Host;
}

TUniquePtr<INetSocket> NetSockets::OpenUdp(int32 Port, FString& OutError)
{
	int Handle = socket(AF_INET6, SOCK_DGRAM | SOCK_CLOEXEC, 0);
	const bool bHasIp6 = Handle >= 0;
	if (!bHasIp6)
	{
		Handle = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
	}
	if (Handle < 0)
	{
		OutError = TEXT("the system gives no socket");
		return nullptr;
	}
	const int On = 1, Off = 0;
	if (bHasIp6)
	{
		// Lets one socket carry both protocols. The next option makes the system report the called
		// address with each datagram, which ReceiveFrom stores as the source for answers.
		setsockopt(Handle, IPPROTO_IPV6, IPV6_V6ONLY, &Off, sizeof(Off));
		setsockopt(Handle, IPPROTO_IPV6, IPV6_RECVPKTINFO, &On, sizeof(On));
	}
	else
	{
		setsockopt(Handle, IPPROTO_IP, IP_PKTINFO, &On, sizeof(On));
	}
	const int BufferSize = 4 * 1024 * 1024; // large, because a joining player receives much data at once
	// The system may grant less than this, and the socket still works then.
	setsockopt(Handle, SOL_SOCKET, SO_RCVBUF, &BufferSize, sizeof(BufferSize));
	setsockopt(Handle, SOL_SOCKET, SO_SNDBUF, &BufferSize, sizeof(BufferSize));

	// An IPv4 address begins with the same two values, and zeros stand for all addresses in both.
	sockaddr_in6 System = { .sin6_family = sa_family_t(bHasIp6 ? AF_INET6 : AF_INET), .sin6_port = htons(uint16(Port)) };
	if (bind(Handle, reinterpret_cast<sockaddr*>(&System), sizeof(System)) != 0)
	{
		// The error is read before the socket is closed, because close may overwrite errno.
		OutError = errno == EADDRINUSE ? FString::Printf(TEXT("port %d is taken"), Port)
									   : FString::Printf(TEXT("port %d cannot be opened: %s"), Port, UTF8_TO_TCHAR(std::strerror(errno)));
		close(Handle);
		return nullptr;
	}
	return MakeUnique<FUdpSocket>(Handle, bHasIp6);
}

TUniquePtr<INetSocket> NetSockets::OpenLocal(int32 Port, FString& OutError)
{
	TMap<uint16, FLocalSocket*>& Sockets = FLocalNetwork::Get().Sockets;
	// Port 0 asks for any free port, as it does for a UDP socket.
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

// Conditions with a port replace only those of that port. Conditions without one become the
// general ones and clear those of all ports. Each call also restarts the random numbers from the
// seed, so the same sends afterwards meet the same losses and delays.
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

// Gives an open socket another host and port while it keeps its queue and its clock. The new port
// is chosen while the old one is still taken, so they differ. The port must belong to an open
// local socket.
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
		// SendTo compares this port with those of the sender and the receiver, so it has to move
		// together with the key.
		Conditions.Port = NewPort;
		Network.ConditionsOfPorts.Add(NewPort, Conditions);
	}
	return NewPort;
}

// An empty function turns the observation off. Otherwise the observer runs inside each local
// SendTo, and its data pointer is the buffer of the sender.
void NetSockets::SetLocalObserver(TFunction<void(const FNetAddress& Receiver, const uint8* Data, int32 Num)> Observer)
{
	FLocalNetwork::Get().Observer = MoveTemp(Observer);
}
