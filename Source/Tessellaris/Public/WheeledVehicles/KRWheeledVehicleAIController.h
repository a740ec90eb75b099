#pragma once

#include "AIController.h"
#include "KRWheeledVehicleAIController.generated.h"

struct FDrivingInputData;
struct FDrivingSensorData;

class AKRTargetPoint;
class AKRWheeledVehicle;
class UKRSplinePathMovementComponent;

/** What the autopilot is doing. */
enum class EAutopilotState : int32
{
	Idling,
	FollowingInReverse,
	ReversingToAlignment,
	AligningWithTargetBehind,
	FollowingTarget,
	AwaitingTarget,
	PausingAtTarget,
	StayingAtDock,
	AwaitingBlock,
	BreakingOut,
	GhostingToNext,
	NoFuel,
	NoTarget,
};

/**
 * Drives a real vehicle along its path.
 *
 * The simulation movement of the vehicle's info moves a point along the path, with its stops and claims. The autopilot steers and accelerates towards that
 * point. It gets past obstacles by a short manoeuvre, or by letting the vehicle ghost through them. It exists on the server only.
 */
UCLASS()
class TESSELLARIS_API AKRWheeledVehicleAIController : public AAIController
{
	GENERATED_BODY()

public:
	AKRWheeledVehicleAIController();

	// AAIController
	void Tick( float deltaTime ) override;

	EAutopilotState GetState() const { return mState; }
	/** These two return names for developers. */
	static const TCHAR* GetStateName( EAutopilotState state );
	UFUNCTION( BlueprintPure, Category = "Autopilot" )
	FString GetCurrentStateName() const { return GetStateName( mState ); }

protected:
	void OnPossess( APawn* pawn ) override;
	void OnUnPossess() override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Autopilot" )
	void VehiclePossessed( AKRWheeledVehicle* vehicle );

private:
	FDrivingSensorData GatherSensorData() const;
	float GetSimulationSpeed() const;
	/** Returns whether the simulation stands at a stop, at a dock or behind another vehicle. */
	bool HasToStop() const;
	/** Finds out whether a vehicle that has to stop has come as near to its stop as it will, and counts the time without progress. */
	void TrackProgress( const FDrivingSensorData& sensors, bool hasNewTarget, float deltaTime );
	void ResetTimers();
	EAutopilotState ChooseDrivingState( const FDrivingSensorData& sensors ) const;
	void ApplyDrivingInputs( const FDrivingInputData& inputs );

	// What the vehicle does in each state.

	void Drive( const FDrivingSensorData& sensors, FDrivingInputData& out_inputs );
	void ReverseToAlignment( const FDrivingSensorData& sensors, FDrivingInputData& out_inputs ) const;
	void AlignWithTargetBehind( const FDrivingSensorData& sensors, FDrivingInputData& out_inputs ) const;
	void BreakOut( const FDrivingSensorData& sensors, FDrivingInputData& out_inputs );

	/** Returns whether anything solid stands in one of the four quarters of the vehicle's footprint. */
	bool ProbeForObstacles();

	TWeakObjectPtr<AKRWheeledVehicle> mVehicle;
	TWeakObjectPtr<UKRSplinePathMovementComponent> mSimulationMovement;

	/** The info's target when the autopilot last looked. */
	UPROPERTY()
	TObjectPtr<AKRTargetPoint> mCurrentTarget;

	/** The sides on which the last probe found something. */
	bool mIsBlockedLeft = false;
	bool mIsBlockedRight = false;
	bool mIsBlockedFront = false;
	bool mIsBlockedRear = false;
	bool mIsBlockedByVehicle = false;

	/** The seconds that a stuck vehicle still waits before it breaks out. */
	float mStuckTimer = 0.f;
	/** The seconds for which the vehicle has been heading for its target. */
	float mTimeOnTarget = 0.f;
	double mLastStopDistanceSq = 0.0;
	bool mIsApproachingStop = false;
	bool mHasReachedStop = false;

	EAutopilotState mState = EAutopilotState::Idling;
};
