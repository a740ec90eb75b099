#pragma once

#include "Drones/KRDroneVehicle.h"
#include "KRDroneTransport.generated.h"

/** A drone that the map shows with its heading, and that clears the fog along its way. */
UCLASS( Abstract, config=Game )
class TESSELLARIS_API AKRDroneTransport : public AKRDroneVehicle
{
	GENERATED_BODY()

public:
	FRotator GetRealActorRotation() override { return GetActorRotation(); }
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_Drone; }
	EFogOfWarRevealType GetActorFogOfWarRevealType() override { return EFogOfWarRevealType::FOWRT_Dynamic; }
};
