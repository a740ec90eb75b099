#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildableTrainPlatform.generated.h"

class AKRBuildableRailroadStation;
class AKRBuildableRailroadTrack;
class AKRRailroadVehicle;
class UKRTrainPlatformConnection;
struct FRailroadTrackPosition;

/** How far a platform has come with serving the vehicle that is docked at it. */
UENUM( BlueprintType )
enum class ETrainPlatformDockingStatus : uint8
{
	ETPDS_None,
	ETPDS_WaitingToStart,
	ETPDS_Loading,
	ETPDS_Unloading,
	ETPDS_WaitingForTransfer,
	ETPDS_Complete,
	ETPDS_WaitForTransferCondition,
	ETPDS_IdleWaitForTime,
};

/**
 * A building with a piece of track of its own, at which one vehicle of a train is served. The platforms of a row are joined end to end.
 *
 * The server decides everything about docking.
 */
// TODO(Railroad): serving a docked vehicle, and going on with it after a load.
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableTrainPlatform : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	AKRBuildableTrainPlatform();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRBuildable
	bool IsUseable_Implementation() const override;
	bool CanDismantle_Implementation() const override;
	void GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const override;
	void Dismantle_Implementation() override;
	/** Parts the platform from the third rail, which is no part of a blueprint, until the blueprint is written. */
	void PreSerializedToBlueprint() override;
	void PostSerializedToBlueprint() override;

	/** Gives the platform its track. Call it once, after the platform and the track were spawned. */
	void AssignRailroadTrack( AKRBuildableRailroadTrack* track );
	AKRBuildableRailroadTrack* GetRailroadTrack() const { return mRailroadTrack; }

	/** Returns the far end of the platform's track, facing out of the platform; an invalid position without a track. */
	FRailroadTrackPosition GetTrackPosition() const;

	/** Returns the id of the track graph that the platform stands on; INDEX_NONE without a track. */
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	int32 GetTrackGraphID() const;

	/** Returns the platform's other connection. If there is none, logs it and returns null. */
	UKRTrainPlatformConnection* GetConnectionInOppositeDirection( const UKRTrainPlatformConnection* connection ) const;

	/** Asks to end the docking early. */
	virtual void CancelDockingSequence() { mDockWasCancelled = true; }

	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	ETrainPlatformDockingStatus GetDockingStatus() const { return mPlatformDockingStatus; }

	/** Returns whether somebody has asked to end the docking early. */
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	bool IsDockingCancelled() const { return mDockWasCancelled; }

protected:
	/** Tells the platform's track and connections about each other. Does nothing without a track. */
	virtual void SetupRailroadTrack();

	UFUNCTION()
	virtual void OnRep_RailroadTrack() { SetupRailroadTrack(); }
	UFUNCTION()
	virtual void OnRep_UpdateDockingStatus() {}
	UFUNCTION()
	virtual void OnRep_DockedRailroadVehicle() {}

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_RailroadTrack )
	TObjectPtr<AKRBuildableRailroadTrack> mRailroadTrack;

	/** Both connections, in order. */
	UPROPERTY()
	TArray<TObjectPtr<UKRTrainPlatformConnection>> mPlatformConnections;

	UPROPERTY( VisibleAnywhere, Category = "Train Platform" )
	TObjectPtr<UKRTrainPlatformConnection> mPlatformConnection0;

	UPROPERTY( VisibleAnywhere, Category = "Train Platform" )
	TObjectPtr<UKRTrainPlatformConnection> mPlatformConnection1;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_DockedRailroadVehicle )
	TObjectPtr<AKRRailroadVehicle> mDockedRailroadVehicle;

	/** The station with which the docked vehicle's train is docked. */
	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableRailroadStation> mStationDockingMaster;

	/** Whether the platform stands against the direction of its track. */
	UPROPERTY( SaveGame )
	bool mIsOrientationReversed = false;

	UPROPERTY( ReplicatedUsing = OnRep_UpdateDockingStatus )
	ETrainPlatformDockingStatus mPlatformDockingStatus = ETrainPlatformDockingStatus::ETPDS_None;

	/** The status from which a loaded platform goes on. */
	UPROPERTY( SaveGame )
	ETrainPlatformDockingStatus mSavedDockingStatus = ETrainPlatformDockingStatus::ETPDS_None;

	UPROPERTY( Replicated )
	bool mDockWasCancelled = false;
};
