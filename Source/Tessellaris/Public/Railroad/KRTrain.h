#pragma once

#include "GameFramework/Actor.h"
#include "Railroad/KRTrainAtcData.h"
#include "Railroad/KRTrainSimulation.h"
#include "Railroad/KRTrainStatus.h"
#include "Rendering/KRSignificanceInterface.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "Save/KRSaveInterface.h"
#include "KRTrain.generated.h"

class AKRBuildableRailroadStation;
class AKRLocomotive;
class AKRRailroadTimeTable;
class AKRTrainReplicationActor;
class UKRLocomotiveMovementComponent;
class UKRPowerConnectionComponent;
class UKRTrainSoundComponent;
class UMaterialInterface;
struct FTrainDockingRuleSet;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnSelfDrivingChanged, bool, enabled );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnDockingStateChanged, ETrainDockingState, state );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnSelfDrivingErrorChanged, ESelfDrivingLocomotiveError, error );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnTrainStatusChanged, ETrainStatus, status );

/**
 * A group of coupled railroad vehicles that drives as one. The railroad subsystem creates, joins, splits and moves trains.
 *
 * The server decides everything. Clients know all trains, but the vehicles only of those that are near.
 */
UCLASS()
class TESSELLARIS_API AKRTrain : public AActor, public IKRSaveInterface, public IKRSignificanceInterface, public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	AKRTrain();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Destroyed() override;
	void Tick( float deltaTime ) override;
	bool IsLevelBoundsRelevant() const override { return false; }

	// IKRSaveInterface
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	void GainedSignificance_Native() override;
	void LostSignificance_Native() override;
	float GetSignificanceRange() override { return mSignificanceRange; }

	/** These return the sphere around the train's vehicles, as of its last tick. */
	FVector GetSignificanceLocation() const { return mSignificanceLocation; }
	float GetSignificanceRadius() const { return mSignificanceRadius; }
	bool IsSignificant() const { return mIsSignificant; }

	UFUNCTION( BlueprintPure, Category = "Train" )
	AKRRailroadVehicle* GetFirstVehicle() const { return FirstVehicle; }
	UFUNCTION( BlueprintPure, Category = "Train" )
	AKRRailroadVehicle* GetLastVehicle() const { return LastVehicle; }
	/** Returns the locomotive whose controls drive the whole train, or null. */
	UFUNCTION( BlueprintPure, Category = "Train" )
	AKRLocomotive* GetMultipleUnitMaster() const { return mMultipleUnitMaster; }
	/** Returns -1 if the first vehicle stands on no track. */
	UFUNCTION( BlueprintPure, Category = "Train" )
	int32 GetTrackGraphID() const { return mTrackGraphID; }
	UFUNCTION( BlueprintPure, Category = "Train" )
	FText GetTrainName() const { return mTrainName; }
	UFUNCTION( BlueprintPure, Category = "Train" )
	ETrainStatus GetTrainStatus() const { return mTrainStatus; }
	UFUNCTION( BlueprintPure, Category = "Train" )
	bool IsDerailed() const { return mIsDerailed; }
	/** Returns whether the train has run into another one, and will derail as soon as the world around it is there. */
	UFUNCTION( BlueprintPure, Category = "Train" )
	bool HasPendingCollision() const { return mHasPendingCollision; }
	/** Returns whether a player drives the master locomotive. One who has left the game in its seat does not. */
	UFUNCTION( BlueprintPure, Category = "Train" )
	bool IsPlayerDriven() const;
	/** Returns whether the train ignores its driver, because it drives by itself, is docked or has derailed. */
	UFUNCTION( BlueprintPure, Category = "Train" )
	bool IsInputDisabled() const { return mIsSelfDrivingEnabled || IsDocked() || mIsDerailed; }

	/** Server only. */
	UFUNCTION( BlueprintCallable, Category = "Train" )
	void SetTrainName( const FText& name );

	const FTrainConsist& GetConsist() const { return mConsistData; }
	/** The railroad subsystem moves the train through this. */
	FTrainSimulationData& GetSimulationData() { return mSimulationData; }
	const FTrainSimulationData& GetSimulationData() const { return mSimulationData; }
	const FClientTrainData& GetClientTrainData() const { return mClientTrainData; }
	AKRTrainReplicationActor* GetTrainReplicationActor() const { return mTrainReplicationActor; }

	// --- The consist, in KRTrain_Consist.cpp. Server only, unless stated otherwise. ---

	/** Calls the function for each vehicle from the first one to the last, as they are coupled. */
	void ForEachVehicle( TFunctionRef<void( AKRRailroadVehicle& )> function ) const;

	/** Makes a group of coupled vehicles this train. */
	void Initialize( AKRRailroadVehicle* firstVehicle, AKRRailroadVehicle* lastVehicle );
	/** Connects the vehicles to the third rail, tells the clients who they are, and sums up their data. */
	void OnVehiclesChanged();
	/** Sums up the mass again. Call it when the payload of a vehicle has changed. */
	void RecalculateConsistPayloadData();
	void SetTrackGraphID( int32 trackGraphID ) { mTrackGraphID = trackGraphID; }

	/** Lets a locomotive, or with null nobody, drive the train. Without force, it does nothing and returns false if there is a master already. */
	bool SetMultipleUnitMaster( AKRLocomotive* locomotive, bool force );
	bool CanSetMultipleUnitMaster( const AKRLocomotive* locomotive ) const { return !mMultipleUnitMaster; }
	void OnMultipleUnitMasterChanged() { UpdateHeadlights(); }
	/** Called by a locomotive of the train when its driver has changed. */
	void OnDriverEntered();
	void OnDriverLeft();
	/** Lets the player in the master drive or, if nobody sits there, one in another engine. Without any, the train has no master. */
	void GiveControlToDriver();

	/** Puts the train's locomotives on the power circuit of its track graph, or on none if the graph is unknown. */
	void ConnectToThirdRail();
	void DisconnectFromThirdRail();

	/** Moves the train to the place where it could dock at a station. Its first vehicle must be a locomotive. */
	void Cheat_Teleport( const AKRBuildableRailroadStation* station );

	// --- Accidents, in KRTrain_Derail.cpp. Server only. ---

	/** Tells both vehicles of a collision about it, and lets both trains derail if it was hard enough. */
	void OnCollided( AKRRailroadVehicle* vehicle, float impactVelocity, AKRRailroadVehicle* otherVehicle, float otherImpactVelocity, bool isDerailed );
	/** Freezes the train, until the collision is resolved. */
	void SetPendingCollision();
	void ClearPendingCollision();
	/** Throws the train off its track. */
	UFUNCTION( NetMulticast, Reliable )
	void NetMulticast_OnDerail( float impactVelocity );
	/** Puts a derailed train back on its track. */
	void Rerail();

	// --- The map, in KRTrain_Representation.cpp ---

	// IKRActorRepresentationInterface
	bool AddAsRepresentation() override;
	bool IsActorStatic() override { return false; }
	FVector GetRealActorLocation() override;
	FRotator GetRealActorRotation() override;
	UTexture2D* GetActorRepresentationTexture() override { return GetActorRepresentationTextureInternal(); }
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterialInstance; }
	FText GetActorRepresentationText() override { return mTrainName; }
	void SetActorRepresentationText( const FText& newText ) override { SetTrainName( newText ); }
	FLinearColor GetActorRepresentationColor() override { return GetActorRepresentationColorInternal(); }
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_Train; }

	/** Refreshes the train's representation on this machine, also on a client. */
	void UpdateRepresentation_Local();

	// --- Self-driving, in KRTrain_SelfDriving.cpp ---

	UFUNCTION( BlueprintPure, Category = "Self Driving" )
	bool IsSelfDrivingEnabled() const { return mIsSelfDrivingEnabled; }
	UFUNCTION( BlueprintPure, Category = "Self Driving" )
	ESelfDrivingLocomotiveError GetSelfDrivingError() const { return mSelfDrivingError; }
	/** Lets the train follow its time table, or gives the controls back to the driver. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Self Driving" )
	void SetSelfDrivingEnabled( bool isEnabled );

	/** Returns whether the engines are too weak to pull the train up the slope on which it stands. Clients know it only of near trains. */
	bool IsTooHeavyForSlope() const;

	/** Called in each frame, also without a master: the search for a path finds one. */
	void TickSelfDriving( float deltaTime );
	/** Searches a path to a station from both ends of the train, and lets the locomotive with the shorter one lead. With diagnose, a failure is explained in the ATC data. */
	bool FindPath( AKRBuildableRailroadStation* station, bool diagnose );
	/** Returns what the train is doing. Known on the server only. */
	ESelfDrivingLocomotiveState GetSelfDrivingState() const { return mSelfDrivingData.State; }

	// --- Automatic train control, in KRTrain_Atc.cpp. Server only, for each train with a master. ---

	FTrainAtcData& GetAtcData() { return mAtcData; }
	const FTrainAtcData& GetAtcData() const { return mAtcData; }

	/** Looks at the way ahead. Called in each frame. */
	void TickAtc( float deltaTime );
	/** Lets the driver throw the next switch. */
	void TickPlayerDriving( float deltaTime );

	// Speeds are in centimetres per second, and accelerations in centimetres per second squared.

	static float CalcBrakeDistance( float speed, float endSpeed, float deceleration );
	/** Returns the speed from which the train can still brake to endSpeed within the distance. */
	static float CalcTargetSpeed( float endSpeed, float deceleration, float distance );
	static float CalcTargetAcceleration( float speed, float targetSpeed, float distance );
	static float CalcTargetDeceleration( float speed, float targetSpeed, float distance );

	// --- The time table and docking, in KRTrain_Docking.cpp ---

	UFUNCTION( BlueprintPure, Category = "Time Table" )
	AKRRailroadTimeTable* GetTimeTable() const { return TimeTable; }
	/** Returns whether the train has a time table with at least one stop. */
	UFUNCTION( BlueprintPure, Category = "Time Table" )
	bool HasTimeTable() const;
	/** Returns the train's time table, after creating it if there is none. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Time Table" )
	AKRRailroadTimeTable* NewTimeTable();

	UFUNCTION( BlueprintPure, Category = "Docking" )
	ETrainDockingState GetDockingState() const { return mDockingState; }
	UFUNCTION( BlueprintPure, Category = "Docking" )
	bool IsDocked() const { return mDockingState == ETrainDockingState::TDS_Docked; }
	/** Docks the train, which must be ready to, at the station that it stands at. The time table moves on to the next stop. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Docking" )
	void Dock();
	/** Asks the station to let the train go early. */
	UFUNCTION( BlueprintCallable, Category = "Docking" )
	void CancelDockingSequence();
	UFUNCTION( BlueprintPure, Category = "Docking" )
	bool IsDockingCancelRequested() const;
	/** Gives the rule set of the stop before the current one, because the time table moves on when the docking starts. Without a time table, changes nothing. */
	void GetDockingRuleSetForCurrentStop( FTrainDockingRuleSet& out_ruleSet ) const;
	/** Called by the station when its platforms begin to serve the train, and when they are done. */
	void OnDocked( AKRBuildableRailroadStation* station );
	void OnDockingComplete();

	UPROPERTY( BlueprintAssignable, Category = "Self Driving" )
	FOnSelfDrivingChanged mOnSelfDrivingChanged;

	UPROPERTY( BlueprintAssignable, Category = "Docking" )
	FOnDockingStateChanged mOnDockingStateChanged;

	UPROPERTY( BlueprintAssignable, Category = "Self Driving" )
	FOnSelfDrivingErrorChanged mOnSelfDrivingErrorChanged;

	/** Broadcast whenever the status is worked out again, even if it stays the same. */
	UPROPERTY( BlueprintAssignable, Category = "Train" )
	FOnTrainStatusChanged mOnTrainStatusChanged;

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Representation" )
	UTexture2D* GetActorRepresentationTextureInternal() const;
	UFUNCTION( BlueprintImplementableEvent, Category = "Representation" )
	FLinearColor GetActorRepresentationColorInternal() const;

private:
	friend class AKRRailroadSubsystem;
	friend class FTrainSelfDriver;

	/** Works out the status from the train's state, and shows it on the map. */
	void UpdateTrainStatus();
	void UpdateHeadlights();
	/** Returns the first locomotive that has a driver, or null. Nobody drives a derailed train. */
	AKRLocomotive* FindDrivenLocomotive() const;
	/** Shows where the vehicles of a derailed train will be put back, once all wrecks have gone far from there. */
	void ShowDerailHolograms();

	void GotoSelfDrivingState( ESelfDrivingLocomotiveState state );
	void ReportSelfDrivingError( ESelfDrivingLocomotiveError error );
	void TickSelfDriving_Idle( ESelfDrivingLocomotiveError& out_error );
	void TickSelfDriving_FollowPath( float deltaTime, ESelfDrivingLocomotiveError& out_error );

	void UpdateTargetSpeed();
	void UpdateReadyToDock();
	void SetDockingState( ETrainDockingState state );

	/** Lists the vehicles as they are coupled, and spawns a new replication actor for them. */
	void RebuildConsist_Server();
	/** Lists the vehicles that have arrived with the replication actor. */
	void RebuildConsist_Client();
	void RecalculateConsistData();

	UFUNCTION()
	void OnRep_MultipleUnitMaster( AKRLocomotive* previousMaster );
	UFUNCTION()
	void OnRep_TrainStatus() { mOnTrainStatusChanged.Broadcast( mTrainStatus ); }
	UFUNCTION()
	void OnRep_IsSelfDrivingEnabled();
	UFUNCTION()
	void OnRep_SelfDrivingError();
	UFUNCTION()
	void OnRep_DockingState() { mOnDockingStateChanged.Broadcast( mDockingState ); }
	UFUNCTION()
	void OnRep_TrainReplicationActor( AKRTrainReplicationActor* previousActor );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Sound" )
	TSubclassOf<UKRTrainSoundComponent> mSoundComponentClass;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Train" )
	FTrainConsist mConsistData;

	FTrainAtcData mAtcData;

	UPROPERTY( SaveGame )
	FTrainSimulationData mSimulationData;

	FTrainSelfDrivingData mSelfDrivingData;

	UPROPERTY( Replicated, Transient )
	FClientTrainData mClientTrainData;

	UPROPERTY( SaveGame, Replicated )
	FText mTrainName;

	UPROPERTY( Replicated, Transient )
	int32 mTrackGraphID = INDEX_NONE;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRRailroadVehicle> FirstVehicle;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRRailroadVehicle> LastVehicle;

	UPROPERTY( ReplicatedUsing=OnRep_MultipleUnitMaster, Transient )
	TObjectPtr<AKRLocomotive> mMultipleUnitMaster;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRRailroadTimeTable> TimeTable;

	UPROPERTY( ReplicatedUsing=OnRep_TrainStatus, Transient )
	ETrainStatus mTrainStatus = ETrainStatus::TS_Parked;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_IsSelfDrivingEnabled )
	bool mIsSelfDrivingEnabled = false;

	UPROPERTY( ReplicatedUsing=OnRep_SelfDrivingError, Transient )
	ESelfDrivingLocomotiveError mSelfDrivingError = ESelfDrivingLocomotiveError::SDLE_NoError;

	/** The seconds of standing in front of a signal after which a self-driving train reports an error. */
	UPROPERTY( EditDefaultsOnly, Category = "Self Driving" )
	float mLongWaitAtSignalThreshold = 300.f;

	UPROPERTY( ReplicatedUsing=OnRep_DockingState, Transient )
	ETrainDockingState mDockingState = ETrainDockingState::TDS_None;

	UPROPERTY( Replicated, Transient )
	TObjectPtr<AKRBuildableRailroadStation> mDockedAtStation;

	UPROPERTY( SaveGame, Replicated )
	bool mIsDerailed = false;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;

	bool mHasPendingCollision = false;

	UPROPERTY( ReplicatedUsing=OnRep_TrainReplicationActor, Transient )
	TObjectPtr<AKRTrainReplicationActor> mTrainReplicationActor;

	/** Registered only while the train is significant. */
	UPROPERTY( Transient )
	TObjectPtr<UKRTrainSoundComponent> mSoundComponent;

	bool mIsSignificant = false;
	FVector mSignificanceLocation = FVector::ZeroVector;
	float mSignificanceRadius = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	float mSignificanceRange = 44000.f;
};
