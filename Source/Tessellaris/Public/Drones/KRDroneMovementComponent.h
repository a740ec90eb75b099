#pragma once

#include "Components/ActorComponent.h"
#include "Save/KRSaveInterface.h"
#include "KRDroneMovementComponent.generated.h"

class AKRDroneVehicle;

/** What a drone's speed is limited by. */
UENUM( BlueprintType )
enum class EDroneFlyingMode : uint8
{
	DFM_None, // The drone comes to rest.
	DFM_Flying, // The flight speed of the active fuel type.
	DFM_Travel, // The travel speed of the active fuel type.
};

UENUM( BlueprintType )
enum class EDroneMovementInstruction : uint8
{
	DMI_None,
	DMI_MoveToLocation,
	DMI_FollowPath,
};

/** Where a drone turns to while it moves to a location. */
UENUM( BlueprintType )
enum class EDroneDirectionFacingIstruction : uint8
{
	DFI_None, // The direction of flight.
	DFI_AtDestination, // The given direction, once it arrives.
	DFI_AtStart, // The given direction, at once.
};

DECLARE_MULTICAST_DELEGATE( FDroneMovementEvent );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FDroneFlyingModeChanged, EDroneFlyingMode, flyingMode );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FDroneBrakingStateChanged, bool, isBraking );

/**
 * Flies a drone to a location or along a path, without physics.
 *
 * It has no tick. While the drone moves, the component is registered with AKRDroneSubsystem, which calls TickDroneMovement on a worker. The server's
 * instruction replicates. Clients fly it themselves, and steer towards the location and the velocity that the server sends.
 *
 * The functions that give an instruction do nothing on a client. They may be called by a worker that works for this drone.
 */
UCLASS()
class TESSELLARIS_API UKRDroneMovementComponent : public UActorComponent, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	UKRDroneMovementComponent();

	// UActorComponent
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void OnRegister() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRSaveInterface
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	/** Flies to a location, and brakes there. */
	void MoveToLocation( const FVector& location, EDroneFlyingMode flyingMode, const FVector& directionToFace = FVector::ZeroVector,
		EDroneDirectionFacingIstruction facingDirectionInstruction = EDroneDirectionFacingIstruction::DFI_None );
	/** Flies through the points in their order. A drone that is on its way along the same path already goes on to its next point. */
	void FollowPath( const TArray<FVector>& path, EDroneFlyingMode flyingMode, bool brakeWhenApproaching );
	/** Ends the instruction. The drone keeps its velocity, which then decays. */
	void CancelCurrentMovement();

	/**
	 * Advances the drone by one step, and returns where it should be. Writes only to this component and to the velocity of the root component, but raises
	 * the delegates below, on the thread that calls it.
	 */
	void TickDroneMovement( float deltaTime, FVector& out_location, FRotator& out_rotation );
	/** Passes the velocity of the last step on to the root component's body. Game thread only. */
	void ApplyVelocityToBody() const;

	/** Keeps what the server has sent, unless it is damaged. */
	void PostDroneReceiveLocationAndRotation( const FVector& location, const FRotator& rotation );

	/** Returns the maximum speed in the current flying mode, in units per second. */
	float GetMaxSpeed() const;
	UFUNCTION( BlueprintPure, Category = "Drone Movement" )
	EDroneFlyingMode GetFlyingMode() const { return mFlyingMode; }
	UFUNCTION( BlueprintPure, Category = "Drone Movement" )
	EDroneMovementInstruction GetCurrentMovementInstruction() const { return mCurrentMovementInstruction; }
	UFUNCTION( BlueprintPure, Category = "Drone Movement" )
	FVector GetVelocity() const { return mVelocity; }
	UFUNCTION( BlueprintPure, Category = "Drone Movement" )
	bool IsBraking() const { return mIsBraking; }
	/** Returns whether the drone has an instruction, or still coasts. */
	bool IsMoving() const { return mIsRegisteredForMovement; }
	bool HasAuthority() const;

	/** Raised when an instruction has ended for any reason. Server only. */
	FDroneMovementEvent OnMovementStoppedDelegate;

	/** Raised when an instruction has ended because the drone has arrived. Server only. */
	FDroneMovementEvent OnDestinationReachedDelegate;

	// These two may be raised on a worker, so only code that is prepared for that should listen. The drone forwards both to the game thread.

	UPROPERTY( BlueprintAssignable, Category = "Drone Movement" )
	FDroneFlyingModeChanged OnFlyingModeChanged;

	UPROPERTY( BlueprintAssignable, Category = "Drone Movement" )
	FDroneBrakingStateChanged OnBrakingStateChanged;

private:
	void SendInstruction();
	void SetFlyingMode( EDroneFlyingMode flyingMode );
	void SetMovementInstruction( EDroneMovementInstruction instruction );
	/** Has the drone subsystem move the component, or no longer. */
	void SetRegistered( bool isRegistered, bool snapToFinalTransform );
	void SnapToFinalTransform();

	// The steps of TickDroneMovement.

	/** Returns false if the drone has come to rest. */
	bool Coast( float deltaTime, FVector& location, FRotator& rotation );
	void FlyToDestination( float deltaTime, FVector& location );
	void FlyAlongPath( float deltaTime, FVector& location );
	/** Moves the location by one step towards the target. Returns whether it is reached. */
	bool MoveTowardsLocation( const FVector& target, float deltaTime, FVector& location, bool shouldBrake );
	/** Turns to the destination's direction, and ends the instruction on the server. */
	void OnArrived();
	/** Draws a client's drone towards what the server has sent. */
	void BlendTowardsServer( float deltaTime, FVector& location, FRotator& rotation );

	UFUNCTION()
	void OnRep_FlyingMode() { OnFlyingModeChanged.Broadcast( mFlyingMode ); }
	UFUNCTION()
	void OnRep_MovementInstruction( EDroneMovementInstruction previousInstruction );

	UPROPERTY()
	TObjectPtr<AKRDroneVehicle> mDrone;

	/** None whenever there is no instruction. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_FlyingMode )
	EDroneFlyingMode mFlyingMode = EDroneFlyingMode::DFM_None;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_MovementInstruction )
	EDroneMovementInstruction mCurrentMovementInstruction = EDroneMovementInstruction::DMI_None;

	UPROPERTY( SaveGame, Replicated )
	TArray<FVector> mCurrentPath;

	/** Whether the drone brakes before the last point of the path. */
	UPROPERTY( SaveGame, Replicated )
	bool mBrakeWhenApproachingDestination = false;

	UPROPERTY( SaveGame, Replicated )
	EDroneDirectionFacingIstruction mFacingDirectionInstruction = EDroneDirectionFacingIstruction::DFI_None;

	/** The point of the path that the drone flies to. */
	UPROPERTY( SaveGame, Replicated )
	int32 mCurrentPathIndex = 0;

	UPROPERTY( SaveGame, Replicated )
	FVector mCurrentDestination = FVector::ZeroVector;

	UPROPERTY( SaveGame, Replicated )
	FVector mDirectionToFaceAtDestination = FVector::ZeroVector;

	/** The direction that the drone turns to; zero for none. */
	UPROPERTY( SaveGame, Replicated )
	FVector mDesiredFacingDirection = FVector::ZeroVector;

	/** The velocity on the server, for clients. */
	UPROPERTY( Replicated )
	FVector mServerVelocity = FVector::ZeroVector;

	// What a client has received last.
	FVector mReceivedLocation = FVector::ZeroVector;
	FRotator mReceivedRotation = FRotator::ZeroRotator;

	/** In units per second. */
	UPROPERTY( SaveGame )
	FVector mVelocity = FVector::ZeroVector;

	bool mIsBraking = false;
	bool mIsRegisteredForMovement = false;
};
