#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "UObject/ObjectPtr.h"
#include "UObject/WeakObjectPtrTemplates.h"
#include "KRTrainSimulation.generated.h"

class AKRRailroadVehicle;
class AKRTrain;
class UKRLocomotiveMovementComponent;
class UKRRailroadVehicleMovementComponent;

// Distances are in centimetres, speeds in centimetres per second and masses in kilograms. So a force of one kilonewton is 100 * 1000.

/** Which part of a consist stays in the existing train when it is cut. */
enum class EDecouplingPolicy : uint8
{
	KeepFront = 1,
	KeepRear = 2,
};

/** The vehicles of a train, and what follows from them. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FTrainConsist
{
	GENERATED_BODY()

	static constexpr float UnlimitedSpeed = 3.4e38f;

	/** From the first vehicle to the last. */
	UPROPERTY( BlueprintReadOnly, Category = "Train" )
	TArray<TObjectPtr<AKRRailroadVehicle>> Vehicles;

	UPROPERTY( BlueprintReadOnly, Category = "Train" )
	float Length = 0.f;

	/** The mass of the vehicles with their payload. */
	UPROPERTY( BlueprintReadOnly, Category = "Train" )
	float Mass = 0.f;

	/** The top speed of the slowest vehicle. */
	UPROPERTY( BlueprintReadOnly, Category = "Train" )
	float MaxSpeed = UnlimitedSpeed;

	float MaxTractiveEffort = 0.f;
	float MaxAirBrakingEffort = 0.f;
	float MaxDynamicBrakingEffort = 0.f;

	/** The deceleration by the air brakes, and the distance in which they stop the train from its top speed. Undefined without vehicles. */
	float MaxAirBrakeDeceleration = 0.f;
	float MaxSpeedBrakeDistance = 0.f;
};

/** The movement of a train as one body along the track. The railroad subsystem fills it anew in each frame, except for the velocity. */
USTRUCT()
struct TESSELLARIS_API FTrainSimulationData
{
	GENERATED_BODY()

	/** The vehicles of the consist that are alive, and their movement components in the same order. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRRailroadVehicle>> SimulatedVehicles;

	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRRailroadVehicleMovementComponent>> SimulatedMovements;

	/** The mean of the places where the vehicles stand on the track. */
	FVector Center = FVector::ZeroVector;
	float HalfLength = 0.f;

	/** The movement component of the multiple-unit master, or null. */
	UPROPERTY( Transient )
	TObjectPtr<UKRLocomotiveMovementComponent> MasterMovement;

	/** The vehicle that has led the last step. It is the last one of the consist while the train moves backwards. */
	UPROPERTY( Transient )
	TObjectPtr<AKRRailroadVehicle> FirstVehicle;

	float GravityForce = 0.f;
	float TractiveForce = 0.f;
	float GradientForce = 0.f;
	float ResistanceForce = 0.f;
	float AirBrakingForce = 0.f;
	float DynamicBrakingForce = 0.f;

	/** Positive towards the first vehicle's end of the train. */
	UPROPERTY( SaveGame )
	float Velocity = 0.f;

	/** How far before the end of its track the lead vehicle is to stop, or -1. Automatic train control sets it. */
	float CatchOffset = -1.f;
};

/** The speed of a train and the shares of its forces, each packed into a byte. */
USTRUCT()
struct TESSELLARIS_API FClientTrainData
{
	GENERATED_BODY()

	/** The speed that a full byte stands for. */
	static constexpr float MaxSpeed = 4000.f;

	/** Stores the speed, and the tractive, air-braking and dynamic-braking forces as shares of their maximum. Clamps each value. */
	void Pack( float speed, float tractiveShare, float airBrakingShare, float dynamicBrakingShare );

	float GetSpeed() const { return GetShare( 0 ) * MaxSpeed; }
	float GetTractiveShare() const { return GetShare( 1 ); }
	float GetAirBrakingShare() const { return GetShare( 2 ); }
	float GetDynamicBrakingShare() const { return GetShare( 3 ); }

	/** Brings smoothed values nearer to these. A step of a fifth of a second reaches them. */
	void SmoothInto( float deltaTime, float& speed, float& tractiveShare, float& airBrakingShare, float& dynamicBrakingShare ) const;

	/** The speed is in the lowest byte. */
	UPROPERTY()
	uint32 PackedData = 0;

private:
	float GetShare( int32 byte ) const { return float( PackedData >> 8 * byte & 0xFF ) / 255.f; }
};

/** A collision that will derail two trains as soon as the world around it is there. */
USTRUCT()
struct TESSELLARIS_API FPendingTrainCollisionEvent
{
	GENERATED_BODY()

	FVector Location = FVector::ZeroVector;
	/** The lead vehicle that ran into the other one. */
	TWeakObjectPtr<AKRRailroadVehicle> Vehicle;
	TWeakObjectPtr<AKRRailroadVehicle> OtherVehicle;
	/** The trains stand still until the collision is resolved, also when their vehicles are gone. */
	TWeakObjectPtr<AKRTrain> Train;
	TWeakObjectPtr<AKRTrain> OtherTrain;
	/** The velocities of both trains before the impact. */
	float Velocity = 0.f;
	float OtherVelocity = 0.f;
};
