#pragma once

#include "Engine/NetDriver.h"
#include "IpNetDriver.generated.h"

/** The driver that talks over UDP. Its configuration holds for all games of this machine. */
UCLASS(transient, config=Engine)
class ONLINESUBSYSTEMUTILS_API UIpNetDriver : public UNetDriver
{
	GENERATED_BODY()
};
