#pragma once

#include "Buildables/KRBuildingTagInterface.h"
#include "GameFramework/Info.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "Save/KRSaveInterface.h"
#include "WheeledVehicles/KRVehicleStatus.h"
#include "KRDockingStationInfo.generated.h"

class AKRBuildableDockingStation;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnDockingStationStatusChanged, EDockingStationStatus, status );

/**
 * Stands in for a truck station on every machine, however far away the station is. It carries the station's name, status and entry on the map.
 *
 * The station creates it on the server, and destroys it at its own end.
 */
UCLASS()
class TESSELLARIS_API AKRDockingStationInfo : public AInfo, public IKRSaveInterface, public IKRActorRepresentationInterface, public IKRBuildingTagInterface
{
	GENERATED_BODY()

public:
	AKRDockingStationInfo();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRSaveInterface
	bool ShouldSave_Implementation() const override { return true; }
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	// IKRActorRepresentationInterface
	bool AddAsRepresentation() override;
	FVector GetRealActorLocation() override { return mLocation; }
	UTexture2D* GetActorRepresentationTexture() override { return mActorRepresentationTexture; }
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterialInstance; }
	FText GetActorRepresentationText() override { return FText::AsCultureInvariant( mBuildingTag ); }
	void SetActorRepresentationText( const FText& newText ) override;
	FLinearColor GetActorRepresentationColor() override { return mDefaultRepresentationColor; }
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_VehicleDockingStation; }

	// IKRBuildingTagInterface
	bool HasBuildingTag_Implementation() const override { return true; }
	void SetHasBuildingTag_Implementation( bool hasBuildingTag ) override {}
	FString GetBuildingTag_Implementation() const override { return mBuildingTag; }
	void SetBuildingTag_Implementation( const FString& buildingTag ) override;

	/** Takes over the station's data. Server only; call it before the spawn is finished. */
	void Init( AKRBuildableDockingStation* station );

	/** Null on clients. */
	AKRBuildableDockingStation* GetStation() const { return mStation; }

	UFUNCTION( BlueprintPure, Category = "Docking Station" )
	EDockingStationStatus GetStationStatus() const { return mStatus; }
	void SetStationStatus( EDockingStationStatus status );

	/** Broadcast on every machine. */
	UPROPERTY( BlueprintAssignable, Category = "Docking Station" )
	FOnDockingStationStatusChanged StationStatusChangedDelegate;

private:
	void CopyStationData();
	UFUNCTION()
	void OnRep_Status() { StationStatusChangedDelegate.Broadcast( mStatus ); }
	UFUNCTION()
	void OnRep_BuildingTag() { UpdateRepresentation(); }

	UPROPERTY()
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Status )
	EDockingStationStatus mStatus = EDockingStationStatus::DSS_Operational;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableDockingStation> mStation;

	UPROPERTY( Replicated )
	FVector mLocation = FVector::ZeroVector;

	UPROPERTY( Replicated )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;

	UPROPERTY( Replicated )
	FLinearColor mDefaultRepresentationColor = FLinearColor::Transparent;

	/** The station's name on the map. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_BuildingTag )
	FString mBuildingTag = TEXT( "DockingStation" );
};
