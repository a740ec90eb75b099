#pragma once

#include "GameFramework/PawnMovementComponent.h"
#include "KRRailroadVehicleMovementComponent.generated.h"

class AKRRailroadVehicle;
class UKRLocomotiveMovementComponent;
class USkinnedMeshComponent;
enum class ERailroadVehicleCoupler : uint8;
struct FRailroadTrackPosition;

USTRUCT()
struct TESSELLARIS_API FWheelsetSetup
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Wheelset" )
	FName BoneName;

	UPROPERTY( EditAnywhere, Category = "Wheelset" )
	bool CanSwivel = false;

	/** The place along the vehicle's forward axis, taken from the bone. */
	float Offset = 0.f;
};

USTRUCT()
struct TESSELLARIS_API FCouplerSetup
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Coupler" )
	FName BoneName;

	UPROPERTY( EditAnywhere, Category = "Coupler" )
	float Length = 0.f;

	/** The place along the vehicle's forward axis, taken from the bone. */
	float Offset = 0.f;
};

/**
 * The physical description of a railroad vehicle. It works out the forces that the vehicle adds to its train, and stands the vehicle on its wheelsets.
 *
 * Distances are in centimetres, speeds in centimetres per second and masses in kilograms, so a kilonewton is 100 * 1000 units of force.
 */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRRailroadVehicleMovementComponent : public UPawnMovementComponent
{
	GENERATED_BODY()

public:
	static constexpr float ForcePerKilonewton = 100.f * 1000.f;
	static constexpr float SpeedPerKmh = 100000.f / 3600.f;

	// UMovementComponent
	float GetMaxSpeed() const override { return GetMaxForwardSpeed(); }
	bool ShouldCreatePhysicsState() const override;

	AKRRailroadVehicle* GetOwningRailroadVehicle() const;
	/** Returns the vehicle's mesh, or null if the updated component is none. */
	USkinnedMeshComponent* GetMesh() const;
	/** Returns the movement component of the vehicle that is coupled at that end, or null. */
	UKRRailroadVehicleMovementComponent* GetCoupledMovementAt( ERailroadVehicleCoupler coupler ) const;
	/** Returns the way from this vehicle's coupler to its partner's, in the space of this vehicle's mesh without its scale. It is zero if nothing is coupled there. */
	FVector CalcCouplerDistance( ERailroadVehicleCoupler coupler ) const;

	/** Returns the mass with the payload. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetMass() const { return mMass + mPayloadMass; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetTareMass() const { return mMass; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetPayloadMass() const { return mPayloadMass; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetMaxPayloadMass() const { return mMaxPayloadMass; }
	void SetPayloadMass( float payload ) { mPayloadMass = payload; }

	/** Returns the velocity of the train. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetForwardSpeed() const { return mForwardSpeed; }
	/** Returns the velocity in the direction that the vehicle faces. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetRelativeForwardSpeed() const { return mForwardSpeed * mOrientation; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetMaxForwardSpeed() const { return mMaxVelocity * SpeedPerKmh; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	bool IsMoving() const { return FMath::Abs( mForwardSpeed ) > 1.f; }
	void SetForwardSpeed( float speed ) { mForwardSpeed = speed; }
	/** Returns 1, or -1 for a vehicle that faces against the direction of its train. */
	float GetOrientation() const { return mOrientation; }

	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetTractiveForce() const { return mTractiveForce; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetDynamicBrakingForce() const { return mDynamicBrakingForce; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetAirBrakingForce() const { return mAirBrakingForce; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetBrakingForce() const { return mDynamicBrakingForce + mAirBrakingForce; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetMaxTractiveEffort() const { return mMaxTractiveEffort; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetMaxDynamicBrakingEffort() const { return mMaxDynamicBrakingEffort; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetMaxAirBrakingEffort() const { return mMaxAirBrakingEffort * ForcePerKilonewton; }
	float GetAirResistance() const { return mAirResistance; }
	float GetRollingResistance() const { return mRollingResistance; }
	float GetCurvatureResistance() const { return mCurvatureResistance; }
	/** Returns the sum of the forces that slow the vehicle without a brake. */
	float GetResistance() const { return mAirResistance + mRollingResistance + mCurvatureResistance; }
	float GetGradientForce() const { return mGradientForce; }

	/** Returns the vehicle's pitch in radians, which is positive uphill. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetTrackGrade() const { return mTrackGrade; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetTrackCurvature() const { return mTrackCurvature; }

	/** Returns the rolling angle of the wheels in degrees. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetWheelRotation() const { return mWheelRotation; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	int32 GetNumWheelsets() const { return mWheelsetSetups.Num(); }
	/** Returns 0 unless the vehicle has exactly two wheelsets. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetWheelsetOffset( int32 index ) const;

	// What the vehicle's animation reads. Directions are in the space of the mesh, and forwards for a vehicle that has not exactly two of the part.

	/** Returns the direction of the track at a wheelset. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	FVector GetWheelsetRotation( int32 index ) const;
	/** Returns the direction from a coupler to its partner, or zero without one. out_extention is how far the coupler reaches beyond its own length. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	FVector GetCouplerRotationAndExtention( int32 index, float& out_extention ) const;
	/** Returns by how many radians the front wheelset is turned. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetWheelsetAngle() const;
	/** Lets each coupler reach halfway to its partner. */
	void UpdateCouplerRotationAndLength();

	/** Stands the vehicle's wheelsets on the track around a position, which must be valid. Without moveComponent, only the wheels turn. */
	void MoveVehicle( float deltaTime, const FRailroadTrackPosition& trackPosition, bool moveComponent );

	/** Takes the places of wheelsets and couplers from the bones of the mesh. */
	virtual void ComputeConstants();
	virtual void UpdateOrientation();
	/** Switches off the bodies of the wheelsets. */
	virtual void FixupSkeletalMesh();
	/** Takes over the controls of the train's master. Without one, the brake is applied. */
	virtual void TickSlaveInput( float deltaTime, const UKRLocomotiveMovementComponent* master );
	/** Works out the forces of this step. */
	virtual void TickTractionAndFriction( float deltaTime );

protected:
	// UActorComponent
	void OnCreatePhysicsState() override;

	bool HasTwoWheelsets() const { return mWheelsetSetups.Num() == 2; }

	/** The front one comes first. */
	UPROPERTY( EditDefaultsOnly, Category = "Setup" )
	TArray<FWheelsetSetup> mWheelsetSetups;

	UPROPERTY( EditDefaultsOnly, Category = "Setup" )
	float mWheelRadius = 70.f;

	/** The front one, then the back one. */
	UPROPERTY( EditDefaultsOnly, Category = "Setup" )
	TArray<FCouplerSetup> mCouplerSetups;

	/** The direction of the track at each wheelset, in the space of the mesh. */
	TArray<FVector> mWheelsetRotations;
	/** The direction from each coupler to its partner, and how far it reaches out. */
	TArray<FVector> mCouplerRotations;
	TArray<float> mCouplerExtensions;
	float mWheelRotation = 0.f;

	/** The mass without payload. */
	UPROPERTY( EditDefaultsOnly, Category = "Setup" )
	float mMass = 100000.f;

	/** In km/h. */
	UPROPERTY( EditDefaultsOnly, Category = "Setup" )
	float mMaxVelocity = 200.f;

	UPROPERTY( EditDefaultsOnly, Category = "Setup" )
	float mMaxPayloadMass = 0.f;

	UPROPERTY( Transient )
	float mPayloadMass = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Resistance" )
	float mDragCoefficient = 0.7f;

	UPROPERTY( EditDefaultsOnly, Category = "Resistance" )
	float mChassisWidth = 300.f;

	UPROPERTY( EditDefaultsOnly, Category = "Resistance" )
	float mChassisHeight = 500.f;

	/** The share of the vehicle's weight. */
	UPROPERTY( EditDefaultsOnly, Category = "Resistance" )
	float mRollingResistanceCoefficient = 0.0015f;

	/** The share of the vehicle's weight, for each unit of curvature and speed. */
	UPROPERTY( EditDefaultsOnly, Category = "Resistance" )
	float mCurvatureResistanceCoefficient = 0.0003f;

	/** In kilonewtons. */
	UPROPERTY( EditDefaultsOnly, Category = "Brakes" )
	float mMaxAirBrakingEffort = 100.f;

	float mMaxTractiveEffort = 0.f;
	float mMaxDynamicBrakingEffort = 0.f;

	float mOrientation = 1.f;
	float mForwardSpeed = 0.f;
	float mTrackGrade = 0.f;
	float mTrackCurvature = 0.f;
	float mMasterAirBrakeInput = 0.f;

	// The forces of the last step.
	float mTractiveForce = 0.f;
	float mDynamicBrakingForce = 0.f;
	float mAirBrakingForce = 0.f;
	float mAirResistance = 0.f;
	float mRollingResistance = 0.f;
	float mCurvatureResistance = 0.f;
	float mGradientForce = 0.f;
};
