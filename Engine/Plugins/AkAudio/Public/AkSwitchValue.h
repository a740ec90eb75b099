#pragma once

#include "AkAudioType.h"
#include "AkSwitchValue.generated.h"

/** One position of a switch that selects among the variants of a sound. */
UCLASS(BlueprintType)
class AKAUDIO_API UAkSwitchValue : public UAkAudioType
{
	GENERATED_BODY()

public:
	/** The name of the switch. */
	UPROPERTY(EditAnywhere, Category=AkSwitchValue)
	FString GroupName;

	uint32 GetGroupID() const { return GetIDFromString(GroupName); }
};
