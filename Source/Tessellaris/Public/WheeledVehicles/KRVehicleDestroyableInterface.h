#pragma once

#include "UObject/Interface.h"
#include "KRVehicleDestroyableInterface.generated.h"

class UAkAudioEvent;
class UParticleSystem;

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRVehicleDestroyableInterface : public UInterface
{
	GENERATED_BODY()
};

/** An actor that a vehicle destroys by driving into it. */
class TESSELLARIS_API IKRVehicleDestroyableInterface
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintNativeEvent, Category = "Vehicle" )
	UAkAudioEvent* GetDestroyAudioEvent() const;
	UFUNCTION( BlueprintNativeEvent, Category = "Vehicle" )
	UParticleSystem* GetDestroyEffect() const;
	/** Returns the least speed that destroys the actor, in centimetres per second. */
	UFUNCTION( BlueprintNativeEvent, Category = "Vehicle" )
	float GetForceThreshold() const;
};
