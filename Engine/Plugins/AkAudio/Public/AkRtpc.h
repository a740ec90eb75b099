#pragma once

#include "AkAudioType.h"
#include "AkRtpc.generated.h"

/** A parameter that sounds follow while they play. */
UCLASS(BlueprintType)
class AKAUDIO_API UAkRtpc : public UAkAudioType
{
	GENERATED_BODY()
};
