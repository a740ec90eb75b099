#pragma once

#include "Engine/DeveloperSettings.h"
#include "Railroad/KRTrainStatus.h"
#include "UObject/SoftObjectPtr.h"
#include "WheeledVehicles/KRVehicleStatus.h"
#include "KRCompassMaterialSettings.generated.h"

class UMaterialInterface;
class UTexture2D;

/** The look of the compass entries that have a representation class of their own. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Compass Material Settings") )
class TESSELLARIS_API UKRCompassMaterialSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	UPROPERTY( config, EditAnywhere, Category = "Markers" )
	TSoftObjectPtr<UMaterialInterface> mStampMaterial;

	UPROPERTY( config, EditAnywhere, Category = "Markers" )
	TSoftObjectPtr<UMaterialInterface> mMarkerMaterial;

	UPROPERTY( config, EditAnywhere, Category = "Pings" )
	TSoftObjectPtr<UMaterialInterface> mPlayerPingCompassMaterial;

	/** {0} is the distance in metres. */
	UPROPERTY( config, EditAnywhere, Category = "Pings" )
	FText mPlayerPingText;

	UPROPERTY( config, EditAnywhere, Category = "Resources" )
	TSoftObjectPtr<UMaterialInterface> mResourceCompassMaterial;

	UPROPERTY( config, EditAnywhere, Category = "Resources" )
	TSoftObjectPtr<UMaterialInterface> mFrackingNodeCompassMaterial;

	UPROPERTY( config, EditAnywhere, Category = "Resources" )
	TSoftObjectPtr<UMaterialInterface> mClusterResourceCompassMaterial;

	/** {0} is the distance in metres. */
	UPROPERTY( config, EditAnywhere, Category = "Resources" )
	FText mResourceNodeDistanceToPlayerText;

	/** The effect behind a node that the resource scanner has just found. */
	UPROPERTY( config, EditAnywhere, Category = "Resources" )
	TSoftObjectPtr<UMaterialInterface> mResourceScannerPingEffectMaterial;

	UPROPERTY( config, EditAnywhere, Category = "Resources" )
	FVector2f mResourceScannerPingEffectImageSize = FVector2f::ZeroVector;

	/** Seconds of one loop of the effect. */
	UPROPERTY( config, EditAnywhere, Category = "Resources" )
	float mResourceScannerPingEffectLoopTime = 0.f;

	/** Seconds after which the effect ends. */
	UPROPERTY( config, EditAnywhere, Category = "Resources" )
	float mResourceScannerPingEffectTotalTime = 0.f;

	/** The scale of a node's icon at mResourceMaxCompassDistance and beyond. */
	UPROPERTY( config, EditAnywhere, Category = "Resources" )
	float mResourceCompassDistanceFarScale = 0.f;

	/** The scale of a node's icon at the distance 0. */
	UPROPERTY( config, EditAnywhere, Category = "Resources" )
	float mResourceCompassDistanceNearScale = 0.f;

	UPROPERTY( config, EditAnywhere, Category = "Resources" )
	float mResourceMaxCompassDistance = 0.f;

	UPROPERTY( config, EditAnywhere, Category = "Warnings" )
	TSoftObjectPtr<UTexture2D> mWarningIcon;

	/** The colour of a warning that the maps below do not list. */
	UPROPERTY( config, EditAnywhere, Category = "Warnings" )
	FLinearColor mWarningIconColor = FLinearColor::Transparent;

	UPROPERTY( config, EditAnywhere, Category = "Warnings" )
	TMap<EVehicleStatus, FLinearColor> mVehicleStatusWarningColors;

	UPROPERTY( config, EditAnywhere, Category = "Warnings" )
	TMap<EDockingStationStatus, FLinearColor> mDockingStationWarningColors;

	UPROPERTY( config, EditAnywhere, Category = "Warnings" )
	TMap<ETrainStatus, FLinearColor> mTrainStatusWarningColors;

	/** These replace the colour of TS_SelfDriving for single errors. */
	UPROPERTY( config, EditAnywhere, Category = "Warnings" )
	TMap<ESelfDrivingLocomotiveError, FLinearColor> mTrainSelfDrivingErrorWarningColorOverrides;
};
