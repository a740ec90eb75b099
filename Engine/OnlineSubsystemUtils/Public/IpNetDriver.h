#pragma once

#include "Engine/NetDriver.h"
#include "IpNetDriver.generated.h"

/** The net driver that uses UDP. Its configuration applies to all games of this machine. */
UCLASS(transient, config=Engine)
class ONLINESUBSYSTEMUTILS_API UIpNetDriver : public UNetDriver
{
	GENERATED_BODY()
};
