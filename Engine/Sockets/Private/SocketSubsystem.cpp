#include "SocketSubsystem.h"

#include "Async/Async.h"
#include "Net/NetSocket.h"

ISocketSubsystem* ISocketSubsystem::Get()
{
	static ISocketSubsystem Subsystem;
	return &Subsystem;
}

void ISocketSubsystem::GetAddressInfoAsync(FAsyncGetAddressInfoCallback Callback, const TCHAR* HostName)
{
	Async(EAsyncExecution::ThreadPool,
		[Callback = MoveTemp(Callback), Host = FString(HostName)]
		{
			FAddressInfoResult Result;
			if (FNetAddress Address; !Host.IsEmpty() && FNetAddress::Resolve(Host, 0, Address))
			{
				Result.Results.Add({ Address.ToString(false) });
			}
			Callback(MoveTemp(Result));
		});
}
