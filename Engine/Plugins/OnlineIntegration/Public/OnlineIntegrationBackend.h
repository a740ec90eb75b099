#pragma once

#include "Online/Stats.h"
#include "UObject/Object.h"
#include "OnlineIntegrationBackend.generated.h"

/** One online service. None is built in: a test creates one and fills it. */
UCLASS()
class ONLINEINTEGRATION_API UOnlineIntegrationBackend : public UObject
{
	GENERATED_BODY()

public:
	FName BackendName;
	UE::Online::EOnlineServices OnlineServicesType = UE::Online::EOnlineServices::Null;
	/** Null if the service keeps no statistics. */
	UE::Online::IStatsPtr StatsInterface;
};
