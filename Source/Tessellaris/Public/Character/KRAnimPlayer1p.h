#pragma once

#include "Character/KRAnimPlayer.h"
#include "KRAnimPlayer1p.generated.h"

class USkeletalMeshComponent;

/**
 * Animates the arms that a player sees of himself in first person.
 *
 * The animation graph reads the values whose names begin with mAG_ as they are, so that it computes nothing itself.
 */
UCLASS()
class TESSELLARIS_API UKRAnimPlayer1p : public UKRAnimPlayer
{
	GENERATED_BODY()

public:
	UKRAnimPlayer1p() { mIsFirstPerson = true; }

	void NativeUpdateAnimation( float deltaSeconds ) override;

	// --- The character ---

	UPROPERTY( BlueprintReadOnly, Category = "Player" )
	TObjectPtr<USkeletalMeshComponent> mSkeletalmeshComponent;

	UPROPERTY( BlueprintReadOnly, Category = "Player" )
	bool mIsPlayingAnyMontagesCached = false;

	UPROPERTY( BlueprintReadOnly, Category = "Player" )
	bool mIsPlayerSlidingCached = false;

	UPROPERTY( BlueprintReadOnly, Category = "Player" )
	bool mIsPlayerCrouchedCached = false;

	/** Lowers the arms along with the eyes. */
	UPROPERTY( BlueprintReadOnly, Category = "Player" )
	FVector mPlayerArmTranslationCached = FVector::ZeroVector;

	/** The slope of the floor, relative to the character. */
	UPROPERTY( BlueprintReadOnly, Category = "Player" )
	FRotator mPlayerSlideFloorAngle = FRotator::ZeroRotator;

	UPROPERTY( BlueprintReadOnly, Category = "Player" )
	TEnumAsByte<EMovementMode> mMovementMode = MOVE_None;

	UPROPERTY( BlueprintReadOnly, Category = "Player" )
	uint8 mCustomMovementMode = 0;

	// --- The equipment ---

	UPROPERTY( BlueprintReadOnly, Category = "Equipment" )
	bool mChainsawHasFuelCached = false;

	/** Whether a charged weapon is loaded or being reloaded. */
	UPROPERTY( BlueprintReadOnly, Category = "Equipment" )
	bool mHasDeroruroAmmo = false;

	UPROPERTY( BlueprintReadOnly, Category = "Equipment" )
	bool mIsJetpackThrustingCached = false;

	UPROPERTY( BlueprintReadOnly, Category = "Equipment" )
	bool mIsParachuteDeployed = false;

	UPROPERTY( BlueprintReadOnly, Category = "Equipment" )
	TObjectPtr<UAnimSequence> mEquipmentIdlePose;

	// --- Aim. The arms lag behind a turn of the view, by 10 degrees at most ---

	UPROPERTY( BlueprintReadOnly, Category = "Aim" )
	float mAimPitchLag = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Aim" )
	float mAimYawLag = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Aim" )
	FRotator mAimRotation = FRotator::ZeroRotator;

	/** The turn of this frame. */
	UPROPERTY( BlueprintReadOnly, Category = "Aim" )
	FRotator mAimRotationDelta = FRotator::ZeroRotator;

	UPROPERTY( BlueprintReadOnly, Category = "Aim" )
	FRotator mAimRotationLastTick = FRotator::ZeroRotator;

	/** These five are the same for flights with a hover pack. */
	UPROPERTY( BlueprintReadOnly, Category = "Hover Pack" )
	float m1pHoverPackAimPitch = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Hover Pack" )
	float m1pHoverPackAimPitchYawLag = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Hover Pack" )
	FRotator m1pHoverPackAimRotation = FRotator::ZeroRotator;

	UPROPERTY( BlueprintReadOnly, Category = "Hover Pack" )
	FRotator m1pHoverPackAimRotationDelta = FRotator::ZeroRotator;

	UPROPERTY( BlueprintReadOnly, Category = "Hover Pack" )
	FRotator m1pHoverPackRotationLastTick = FRotator::ZeroRotator;

	// --- Starting, stopping and changing direction. Yaws are relative to the character ---

	/** Unlike mIsStandingStill, this allows no movement at all. */
	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	bool mStandingStill = false;

	/** The yaw of the acceleration. */
	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	float mDesiredDirection = 0.f;

	/** The angle between the last velocity and the acceleration; 0 while the player accelerates. */
	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	float mChangeDirectionAngle = 0.f;

	/** Where the character is, seen from mStandingStillLocation. */
	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	float mStandingStillLeanDirection = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	float mStandingStillLeanDistance = 0.f;

	/** Set in the frame in which the character comes to rest. */
	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	bool mPlayStopLean = false;

	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	float mStandingStillStopDirection = 0.f;

	/** The animation graph writes these four. */
	UPROPERTY( BlueprintReadWrite, Category = "Movement" )
	FVector mStandingStillLocation = FVector::ZeroVector;

	UPROPERTY( BlueprintReadWrite, Category = "Movement" )
	float mStopDirection = 0.f;

	UPROPERTY( BlueprintReadWrite, Category = "Movement" )
	bool mPlayStop = false;

	UPROPERTY( BlueprintReadWrite, Category = "Movement" )
	bool mPlayDirectionChange = false;

	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	FVector mVelocityLocalNormalizedLastTick = FVector::ZeroVector;

	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	bool mStandingStillLastTick = false;

	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	float mSpeedLastTick = 0.f;

	// --- The feet, relative to flat ground at the root of the mesh ---

	UPROPERTY( BlueprintReadOnly, Category = "Feet" )
	float mIKFootLOffset = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Feet" )
	float mIKFootROffset = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Feet" )
	FRotator mIKFootLRotationOffset = FRotator::ZeroRotator;

	UPROPERTY( BlueprintReadOnly, Category = "Feet" )
	FRotator mIKFootRRotationOffset = FRotator::ZeroRotator;

	// --- Ladders and ziplines. Each value keeps its last state after the ride ---

	UPROPERTY( BlueprintReadOnly, Category = "Ladder" )
	float m1pLadderMeshRotation = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Ladder" )
	float m1pLadderLookYaw = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Ladder" )
	bool m1pLadderIsClimbing = false;

	UPROPERTY( BlueprintReadOnly, Category = "Ladder" )
	FRotator m1pLadderAimPitch = FRotator::ZeroRotator;

	UPROPERTY( BlueprintReadOnly, Category = "Ladder" )
	FRotator m1pLadderMeshRotator = FRotator::ZeroRotator;

	UPROPERTY( BlueprintReadOnly, Category = "Zipline" )
	float m1pZiplineAimYaw = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Zipline" )
	FRotator m1pZiplineAimPitchRotator = FRotator::ZeroRotator;

	// --- The states and transitions of the animation graph ---

	/** 1 at a distance of 50. */
	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	float mAG_StandingStillLeanDistanceAlpha = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	float mAG_InvertedAimPitch = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	float mAG_SlidePlayRate = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_HasNoAcceleration = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_HasPositiveVectorLength = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_RunToSprintTransition = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_SprintToRunTransition = false;

	/** These two are the same for empty hands. */
	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_RunToSprint_02 = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_SprintToRun_02 = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_RunToChangeDirectionTransition = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_IdleToRunTransition = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_IsJumping = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_IsFalling = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_JumpLoopToFallingTransition = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_FallingToJumpLoopTransition = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_IsSwimming = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_SwimToIdle = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_IsWalking = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_IsOnLadder = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_MovingOnLadder = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_NothingEquipped = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_TurnInPlaceArms = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_UseArmBaseRotation = true;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_UseFootIK = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool AG_UseHandIK = false;

	/** Whether the arms ignore the pitch of the aim. */
	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	bool mAG_NoAOBlend = false;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	FRotator mAG_CrouchArmRotator = FRotator::ZeroRotator;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	FRotator mAG_InvertedAimYawRotator = FRotator::ZeroRotator;

	/** The bones of the arms turn the pitch of the aim into a roll. */
	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	FRotator mAG_InvertedAimPitchRotator = FRotator::ZeroRotator;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	FRotator mAG_AimPitchRotatorParachute = FRotator::ZeroRotator;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	FRotator mAG_AimPitchRotatorSwimClamped = FRotator::ZeroRotator;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	FVector mAG_MinIkFootOffsetVector = FVector::ZeroVector;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	FVector mAG_IkFootLOffsetVector = FVector::ZeroVector;

	UPROPERTY( BlueprintReadOnly, Category = "Graph" )
	FVector mAG_IkFootROffsetVector = FVector::ZeroVector;

private:
	void UpdateEquipmentValues();
	void UpdateAimLag( float deltaSeconds );
	void UpdateStops();
	void UpdateRides();
	void UpdateGraphFlags();
	void UpdateGraphRotators();
	void UpdateFeet();
	/** Outputs how far the ground under a foot is above the root of the mesh, and how it slopes. Both are zero without ground in reach. */
	void PlaceFoot( FName socket, float& out_offset, FRotator& out_rotation ) const;
};
