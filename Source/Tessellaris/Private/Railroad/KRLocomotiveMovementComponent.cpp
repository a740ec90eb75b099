/*
 * Turns the wishes of a driver or of the automatic control into forces on a locomotive. Raw inputs
 * hold what is wanted, and StepInputs moves mInput towards them at limited rates. mReplicatedState
 * carries the result from the server to the clients, and TickTractionAndFriction multiplies mInput
 * with force curves over speed. UpdateState decides for each machine where mInput comes from: the
 * local driver, the replicated state, the master or the automatic control. It therefore has to run
 * before the forces are meant to follow a new input.
 */
#include "Railroad/KRLocomotiveMovementComponent.h"

#include "Engine/World.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRTrain.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLocomotiveMovementComponent )

float FTrainInputRate::Step( float deltaTime, float current, float target ) const
{
	const float Change = target - current;
	const bool IsRising = ( Change > 0.f ) == ( current > 0.f );
	const float MaxChange = deltaTime * ( IsRising ? RiseRate : FallRate );
	// The clamp lands on the target without passing it. From 0.5 towards 1, with a RiseRate of 0.4
	// and 0.5 s, the step is 0.2 and the result 0.7; a target of 0.6 would be met exactly.
	return current + FMath::Clamp( Change, -MaxChange, MaxChange );
}

static void AddKeys( FRuntimeFloatCurve& curve, std::initializer_list<FVector2f> keys )
{
	for( const FVector2f& Key : keys )
	{
		curve.GetRichCurve()->AddKey( Key.X, Key.Y );
	}
}

UKRLocomotiveMovementComponent::UKRLocomotiveMovementComponent()
{
	SetIsReplicatedByDefault( true );
	// Keys are speed in km/h and force in kilonewtons, with straight lines between them: 105 km/h
	// lies halfway from 70 to 140 and gives 325. Beyond the last key the force stays at 0.
	AddKeys( mTractiveEffortCurve, { { 0.f, 500.f }, { 70.f, 500.f }, { 140.f, 150.f }, { 180.f, 70.f }, { 240.f, 0.f } } );
	AddKeys( mDynamicBrakingEffortCurve, { { 0.f, 300.f }, { 90.f, 300.f }, { 160.f, 100.f }, { 220.f, 50.f }, { 350.f, 0.f } } );
}

void UKRLocomotiveMovementComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRLocomotiveMovementComponent, mReplicatedState );
}

AKRLocomotive* UKRLocomotiveMovementComponent::GetOwningLocomotive() const { return Cast<AKRLocomotive>( GetOwner() ); }

AKRTrain* UKRLocomotiveMovementComponent::GetTrain() const { return GetOwningLocomotive() ? GetOwningLocomotive()->GetTrain() : nullptr; }

// ---------------------------------------------------------------------------------------------------------------------
// Inputs

void UKRLocomotiveMovementComponent::SetEmergencyBrake()
{
	mRawThrottleInput = -1.f;
	mRawAirBrakeInput = 1.f;
}

void UKRLocomotiveMovementComponent::ClearInput()
{
	// Fields that aren't named fall back to their defaults. The horn is carried over, since it
	// doesn't move the train, and the raw inputs are left alone.
	mInput = { .HornInput = mInput.HornInput };
	mSteeringInput = 0;
}

// Writes both states, because UpdateState copies mReplicatedState over mInput while it waits for a
// remote driver. The brake holds until the next accepted input replaces it.
void UKRLocomotiveMovementComponent::BrakeUntilDriverActs()
{
	mInput = { .AirBrakeInput = 1.f };
	mReplicatedState = mInput;
}

// All three copies have to go, as one that is left would be copied back into the others.
void UKRLocomotiveMovementComponent::StopHorn() { mRawHornInput = mInput.HornInput = mReplicatedState.HornInput = false; }

// With clear set, a press is used up by reading it, so it can't steer at a second switch too.
int32 UKRLocomotiveMovementComponent::GetSteering( bool clear )
{
	const int32 Steering = mSteeringInput;
	if( clear )
	{
		mSteeringInput = 0;
	}
	return Steering;
}

void UKRLocomotiveMovementComponent::TickSlaveInput( float deltaTime, const UKRLocomotiveMovementComponent* master )
{
	Super::TickSlaveInput( deltaTime, master );
	if( master )
	{
		UpdateState( deltaTime, *master );
		return;
	}
	// Without a master nobody controls this locomotive, so it brakes fully. Only the horn may go
	// on sounding.
	ClearInput();
	mInput.HornInput = mReplicatedState.HornInput;
	mInput.AirBrakeInput = 1.f;
	mRawAirBrakeInput = 1.f;
}

// Exactly one branch runs. A local driver steps and sends his inputs, other machines without
// authority copy the server's state, and on the server a slave copies its master, a self-driving
// master steps by itself, and the rest wait for a remote driver. The master passes itself as the
// argument.
void UKRLocomotiveMovementComponent::UpdateState( float deltaTime, const UKRLocomotiveMovementComponent& master )
{
	const AKRLocomotive* const Locomotive = GetOwningLocomotive();
	const AKRTrain* const Train = GetTrain();
	const bool IsMaster = &master == this;
	const bool IsSelfDriving = Train && Train->IsSelfDrivingEnabled();
	const bool IsDrivenHere = IsMaster && Locomotive->IsLocallyControlled();

	if( IsDrivenHere && !IsSelfDriving )
	{
		if( Train && Train->IsInputDisabled() )
		{
			mRawThrottleInput = 0.f; // The train would not notice that its driver releases his keys, and run off later.
		}
		StepInputs( deltaTime );
		mInput.HornInput = mRawHornInput;
		// A driver who sits on the server gets here too. The call then runs at once on the same
		// machine and fills mReplicatedState.
		ServerUpdateState( mInput.ReverserInput, mRawSteeringInput, mInput.ThrottleInput, mInput.DynamicBrakeInput, mInput.AirBrakeInput, mInput.HornInput );
		mRawSteeringInput = 0;
	}
	else if( !Locomotive->HasAuthority() )
	{
		mInput = mReplicatedState;
		if( IsDrivenHere )
		{
			// The driver hears his own key at once instead of after a round trip. On a
			// self-driving train the horn is all that he controls.
			mInput.HornInput = mRawHornInput;
			ServerUpdateAutomatedDrivingState( mRawHornInput );
		}
	}
	else if( !IsMaster )
	{
		// A locomotive that faces the other way has to run its motor the other way.
		mInput = master.mInput;
		// Orientations of 1 and -1 multiply to -1 and turn a reverser of 1 into -1; equal ones
		// leave it unchanged.
		mInput.ReverserInput *= int32( master.mOrientation * mOrientation );
		// Slaves neither sound the horn nor steer, or one press would count several times in a
		// train.
		mInput.HornInput = false;
		mSteeringInput = 0;
		mReplicatedState = mInput;
	}
	else if( IsSelfDriving )
	{
		StepInputs( deltaTime );
		mSteeringInput = 0;
		// The horn of a remote driver has been put into mInput by
		// ServerUpdateAutomatedDrivingState, so it is kept.
		mInput.HornInput = IsDrivenHere ? mRawHornInput : mInput.HornInput;
		mReplicatedState = mInput;
	}
	else
	{
		// The driver's machine sends its inputs in every frame. If it falls silent, its last ones must not drive the train on.
		constexpr double MaxSilence = 3.0;
		if( GetWorld()->GetTimeSeconds() - mLastDriverInputTime > MaxSilence )
		{
			BrakeUntilDriverActs();
		}
		mInput = mReplicatedState;
	}
}

void UKRLocomotiveMovementComponent::StepInputs( float deltaTime )
{
	// The reverser has just the steps back, neutral and forward, so it switches at once while the
	// others move gradually.
	mInput.ReverserInput = mRawReverserInput;
	mInput.ThrottleInput = mThrottleInputRate.Step( deltaTime, mInput.ThrottleInput, CalcThrottleInput() );
	mInput.DynamicBrakeInput = mDynamicBrakeInputRate.Step( deltaTime, mInput.DynamicBrakeInput, CalcDynamicBrakeInput() );
	mInput.AirBrakeInput = mAirBrakeInputRate.Step( deltaTime, mInput.AirBrakeInput, CalcAirBrakeInput() );
}

// Returning false would disconnect the player. Values out of range are brought into range in the
// implementation instead.
bool UKRLocomotiveMovementComponent::ServerUpdateState_Validate(
	int32 inReverserInput, int32 inSteeringInput, float inThrottleInput, float inDynamicBrakeInput, float inAirBrakeInput, bool inHornInput )
{
	return true;
}

void UKRLocomotiveMovementComponent::ServerUpdateState_Implementation(
	int32 inReverserInput, int32 inSteeringInput, float inThrottleInput, float inDynamicBrakeInput, float inAirBrakeInput, bool inHornInput )
{
	// Not a number would pass through a clamp and spread into the forces, so it becomes 0, as
	// infinity does. An input of 1.7 becomes 1.
	const auto ToFraction = []( float value ) { return FMath::IsFinite( value ) ? FMath::Clamp( value, 0.f, 1.f ) : 0.f; };
	// Noted even when the controls are refused below, because it measures whether the driver's
	// machine still talks to the server.
	mLastDriverInputTime = GetWorld()->GetTimeSeconds();
	const AKRTrain* const Train = GetTrain();
	// Only the master of a train that doesn't drive itself may set the controls. The horn is
	// accepted in any case.
	if( Train && Train->GetMultipleUnitMaster() == GetOwner() && !Train->IsSelfDrivingEnabled() )
	{
		mInput = {
			.ReverserInput = FMath::Clamp( inReverserInput, -1, 1 ),
			.ThrottleInput = ToFraction( inThrottleInput ),
			.DynamicBrakeInput = ToFraction( inDynamicBrakeInput ),
			.AirBrakeInput = ToFraction( inAirBrakeInput ),
		};
		// The client sends each press once, and its next call must not erase a press that the train has not read yet.
		if( inSteeringInput != 0 )
		{
			mSteeringInput = FMath::Clamp( inSteeringInput, -1, 1 );
		}
	}
	mInput.HornInput = inHornInput;
	mReplicatedState = mInput;
}

bool UKRLocomotiveMovementComponent::ServerUpdateAutomatedDrivingState_Validate( bool inHornInput ) { return true; }

void UKRLocomotiveMovementComponent::ServerUpdateAutomatedDrivingState_Implementation( bool inHornInput )
{
	mInput.HornInput = inHornInput;
	// Touches the horn alone, so the controls that the server steps for the self-driving train
	// survive the call.
	mReplicatedState.HornInput = inHornInput;
}

// ---------------------------------------------------------------------------------------------------------------------
// Forces

static float FindHighestForce( const FRuntimeFloatCurve& curve )
{
	float Highest = 0.f;
	for( const FRichCurveKey& Key : curve.GetRichCurveConst()->GetConstRefOfKeys() )
	{
		Highest = FMath::Max( Highest, Key.Value );
	}
	return Highest * UKRRailroadVehicleMovementComponent::ForcePerKilonewton;
}

void UKRLocomotiveMovementComponent::ComputeConstants()
{
	Super::ComputeConstants();
	// The curve can raise the maximum but not lower it, so a higher value that is already set
	// stays.
	mMaxTractiveEffort = FMath::Max( mMaxTractiveEffort, FindHighestForce( mTractiveEffortCurve ) );
	mMaxDynamicBrakingEffort = FMath::Max( mMaxDynamicBrakingEffort, FindHighestForce( mDynamicBrakingEffortCurve ) );
}

void UKRLocomotiveMovementComponent::TickTractionAndFriction( float deltaTime )
{
	Super::TickTractionAndFriction( deltaTime );
	// The curves know no direction, so they are read with the absolute speed. The sign of the
	// tractive force comes from the reverser.
	const float SpeedInKmh = FMath::Abs( mForwardSpeed ) / SpeedPerKmh;
	mAirBrakingForce = GetMaxAirBrakingEffort() * mInput.AirBrakeInput;
	mDynamicBrakingForce = mDynamicBrakingEffortCurve.GetRichCurveConst()->Eval( SpeedInKmh ) * ForcePerKilonewton * mInput.DynamicBrakeInput;
	// At 105 km/h with the default curve, half throttle and the reverser at -1, this is 325 * -1 *
	// 0.5 = -162.5 kilonewtons.
	mRawTractiveForce = mTractiveEffortCurve.GetRichCurveConst()->Eval( SpeedInKmh ) * ForcePerKilonewton * float( mInput.ReverserInput )
		* mInput.ThrottleInput;
	// The raw force is kept apart because AKRLocomotive::UpdatePower bases its demand on it.
	// Measured by the reduced force, a lack of power would lower the demand as well.
	mTractiveForce = mRawTractiveForce * mPowerFactor;
}

// Gives the share of the maximum consumption that flows back at this speed, which
// SetPowerRegeneration turns into production. Without dynamic braking it is 0.
float UKRLocomotiveMovementComponent::GetRegenerativePowerFactor() const
{
	return mRegenerativePowerCurve.GetRichCurveConst()->Eval( FMath::Abs( mForwardSpeed ) / SpeedPerKmh ) * mInput.DynamicBrakeInput;
}
