#pragma once

#include "GameFramework/CharacterMovementPrediction.h"
#include "GameFramework/PawnMovementComponent.h"
#include "CharacterMovementComponent.generated.h"

class ACharacter;
struct FStepDownResult;

/** What lies below a character's capsule. */
USTRUCT(BlueprintType)
struct FFindFloorResult
{
	GENERATED_BODY()

	/** Whether anything was found within the search distance. */
	UPROPERTY(VisibleInstanceOnly, BlueprintReadOnly, Category=CharacterFloor)
	bool bBlockingHit = false;

	UPROPERTY(VisibleInstanceOnly, BlueprintReadOnly, Category=CharacterFloor)
	bool bWalkableFloor = false;

	/** How far the capsule can move down before it touches the floor. */
	UPROPERTY(VisibleInstanceOnly, BlueprintReadOnly, Category=CharacterFloor)
	float FloorDist = 0.f;

	UPROPERTY(VisibleInstanceOnly, BlueprintReadOnly, Category=CharacterFloor)
	FHitResult HitResult;

	bool IsWalkableFloor() const { return bBlockingHit && bWalkableFloor; }
	float GetDistanceToFloor() const { return FloorDist; }
	void Clear() { *this = FFindFloorResult(); }
};

/** The root motion that drives a character. Nothing produces any, because animations have no poses. */
struct FRootMotionSourceGroup
{
	bool HasOverrideVelocity() const { return false; }
};

/**
 * Moves a character: walking, falling, swimming, flying, and the custom modes of a subclass.
 *
 * The client that controls the character makes each move at once, saves it and sends its input to the server. The server makes the same
 * move, and either confirms it or answers with its own result; the client then replays its later moves from there. On the other clients
 * the character moves on with its replicated velocity, and its mesh follows each update smoothly.
 */
UCLASS(config=Engine)
class ENGINE_API UCharacterMovementComponent : public UPawnMovementComponent
{
	GENERATED_BODY()

public:
	UCharacterMovementComponent();

	/** A shorter time than this moves nothing. */
	static constexpr float MIN_TICK_TIME = 1e-6f;
	/** A walking capsule hovers between these distances above its floor. */
	static constexpr float MIN_FLOOR_DIST = 1.9f;
	static constexpr float MAX_FLOOR_DIST = 2.4f;

	// --- Settings. Speeds are in units per second, and accelerations in units per second squared. ---

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=General)
	float GravityScale = 1.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=General)
	float MaxAcceleration = 2048.f;

	/** The factor on friction while the character brakes. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=General)
	float BrakingFrictionFactor = 2.f;

	/** Divides impulses and forces. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=General)
	float Mass = 100.f;

	/** Without this, a character that nobody possesses stays where it is. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=General)
	bool bRunPhysicsWithNoController = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=General)
	TEnumAsByte<EMovementMode> DefaultLandMovementMode = MOVE_Walking;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=General)
	TEnumAsByte<EMovementMode> DefaultWaterMovementMode = MOVE_Swimming;

	/** A longer move is made in several steps, but in no more than MaxSimulationIterations. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=General)
	float MaxSimulationTimeStep = 0.05f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=General)
	int32 MaxSimulationIterations = 8;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Walking)
	float MaxWalkSpeed = 600.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Walking)
	float MaxWalkSpeedCrouched = 300.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Walking)
	float MaxStepHeight = 45.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Walking)
	float GroundFriction = 8.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Walking)
	float BrakingDecelerationWalking = 2048.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Falling)
	float JumpZVelocity = 420.f;

	/** The share of the acceleration that acts in the air. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Falling)
	float AirControl = 0.05f;

	/** The factor on AirControl while the horizontal speed is below AirControlBoostVelocityThreshold. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Falling)
	float AirControlBoostMultiplier = 2.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Falling)
	float AirControlBoostVelocityThreshold = 25.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Falling)
	float FallingLateralFriction = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Falling)
	float BrakingDecelerationFalling = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Swimming)
	float MaxSwimSpeed = 300.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Swimming)
	float BrakingDecelerationSwimming = 0.f;

	/** The lift of a submerged character, as a multiple of its weight. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Swimming)
	float Buoyancy = 1.f;

	/** The upward speed of a character that swims against a bank at the surface. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Swimming)
	float OutofWaterZ = 420.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Flying)
	float MaxFlySpeed = 600.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Flying)
	float BrakingDecelerationFlying = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Custom)
	float MaxCustomMovementSpeed = 600.f;

	/** Turns the character towards its acceleration. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Rotation)
	bool bOrientRotationToMovement = false;

	/** Turns the character towards the controller's desired rotation, unless bOrientRotationToMovement is set. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Rotation)
	bool bUseControllerDesiredRotation = false;

	/** The yaw is the speed of those two turns, in degrees per second; a negative one turns at once. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Rotation)
	FRotator RotationRate = FRotator(0.0, 360.0, 0.0);

	/** The seconds in which the mesh of a simulated proxy makes up most of a correction. */
	UPROPERTY(EditDefaultsOnly, Category=Networking)
	float NetworkSimulatedSmoothLocationTime = 0.1f;

	UPROPERTY(EditDefaultsOnly, Category=Networking)
	float NetworkSimulatedSmoothRotationTime = 0.05f;

	UPROPERTY(EditDefaultsOnly, Category=Networking)
	float NetworkMaxSmoothUpdateDistance = 256.f;

	UPROPERTY(EditDefaultsOnly, Category=Networking)
	float NetworkNoSmoothUpdateDistance = 384.f;

	// --- State ---

	UPROPERTY(Transient, BlueprintReadOnly, Category=State)
	TEnumAsByte<EMovementMode> MovementMode = MOVE_None;

	/** The mode of a subclass while MovementMode is MOVE_Custom, and otherwise 0. */
	UPROPERTY(Transient, BlueprintReadOnly, Category=State)
	uint8 CustomMovementMode = 0;

	/** The floor while the character walks. */
	UPROPERTY(Transient, BlueprintReadOnly, Category=State)
	FFindFloorResult CurrentFloor;

	UPROPERTY(Transient, BlueprintReadOnly, Category=State)
	bool bWantsToCrouch = false;

	/** Whether the character flies until it is told to walk. Water does not end such a flight. */
	UPROPERTY(Transient)
	bool bCheatFlying = false;

	/** Set by a teleport and by a correction from the server. The physics of each mode clears it before it moves. */
	UPROPERTY(Transient)
	bool bJustTeleported = true;

	/** The velocity that Launch has set for the next move, or zero. */
	UPROPERTY(Transient)
	FVector PendingLaunchVelocity = FVector::ZeroVector;

	FRootMotionSourceGroup CurrentRootMotion;

	// --- CharacterMovementComponent.cpp: moves, modes, velocity and crouching ---

	virtual void SetUpdatedComponent(USceneComponent* NewUpdatedComponent) override;
	virtual void TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction) override;
	virtual bool HasValidData() const;
	/** Returns the bottom of the capsule. */
	virtual FVector GetActorFeetLocation() const override;

	UFUNCTION(BlueprintCallable, Category="Pawn|Components|CharacterMovement")
	virtual void SetMovementMode(EMovementMode NewMovementMode, uint8 NewCustomMode = 0);
	/** Sets the mode that fits the place: swimming in water, walking on a floor, and otherwise falling. */
	virtual void SetDefaultMovementMode();
	virtual void DisableMovement() { SetMovementMode(MOVE_None); }
	virtual bool IsMovingOnGround() const override { return MovementMode == MOVE_Walking || MovementMode == MOVE_NavWalking; }
	bool IsWalking() const { return IsMovingOnGround(); }
	virtual bool IsFalling() const override { return MovementMode == MOVE_Falling; }
	virtual bool IsSwimming() const override { return MovementMode == MOVE_Swimming; }
	virtual bool IsFlying() const override { return MovementMode == MOVE_Flying; }
	virtual bool IsCrouching() const override;
	virtual void PhysicsVolumeChanged(APhysicsVolume* NewVolume) override;
	virtual void OnTeleported();

	/** Moves for the given time with the physics of the current mode. Iterations counts the steps that the move has taken so far. */
	virtual void StartNewPhysics(float DeltaTime, int32 Iterations);
	/** Returns the length of the next step of a move. */
	float GetSimulationTimeStep(float RemainingTime, int32 Iterations) const;

	virtual float GetMaxSpeed() const override;
	virtual float GetMaxAcceleration() const { return MaxAcceleration; }
	virtual float GetMaxBrakingDeceleration() const;
	virtual float GetGravityZ() const override { return Super::GetGravityZ() * GravityScale; }
	FVector GetCurrentAcceleration() const { return Acceleration; }
	/** Applies the acceleration and the friction to Velocity, or brakes if there is no acceleration. A fluid also drags while accelerating. */
	virtual void CalcVelocity(float DeltaTime, float Friction, bool bFluid, float BrakingDeceleration);
	virtual void StopMovementImmediately() override;
	virtual void HandleImpact(const FHitResult& Hit, float TimeSlice = 0.f, const FVector& MoveDelta = FVector::ZeroVector) override;

	/** Replaces the velocity in the next move, and lets the character fall. */
	virtual void Launch(const FVector& LaunchVel);
	/** Adds to the velocity in the next move. Unless bVelocityChange is set, the impulse is divided by Mass. */
	virtual void AddImpulse(FVector Impulse, bool bVelocityChange = false);
	/** Accelerates the character during the next move, by the force divided by Mass. */
	virtual void AddForce(FVector Force);
	virtual void ClearAccumulatedForces();

	virtual FRotator ComputeOrientToMovementRotation(const FRotator& CurrentRotation, float DeltaTime, FRotator& DeltaRotation) const;

	/** Shrinks the capsule. With bClientSimulation the server has decided, so nothing is checked and the capsule's centre stays in place. */
	virtual void Crouch(bool bClientSimulation = false);
	/** Restores the capsule if there is room for it. */
	virtual void UnCrouch(bool bClientSimulation = false);
	virtual bool CanCrouchInCurrentState() const;
	float GetCrouchedHalfHeight() const { return CrouchedHalfHeight; }

	bool HasAnimRootMotion() const { return false; }
	void RestorePreAdditiveRootMotionVelocity() {}
	void ApplyRootMotionToVelocity(float DeltaTime) {}
	/** Fades out the base's velocity that was added to root motion. */
	void DecayFormerBaseVelocity(float DeltaTime) {}

	// --- CharacterMovementComponent_Walking.cpp: floors, steps and bases ---

	/** Returns whether a character can stand on the surface of a hit. */
	virtual bool IsWalkable(const FHitResult& Hit) const;
	/** Returns the smallest Z of the normal of a walkable surface. */
	float GetWalkableFloorZ() const { return FMath::Cos(FMath::DegreesToRadians(WalkableFloorAngle)); }
	/** Searches for a floor up to a step below the capsule. Old results are never used again, because a floor can vanish at any time. */
	virtual void FindFloor(const FVector& CapsuleLocation, FFindFloorResult& OutFloorResult, bool bCanUseCachedLocation) const;
	/** Moves up onto the obstacle of Hit and on by Delta. Returns false, without moving, if the obstacle is too high or cannot be stood on. */
	virtual bool StepUp(const FVector& GravDir, const FVector& Delta, const FHitResult& Hit);

	UPrimitiveComponent* GetMovementBase() const;
	/** Moves the character as far as its base has moved since SaveBaseLocation. */
	virtual void UpdateBasedMovement(float DeltaSeconds);
	virtual void SaveBaseLocation();
	/** Returns the transform in which a character on this base keeps its place. */
	static FTransform GetFrameOfBase(const UPrimitiveComponent& Base);
	/** Returns whether a movement base moves, and its copies on other machines do so, too. */
	static bool HasMovingCopies(const UPrimitiveComponent* Base);
	/** Returns the character's place on its base in the form in which other clients receive it. */
	FBasedMovementInfo GetBasedMovement() const;

	// --- CharacterMovementComponent_Airborne.cpp: jumping, falling, swimming and flying ---

	virtual bool CanAttemptJump() const;
	/** Sets the velocity of a jump. Returns false if the character cannot jump. */
	virtual bool DoJump(bool bReplayingMoves);
	virtual float GetMaxJumpZVelocity() const { return JumpZVelocity; }
	/** Returns a velocity after gravity has acted on it, limited to the terminal velocity of the physics volume. */
	virtual FVector NewFallVelocity(const FVector& InitialVelocity, const FVector& Gravity, float DeltaTime) const;
	/** Returns whether a falling character that was stopped by Hit has a floor below it. */
	virtual bool IsValidLandingSpot(const FVector& CapsuleLocation, const FHitResult& Hit) const;
	/** Returns the share of the capsule's height that is under water, from 0 to 1. */
	virtual float ImmersionDepth() const;
	virtual FVector ComputeSlideVector(const FVector& Delta, const float Time, const FVector& Normal, const FHitResult& Hit) const override;

	// --- CharacterMovementComponent_Prediction.cpp: the controlling client and the server ---

	virtual FNetworkPredictionData_Client* GetPredictionData_Client() const;
	FNetworkPredictionData_Client_Character* GetPredictionData_Client_Character() const;
	void ResetPredictionData_Client();
	void ResetPredictionData_Server() { ServerPredictionData.Reset(); }

	/** Returns the movement mode and the custom mode in one byte. */
	virtual uint8 PackNetworkMovementMode() const;
	virtual void ApplyNetworkMovementMode(const uint8 ReceivedMode);
	/** Returns the character's place and mode in the form in which client and server compare them. */
	FCharacterMoveResult GetMoveResult() const;
	/** Moves the character to the location of a result. Returns false if the result is relative to a base that this machine does not know. */
	bool MoveToResult(const FCharacterMoveResult& Result);

	/** These are the bodies of the character's remote calls. */
	void ServerReceiveMoves(const TArray<FCharacterNetworkMoveData>& Moves, const FCharacterMoveResult& ClientResult);
	void ClientReceiveAck(double TimeStamp);
	void ClientReceiveAdjustment(const FClientAdjustment& Adjustment);

	// --- CharacterMovementComponent_Simulation.cpp: the other clients ---

	/** Moves the capsule of a simulated proxy to the server's place, and leaves the mesh behind to catch up. */
	virtual void SmoothCorrection(const FVector& OldLocation, const FQuat& OldRotation, const FVector& NewLocation, const FQuat& NewRotation);
	/** Moves a simulated proxy that neither walks nor falls with its last known velocity, and along what is in the way. */
	virtual void MoveSmooth(const FVector& InVelocity, const float DeltaSeconds, FStepDownResult* OutStepDownResult = nullptr);

	virtual void BeginDestroy() override;

protected:
	/** Makes one move with the current acceleration: crouching, launches, the physics of the mode, and turning. */
	virtual void PerformMovement(float DeltaTime);
	/** Called when a walking character is inside something and cannot be pushed out. Hit is what it is stuck in. */
	virtual void OnCharacterStuckInGeometry(const FHitResult* Hit) {}
	/** Returns whether the character stays upright. Otherwise, its turns also change its pitch and its roll. */
	virtual bool ShouldRemainVertical() const { return true; }
	/** Called at the end of each move. */
	virtual void OnMovementUpdated(float DeltaSeconds, const FVector& OldLocation, const FVector& OldVelocity) {}
	virtual void OnMovementModeChanged(EMovementMode PreviousMovementMode, uint8 PreviousCustomMode);
	/** Returns the input without the vertical part, in the modes that have no use for one. */
	virtual FVector ConstrainInputAcceleration(const FVector& InputAcceleration) const;
	virtual void ApplyVelocityBraking(float DeltaTime, float Friction, float BrakingDeceleration);
	virtual void PhysicsRotation(float DeltaTime);

	virtual void PhysWalking(float DeltaTime, int32 Iterations);
	virtual void PhysFalling(float DeltaTime, int32 Iterations);
	virtual void PhysSwimming(float DeltaTime, int32 Iterations);
	virtual void PhysFlying(float DeltaTime, int32 Iterations);
	virtual void PhysCustom(float DeltaTime, int32 Iterations) {}

	virtual float BoostAirControl(float DeltaTime, float TickAirControl, const FVector& FallAcceleration);
	/** Tells the character that it has landed, and spends the remaining time of the move on the ground. */
	virtual void ProcessLanded(const FHitResult& Hit, float RemainingTime, int32 Iterations);
	/** Switches to walking, or to swimming if the character is in water. */
	virtual void SetPostLandedPhysics(const FHitResult& Hit);

	/** Takes over the input flags of a move that the server receives or the client replays. */
	virtual void UpdateFromCompressedFlags(uint8 Flags);
	/** Makes a move that the server receives or the client replays. */
	virtual void MoveAutonomous(float ClientTimeStamp, float DeltaTime, uint8 CompressedFlags, const FVector& NewAccel);
	/** Replays the saved moves if a correction has arrived. Returns whether it did. */
	virtual bool ClientUpdatePositionAfterServerUpdate();

	/** Lets the mesh of a simulated proxy catch up with its capsule. */
	virtual void SmoothClientPosition(float DeltaSeconds);

	UPROPERTY(Transient)
	TObjectPtr<ACharacter> CharacterOwner;

	/** The acceleration that the player's input gives. */
	UPROPERTY(Transient)
	FVector Acceleration = FVector::ZeroVector;

	/** The strength of the input, from 0 to 1. It scales the maximum speed. */
	float AnalogInputModifier = 0.f;

	/** Created on first use, and owned by the component. */
	mutable FNetworkPredictionData_Client_Character* ClientPredictionData = nullptr;

private:
	/** Makes a move with the character's input flags as they are. All machines make their moves through this. */
	void MoveWithInput(float DeltaTime, const FVector& InputAcceleration);
	void UpdateCrouchState();
	void ApplyPendingVelocityChanges(float DeltaTime);
	void SetCapsuleHalfHeight(float UnscaledHalfHeight, double CentreOffsetZ);
	void CheckStillInWorld();

	void StepWalking(float DeltaTime);
	/** Moves along the floor, up steps and along walls. Returns false if a wall took some of the distance. */
	bool MoveAlongFloor(FVector Delta);
	/** Finds the floor and the base of a walking character, without moving it. */
	void RefreshFloor();
	/** Finds the floor and settles on it, or starts to fall if there is none. */
	void StayOnFloor();
	void FindFloorBesideSlope(const FCollisionShape& Probe, FFindFloorResult& InOutFloor) const;

	/** Moves through the air and along what is in the way. Returns whether the character met a floor; OutHit.Time is then the share of Delta moved. */
	bool MoveThroughAir(FVector Delta, FHitResult& OutHit);
	/** Moves with Velocity, slides along what is in the way, and keeps as Velocity what was not blocked. Returns the first hit. */
	FHitResult MoveFreely(float DeltaTime);

	void ReplicateMoveToServer(float DeltaTime, const FVector& InputAcceleration);
	void SendSavedMoves();
	/** Drops the saved moves up to the one with this time stamp, and returns that one; null if it is not saved. */
	FSavedMovePtr ForgetMovesUpTo(double TimeStamp);
	void ServerTickRemoteCharacter(float DeltaTime);

	void SimulatedTick(float DeltaSeconds);
	void Extrapolate(float DeltaSeconds);

	/** The steepest slope that the character can walk on, in degrees. */
	UPROPERTY(EditAnywhere, Category=Walking)
	float WalkableFloorAngle = 44.765f;

	UPROPERTY(EditAnywhere, Category=General)
	float CrouchedHalfHeight = 40.f;

	FVector PendingImpulseToApply = FVector::ZeroVector;
	FVector PendingForceToApply = FVector::ZeroVector;
	/** The transform that the movement base had when the character last moved with it. */
	FTransform OldBaseTransform;
	/** How far the character still has to follow its base, while it waits for another rider to do so. */
	FVector WayOnBase = FVector::ZeroVector;
	/** Unset until the first move of the controlling client has arrived. */
	TOptional<FNetworkPredictionData_Server_Character> ServerPredictionData;
};
