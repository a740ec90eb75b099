#pragma once

#include "WheeledVehicles/KRDriveablePawn.h"
#include "KRVehicle.generated.h"

class AKRHologram;

/** The base of vehicles. */
UCLASS( Abstract )
class TESSELLARIS_API AKRVehicle : public AKRDriveablePawn
{
	GENERATED_BODY()

public:
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Vehicle" )
	FText mDisplayName;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Vehicle" )
	FText mDescription;

	/** The hologram that previews the vehicle's placement. */
	UPROPERTY( EditDefaultsOnly, Category = "Vehicle" )
	TSubclassOf<AKRHologram> mHologramClass;
};
