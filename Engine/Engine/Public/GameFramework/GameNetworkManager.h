#pragma once

#include "GameFramework/Info.h"
#include "GameNetworkManager.generated.h"

/** How much a server may send in all, in bytes for each second. */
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
