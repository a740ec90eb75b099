#pragma once

#include "AkAudioType.h"
#include "AkRtpc.generated.h"

/** A parameter that sounds follow while they play. */
UCLASS(BlueprintType)
class AKAUDIO_API UAkRtpc : public UAkAudioType
{
	GENERATED_BODY()

public:
	/** The value that a component's sounds follow until the component sets one. */
	UPROPERTY(EditAnywhere, Category=AkRtpc)
	float DefaultValue = 0.f;
};
