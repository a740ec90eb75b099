#pragma once

#include "Animation/AnimInstance.h"
#include "Engine/EngineTypes.h"
#include "KRCharacterAnimInstance.generated.h"

class AKRCharacterBase;
class UCharacterMovementComponent;
class UCurveFloat;

/**
 * The base class of the animation instances of players and creatures. In each frame it computes the values that the animation graph reads.
 *
 * "In actor space" means relative to the character's rotation and scale. Directions and angles are in degrees, speeds in units per second.
 */
UCLASS()
class TESSELLARIS_API UKRCharacterAnimInstance : public UAnimInstance
{
	GENERATED_BODY()

public:
	void NativeUpdateAnimation( float deltaSeconds ) override;

	/** These four let content react. They do nothing by default. */
	UFUNCTION( BlueprintNativeEvent, Category = "Damage" )
	void OnAnyDamageTaken();
	UFUNCTION( BlueprintNativeEvent, Category = "Damage" )
	void OnPointDamageTaken( FVector shootDirection );
	UFUNCTION( BlueprintNativeEvent, Category = "Damage" )
	void OnRadialDamageTaken();
	UFUNCTION( BlueprintNativeEvent, Category = "Turn In Place" )
	void TurnInPlaceEvent( float angle );

	UFUNCTION( BlueprintPure, Category = "Character" )
	AKRCharacterBase* GetCachedCharacter() const { return mCachedCharacter; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	FVector GetVelocity() const { return mVelocity; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetVelocityDirection() const { return mDirection; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetAccelerationVectorLength() const { return mAccelerationVectorLength; }
	/** Returns the velocity that the animation shows. By default, that is the velocity of the movement component. */
	UFUNCTION( BlueprintNativeEvent, BlueprintPure, Category = "Movement" )
	FVector GetCharacterVelocity() const;
	/** Returns the direction of the velocity, relative to the mesh's bone "root". */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	FRotator GetDesiredWalkRotation() const;
	/** Returns how far the character leans into a curve: a roll that grows as the acceleration turns away from the front. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	FRotator GetDesiredRunLeanRotation() const;

	// --- Movement ---

	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	TEnumAsByte<EMovementMode> mCachedMovementMode = MOVE_None;

	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	TEnumAsByte<EMovementMode> mCachedDefaultWalkMode = MOVE_None;

	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	FTransform mActorTransform;

	/** The direction of the acceleration in actor space; zero without any. */
	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	FVector mAccelerationLocalNormalized = FVector::ZeroVector;

	/** The horizontal length of that direction, from 0 to 1. */
	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	float mAccelerationVectorLength = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	FVector mVelocity = FVector::ZeroVector;

	/** The direction of the velocity in actor space; zero without any. */
	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	FVector mVelocityLocalNormalized = FVector::ZeroVector;

	/** The horizontal speed. */
	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	float mSpeed = 0.f;

	/** These three are for content to write; no code reads them. */
	UPROPERTY( BlueprintReadWrite, Category = "Movement" )
	float mSpeedLastFrame = 0.f;

	UPROPERTY( BlueprintReadWrite, Category = "Movement" )
	bool mIsAccelerating = false;

	UPROPERTY( BlueprintReadWrite, Category = "Movement" )
	float mWalkRotation = 0.f;

	/** The vertical speed, upwards. */
	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	float mSpeedZ = 0.f;

	/** The yaw of the velocity in actor space. */
	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	float mDirection = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	bool mIsStandingStill = false;

	/** Follows GetDesiredWalkRotation. */
	UPROPERTY( BlueprintReadOnly, Category = "Movement" )
	FRotator mRootRotation = FRotator::ZeroRotator;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Movement" )
	float mRootRotationInterpSpeed = 5.f;

	// --- Aim ---

	UPROPERTY( BlueprintReadOnly, Category = "Aim" )
	float mAimPitch = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Aim" )
	float mAimPitchInterpSpeed = 5.f;

	/** Takes the pitch from the control rotation, relative to the actor, and not from the aim of the pawn. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Aim" )
	bool mGetDeltaPitchRotation = false;

	/** How fast the actor turns, in degrees per second, divided by mYawRotationStrength. */
	UPROPERTY( BlueprintReadOnly, Category = "Aim" )
	float mYawDelta = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Aim" )
	float mYawRotationStrength = 7.f;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Aim" )
	float mYawRotationInterpSpeed = 5.f;

	// --- Turning in place: the feet of a standing character stay behind, until the body has turned far enough for a step ---

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Turn In Place" )
	bool mUseTurnInPlace = false;

	/** The yaw of the feet relative to the body. */
	UPROPERTY( BlueprintReadOnly, Category = "Turn In Place" )
	float mAimYaw = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Turn In Place" )
	float mAimYawInterpSpeed = 5.f;

	/** A turn starts beyond this yaw, to either side. It is a turn to the left if the yaw is below the second value. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Turn In Place" )
	float mYawAimMaxValue = 45.f;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Turn In Place" )
	float mYawAimMinValue = 45.f;

	/** Set in addition to mTurnInPlaceRight if the turn is to the left. */
	UPROPERTY( BlueprintReadOnly, Category = "Turn In Place" )
	bool mTurnInPlaceLeft = false;

	/** Set during a turn to either side. */
	UPROPERTY( BlueprintReadOnly, Category = "Turn In Place" )
	bool mTurnInPlaceRight = false;

	UPROPERTY( BlueprintReadOnly, Category = "Turn In Place" )
	bool mTurnInPlaceComplete = false;

	UPROPERTY( BlueprintReadOnly, Category = "Turn In Place" )
	bool mAllowedToTurn = false;

	/** Whether the feet follow the body in this frame. */
	UPROPERTY( BlueprintReadOnly, Category = "Turn In Place" )
	bool mCanUpdateActorRotationReference = false;

	/** The yaw of the feet over the seconds of a turn. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Turn In Place" )
	TObjectPtr<UCurveFloat> mTurnLeftCurve;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Turn In Place" )
	TObjectPtr<UCurveFloat> mTurnRightCurve;

	/** The seconds that a turn takes. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Turn In Place" )
	float mTurnInPlaceDefaultTime = 0.8f;

	/** The front of the body, and that of the feet. */
	UPROPERTY( BlueprintReadOnly, Category = "Turn In Place" )
	FVector mActorRotationForwardVector = FVector::ZeroVector;

	UPROPERTY( BlueprintReadOnly, Category = "Turn In Place" )
	FVector mActorRotationForwardVectorReference = FVector::ZeroVector;

	/** The world time at the start of the turn, and the seconds since then. */
	UPROPERTY( BlueprintReadOnly, Category = "Turn In Place" )
	float mAimYawReductionStartTime = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Turn In Place" )
	float mAimYawReductionCurrentTime = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Turn In Place" )
	FRotator mActorRotationLastTick = FRotator::ZeroRotator;

	// --- Landing ---

	/** Whether the end of a fall is foreseen. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Landing" )
	bool mUsePreLand = false;

	/** Whether there is ground in the direction of the fall. */
	UPROPERTY( BlueprintReadOnly, Category = "Landing" )
	bool mPreLand = false;

	/** How many seconds of the fall are foreseen. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Landing" )
	float mPreLandVelocityMultiplier = 5.f;

	/** The types of objects that count as ground. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Landing" )
	TArray<TEnumAsByte<ECollisionChannel>> mPreLandCollisionChannels = { ECC_WorldStatic };

protected:
	/** Returns the yaw of a direction, in degrees; 0 for a vertical one. */
	static float GetYaw( const FVector& direction ) { return float( direction.ToOrientationRotator().Yaw ); }

	/** The owner of the mesh, or null if that is no character. */
	UPROPERTY( BlueprintReadOnly, Category = "Character" )
	TObjectPtr<AKRCharacterBase> mCachedCharacter;

private:
	void UpdateVelocity( const UCharacterMovementComponent& movement );
	void UpdateAim( float deltaSeconds );
	void UpdateTurnInPlace( float deltaSeconds );
	void UpdatePreLand( const UCharacterMovementComponent& movement );

	/** The seconds that are left of the turn. */
	float mTurnInPlaceTimer = 0.f;
};
