#pragma once

#include "Engine/DeveloperSettings.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "KRMapCompassSettings.generated.h"

class UKRWorldHeightData;
class UNiagaraSystem;
class UStaticMesh;

/** A letter on the compass. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FCompassCardinalDirection
{
	GENERATED_BODY()

	/** The direction in the world that the letter stands for. */
	UPROPERTY( EditAnywhere, Category = "Compass" )
	FVector2f CardinalDirection = FVector2f::ZeroVector;

	UPROPERTY( EditAnywhere, Category = "Compass" )
	TSoftObjectPtr<UTexture2D> CardinalDirectionTexture;

	/** The vertical offset, in icon heights. */
	UPROPERTY( EditAnywhere, Category = "Compass" )
	float CompassHeightOffset = 0.f;

	UPROPERTY( EditAnywhere, Category = "Compass" )
	FVector2f ImageSize = FVector2f::ZeroVector;
};

/** The settings of the map, its markers and its fog, and of the compass. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Map and Compass Settings") )
class TESSELLARIS_API UKRMapCompassSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	// These load their asset if necessary, and return null if it is not set or has the wrong class.
	UFUNCTION( BlueprintCallable, Category = "Map" )
	UStaticMesh* GetMapMarkerMesh() const;
	UFUNCTION( BlueprintCallable, Category = "Map" )
	UMaterialInterface* GetMapMarkerDefaultMaterial() const;
	UFUNCTION( BlueprintCallable, Category = "Map" )
	UStaticMesh* GetHighlightedMarkerMesh() const;
	UFUNCTION( BlueprintCallable, Category = "Map" )
	UMaterialInterface* GetHighlightedMarkerMaterial() const;
	UNiagaraSystem* GetHighlightedMarkerNiagaraSystem() const;
	UKRWorldHeightData* GetWorldHeightData() const;

	/** The distance in world units that each value stands for. All five must be listed; a negative distance means no limit. */
	UPROPERTY( config, EditAnywhere, Category = "Compass" )
	TMap<ECompassViewDistance, float> mCompassViewDistances;

	/** The range of heights over which the fog's reveal grows stronger, and within which the ground under a marker is searched. */
	UPROPERTY( config, EditAnywhere, Category = "Map" )
	float mLowestWorldLocation = 0.f;

	UPROPERTY( config, EditAnywhere, Category = "Map" )
	float mHighestWorldLocation = 0.f;

	/** The mesh that shows a stamp in the world. */
	UPROPERTY( config, EditAnywhere, Category = "Markers" )
	TSoftObjectPtr<UStaticMesh> mMapMarkerMesh;

	UPROPERTY( config, EditAnywhere, Category = "Markers" )
	TSoftObjectPtr<UMaterialInterface> mMapMarkerMaterial;

	UPROPERTY( config, EditAnywhere, Category = "Markers" )
	int32 mDefaultStampIconID = 0;

	/** The icon of the markers that replace beacons. */
	UPROPERTY( config, EditAnywhere, Category = "Markers" )
	int32 mMigratedBeaconIconID = 0;

	/** Seconds that the stamps in the world take to fade out. */
	UPROPERTY( config, EditAnywhere, Category = "Markers" )
	float mMapMarkerFadeOutDuration = 0.f;

	/** How far a stamp floats above its marker's location. */
	UPROPERTY( config, EditAnywhere, Category = "Markers" )
	float mMapMarkerObjectHeightOffset = 0.f;

	UPROPERTY( config, EditAnywhere, Category = "Highlights" )
	TSoftObjectPtr<UStaticMesh> mHighlightedMarkerMesh;

	UPROPERTY( config, EditAnywhere, Category = "Highlights" )
	FVector mHighlightMarkerMeshScale = FVector::ZeroVector;

	UPROPERTY( config, EditAnywhere, Category = "Highlights" )
	TSoftObjectPtr<UMaterialInterface> mHighlightedMarkerMaterial;

	/** If set, this effect shows a highlight instead of the mesh. */
	UPROPERTY( config, EditAnywhere, Category = "Highlights" )
	TSoftObjectPtr<UNiagaraSystem> mHighlightedMarkerNiagaraSystem;

	UPROPERTY( config, EditAnywhere, Category = "Markers" )
	FText mMapMarkerFailedToAddMessage;

	/** The range of the strength of a reveal. */
	UPROPERTY( config, EditAnywhere, Category = "Fog of War" )
	float mFogOfWarUpperRangeMin = 0.f;

	UPROPERTY( config, EditAnywhere, Category = "Fog of War" )
	float mFogOfWarUpperRangeMax = 0.f;

	/** The factor from a reveal's radius to that of its gradient. */
	UPROPERTY( config, EditAnywhere, Category = "Fog of War" )
	float mFogOfWarGradientExpandValue = 0.f;

	/** Whether moving actors reveal the map. */
	UPROPERTY( config, EditAnywhere, Category = "Fog of War" )
	bool mEnableFogOfWarRevealCalculations = false;

	UPROPERTY( config, EditAnywhere, Category = "Fog of War" )
	bool mEnableFogOfWarTextureUpdates = false;

	/** The map manager does not read this: the console variable Map.ForceSingleThreadedFOWCalculations decides. */
	UPROPERTY( config, EditAnywhere, Category = "Fog of War" )
	bool mForceSingleThreadedCalculations = false;

	/** The heights of the terrain, for placing markers. */
	UPROPERTY( config, EditAnywhere, Category = "Markers" )
	TSoftObjectPtr<UKRWorldHeightData> mWorldHeightData;

	UPROPERTY( config, EditAnywhere, Category = "Compass" )
	TArray<FCompassCardinalDirection> mCompassCardinalDirections;

	UPROPERTY( config, EditAnywhere, Category = "Compass" )
	FVector2f mCompassIconSize = FVector2f::ZeroVector;
};
