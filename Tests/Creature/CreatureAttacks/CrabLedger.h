#pragma once

#include "Creature/KRFlyingBabyCrab.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "CrabLedger.generated.h"

/** Counts how often each crab of the server has exploded. */
UCLASS()
class UCrabLedger : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void Count(AKRFlyingBabyCrab* Crab)
	{
		if (Crab->HasAuthority())
		{
			++Explosions.FindOrAdd(Crab->GetFName());
		}
	}

	static inline TMap<FName, int32> Explosions;
};
