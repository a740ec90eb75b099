#pragma once

#include "Drones/KRDroneMovementComponent.h"
#include "Templates/SharedPointer.h"
#include "UObject/WeakObjectPtr.h"
#include "KRDroneAction.generated.h"

class AKRBuildableDroneStation;
class AKRDroneVehicle;
class UKRDroneAction_DockingSequence;
class UKRDroneAction_RequestDocking;
class UKRDroneAction_TakeoffSequence;
class UKRDroneAction_TravelStartSequence;
class UKRDroneAction_TraversePath;

/** What a drone tells its current action. */
UENUM()
enum class EDroneActionEvent : uint8
{
	DAE_None,
	DAE_BeginDocking, // The station lets the drone dock. No data.
	DAE_UpdateQueuePosition, // The data is an int32*, the place in the station's queue.
	DAE_NotifyPairedStationUpdate, // The data is the AKRBuildableDroneStation* to which the home station is paired now.
};

/**
 * One thing that a drone does in flight. A drone owns a queue of actions and runs them one after the other, on the server only.
 *
 * An action may replace the drone's whole queue, itself included, from End and ReceiveActionEvent. The drone keeps it alive until the call returns, but it
 * must do nothing after that. An action that is replaced does not receive End.
 *
 * Saves name the actions by their structures.
 */
USTRUCT()
struct TESSELLARIS_API FDroneAction
{
	GENERATED_BODY()

	FDroneAction() = default;
	explicit FDroneAction( AKRDroneVehicle* drone );
	virtual ~FDroneAction() = default;

	/** Creates an action of the kind whose structure has this name. Logs and returns null if there is none. */
	static TSharedPtr<FDroneAction> CreateByStructName( AKRDroneVehicle* drone, FName structName );

	/** Starts the action, or starts it again after a load. */
	virtual void Begin();
	virtual void End() {}
	virtual void Tick( float deltaTime ) {}
	virtual UScriptStruct* GetActionStaticStruct() const { return StaticStruct(); }
	/** Called on the drone's current action. A new pairing may also reach an action that is about to begin. May be called on a worker of the factory tick. */
	virtual void ReceiveActionEvent( EDroneActionEvent event, void* data ) {}
	/** Called when the movement component has arrived. May be called on a worker of the movement pass. */
	virtual void OnDestinationReached() {}
	/** Repairs the values of a damaged save. */
	virtual void PostLoadGame( int32 saveVersion ) {}
	virtual bool IsDone() const { return true; }
	virtual FString GetActionDebugName() const { return TEXT( "NULL ACTION" ); }

protected:
	TWeakObjectPtr<AKRDroneVehicle> mDrone;

	/** Valid from Begin on. */
	TWeakObjectPtr<UKRDroneMovementComponent> mDroneMovement;
};

/** An action that takes a fixed time. */
USTRUCT()
struct TESSELLARIS_API FDroneAction_Timed : public FDroneAction
{
	GENERATED_BODY()

	using FDroneAction::FDroneAction;

	void Tick( float deltaTime ) override { mElapsedTime += deltaTime; }
	UScriptStruct* GetActionStaticStruct() const override { return StaticStruct(); }
	bool IsDone() const override { return mElapsedTime >= GetActionDuration(); }
	/** Returns the duration in seconds. */
	virtual float GetActionDuration() const { return 0.f; }

protected:
	float mElapsedTime = 0.f;
};

/** Flies along a path. If the drone is not on its way home, a new pairing of its home station sends it there. */
USTRUCT()
struct TESSELLARIS_API FDroneAction_TraversePath : public FDroneAction
{
	GENERATED_BODY()

	FDroneAction_TraversePath() = default;
	FDroneAction_TraversePath( AKRDroneVehicle* drone, const TArray<FVector>& path, EDroneFlyingMode flyingMode, bool stopAtDestination );
	FDroneAction_TraversePath( AKRDroneVehicle* drone, const UKRDroneAction_TraversePath& legacyAction );

	void Begin() override;
	UScriptStruct* GetActionStaticStruct() const override { return StaticStruct(); }
	void ReceiveActionEvent( EDroneActionEvent event, void* data ) override;
	void OnDestinationReached() override;
	void PostLoadGame( int32 saveVersion ) override;
	bool IsDone() const override { return mIsDone; }
	FString GetActionDebugName() const override { return TEXT( "Traverse Path" ); }

protected:
	/** Empty when the drone has arrived. */
	UPROPERTY( SaveGame )
	TArray<FVector> mPath;

	UPROPERTY( SaveGame )
	EDroneFlyingMode mFlyingMode = EDroneFlyingMode::DFM_None;

	UPROPERTY( SaveGame )
	bool mStopAtDestination = false;

	bool mIsDone = false;
};

/** Flies straight to a location. A new pairing acts as it does on FDroneAction_TraversePath. */
USTRUCT()
struct TESSELLARIS_API FDroneAction_MoveToLocation : public FDroneAction
{
	GENERATED_BODY()

	FDroneAction_MoveToLocation() = default;
	FDroneAction_MoveToLocation( AKRDroneVehicle* drone, const FVector& location, EDroneFlyingMode flyingMode,
		const FVector& directionToFace = FVector::ZeroVector,
		EDroneDirectionFacingIstruction directionFacingInstruction = EDroneDirectionFacingIstruction::DFI_None );

	void Begin() override;
	UScriptStruct* GetActionStaticStruct() const override { return StaticStruct(); }
	void ReceiveActionEvent( EDroneActionEvent event, void* data ) override;
	void OnDestinationReached() override { mIsDone = true; }
	void PostLoadGame( int32 saveVersion ) override;
	bool IsDone() const override { return mIsDone; }
	FString GetActionDebugName() const override { return TEXT( "Move to Location" ); }

protected:
	UPROPERTY( SaveGame )
	FVector mLocation = FVector::ZeroVector;

	UPROPERTY( SaveGame )
	EDroneFlyingMode mFlyingMode = EDroneFlyingMode::DFM_None;

	UPROPERTY( SaveGame )
	FVector mDirectionToFace = FVector::ZeroVector;

	UPROPERTY( SaveGame )
	EDroneDirectionFacingIstruction mDirectionFacingInstruction = EDroneDirectionFacingIstruction::DFI_None;

	bool mIsDone = false;
};

/** How far a docking request has come. */
UENUM()
enum class EDroneDockingRequestState : uint8
{
	STravelToQueueLocation, // On the way to the waiting circle.
	SFlyToQueueLocation, // Circling.
	STravelToDockingAirLocation, // On the way to the air above the station, straight from the journey.
	SFlyToDockingAirLocation, // On the way there from the waiting circle.
	SDescendToDockingLocation,
};

/** Waits in the station's queue, circling above it, and descends when the station lets the drone dock. A docking sequence follows. */
USTRUCT()
struct TESSELLARIS_API FDroneAction_RequestDocking : public FDroneAction
{
	GENERATED_BODY()

	FDroneAction_RequestDocking() = default;
	FDroneAction_RequestDocking( AKRDroneVehicle* drone, AKRBuildableDroneStation* station, bool shouldTransferItems );
	FDroneAction_RequestDocking( AKRDroneVehicle* drone, const UKRDroneAction_RequestDocking& legacyAction );

	void Begin() override;
	void End() override;
	void Tick( float deltaTime ) override;
	UScriptStruct* GetActionStaticStruct() const override { return StaticStruct(); }
	void ReceiveActionEvent( EDroneActionEvent event, void* data ) override;
	void OnDestinationReached() override;
	void PostLoadGame( int32 saveVersion ) override;
	bool IsDone() const override;
	FString GetActionDebugName() const override { return TEXT( "Request Docking" ); }

private:
	void Resume();
	void MoveToDesignatedQueuePosition( EDroneFlyingMode flyingMode );
	void MoveToStationAirLocation( EDroneFlyingMode flyingMode );
	void DescendToStation();

protected:
	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableDroneStation> mStation;

	/** Whether the drone is unloaded and loaded when it has docked. */
	UPROPERTY( SaveGame )
	bool mShouldTransferItems = false;

	UPROPERTY( SaveGame )
	EDroneDockingRequestState mCurrentState = EDroneDockingRequestState::STravelToQueueLocation;

	/** In seconds. It decides where on the circle the drone is. */
	UPROPERTY( SaveGame )
	float mTotalQueueTime = 0.f;

	/** The place in the station's queue; -1 before the request, and if it was refused. */
	UPROPERTY( SaveGame )
	int32 mQueuePosition = INDEX_NONE;

	bool mIsDone = false;
};

/** Sets the drone down on the station. */
USTRUCT()
struct TESSELLARIS_API FDroneAction_DockingSequence : public FDroneAction_Timed
{
	GENERATED_BODY()

	FDroneAction_DockingSequence() = default;
	FDroneAction_DockingSequence( AKRDroneVehicle* drone, AKRBuildableDroneStation* station, bool shouldTransferItems );
	FDroneAction_DockingSequence( AKRDroneVehicle* drone, const UKRDroneAction_DockingSequence& legacyAction );

	void Begin() override;
	void End() override;
	UScriptStruct* GetActionStaticStruct() const override { return StaticStruct(); }
	FString GetActionDebugName() const override { return TEXT( "Docking" ); }
	float GetActionDuration() const override;

protected:
	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableDroneStation> mStation;

	UPROPERTY( SaveGame )
	bool mShouldTransferItems = false;
};

/** Lifts the drone off the station. If its home station is paired anew meanwhile, the drone flies to the new destination, or lands again. */
USTRUCT()
struct TESSELLARIS_API FDroneAction_TakeoffSequence : public FDroneAction_Timed
{
	GENERATED_BODY()

	FDroneAction_TakeoffSequence() = default;
	FDroneAction_TakeoffSequence( AKRDroneVehicle* drone, AKRBuildableDroneStation* station );
	FDroneAction_TakeoffSequence( AKRDroneVehicle* drone, const UKRDroneAction_TakeoffSequence& legacyAction );

	void Begin() override;
	void End() override;
	UScriptStruct* GetActionStaticStruct() const override { return StaticStruct(); }
	void ReceiveActionEvent( EDroneActionEvent event, void* data ) override;
	FString GetActionDebugName() const override { return TEXT( "Takeoff" ); }
	float GetActionDuration() const override;

protected:
	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableDroneStation> mStation;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildableDroneStation> mNewTravelDestination;

	UPROPERTY( SaveGame )
	bool mHasNewPairedStation = false;
};

/** Gives content the time to show that a drone sets out on its journey. The drone does not move meanwhile. */
USTRUCT()
struct TESSELLARIS_API FDroneAction_TravelStartSequence : public FDroneAction_Timed
{
	GENERATED_BODY()

	FDroneAction_TravelStartSequence() = default;
	FDroneAction_TravelStartSequence( AKRDroneVehicle* drone, const FVector& destination );
	FDroneAction_TravelStartSequence( AKRDroneVehicle* drone, const UKRDroneAction_TravelStartSequence& legacyAction );

	void Begin() override;
	void End() override;
	UScriptStruct* GetActionStaticStruct() const override { return StaticStruct(); }
	void PostLoadGame( int32 saveVersion ) override;
	FString GetActionDebugName() const override { return TEXT( "Travel Start" ); }
	float GetActionDuration() const override;

protected:
	/** The first point of the journey. */
	UPROPERTY( SaveGame )
	FVector mDestination = FVector::ZeroVector;
};
