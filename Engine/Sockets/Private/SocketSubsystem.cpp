/*
 * Finds the IPv4 address of this machine and resolves host names. The first task blocks the
 * caller, while look-ups of names run on the thread pool.
 */
#include "SocketSubsystem.h"

#include "Async/Async.h"
#include "Containers/StringConv.h"
#include "Net/NetSocket.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>

ISocketSubsystem* ISocketSubsystem::Get(const FName& SubsystemName)
{
	static ISocketSubsystem Subsystem;
	return &Subsystem;
}

TSharedRef<FInternetAddr> ISocketSubsystem::GetLocalHostAddr(FOutputDevice& Out, bool& bCanBindAll)
{
	bCanBindAll = true;
	// This value remains if getifaddrs fails or finds no IPv4 interface besides loopback.
	char Text[INET_ADDRSTRLEN] = "127.0.0.1";
	ifaddrs* Interfaces = nullptr;
	if (getifaddrs(&Interfaces) == 0)
	{
		for (const ifaddrs* Each = Interfaces; Each; Each = Each->ifa_next)
		{
			// An interface can come without an address, so the pointer is tested before the family
			// is read.
			if (Each->ifa_addr && Each->ifa_addr->sa_family == AF_INET && !(Each->ifa_flags & IFF_LOOPBACK))
			{
				inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(Each->ifa_addr)->sin_addr, Text, sizeof(Text));
				break;
			}
		}
		freeifaddrs(Interfaces);
	}
	return MakeShared<FInternetAddr>(ANSI_TO_TCHAR(Text));
}

void ISocketSubsystem::GetAddressInfoAsync(FAsyncGetAddressInfoCallback Callback, const TCHAR* HostName)
{
	// The name is copied into an FString, because the caller's buffer may be gone when the task
	// runs.
	Async(EAsyncExecution::ThreadPool,
		[Callback = MoveTemp(Callback), Host = FString(HostName)]
		{
			FAddressInfoResult Result;
			// An empty name skips the look-up, but the callback still runs, with no results.
			if (!Host.IsEmpty())
			{
				for (const FNetAddress& Address : FNetAddress::Resolve(Host, 0))
				{
					Result.Results.Add({ Address.ToString(false) });
				}
			}
			Callback(MoveTemp(Result));
		});
}
