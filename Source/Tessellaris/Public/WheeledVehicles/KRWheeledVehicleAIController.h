#pragma once

#include "AIController.h"
#include "KRWheeledVehicleAIController.generated.h"

class AKRTargetPoint;
class AKRWheeledVehicle;
class UKRSplinePathMovementComponent;
class UKRWheeledVehicleMovementComponent;

/** What the autopilot is doing. */
enum class EAutopilotState : int32
{
	Idling = 0,
	Halting = 1,
	FollowingInReverse = 2,
	ReversingToAlignment = 3,
	AligningWithTargetBehind = 4,
	FollowingTarget = 5,
	DrivingAroundTarget = 6,
	AwaitingTarget = 7,
	PausingAtTarget = 8,
	StayingAtDock = 9,
	AwaitingBlock = 10,
	BreakingOut = 11,
	GhostingToNext = 12,
	NoFuel = 14,
	NoTarget = 15,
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

protected:
	void OnPossess( APawn* pawn ) override;
	void OnUnPossess() override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Autopilot" )
	void VehiclePossessed( AKRWheeledVehicle* vehicle );

private:
	TWeakObjectPtr<AKRWheeledVehicle> mVehicle;
	TWeakObjectPtr<UKRWheeledVehicleMovementComponent> mVehicleMovement;
	TWeakObjectPtr<UKRSplinePathMovementComponent> mSimulationMovement;

	/** The info's target when the autopilot last looked. */
	UPROPERTY()
	TObjectPtr<AKRTargetPoint> mCurrentTarget;

	EAutopilotState mState = EAutopilotState::Idling;
};
