#pragma once

#include "Curves/CurveFloat.h"
#include "Railroad/KRRailroadVehicleMovementComponent.h"
#include "KRLocomotiveMovementComponent.generated.h"

class AKRLocomotive;
class AKRTrain;

/** How fast an input follows the driver, in units for each second. */
USTRUCT()
struct TESSELLARIS_API FTrainInputRate
{
	GENERATED_BODY()

	/**
	 * Moves a value towards a target. The rise rate applies while the value moves away from 0, and the fall rate otherwise. A value that leaves
	 * exactly 0 upwards also uses the fall rate.
	 */
	float Step( float deltaTime, float current, float target ) const;

	UPROPERTY( EditAnywhere, Category = "Input" )
	float RiseRate = 5.f;

	UPROPERTY( EditAnywhere, Category = "Input" )
	float FallRate = 5.f;
};

/** The inputs of a locomotive, as the server has set them last. */
USTRUCT()
struct TESSELLARIS_API FReplicatedRailroadVehicleState
{
	GENERATED_BODY()

	UPROPERTY()
	int32 ReverserInput = 0;

	UPROPERTY()
	float ThrottleInput = 0.f;

	UPROPERTY()
	float DynamicBrakeInput = 0.f;

	UPROPERTY()
	float AirBrakeInput = 0.f;

	UPROPERTY()
	bool HornInput = false;
};

/**
 * Turns the inputs of a driver, or of automatic train control, into traction and braking.
 *
 * The raw inputs are what the driver asks for, and the current inputs follow them at limited rates. The master's current inputs drive all
 * locomotives of the train.
 */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRLocomotiveMovementComponent : public UKRRailroadVehicleMovementComponent
{
	GENERATED_BODY()

public:
	UKRLocomotiveMovementComponent();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// UKRRailroadVehicleMovementComponent
	void ComputeConstants() override;
	void TickSlaveInput( float deltaTime, const UKRLocomotiveMovementComponent* master ) override;
	void TickTractionAndFriction( float deltaTime ) override;

	/** Moves the inputs of the train's master on. */
	void TickMasterInput( float deltaTime ) { UpdateState( deltaTime, *this ); }

	AKRLocomotive* GetOwningLocomotive() const;

	// --- What the driver asks for. Each value is brought into its limits. ---

	/** Chooses the direction: -1, 0 or 1. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void SetReverserInput( int32 reverser ) { mRawReverserInput = FMath::Clamp( reverser, -1, 1 ); }
	/** A negative throttle asks for the dynamic brake. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void SetThrottleInput( float throttle ) { mRawThrottleInput = FMath::Clamp( throttle, -1.f, 1.f ); }
	/** Asks for the next switch to be thrown, to the left with -1 and to the right with 1. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void SetSteeringInput( int32 steering ) { mRawSteeringInput = FMath::Clamp( steering, -1, 1 ); }
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void SetAirBrakeInput( float airBrake ) { mRawAirBrakeInput = FMath::Clamp( airBrake, 0.f, 1.f ); }
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void SetHornInput( bool horn ) { mRawHornInput = horn; }
	void SetEmergencyBrake();
	/** Sets all current inputs but the horn to 0. */
	void ClearInput();

	float CalcThrottleInput() const { return mRawAirBrakeInput > 0.f ? 0.f : FMath::Max( mRawThrottleInput, 0.f ); }
	float CalcDynamicBrakeInput() const { return FMath::Max( -mRawThrottleInput, 0.f ); }
	float CalcAirBrakeInput() const { return mRawAirBrakeInput; }

	// --- The current inputs ---

	UFUNCTION( BlueprintPure, Category = "Input" )
	int32 GetReverser() const { return mInput.ReverserInput; }
	/** Returns the current steering, and sets it to 0 if it is to be cleared. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	int32 GetSteering( bool clear );
	UFUNCTION( BlueprintPure, Category = "Input" )
	float GetThrottle() const { return mInput.ThrottleInput; }
	UFUNCTION( BlueprintPure, Category = "Input" )
	float GetDynamicBrake() const { return mInput.DynamicBrakeInput; }
	UFUNCTION( BlueprintPure, Category = "Input" )
	float GetAirBrake() const { return mInput.AirBrakeInput; }
	UFUNCTION( BlueprintPure, Category = "Input" )
	bool GetHornInput() const { return mInput.HornInput; }

	/** Returns the share of the highest consumption that the dynamic brake feeds back. */
	float GetRegenerativePowerFactor() const;
	/** Returns the tractive force that the locomotive would have with power. */
	float GetRawTractiveForce() const { return mRawTractiveForce; }
	void SetHasPower( bool hasPower ) { mPowerFactor = hasPower ? 1.f : 0.f; }

	/** Cuts the throttle and applies the air brake, until the next inputs of a driver arrive. Server only. */
	void BrakeUntilDriverActs();
	/** Silences the horn on all machines. Called on the server when the driver is gone. */
	void StopHorn();

protected:
	/** Takes the inputs of the player who drives the train. Each value is brought into its limits. */
	UFUNCTION( Server, Unreliable, WithValidation )
	void ServerUpdateState(
		int32 inReverserInput, int32 inSteeringInput, float inThrottleInput, float inDynamicBrakeInput, float inAirBrakeInput, bool inHornInput );
	/** Takes the horn of the player who sits in a train that drives by itself. */
	UFUNCTION( Server, Unreliable, WithValidation )
	void ServerUpdateAutomatedDrivingState( bool inHornInput );

private:
	void UpdateState( float deltaTime, const UKRLocomotiveMovementComponent& master );
	/** Moves the current inputs towards the raw ones. */
	void StepInputs( float deltaTime );
	AKRTrain* GetTrain() const;

protected:
	UPROPERTY( Replicated, Transient )
	FReplicatedRailroadVehicleState mReplicatedState;

	int32 mRawReverserInput = 0;
	/** Sent once for each press. */
	int32 mRawSteeringInput = 0;
	float mRawThrottleInput = 0.f;
	float mRawAirBrakeInput = 0.f;
	bool mRawHornInput = false;

	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	FTrainInputRate mThrottleInputRate;

	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	FTrainInputRate mDynamicBrakeInputRate;

	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	FTrainInputRate mAirBrakeInputRate;

	/** The current inputs. */
	FReplicatedRailroadVehicleState mInput;
	/** Kept on the server until the train has thrown the switch. */
	int32 mSteeringInput = 0;
	/** When the inputs of a driver arrived last, in seconds of the world's time. Server only. */
	double mLastDriverInputTime = 0.0;

	/** The tractive effort in kilonewtons, by the speed in km/h. */
	UPROPERTY( EditDefaultsOnly, Category = "Engine" )
	FRuntimeFloatCurve mTractiveEffortCurve;

	float mRawTractiveForce = 0.f;

	/** The dynamic braking effort in kilonewtons, by the speed in km/h. */
	UPROPERTY( EditDefaultsOnly, Category = "Engine" )
	FRuntimeFloatCurve mDynamicBrakingEffortCurve;

	/** The share of the highest consumption that the full dynamic brake feeds back, by the speed in km/h. */
	UPROPERTY( EditDefaultsOnly, Category = "Engine" )
	FRuntimeFloatCurve mRegenerativePowerCurve;

	/** 0 without power, else 1. */
	float mPowerFactor = 0.f;
};
