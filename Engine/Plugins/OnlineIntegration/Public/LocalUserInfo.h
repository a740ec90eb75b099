#pragma once

#include "Online/CoreOnline.h"
#include "UObject/Object.h"
#include "LocalUserInfo.generated.h"

/** A person at this machine, with an account at each service that knows him. */
UCLASS(BlueprintType)
class ONLINEINTEGRATION_API ULocalUserInfo : public UObject
{
	GENERATED_BODY()

public:
	/** Invalid when the service does not know him. "Platform" asks for the service that the game was bought from. */
	UE::Online::FAccountId GetAccountId(UE::Online::EOnlineServices Services) const { return AccountIds.FindRef(Services); }
	void SetAccountId(UE::Online::EOnlineServices Services, const UE::Online::FAccountId& AccountId) { AccountIds.Add(Services, AccountId); }

private:
	TMap<UE::Online::EOnlineServices, UE::Online::FAccountId> AccountIds;
};
