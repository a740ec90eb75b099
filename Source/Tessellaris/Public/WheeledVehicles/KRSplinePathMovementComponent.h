#pragma once

#include "GameFramework/MovementComponent.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "KRSplinePathMovementComponent.generated.h"

class AKRDrivingTargetList;
class AKRVehicleSubsystem;
class AKRWheeledVehicleInfo;

DECLARE_DELEGATE_OneParam( FOnSplineTargetReached, AKRTargetPoint* );

/**
 * Moves a vehicle's info along the path of the vehicle, without physics.
 *
 * A path clock gives the time since the vehicle has passed the first point, and the list's timetable turns that into a place on the spline. The server runs
 * the clock, and decides where the vehicle stops, docks or waits for others. Clients receive no positions. They run a clock of their own, which follows
 * the server's by small steps.
 *
 * The autopilot of a real vehicle drives after this movement, which then waits for it.
 */
UCLASS()
class TESSELLARIS_API UKRSplinePathMovementComponent : public UMovementComponent
{
	GENERATED_BODY()

public:
	using FVehicleSet = AKRTargetPoint::FVehicleSet;

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction ) override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	/** Connects the component with the info that it moves. Server only; call it before the component is registered. */
	void Init( AKRWheeledVehicleInfo* info, AKRDrivingTargetList* targetList );

	AKRDrivingTargetList* GetTargetList() const { return mTargetList; }
	void SetTargetList( AKRDrivingTargetList* targetList ) { mTargetList = targetList; }

	/** Executed after a step that has reached a target, with the next target. At a stop, that is still the same one. */
	FOnSplineTargetReached TargetReachedDelegate;

	// --- The start and the switches between real and simulated movement ---

	/** Starts the movement on every machine, at the beginning of the segment that leads to the target. */
	void StartSplinePathMovement_Server( AKRTargetPoint* target );
	UFUNCTION( NetMulticast, Reliable )
	void StartSplinePathMovement_Multi( AKRTargetPoint* target );
	/** Lets the simulated pose begin at the pose of the real vehicle, and blend onto the path. */
	void TransitionToSimulation();
	/** Makes the simulated position visit some locations, one in each step, before it returns to the path. */
	void AddDynamicStops_Server( const TArray<FVector>& locations );
	/** Leaves the deadlock and removes the path on every machine. */
	void DestroyPath_Server();

	// --- The clock and the pose ---

	bool IsPaused() const { return mIsPaused; }
	/** Lets the vehicle stand until it is called again. Server only. */
	void SetPaused( bool isPaused ) { mIsPaused = isPaused; }
	/** Returns whether the vehicle gets on in this frame. Valid on clients too. */
	bool IsMoving() const { return mIsMoving; }
	/** Returns the seconds since the path time of the first point. */
	float GetTimeSpentOnRegularPath() const { return mTimeSpentOnRegularPath; }
	/** Computes the pose for the present time, without reaching targets. A client's clock moves by at most maxAdjust seconds towards the server's. */
	void CalculateSimulatedPosition( float maxAdjust );
	/** These two return the last pose, and compute one if there is none yet. */
	FVector GetSimulatedLocation();
	FRotator GetSimulatedRotation();
	/** Returns zero while the vehicle stands. */
	const FVector& GetSimulatedVelocity() const { return mSimulatedVelocity; }
	bool HasSimulatedPosition() const { return mHasSimulatedPosition; }
	/** Returns the offset that is added to every simulated location. */
	const FVector& GetSimulatedLocationOffset() const { return mSimulatedLocationOffset; }
	void SetSimulatedLocationOffset( const FVector& offset ) { mSimulatedLocationOffset = offset; }
	/** Returns whether the pose has blended onto the path. */
	bool IsOnPath() const;

	// --- Targets and traffic, in KRSplinePathMovementComponent_Targets.cpp. Server only. ---

	/** Returns the point at the end of the present segment, or null. Valid on clients too. */
	AKRTargetPoint* GetTarget() const { return mTarget; }
	AKRTargetPoint* GetPreviousTarget() const { return mPreviousTarget; }
	/** Returns the point at which the vehicle stands, or which it has left last. May be null. */
	AKRTargetPoint* GetPlace() const;
	/**
	 * Makes the vehicle head for a target, or with null for none. It keeps what it needs to stand at the point that it leaves. With resetClaims, null also
	 * ends its stay at a dock, its deadlock and the movement, so that the next start begins afresh.
	 */
	void SetTarget( AKRTargetPoint* target, bool resetClaims );
	void ResetTarget( bool resetClaims ) { SetTarget( nullptr, resetClaims ); }
	/** Claims what the vehicle needs to drive to its target, and docks it if the target lies at a dock. Otherwise the vehicle is blocked. */
	void TryClaimTarget();
	bool TryClaim( AKRTargetPoint* target, ETargetClaim width ) { return target->TryClaim( mVehicle, mBlockingVehicles, width ); }
	/** Claims the place where the vehicle stands, unless another one that stands there too has claimed it. */
	void RestoreEssentialClaims();
	/** Claims the segment ahead again for a vehicle that is driving on it. */
	void ReclaimTarget();
	void ReleaseClaims();
	/** Claims what the vehicle needs to drive to its target, also from others, and docks it if the target lies at a dock. */
	void OnBecameTheChosenWheeledVehicle();

	bool IsDocked() const { return mIsDocked; }
	void SetIsDocked( bool isDocked ) { mIsDocked = isDocked; }
	/** Returns whether another vehicle has what this one needs to drive on. */
	bool IsBlocked() const { return mIsBlocked; }
	const FVehicleSet& GetBlockingVehicles() const { return mBlockingVehicles; }
	/** Returns INDEX_NONE for a vehicle in no deadlock. */
	int32 GetDeadlockId() const { return mDeadlockId; }
	void SetDeadlockId( int32 id ) { mDeadlockId = id; }
	/** With notify, the deadlock ends for all its vehicles. */
	void ResetIsDeadlocked( bool notify );

private:
	friend class AKRVehicleSubsystem;

	/** Makes one step, if nothing holds the vehicle up. */
	void TickServer( float deltaTime, bool wasMoving );
	void TickClient( float deltaTime );
	/** Returns whether the vehicle stays at a dock or a stop, or is blocked. Moves on from a stop at which it has waited long enough. */
	bool IsHeldUp( float deltaTime, bool& out_hasReachedTarget );
	/** Moves the pose along the path by the clock. Returns whether it has reached the target. */
	bool TickSplinePathMovement( float deltaTime );
	/** Heads for the next target, and carries on with the time that is left over. */
	void AdvanceOnSplinePath();

	double GetServerTime() const;
	/** Returns the server time at which the path clock of this machine read 0. A client first moves it by at most maxAdjust towards the server's. */
	double GetStartTime( float maxAdjust );
	/** Sets the path clock of this machine to mSegmentTime seconds on the segment to the target. */
	void SetClock();
	/** Sets mSegmentTime by the path clock. */
	void ReadClock( float maxAdjust );
	/** Builds the path if this machine has none. Returns whether there is one. */
	bool EnsurePath();
	/** Goes on at the same share of the segment if the path was built anew. */
	void AdaptToNewPath();

	/** Returns the share of the segment that lies behind the vehicle, from 0 to 1. */
	float GetSegmentProgress() const;
	/** Returns the pose on the path, without any offset. */
	FTransform GetPlaceOnPath() const;
	void UpdatePose();
	void MoveVehicle();
	/** Returns whether a player is so near that the vehicle looks for room to become real where its info is. */
	bool MayBecomeReal() const;
	void ShrinkTransitionOffsets();
	bool HasReachedTarget() const { return mSegmentTime >= mSegmentDuration; }
	bool IsTheChosenVehicle() const;
	void ClearTarget( bool resetClaims );
	void ResetIsBlocked();
	void JoinDeadlockOfBlockers();
	void ClaimPlace( AKRTargetPoint& place );
	/** Returns whether the vehicle may drive to its target now. Otherwise adds the vehicle that prevents it to mBlockingVehicles. */
	bool CanClaimTarget();
	/** Docks the vehicle if its target lies at a dock, and else undocks it. */
	void DockAtTarget();

	UFUNCTION()
	void OnRep_IsMoving();

	UPROPERTY( Replicated )
	TObjectPtr<AKRWheeledVehicleInfo> mVehicle;

	bool mIsServer = false;

	UPROPERTY( Transient )
	TObjectPtr<AKRVehicleSubsystem> mVehicleSubsystem;

	UPROPERTY( Replicated )
	TObjectPtr<AKRDrivingTargetList> mTargetList;

	UPROPERTY( Transient )
	TObjectPtr<AKRTargetPoint> mTarget;

	UPROPERTY( Transient )
	TObjectPtr<AKRTargetPoint> mPreviousTarget;

	/** World locations that replace the place on the path, one in each step. */
	TArray<FVector> mDynamicStops;
	/** Whether the simulated location is such a stop. The jumps between them are no velocity. */
	bool mIsAtDynamicStop = false;

	UPROPERTY( Replicated )
	FVector mSimulatedLocationOffset = FVector::ZeroVector;

	/** The differences between the pose of the real vehicle and the path at the switch to simulation. They shrink to zero. */
	FVector mTransitionLocationOffset = FVector::ZeroVector;
	FRotator mTransitionRotationOffset = FRotator::ZeroRotator;

	FVector mSimulatedVelocity = FVector::ZeroVector;

	/** Whether the movement was started. A segment may take no time, so its duration cannot tell. */
	bool mIsStarted = false;
	/** The seconds that the present segment takes, and those that the vehicle has spent on it. */
	float mSegmentDuration = 0.f;
	float mSegmentTime = 0.f;
	float mTimeSpentOnRegularPath = 0.f;
	/** The revision of the path that the segment's duration was taken from. */
	int32 mPathRevision = 0;

	/** The server's world time at which its path clock read 0. */
	UPROPERTY( Replicated )
	double mServerStartTime = 0.0;

	/** The path time at which the vehicle has last stopped. */
	UPROPERTY( Replicated )
	float mServerPauseTime = 0.f;

	/** The client's own start time, which follows the server's. */
	double mClientStartTime = 0.0;

	bool mHasSimulatedPosition = false;
	bool mIsPaused = false;
	bool mIsDocked = false;
	bool mIsBlocked = false;

	UPROPERTY( ReplicatedUsing=OnRep_IsMoving )
	bool mIsMoving = false;

	FVehicleSet mBlockingVehicles;
	/** The vehicles that stood in the way when this one tried to break its deadlock. */
	FVehicleSet mNearbyVehicles;
	int32 mDeadlockId = INDEX_NONE;
	/** The world time at which the vehicle has last got on. */
	double mLastMoveTime = 0.0;

	FVector mSimulatedLocation = FVector::ZeroVector;
	FRotator mSimulatedRotation = FRotator::ZeroRotator;
};
