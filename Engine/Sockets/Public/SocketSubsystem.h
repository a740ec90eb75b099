#pragma once

#include "CoreMinimal.h"

class FOutputDevice;

/** One of the addresses that belong to a host name. */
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

	/** Returns the address. It has no port, so bAppendPort changes nothing. */
	FString ToString(bool bAppendPort) const { return Host; }

private:
	FString Host;
};

using FAsyncGetAddressInfoCallback = TFunction<void(FAddressInfoResult)>;

/** Looks up host names and addresses. */
class ENGINE_API ISocketSubsystem
{
public:
	/** Returns the only subsystem, whatever the name is. */
	static ISocketSubsystem* Get(const FName& SubsystemName = NAME_None);

	/** Returns the address of this machine in its network, or that of the loopback device without a network. */
	TSharedRef<FInternetAddr> GetLocalHostAddr(FOutputDevice& Out, bool& bCanBindAll);

	/** Looks a host name up in the background, and runs the callback on that thread. */
	void GetAddressInfoAsync(FAsyncGetAddressInfoCallback Callback, const TCHAR* HostName);
};
