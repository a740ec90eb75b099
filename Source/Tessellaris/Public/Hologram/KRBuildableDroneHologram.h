#pragma once

#include "Hologram/KRConstructDisqualifier.h"
#include "Hologram/KRVehicleHologram.h"
#include "KRBuildableDroneHologram.generated.h"

class AKRBuildableDroneStation;

/** The drone can only be built onto a drone station, and the player aims at none. */
UCLASS()
class TESSELLARIS_API UKRCDMustSnapStation : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDMustSnapStation() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "MustSnapStation", "This must be placed on a drone station." ); }
};

/** Another drone holds the station's pad. */
UCLASS()
class TESSELLARIS_API UKRCDOccupiedStation : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDOccupiedStation() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "OccupiedStation", "Another drone stands here." ); }
};

/** The station has a drone of its own already. */
UCLASS()
class TESSELLARIS_API UKRCDDroneStationHasDrone : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDDroneStationHasDrone() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "DroneStationHasDrone", "This drone station has a drone already." ); }
};

/** Previews a drone on the pad of a drone station, which becomes its home. */
UCLASS()
class TESSELLARIS_API AKRBuildableDroneHologram : public AKRVehicleHologram
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Destroyed() override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const override;
	/** Finds the station at the place that a client has sent. */
	void PostConstructMessageDeserialization() override;

protected:
	void CheckValidPlacement() override;
	AKRVehicle* ConstructVehicle( FNetConstructionID constructionID ) const override;

private:
	/** Returns false, and adds the reason, if the snapped station cannot take a new drone. */
	bool CheckStationIsFree();
	void SnapToStation( AKRBuildableDroneStation* station );
	void HideStationOutline() const;

	UPROPERTY( Replicated )
	TObjectPtr<AKRBuildableDroneStation> mSnappedStation;
};
