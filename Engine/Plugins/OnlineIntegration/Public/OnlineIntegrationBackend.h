#pragma once

#include "Online/Stats.h"
#include "UObject/Object.h"
#include "OnlineIntegrationBackend.generated.h"

/** An online service. None is built in, so tests create their own. */
UCLASS()
class ONLINEINTEGRATION_API UOnlineIntegrationBackend : public UObject
{
	GENERATED_BODY()

public:
	FName BackendName;
	UE::Online::EOnlineServices OnlineServicesType = UE::Online::EOnlineServices::Null;
	/** Is null if the service has no statistics. */
	UE::Online::IStatsPtr StatsInterface;
};
