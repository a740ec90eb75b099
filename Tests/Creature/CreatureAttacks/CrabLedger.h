#pragma once

#include "Creature/KRFlyingBabyCrab.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "CrabLedger.generated.h"

/** Counts how often each crab of the server has exploded, and how many explosions clients have seen. */
UCLASS()
class UCrabLedger : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void Count(AKRFlyingBabyCrab* Crab) { ++(Crab->GetNetMode() == NM_Client ? NumOnClients : Explosions.FindOrAdd(Crab->GetFName())); }

	static inline TMap<FName, int32> Explosions;
	static inline int32 NumOnClients = 0;
};
