#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "AkAudioType.generated.h"

/** The base of assets that the audio engine identifies by a number. */
UCLASS(Abstract)
class AKAUDIO_API UAkAudioType : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the number that stands for the object's name. */
	uint32 GetShortID() const { return GetIDFromString(GetName()); }

	/** Returns the number that stands for a name. It does not depend on case. */
	static uint32 GetIDFromString(const FString& Name);
};
