#pragma once

#include "Drones/KRDroneTransport.h"
#include "TinStork.generated.h"

/** A drone that uncovers the map as far around it as a player does. */
UCLASS()
class SAMPLECONTENT_API ATinStork : public AKRDroneTransport
{
	GENERATED_BODY()

public:
	float GetActorFogOfWarRevealRadius() override { return 20000.f; }
};
