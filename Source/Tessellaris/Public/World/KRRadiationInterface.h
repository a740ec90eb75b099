#pragma once

#include "CoreMinimal.h"
#include "DamageTypes/KRDamageType.h"
#include "UObject/Interface.h"
#include "KRRadiationInterface.generated.h"

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRRadiationInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by actors that radiation can harm. Both functions are called on the server. */
// TODO(World): the radioactivity subsystem calls them.
class TESSELLARIS_API IKRRadiationInterface
{
	GENERATED_BODY()

public:
	/** Exposes the actor to an intensity from 0 to 1 for duration seconds. */
	UFUNCTION( BlueprintNativeEvent, Category = "Radiation" )
	void ReceiveRadiation( float amount, float duration, FVector direction, TSubclassOf<UKRDamageType> damageType );

	UFUNCTION( BlueprintNativeEvent, Category = "Radiation" )
	bool CanReceiveRadiation() const;
};
