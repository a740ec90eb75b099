#pragma once

#include "Character/KRPipeHyperTravel.h"
#include "Character/KRZiplineTravel.h"
#include "Engine/TimerHandle.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "UObject/SoftObjectPtr.h"
#include "KRCharacterMovementComponent.generated.h"

class AKRCharacterPlayer;
class AKREquipment;
class AKRHookshot;
class AKRHoverPack;
class AKRJetPack;
class AKRJumpingStilts;
class AKRPipeHyperStart;
class UCurveFloat;
class UKRLadderComponent;
class UKRParachuteSettings;

/** The game's modes under MOVE_Custom. */
UENUM( BlueprintType )
enum class ECustomMovementMode : uint8
{
	CMM_None,
	CMM_Ladder,
	CMM_PipeHyper,
	CMM_Zipline,
	CMM_Hover,
	CMM_HoverSlowFall,
	CMM_Parachute,
	CMM_Cinematic,
};

/**
 * Moves a player character. To the engine's movement it adds sprinting, sliding, riding belts, ledges, ladders, and the effects of equipment.
 *
 * Sprinting and sliding are decided only where the character is locally controlled. The server takes them from the flags of each move.
 */
UCLASS( config=Engine )
class TESSELLARIS_API UKRCharacterMovementComponent : public UCharacterMovementComponent
{
	GENERATED_BODY()

public:
	UKRCharacterMovementComponent();

	// --- KRCharacterMovementComponent.cpp: the tick, speeds, sprinting, sliding, jumping and equipment ---

	void SetUpdatedComponent( USceneComponent* newUpdatedComponent ) override;
	void TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction ) override;
	float GetMaxSpeed() const override;
	void CalcVelocity( float deltaTime, float friction, bool isFluid, float brakingDeceleration ) override;
	float ImmersionDepth() const override;
	bool CanCrouchInCurrentState() const override;
	FRotator ComputeOrientToMovementRotation( const FRotator& currentRotation, float deltaTime, FRotator& deltaRotation ) const override;
	USceneComponent* GetUpdateComponent() const { return UpdatedComponent; }

	/** Returns the velocity of the last move without the share of the belt that the character stands on. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	FVector GetBaseVelocity() const { return mBaseVelocity; }

	UFUNCTION( BlueprintPure, Category = "Sprint" )
	bool GetIsSprinting() const { return mIsSprinting; }
	UFUNCTION( BlueprintPure, Category = "Sprint" )
	bool GetWantsToSprint() const { return mWantsToSprint; }
	/** Sets the wish to sprint: the one for ziplines while riding one, and otherwise the one on foot. With autoRelease, a toggled wish ends when the character stops. */
	void SetWantsToSprintAndHoldSprint( bool wantsToSprint, bool holdSprint, bool autoRelease );
	void ToggleWantsToSprintAndSetAutoRelease( bool holdSprint, bool autoRelease );
	void UpdateSprintStatus();
	bool CanSprint() const;

	bool IsSliding() const { return mIsSliding; }
	/** A slide is a crouch during a sprint. */
	bool WantsToSlide() const { return bWantsToCrouch && mWantsToSprint; }
	bool CanStartSlide() const;
	/** Returns whether a slide can go on. */
	bool CanSlide() const;
	void UpdateSlideStatus();
	void TickSlide( float deltaTime );

	float GetMaxJumpZVelocity() const override;
	bool DoJump( bool isReplayingMoves ) override;
	/** Returns whether the character slid within the last mBoostJumpTimeWindow seconds. */
	bool IsInBoostJumpWindow() const;
	/** Returns the world time of the last jump. */
	float GetLastJumpTimeStamp() const { return mLastJumpTimeStamp; }

	/** Vaults over a low obstacle or climbs a ledge in front of a falling character. Returns whether it does. */
	bool AttemptLedgeClimb();
	/** Lifts the character for a while. Returns false if it is being lifted already, or if the speed is not positive. */
	bool StartLedgeClimb( float duration, float climbSpeed );
	void StopLedgeClimb( bool interrupted );
	UFUNCTION()
	void OnLedgeClimbFinished() { mIsLedgeClimbing = false; }

	/** These return the equipment of their kind that the character has in its slot, or null. */
	AKRJetPack* GetCachedJetPack();
	AKRHoverPack* GetCachedHoverPack();
	AKRJumpingStilts* GetCachedJumpingStilts();
	AKRHookshot* GetCachedHookshot();
	void SetCachedJumpingStilts( AKRJumpingStilts* stilts ) { mCachedJumpingStilts = stilts; }

	/** Adds the thrust of the jetpack to the velocity, if it is thrusting. */
	void UpdateJetPack( float deltaTime );
	/** Sets the point that the hookshot pulls towards; zero for none. On a client, only sends it to the server. */
	void SetHookLocation( const FVector& hookLocation );
	const FVector& GetHookLocation() const { return mHookLocation; }
	/** Pulls the character from a location towards the hook, if there is one. */
	void UpdateHookshot( float deltaTime, const FVector& location );
	UFUNCTION( Server, Reliable, WithValidation )
	void ServerSetHookLocation( FVector hookLocation );

	// --- KRCharacterMovementComponent_Modes.cpp: the custom modes, and changes of mode ---

	bool IsInCustomMode( ECustomMovementMode mode ) const { return MovementMode == MOVE_Custom && CustomMovementMode == uint8( mode ); }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	bool IsInHyperPipe() const { return IsInCustomMode( ECustomMovementMode::CMM_PipeHyper ); }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	bool IsOnZipline() const { return IsInCustomMode( ECustomMovementMode::CMM_Zipline ); }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	bool IsParachuting() const { return IsInCustomMode( ECustomMovementMode::CMM_Parachute ); }

	/** Does nothing while the player is respawning. */
	void SetDefaultMovementMode() override;
	void StartNewPhysics( float deltaTime, int32 iterations ) override;
	/** Switches the character's collision as a change of mode has asked for. That is not safe in the middle of a move. */
	void ExecuteDeferredCollisionChange();

	/** Ends a cheat flight on the ground. On a client, asks the server to. */
	void LandSafelyFromFlyingState( AKRCharacterPlayer* player );
	/** Is ignored unless it names the component's own character. */
	UFUNCTION( Server, Reliable )
	void Server_LandSafelyFromFlyingState( AKRCharacterPlayer* characterPlayer );

	// --- KRCharacterMovementComponent_HyperTube.cpp: travelling through hypertubes. The server starts each journey; see AKRCharacterPlayer::Client_HyperTubeStart ---

	/** Lets the character into the tube behind an entrance. Returns whether it is inside. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Hyper Tube" )
	bool EnterPipeHyper( AKRPipeHyperStart* pipe );
	/** Lets the character in through a connection of a tube, with a factor on the least speed. Server only. */
	bool EnterPipeHyperDirect( UKRPipeConnectionComponentBase* connection, float minSpeedFactor );
	/** Starts the journey on this machine. The speed and the progress are measured from the connection, and the accumulated time is simulated in the next move. */
	bool EnterPipeHyperInternal( UKRPipeConnectionComponentBase* connection, float speed, float progress, float accumulatedTime );
	/** Ends the journey where the character is. Does nothing on a client. */
	void PipeHyperForceExit( bool ragdoll );

	/** Searches for the next junction ahead, and chooses its default output unless the player has chosen one. */
	void UpdatePendingJunctionInfo();
	/** Returns the piece of tube that is nearest to a location, or null, with the distance along it and the data of a traveller there. */
	AActor* FindClosestPipeHyper( const FVector& location, const FVector& velocity, float& out_distance, FKRPipeHyperDynamicPipeData& out_data ) const;
	/** Continues the journey from a place and a velocity that the server has sent. */
	void UpdatePipeMovementDataFromCorrectionResult( const FVector& location, const FVector& velocity );

	FPlayerPipeHyperData& GetPipeHyperDataRef() { return mPipeData; }
	const FKRPendingHyperJunctionInfo& GetPendingHyperJunction() const { return mPendingHyperJunction; }
	UFUNCTION( BlueprintPure, Category = "Hyper Tube" )
	float GetTotalTravelDistanceReal() const { return mPipeData.mTotalTravelDistanceReal; }
	/** Returns the speed along the piece of tube in which the character is seen. */
	UFUNCTION( BlueprintPure, Category = "Hyper Tube" )
	float GetPipeVelocity() const { return mPipeData.mPipeVelocity; }
	UFUNCTION( BlueprintPure, Category = "Hyper Tube" )
	float GetPipeMinSpeed() const { return mPipeData.mMinPipeSpeed; }
	UFUNCTION( BlueprintPure, Category = "Hyper Tube" )
	FVector GetPipeTravelDirectionWorld() const { return mPipeData.mPipeDirection; }
	/** Returns the rotation whose up axis points in the direction of travel, and whose forward axis is as near as possible to the given one. */
	UFUNCTION( BlueprintPure, Category = "Hyper Tube" )
	FRotator GetPipeCharacterTransform( const FVector& cameraForwardAxis ) const;

	// --- KRCharacterMovementComponent_Zipline.cpp: riding along wires. AKREquipmentZipline starts and ends each ride, on every machine ---

	/** Starts or continues a ride on a strand of a wire, towards the end that actorForward points to. */
	void StartZiplineMovement( AActor* wire, const FVector& point1, const FVector& point2, const FVector& actorForward );
	/** Lets the character fall. Of the force, only the parts upwards and across the wire are added to the velocity. */
	void StopZiplineMovement( const FVector& exitForce );

	const FPlayerZiplineData& GetZiplineDataRef() const { return mZiplineData; }
	/** Returns the speed on a level wire that the player has asked for. */
	UFUNCTION( BlueprintPure, Category = "Zipline" )
	float GetZiplineSpeed() const { return mWantsToSprintOnZipline ? mZiplineSprintSpeed : mZiplineSpeed; }
	UFUNCTION( BlueprintPure, Category = "Zipline" )
	float GetZipLineSpeedMultiplier() const { return mZiplineData.SpeedMultiplier; }
	UFUNCTION( BlueprintPure, Category = "Zipline" )
	FVector GetZipLineDirection() const { return mZiplineData.Direction; }

	// --- KRCharacterMovementComponent_Ladder.cpp ---

	/** Returns the ladder that the character climbs, or null. */
	UFUNCTION( BlueprintPure, Category = "Ladder" )
	UKRLadderComponent* GetOnLadder() const { return mOnLadder; }
	/** Sets the ladder without changing the movement mode. */
	void SetOnLadder( UKRLadderComponent* ladder ) { mOnLadder = ladder; }
	bool CanGrabLadder( const UKRLadderComponent* ladder ) const;
	void StartClimbLadder( UKRLadderComponent* ladder );
	void StopClimbLadder();
	void JumpOffLadder();
	/** When the server puts a client's character on a ladder, also finds that ladder. */
	void ApplyNetworkMovementMode( const uint8 receivedMode ) override;

	// --- KRCharacterMovementComponent_Prediction.cpp ---

	FNetworkPredictionData_Client* GetPredictionData_Client() const override;
	/** Also continues the journey through a hypertube from the new place. */
	void SmoothCorrection( const FVector& oldLocation, const FQuat& oldRotation, const FVector& newLocation, const FQuat& newRotation ) override;
	/** Puts the meshes in their places at once. Nothing smooths the movement of a player's own body, so the rest of an offset would stay when he gets it back. */
	void EndSmoothing();
	/**
	 * Tells the server the player's view, ahead of a call whose target it finds along this view. The camera manager's own reports may be lost, and then
	 * reach the server after the call. For clients.
	 */
	void SendViewToServer();
	UFUNCTION( Server, Reliable, WithValidation )
	void Server_SetView( FVector location, FRotator rotation );

	// --- Settings ---

	/** The top speed along a ladder. */
	UPROPERTY( EditAnywhere, Category = "Ladder" )
	float mClimbSpeed = 500.f;

	UPROPERTY( EditAnywhere, Category = "Ladder" )
	float mJumpOffLadderVelocity = 300.f;

	UPROPERTY( EditAnywhere, Category = "Sprint" )
	float mMaxSprintSpeed = 900.f;

	/** Sprinting needs a greater dot product than this between the horizontal directions of velocity and view. */
	UPROPERTY( EditAnywhere, Category = "Sprint" )
	float mSprintMinDotResult = 0.75f;

	/** The settings of the parachute, while it is open. */
	UPROPERTY( EditAnywhere, Category = "Parachute" )
	TObjectPtr<UKRParachuteSettings> mParachuteSettings;

	/** The factor on the sprint speed, over the slide time. */
	UPROPERTY( EditAnywhere, Category = "Slide" )
	TObjectPtr<UCurveFloat> mSlideCurve;

	/** The rate at which the slide time grows, over the angle between the velocity and the floor's normal, in radians. */
	UPROPERTY( EditAnywhere, Category = "Slide" )
	TObjectPtr<UCurveFloat> mSlopeCurve;

	/** The largest such angle that allows a slide. Uphill it is above a right angle. */
	UPROPERTY( EditAnywhere, Category = "Slide" )
	float mMaxSlideAngle = 1.65f;

	/** The factors on the vertical and the horizontal speed of a jump out of a slide. */
	UPROPERTY( EditAnywhere, Category = "Slide" )
	float mBoostJumpZMultiplier = 1.5f;

	UPROPERTY( EditAnywhere, Category = "Slide" )
	float mBoostJumpVelocityMultiplier = 1.3f;

	/** The seconds after a slide in which a jump is still boosted. */
	UPROPERTY( EditAnywhere, Category = "Slide" )
	float mBoostJumpTimeWindow = 0.15f;

	/** Enables vaulting and climbing ledges. */
	UPROPERTY( EditAnywhere, Category = "Vault" )
	bool mEnableVaultPrototype = false;

	UPROPERTY( EditAnywhere, Category = "Vault" )
	float mVaultSweepDistance = 250.f;

	/** A lower obstacle than this is vaulted. */
	UPROPERTY( EditAnywhere, Category = "Vault" )
	float mVaultHeightThreshold = 100.f;

	UPROPERTY( EditAnywhere, Category = "Vault" )
	float mVaultForwardVelocity = 800.f;

	UPROPERTY( EditAnywhere, Category = "Vault" )
	float mVaultVerticalVelocity = 500.f;

	/** A lower ledge than this is climbed. */
	UPROPERTY( EditAnywhere, Category = "Vault" )
	float mLedgeClimbHeightThreshold = 180.f;

	UPROPERTY( EditAnywhere, Category = "Flying" )
	float mVerticalFlyingSpeed = 3000.f;

	UPROPERTY( EditAnywhere, Category = "Flying" )
	float mVerticalFlyingSprintSpeed = 6000.f;

	UPROPERTY( EditAnywhere, Category = "Flying" )
	float mMaxFlySprintSpeed = 6000.f;

	UPROPERTY( EditAnywhere, Category = "Zipline" )
	float mZiplineSpeed = 1350.f;

	/** The speed that a sprinting rider approaches. */
	UPROPERTY( EditAnywhere, Category = "Zipline" )
	float mZiplineSprintSpeed = 10000.f;

	/** The gain with which the rider is pulled back under the wire. */
	UPROPERTY( EditAnywhere, Category = "Zipline" )
	float mZiplineCorrectionSpeedMultiplier = 10.f;

	/** The share of the missing speed that the rider gains in a second, and the share while he sprints. */
	UPROPERTY( EditAnywhere, Category = "Zipline" )
	float mZiplineVelocityInterpolationSpeed = 1.f;

	UPROPERTY( EditAnywhere, Category = "Zipline" )
	float mZiplineVelocityInterpolationSprintSpeed = 0.05f;

	/** The change of the speed factor on a vertical wire, upwards and downwards. */
	UPROPERTY( EditAnywhere, Category = "Zipline" )
	float mZiplineSpeedMultiplierUp = -0.6f;

	UPROPERTY( EditAnywhere, Category = "Zipline" )
	float mZiplineSpeedMultiplierDown = 1.f;

	/** Sprinting acts only above this share of the normal speed. */
	UPROPERTY( EditAnywhere, Category = "Zipline" )
	float mZiplineSprintSettingsCutoff = 0.95f;

	/** The sharpest turn onto the next wire, in degrees. */
	UPROPERTY( EditAnywhere, Category = "Zipline" )
	float mZiplineContinuousTravelMaxAngle = 60.f;

	/** Whether the jump input is held. The character's input handler sets it. */
	bool mIsPressingJump = false;

protected:
	void OnMovementUpdated( float deltaTime, const FVector& oldLocation, const FVector& oldVelocity ) override;
	float BoostAirControl( float deltaTime, float tickAirControl, const FVector& fallAcceleration ) override;

	void OnMovementModeChanged( EMovementMode previousMovementMode, uint8 previousCustomMode ) override;
	void PhysFlying( float deltaTime, int32 iterations ) override;
	void PhysCustom( float deltaTime, int32 iterations ) override;

	void UpdateFromCompressedFlags( uint8 flags ) override;
	void MoveAutonomous( float clientTimeStamp, float deltaTime, uint8 compressedFlags, const FVector& newAccel ) override;
	bool ClientUpdatePositionAfterServerUpdate() override;
	void SmoothClientPosition( float deltaTime ) override;
	/** Lets a simulated proxy follow its tube or its wire between two updates from the server. */
	void MoveSmooth( const FVector& inVelocity, const float deltaSeconds, FStepDownResult* out_stepDownResult = nullptr ) override;

	UPROPERTY( EditAnywhere, Category = "Hyper Tube" )
	FPlayerPipeHyperData mPipeData;

	UPROPERTY( Transient )
	FKRPendingHyperJunctionInfo mPendingHyperJunction;

	UPROPERTY( Transient )
	FPlayerZiplineData mZiplineData;

private:
	friend class FSavedMove_KRMovement;
	friend class FPipeHyperJourney;
	friend class FZiplineRide;

	enum class ECollisionChange : uint8
	{
		None,
		Enable,
		Disable,
	};

	bool IsLocallyControlled() const;
	/** Returns whether this is the server's copy of a character that moves by a client's moves. */
	bool IsMovedByClient() const;
	/** Returns the angle between the velocity and the normal of the floor, in radians. */
	float GetSlopeAngle() const;
	FVector ComputeFlyingVelocity() const;
	void ApplySlideAndBelt();

	void PhysLadder( float deltaTime, int32 iterations );
	/** Replaces the input by the acceleration along the ladder. Returns 1 for climbing up, -1 for down, and 0 for neither. */
	int32 SteerOnLadder( const FVector& inputDirection );
	void LimitClimbSpeed();
	void PhysPipe( float deltaTime );
	/** Puts the journey of a simulated proxy right, and returns the place at which the character is seen on it. */
	FVector CorrectPipeJourneyOfProxy( const FVector& location );
	/** Returns to the journey that a saved move started from, at the place and the velocity that the server has sent. */
	void RewindPipeJourney( const FPlayerPipeHyperData& savedData, const FVector& savedLocation );
	void PhysZipline( float deltaTime );
	/** Plays the effects at the grip, after each move. */
	void UpdateZiplineEffects();
	void PhysHover( float deltaTime );
	void AccelerateHoverVertically( const AKRHoverPack& hoverPack, float deltaTime );
	void PhysParachute( float deltaTime, int32 iterations );
	void PhysCinematic( float deltaTime, int32 iterations );
	/** Like CalcVelocity, with the fluid friction of the physics volume, but leaves the vertical velocity alone. */
	void CalcHorizontalVelocity( float deltaTime, float brakingDeceleration );
	/** Moves with the velocity, slides along what is in the way, and lands on a floor that it touches. */
	void GlideAndLand( float deltaTime );
	void SetVelocityFromDisplacement( const FVector& oldLocation, float deltaTime );

	void LogModeChange( EMovementMode previousMovementMode, uint8 previousCustomMode ) const;
	void LeaveMode( EMovementMode mode, ECustomMovementMode customMode );
	void EnterCustomMode();
	void EnterHyperPipeMode();

	/** The owner, if it is a player character. */
	UPROPERTY( Transient )
	TObjectPtr<AKRCharacterPlayer> mKRCharacterOwner;

	UPROPERTY( Transient )
	TObjectPtr<AKRJetPack> mCachedJetPack;

	UPROPERTY( Transient )
	TObjectPtr<AKRHookshot> mCachedHookshot;

	UPROPERTY( Transient )
	TObjectPtr<AKRJumpingStilts> mCachedJumpingStilts;

	UPROPERTY( Transient )
	TObjectPtr<AKRHoverPack> mCachedHoverPack;

	UPROPERTY( Transient )
	TObjectPtr<UKRLadderComponent> mOnLadder;

	bool mWantsToSprint = false;
	bool mWantsToSprintOnZipline = false;
	bool mIsSprinting = false;
	bool mHoldSprint = false;
	bool mAutoReleaseSprint = false;

	bool mIsSliding = false;
	/** The input of mSlideCurve. */
	float mSlideTime = 0.f;
	/** The world time of the last tick of a slide. */
	double mLastSlideTime = -UE_BIG_NUMBER;
	/** On the server, the length of the client's previous move. */
	float mLastClientMoveTime = 0.f;
	float mLastJumpTimeStamp = 0.f;

	/** The velocity that a belt added in the last move, and the velocity without it. */
	FVector mVelocityFromBase = FVector::ZeroVector;
	FVector mBaseVelocity = FVector::ZeroVector;
	FVector mHookLocation = FVector::ZeroVector;

	FTimerHandle mLedgeClimbTimerHandle;
	float mLedgeClimbSpeed = 0.f;
	bool mIsLedgeClimbing = false;
	bool mIsVaulting = false;

	ECollisionChange mPendingCollisionChange = ECollisionChange::None;
};

/** A saved move with the game's state. */
class TESSELLARIS_API FSavedMove_KRMovement : public FSavedMove_Character
{
public:
	/** The game's bits of the compressed flags. */
	enum EFlags : uint8
	{
		FLAG_SprintOnZipline = FLAG_Reserved_1,
		FLAG_JumpHeld = FLAG_Reserved_2,
		FLAG_Thrusting = FLAG_Custom_0,
		FLAG_Sprinting = FLAG_Custom_1,
		FLAG_Sliding = FLAG_Custom_3,
	};

	void Clear() override;
	void SetMoveFor( ACharacter* character, float deltaTime, const FVector& newAccel, FNetworkPredictionData_Client_Character& clientData ) override;
	uint8 GetCompressedFlags() const override { return FSavedMove_Character::GetCompressedFlags() | SavedFlags; }
	bool CanCombineWith( const FSavedMovePtr& newMove, ACharacter* character, float maxDelta ) const override;
	void PrepMoveFor( ACharacter* character ) override;

	/** A combination of EFlags. */
	uint8 SavedFlags = 0;
	FVector SavedHookLocation = FVector::ZeroVector;
	TSoftObjectPtr<UKRParachuteSettings> SavedParachuteSettings;
	float SavedSlideTime = 0.f;
	double SavedTimeSinceSlide = 0.0;
	/** The belt's share of the velocity that the move starts with. */
	FVector SavedVelocityFromBase = FVector::ZeroVector;
	/** The journey through hypertubes at the start of the move; null outside of one. */
	TSharedPtr<const FPlayerPipeHyperData> SavedPipeData;
};

/** The client's prediction data, which saves the game's moves. */
class TESSELLARIS_API FNetworkPredictionData_Client_KRMovement : public FNetworkPredictionData_Client_Character
{
public:
	explicit FNetworkPredictionData_Client_KRMovement( const UCharacterMovementComponent& clientMovement );

	FSavedMovePtr AllocateNewMove() override { return MakeShared<FSavedMove_KRMovement>(); }
};
