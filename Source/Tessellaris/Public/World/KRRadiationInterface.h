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
class TESSELLARIS_API IKRRadiationInterface
{
	GENERATED_BODY()

public:
	/** Exposes the actor to an intensity from 0 to 1 for duration seconds. The direction points towards the sources, and is not normalised. */
	UFUNCTION( BlueprintNativeEvent, Category = "Radiation" )
	void ReceiveRadiation( float amount, float duration, FVector direction, TSubclassOf<UKRDamageType> damageType );

	UFUNCTION( BlueprintNativeEvent, Category = "Radiation" )
	bool CanReceiveRadiation() const;
};
