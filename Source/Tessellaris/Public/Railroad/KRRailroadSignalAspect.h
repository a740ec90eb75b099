#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KRRailroadSignalAspect.generated.h"

/** What a signal tells the train in front of it. */
UENUM( BlueprintType )
enum class ERailroadSignalAspect : uint8
{
	RSA_None,
	RSA_Clear,
	RSA_Stop,
	/** Stop at the station. Trains see it at the end of their path; no signal shows it. */
	RSA_Dock,
};
