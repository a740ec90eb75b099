#pragma once

#include "Factory/KRFactoryCustomization.h"
#include "Hologram/KRHologram.h"
#include "KRVehicleHologram.generated.h"

class AKRVehicle;

/** Previews a vehicle. It stands upright where the player aims, and snaps to nothing. */
UCLASS()
class TESSELLARIS_API AKRVehicleHologram : public AKRHologram
{
	GENERATED_BODY()

public:
	AKRVehicleHologram() { mCreateClearanceSnapMeshVisualization = false; }

	void BeginPlay() override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	/** Spawns the vehicle, and makes the builder its owner. */
	AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) override;

protected:
	/** Returns null if the build class is no vehicle. */
	virtual AKRVehicle* ConstructVehicle( FNetConstructionID constructionID ) const { return SpawnVehicle( GetActorTransform(), constructionID ); }
	AKRVehicle* SpawnVehicle( const FTransform& transform, FNetConstructionID constructionID ) const;

	/** Spawns the vehicle, but leaves it to the caller to finish the spawn. Logs and returns null if the build class is no vehicle. */
	AKRVehicle* BeginSpawnVehicle( const FTransform& transform, FNetConstructionID constructionID, ESpawnActorCollisionHandlingMethod collisionHandling ) const;

	UPROPERTY()
	FFactoryCustomizationData mCustomizationData;

	UPROPERTY()
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> mDefaultSwatch;
};

/** Previews a wheeled vehicle, which is built a metre above the aim and drops onto its wheels. */
UCLASS()
class TESSELLARIS_API AKRWheeledVehicleHologram : public AKRVehicleHologram
{
	GENERATED_BODY()

protected:
	AKRVehicle* ConstructVehicle( FNetConstructionID constructionID ) const override;
};
