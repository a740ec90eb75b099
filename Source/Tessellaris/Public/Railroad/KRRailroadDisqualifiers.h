#pragma once

#include "Hologram/KRConstructDisqualifier.h"

#include "KRRailroadDisqualifiers.generated.h"

/** A vehicle that is not dismantled with the track stands on it. */
UCLASS()
class TESSELLARIS_API UKRDDRailwayHasVehicles : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRDDRailwayHasVehicles() { mDisqfualifyingText = LOCTABLE( "Messages_UI", "ConstructDisqualifiers/DismantleMode/OccupiedRailwaySegment" ); }
};

/** A vehicle that is not dismantled with the platform stands on its track. */
UCLASS()
class TESSELLARIS_API UKRDDRailroadPlatformHasVehicles : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRDDRailroadPlatformHasVehicles()
	{
		mDisqfualifyingText = LOCTABLE( "Messages_UI", "ConstructDisqualifiers/DismantleMode/OccupiedTrainPlatform/VehiclesOnIt" );
	}
};
