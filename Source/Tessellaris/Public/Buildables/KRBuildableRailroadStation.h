#pragma once

#include "Buildables/KRBuildableTrainPlatform.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "KRBuildableRailroadStation.generated.h"

class AKRLocomotive;
class AKRTrainStationIdentifier;

/** A locomotive is docked at the station that the player wants to dismantle. */
UCLASS()
class TESSELLARIS_API UKRDDRailroadStationDocking : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRDDRailroadStationDocking() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "RailroadStationDocking", "A train is docked at this station." ); }
};

/** The platform that a train's locomotive stops at. It has a name, and the platforms that follow it in the row serve the vehicles behind the locomotive. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableRailroadStation : public AKRBuildableTrainPlatform
{
	GENERATED_BODY()

public:
	AKRBuildableRailroadStation();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Destroyed() override;

	// AKRBuildableFactory
	void Factory_Tick( float dt ) override;
	bool CanProduce_Implementation() const override { return false; }
	EProductionStatus GetProductionIndicatorStatus() const override;

	// IKRDismantleInterface
	bool CanDismantle_Implementation() const override { return !IsDocking() && Super::CanDismantle_Implementation(); }
	void Dismantle_Implementation() override;
	bool SupportsDismantleDisqualifiers_Implementation() const override { return true; }
	void GetDismantleDisqualifiers_Implementation(
		TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const override;

	/** Returns whether the locomotive may dock, because no other one is docked here. */
	bool CanDock( const AKRLocomotive* locomotive ) const;

	/**
	 * Lets the platforms of the row serve the vehicles behind a locomotive. Returns false if no platform has a vehicle to serve; the train then goes on.
	 *
	 * @param offset how far the locomotive stands before or, if negative, behind its ideal place.
	 */
	bool StartDocking( AKRLocomotive* locomotive, float offset );
	/** Called by each platform that has served its vehicle. After the last one, the train may go. */
	void NotifyPlatformDockingComplete( AKRBuildableTrainPlatform* platform );
	/** Returns the locomotive that has docked here, or null. */
	AKRLocomotive* GetDockingLocomotive() const { return mDockingLocomotive; }
	/** Asks all platforms to let their vehicles go. */
	void CancelDockingSequence() override;
	/** Returns how far the docked locomotive stands before its ideal place. Known on the server only, and 0 after a load. */
	float GetDockedVehicleOffset() const { return mDockedVehicleOffset; }

	/** Returns the connection from which the row of platforms starts, or null. */
	UKRTrainPlatformConnection* GetStationOutputConnection() const;

	/** Returns what stands for the station on clients and in time tables. */
	UFUNCTION( BlueprintPure, Category = "Train Station" )
	AKRTrainStationIdentifier* GetStationIdentifier() const { return mStationIdentifier; }
	void SetStationIdentifier( AKRTrainStationIdentifier* identifier ) { mStationIdentifier = identifier; }

	/** Returns the rule set of the stop that is being served, or was served last. */
	UFUNCTION( BlueprintPure, Category = "Train Station" )
	const FTrainDockingRuleSet& GetDockedTrainRuleSet() const { return mCurrentDockedWithRuleSet; }
	/** Returns the seconds since the docking has started. */
	UFUNCTION( BlueprintPure, Category = "Train Station" )
	float GetCurrentDockForDuration() const { return mCurrentDockForDuration; }
	/** Lets the docked train leave before the time of its rule set is over. */
	UFUNCTION( BlueprintCallable, Category = "Train Station" )
	void ClearRuleSetTimeRequirement() { mCurrentDockedWithRuleSet.DockForDuration = 0.f; }

	UTexture2D* GetActorRepresentationTexture() const { return mActorRepresentationTexture; }
	UMaterialInterface* GetCompassMaterial() const { return mCompassMaterial; }

	/** Called on every machine when the station has a new name. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Train Station" )
	void OnNameChanged();

	// The station's representation on the map and the compass.

	UFUNCTION( BlueprintImplementableEvent, Category = "Representation" )
	FText GetRepresentationText() const;
	UFUNCTION( BlueprintImplementableEvent, Category = "Representation" )
	void SetRepresentationText( const FText& newText );
	UFUNCTION( BlueprintImplementableEvent, Category = "Representation" )
	FLinearColor GetDefaultRepresentationColor() const;

protected:
	// AKRBuildableTrainPlatform
	void SetupRailroadTrack() override;
	/** Lets the docked train go. A station that has served a vehicle of another station's train tells that station instead. */
	void FinishDockingSequence() override;
	void ResumeDockingSequence() override;

private:
	/** Returns whether platforms are serving a train of this station. */
	bool IsDocking() const;
	/** Hands the vehicles behind a locomotive to the platforms of the row, in order. Returns whether any platform has got one. */
	bool DockVehiclesToPlatforms( AKRLocomotive* locomotive );
	/** Docks the train of the save again, or forgets it if it is gone. */
	void RestoreDockedTrain();

	UFUNCTION()
	void OnRep_StationIdentifier() { OnNameChanged(); }

	UPROPERTY( EditDefaultsOnly, Category = "Train Station" )
	bool mShouldTeleportHere = false;

	UPROPERTY( ReplicatedUsing = OnRep_StationIdentifier )
	TObjectPtr<AKRTrainStationIdentifier> mStationIdentifier;

	/** The platforms that are still serving the docked train, in the order of the row. */
	UPROPERTY( SaveGame )
	TArray<TObjectPtr<AKRBuildableTrainPlatform>> mDockedPlatformList;

	UPROPERTY( SaveGame )
	FTrainDockingRuleSet mCurrentDockedWithRuleSet;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRLocomotive> mDockingLocomotive;

	UPROPERTY( SaveGame )
	float mCurrentDockForDuration = 0.f;

	/** How far the docked locomotive stands from its ideal place. */
	float mDockedVehicleOffset = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mCompassMaterial;
};
