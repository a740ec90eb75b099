#pragma once

#include "Railroad/KRRailroadVehicle.h"
#include "KRLocomotive.generated.h"

class AKRLocomotive;

DECLARE_MULTICAST_DELEGATE_TwoParams( FOnLocomotiveControllerChanged, AKRLocomotive*, AController* );

/** The powered railroad vehicle, which a player can drive. */
// TODO(Railroad): driving, power and saving.
UCLASS()
class TESSELLARIS_API AKRLocomotive : public AKRRailroadVehicle
{
	GENERATED_BODY()

public:
	/** Broadcast on the server, for the locomotives of all worlds, when a controller takes one over and when it lets go. */
	// TODO(Railroad): broadcasting them from PossessedBy and UnPossessed.
	static FOnLocomotiveControllerChanged OnPossessedBy;
	static FOnLocomotiveControllerChanged OnUnPossessed;
};
