#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Engine/TimerHandle.h"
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
	ETPDS_None, // No vehicle is docked.
	ETPDS_WaitingToStart,
	ETPDS_Loading, // The loading is played; the cargo moves when it ends.
	ETPDS_Unloading,
	ETPDS_WaitingForTransfer, // The cargo moves as soon as the platform has power.
	ETPDS_Complete,
	ETPDS_WaitForTransferCondition, // One transfer could not fill or empty the vehicle yet, as its train demands.
	ETPDS_IdleWaitForTime, // The cargo has moved, but the train must not leave yet.
};

/**
 * A building with a piece of track of its own, at which one vehicle of a train is served. The platforms of a row are joined end to end.
 *
 * The server decides everything about docking. The station hands each platform its vehicle, and waits until all have finished. A platform of this class
 * finishes in the next tick.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableTrainPlatform : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	AKRBuildableTrainPlatform();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Destroyed() override;

	// AKRBuildable
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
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

	/** Returns whether the platform faces against the first platform of its row. */
	bool IsOrientationReversed() const { return mIsOrientationReversed; }
	/** Call it before the platform begins play. */
	void SetOrientationReversed( bool isReversed ) { mIsOrientationReversed = isReversed; }

	const TArray<TObjectPtr<UKRTrainPlatformConnection>>& GetPlatformConnections() const { return mPlatformConnections; }

	// --- Docking. Server only, but for the queries. ---

	/** Returns whether the platform serves a vehicle of a train that has docked at this station. */
	bool IsServing( const AKRBuildableRailroadStation* station ) const
	{
		return mPlatformDockingStatus != ETrainPlatformDockingStatus::ETPDS_None && mStationDockingMaster == station;
	}
	/** Begins to serve a vehicle. Called by the station at which its train has docked. */
	virtual void NotifyTrainDocked( AKRRailroadVehicle* vehicle, AKRBuildableRailroadStation* station );
	/** Asks to end the docking early. The next step of the sequence does so. Does nothing while no vehicle is docked. */
	virtual void CancelDockingSequence() { mDockWasCancelled = mPlatformDockingStatus != ETrainPlatformDockingStatus::ETPDS_None; }

	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	AKRRailroadVehicle* GetDockedActor() const { return mDockedRailroadVehicle; }
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	ETrainPlatformDockingStatus GetDockingStatus() const { return mPlatformDockingStatus; }

	/** Returns whether somebody has asked to end the docking early. */
	UFUNCTION( BlueprintPure, Category = "Train Platform" )
	bool IsDockingCancelled() const { return mDockWasCancelled; }

protected:
	/** Tells the platform's track and connections about each other, and joins the platform to the third rail. Does nothing without a track. */
	virtual void SetupRailroadTrack();

	/** Takes the next step of serving the docked vehicle. */
	virtual void UpdateDockingSequence() { FinishDockingSequence(); }
	/** Lets the docked vehicle go, and tells the station. */
	virtual void FinishDockingSequence();
	/** Goes on with the docking of the save, or ends it if its vehicle or station is gone. */
	virtual void ResumeDockingSequence();
	/** Calls UpdateDockingSequence after some seconds, or in the next tick. This replaces the step that was queued before. */
	void QueueDockingStep( float delay = 0.f );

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

	/** Whether the platform faces against the first platform of its row. */
	UPROPERTY( SaveGame )
	bool mIsOrientationReversed = false;

	UPROPERTY( ReplicatedUsing = OnRep_UpdateDockingStatus )
	ETrainPlatformDockingStatus mPlatformDockingStatus = ETrainPlatformDockingStatus::ETPDS_None;

	/** The status from which a loaded platform goes on. */
	UPROPERTY( SaveGame )
	ETrainPlatformDockingStatus mSavedDockingStatus = ETrainPlatformDockingStatus::ETPDS_None;

	/** The next step of the docking. */
	FTimerHandle mDockingSequenceTimerHandle;

	UPROPERTY( Replicated )
	bool mDockWasCancelled = false;
};

/** A platform that moves no cargo. It keeps a vehicle's place in the row. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableTrainPlatformEmpty : public AKRBuildableTrainPlatform
{
	GENERATED_BODY()
};
