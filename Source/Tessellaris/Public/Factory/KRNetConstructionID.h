#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRNetConstructionID.generated.h"

/** Pairs the pending hologram that a client shows at once with the building that the server spawns for it. */
USTRUCT()
struct TESSELLARIS_API FNetConstructionID
{
	GENERATED_BODY()

	/** Returns whether the ID has been through both a client and the server. */
	bool IsValid() const { return NetPlayerID >= 0 && Server_ID != 0 && Client_ID != 0; }

	/** The slot number of the player who asked; -1 for none. */
	UPROPERTY()
	int8 NetPlayerID = -1;

	/** The serial numbers given by the server and by the client; 0 until given. */
	UPROPERTY()
	uint16 Server_ID = 0;
	UPROPERTY()
	uint16 Client_ID = 0;
};
