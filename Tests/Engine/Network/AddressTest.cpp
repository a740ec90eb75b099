/*
 * Checks that sockets and name lookup cope with hosts and machines that have several addresses, of
 * IPv4, IPv6 or both. The replaced getaddrinfo turns a list of addresses into one host, so that no
 * name server is needed. Small datagrams over loopback show which address answers, and a thread
 * that is refused IPv6 sockets plays a machine without IPv6. The last test takes the same lists
 * through a whole join, with addresses that are dead or silent.
 */
#include "Containers/StringConv.h"
#include "HAL/PlatformProcess.h"
#include "NetFixture.h"

#include <cerrno>
#include <cstddef>
#include <dlfcn.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <netdb.h>
#include <sstream>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <thread>

/** Replaces the system's function in this program. Here, a list such as "127.0.0.1,::1" is the name of a host that has these addresses. */
extern "C" __attribute__((visibility("default"))) int getaddrinfo(const char* Name, const char* Service, const addrinfo* Wanted, addrinfo** Found)
{
	// Finds the next definition after this one, which is the system's. A plain call by name would
	// come back here without end.
	static const auto Original = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
	std::istringstream Names(Name ? Name : "");
	int Result = EAI_NONAME;
	for (std::string Each; std::getline(Names, Each, ',');)
	{
		Result = Original(Each.c_str(), Service, Wanted, Found);
		while (Result == 0 && *Found)
		{
			Found = &(*Found)->ai_next;
		}
	}
	return Result;
}

namespace
{
	/** Returns the size of the next datagram, which the system may deliver a moment later, or -1 if none comes. */
	int32 Receive(INetSocket& Socket, FNetAddress& OutAddress)
	{
		uint8 Data[8];
		int32 Size = -1;
		// Tries for about a second. Only a negative size means that nothing has come.
		for (int32 Try = 0; Try < 1000 && (Size = Socket.ReceiveFrom(OutAddress, Data, sizeof(Data))) < 0; ++Try)
		{
			FPlatformProcess::Sleep(0.001f);
		}
		return Size;
	}

	/** Calls a socket at several addresses of this machine. Each answer must come from the address that was called. */
	void ExpectAnswersFrom(std::initializer_list<const TCHAR*> Hosts)
	{
		FString Error;
		// Port 0 lets the system pick free ports.
		const TUniquePtr<INetSocket> Server = NetSockets::OpenUdp(0, Error), Client = NetSockets::OpenUdp(0, Error);
		ASSERT_TRUE(Server && Client) << testing::PrintToString(Error);
		for (const TCHAR* const Host : Hosts)
		{
			SCOPED_TRACE(TCHAR_TO_UTF8(Host));
			const TArray<FNetAddress> Called = FNetAddress::Resolve(Host, Server->GetLocalAddress().Port);
			ASSERT_EQ(Called.Num(), 1);
			FNetAddress Caller, Answerer;
			const uint8 Data[2] = {};
			// Calls have two bytes and answers one, so the sizes tell them apart.
			Client->SendTo(Called[0], Data, 2);
			ASSERT_EQ(Receive(*Server, Caller), 2);
			EXPECT_EQ(Caller.Port, Client->GetLocalAddress().Port);
			Server->SendTo(Caller, Data, 1);
			ASSERT_EQ(Receive(*Client, Answerer), 1);
			EXPECT_TRUE(Answerer == Called[0]) << TCHAR_TO_UTF8(*Answerer.ToString());
		}
	}

	/** Lets the system give this thread no IPv6 sockets from now on, like a kernel without IPv6. */
	void RefuseIp6Sockets()
	{
		// Reads the number of the system call and, for socket, its first argument, the address
		// family. A jump counts from the step after it, so both jumps for "not equal" end at the
		// last step, which allows the call.
		sock_filter Steps[] = {
			BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
			BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_socket, 0, 3),
			BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args)),
			BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, AF_INET6, 0, 1),
			BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EAFNOSUPPORT),
			BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
		};
		const sock_fprog Filter = { std::size(Steps), Steps };
		// The kernel demands this before a process without privileges may install a filter.
		ASSERT_EQ(prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0), 0);
		ASSERT_EQ(prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &Filter), 0);
		ASSERT_EQ(socket(AF_INET6, SOCK_DGRAM, 0), -1);
	}
}

TEST(Addresses, AnAnswerComesFromTheAddressThatWasCalled) { ExpectAnswersFrom({ TEXT("127.0.0.1"), TEXT("127.0.1.1"), TEXT("::1") }); }

TEST(Addresses, AMachineWithoutIp6StillHasIp4)
{
	// The filter cannot be taken off again and holds for the thread that installs it, so that
	// thread must end with the test.
	std::thread(
		[]
		{
			RefuseIp6Sockets();
			ExpectAnswersFrom({ TEXT("127.0.0.1"), TEXT("127.0.1.1") });

			FString Error;
			const TUniquePtr<INetSocket> Socket = NetSockets::OpenUdp(0, Error);
			ASSERT_TRUE(Socket);
			const uint8 Data[2] = {};
			const int32 Port = Socket->GetLocalAddress().Port;
			// The last four bytes equal those of 127.0.0.1. If they were taken for an IPv4
			// address, this datagram of one byte would arrive before the one of two bytes.
			Socket->SendTo(FNetAddress::Resolve(TEXT("fd00::127.0.0.1"), Port)[0], Data, 1);
			Socket->SendTo(FNetAddress::Resolve(TEXT("127.0.0.1"), Port)[0], Data, 2);
			FNetAddress Caller;
			EXPECT_EQ(Receive(*Socket, Caller), 2) << "The last bytes of an IPv6 address are no IPv4 address.";
		})
		.join();
}

TEST(Addresses, AHostHasItsAddressesOfBothKindsInTurn)
{
	const TArray<FNetAddress> Addresses = FNetAddress::Resolve(TEXT("::1,::2,::3,127.0.0.1,127.0.0.2"), 7777);
	const FString Text = FString::JoinBy(Addresses, TEXT(" "), [](const FNetAddress& Each) { return Each.ToString(false); });
	// The two kinds take turns, beginning with IPv4, and keep their own order. What is left over
	// of the longer kind comes last.
	EXPECT_EQ(Text, TEXT("127.0.0.1 ::1 127.0.0.2 ::2 ::3"));
}

TEST_F(FNetFixture, APlayerJoinsByAnyAddressOfTheServer)
{
	FTestWorld::FOptions Options = PlainGame;
	Options.bOverUdp = true;
	FTestWorld& Server = OpenWorld(TEXT("/Tests/Maps/Empty?game=/Script/TestNetwork.NetGameMode"), Options);
	struct FCase
	{
		const TCHAR* Host;
		double Silence; // the seconds for which the server loads its world
	};
	// The system sends nothing to 255.255.255.255.
	const FCase Cases[] = {
		{ TEXT("127.0.1.1"), 0.0 },
		{ TEXT("255.255.255.255,::1"), 0.0 },
		{ TEXT("127.0.1.1,255.255.255.255"), 7.0 },
	};
	Options.NetMode = NM_Client;
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(Case.Host));
		Server->bShouldTick = false;
		// The brackets keep the colons of an IPv6 address apart from the one before the port.
		FTestWorld& Client = OpenWorld(FString::Printf(TEXT("[%s]:%d/"), Case.Host, Server->URL.Port), Options);
		// In the last case the good address stays silent for 7 seconds while a dead one stands
		// beside it. The client must still get in by the good one once the server ticks again.
		Advance(Case.Silence);
		Server->bShouldTick = true;
		EXPECT_TRUE(AdvanceUntil([&] { return Client.GetPlayer() != nullptr; }, 6.0)) << testing::PrintToString(Client.GetError());
	}
}
