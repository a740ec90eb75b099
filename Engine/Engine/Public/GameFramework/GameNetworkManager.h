#pragma once

#include "GameFramework/Info.h"
#include "GameNetworkManager.generated.h"

/** Holds the bandwidth limits of a server, in bytes per second. */
UCLASS(config=Game, notplaceable)
class ENGINE_API AGameNetworkManager : public AInfo
{
	GENERATED_BODY()

public:
	UPROPERTY(GlobalConfig)
	int32 TotalNetBandwidth = 32000;

	UPROPERTY(GlobalConfig)
	int32 MinDynamicBandwidth = 4000;

	UPROPERTY(GlobalConfig)
	int32 MaxDynamicBandwidth = 7000;
};
