#pragma once

#include "WheeledVehiclePawn.h"
#include "KRChaosWheeledVehicle.generated.h"

/** The plugin's own wheeled pawn, for content that needs none of the game's vehicle rules. */
UCLASS()
class TESSELLARIS_API AKRChaosWheeledVehicle : public AWheeledVehiclePawn
{
	GENERATED_BODY()

public:
	AKRChaosWheeledVehicle() { PrimaryActorTick.bCanEverTick = true; }
};
