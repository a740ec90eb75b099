#pragma once

#include "CoreMinimal.h"

class FOutputDevice;

/** One address that a host name stands for. */
struct FAddressInfoResultData
{
	FString Address;
};

/** The outcome of an address look-up. It has no results if the name is unknown. */
struct FAddressInfoResult
{
	TArray<FAddressInfoResultData> Results;
};

/** The address of a machine. */
class FInternetAddr
{
public:
	explicit FInternetAddr(const FString& InHost)
		: Host(InHost)
	{}

	/** No port belongs to the addresses here, so none is appended. */
	FString ToString(bool bAppendPort) const { return Host; }

private:
	FString Host;
};

using FAsyncGetAddressInfoCallback = TFunction<void(FAddressInfoResult)>;

/** The platform's network services. */
class ENGINE_API ISocketSubsystem
{
public:
	/** All names stand for the same subsystem. */
	static ISocketSubsystem* Get(const FName& SubsystemName = NAME_None);

	/** Returns the address of this machine in its network, or that of the loopback device without a network. */
	TSharedRef<FInternetAddr> GetLocalHostAddr(FOutputDevice& Out, bool& bCanBindAll);

	/** Looks a host name up in the background, and runs the callback on that thread. */
	void GetAddressInfoAsync(FAsyncGetAddressInfoCallback Callback, const TCHAR* HostName);
};
