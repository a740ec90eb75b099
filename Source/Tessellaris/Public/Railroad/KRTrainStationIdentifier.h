#pragma once

#include "GameFramework/Info.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "Save/KRSaveInterface.h"
#include "KRTrainStationIdentifier.generated.h"

class AKRBuildableRailroadStation;

/** Stands for a train station on every client, also where the building itself is not relevant. The railroad subsystem creates and destroys it. */
UCLASS()
class TESSELLARIS_API AKRTrainStationIdentifier : public AInfo, public IKRSaveInterface, public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	AKRTrainStationIdentifier();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRSaveInterface
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return true; }

	// IKRActorRepresentationInterface
	FVector GetRealActorLocation() override;
	UTexture2D* GetActorRepresentationTexture() override;
	UMaterialInterface* GetActorRepresentationCompassMaterial() override;
	FText GetActorRepresentationText() override;
	void SetActorRepresentationText( const FText& newText ) override;
	FLinearColor GetActorRepresentationColor() override;
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_TrainStation; }

	/** Returns the station, or null. On a client it is also null while the station is not relevant. */
	UFUNCTION( BlueprintPure, Category = "Train Station" )
	AKRBuildableRailroadStation* GetStation() const { return mStation; }
	void SetStation( AKRBuildableRailroadStation* station ) { mStation = station; }

	UFUNCTION( BlueprintPure, Category = "Train Station" )
	const FText& GetStationName() const { return mStationName; }

	/** Renames the station. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Train Station" )
	void SetStationName( const FText& name );

	/** Returns the id of the track graph that the station stands on; INDEX_NONE for none. */
	UFUNCTION( BlueprintPure, Category = "Train Station" )
	int32 GetTrackGraphID() const { return mTrackGraphID; }
	void SetTrackGraphID( int32 trackGraphID ) { mTrackGraphID = trackGraphID; }

private:
	friend class AKRRailroadSubsystem;

	/** Tells the station, if there is one, that its name has changed. */
	void NotifyStationOfName() const;

	UFUNCTION()
	void OnRep_Station() { NotifyStationOfName(); }
	UFUNCTION()
	void OnRep_StationName() { NotifyStationOfName(); }

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_Station )
	TObjectPtr<AKRBuildableRailroadStation> mStation;

	UPROPERTY( Replicated )
	int32 mTrackGraphID = INDEX_NONE;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_StationName )
	FText mStationName;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;
};
