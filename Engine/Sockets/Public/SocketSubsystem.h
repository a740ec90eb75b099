#pragma once

#include "CoreMinimal.h"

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

using FAsyncGetAddressInfoCallback = TFunction<void(FAddressInfoResult)>;

/** The platform's network services. */
class ENGINE_API ISocketSubsystem
{
public:
	static ISocketSubsystem* Get();

	/** Looks a host name up in the background, and runs the callback on that thread. */
	void GetAddressInfoAsync(FAsyncGetAddressInfoCallback Callback, const TCHAR* HostName);
};
