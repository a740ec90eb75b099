#include "HAL/PlatformCriticalSection.h"

#include "Containers/StringConv.h"
#include "HAL/PlatformProcess.h"
#include "Misc/SecureHash.h"

#include <cerrno>
#include <cstddef>
#include <cstring>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

FSystemWideCriticalSection::FSystemWideCriticalSection(const FString& InName, FTimespan InTimeout)
{
	// The lock is a socket whose name begins with a zero. Such a name is not a file, and becomes free again as soon as the socket is closed.
	const FTCHARToUTF8 Name(*InName);
	FMD5 Digest;
	Digest.Update(reinterpret_cast<const uint8*>(Name.Get()), Name.Length());
	uint8 Bytes[16];
	Digest.Final(Bytes);
	sockaddr_un Address{};
	Address.sun_family = AF_UNIX;
	std::memcpy(Address.sun_path + 1, Bytes, sizeof(Bytes));
	constexpr socklen_t AddressSize = offsetof(sockaddr_un, sun_path) + 1 + sizeof(Bytes);

	Socket = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
	constexpr float Pause = 0.01f;
	double SecondsLeft = InTimeout.GetTotalSeconds();
	while (Socket >= 0 && bind(Socket, reinterpret_cast<const sockaddr*>(&Address), AddressSize) != 0)
	{
		if (errno != EADDRINUSE || SecondsLeft <= 0.0)
		{
			Release();
			break;
		}
		FPlatformProcess::Sleep(Pause);
		SecondsLeft -= Pause;
	}
}

void FSystemWideCriticalSection::Release()
{
	if (Socket >= 0)
	{
		close(Socket);
		Socket = -1;
	}
}
