/*
 * Turns the driver's input into calls on the movement component and the camera arm.
 * AddInputBindings ties the input actions to handlers, and the pedal and steering handlers first
 * ask AcceptsDrivingInput and then go through MoveForward and MoveRight. The autopilot uses these
 * two methods as well, so both ways share the clamping and the fuel check. MoveForward sets
 * bReverseAsBrake on every call, so a caller that wants another value has to set it afterwards.
 * The camera is either locked behind the vehicle or turned by the look axis.
 */
#include "WheeledVehicles/KRWheeledVehicle.h"

#include "GameFramework/SpringArmComponent.h"
#include "HAL/IConsoleManager.h"
#include "Input/KREnhancedInputComponent.h"
#include "KRGameplayTags.h"
#include "Player/KRPlayerController.h"
#include "Settings/KRGameUserSettings.h"
#include "WheeledVehicles/KRWheeledVehicleMovementComponent.h"

// Input_LookAxis compares the absolute pitch with this, so it limits looking up and down alike.
static TAutoConsoleVariable<float> CVarMaxPitchForYawFollow( TEXT( "KRWheeledVehicle.MaxPitchForYawFollow" ), 65.f,
	TEXT( "Maximum pitch under which the camera will automatically follow the rotation of the vehicle. \n" ), ECVF_Scalability );

void AKRWheeledVehicle::AddInputBindings( UInputComponent* inputComponent )
{
	Super::AddInputBindings( inputComponent );
	UKREnhancedInputComponent* const Input = Cast<UKREnhancedInputComponent>( inputComponent );
	if( !Input )
	{
		return;
	}
	const auto& Tags = FKRGameplayTags::Input;

	// A released axis completes with a zero value, which takes the input back.
	for( const ETriggerEvent Event : { ETriggerEvent::Triggered, ETriggerEvent::Completed } )
	{
		Input->BindActionByTag( Tags.Vehicle_WheeledVehicle_ThrottleSteerAxis, Event, this, &AKRWheeledVehicle::Input_ThrottleSteer );
		Input->BindActionByTag( Tags.Vehicle_WheeledVehicle_GamepadThrottle, Event, this, &AKRWheeledVehicle::Input_GamepadThrottle );
		Input->BindActionByTag( Tags.Vehicle_WheeledVehicle_GamepadBrake, Event, this, &AKRWheeledVehicle::Input_GamepadBrake );
		Input->BindActionByTag( Tags.Vehicle_WheeledVehicle_GamepadSteer, Event, this, &AKRWheeledVehicle::Input_GamepadSteer );
		Input->BindActionByTag( Tags.PlayerMovement_LookAxis, Event, this, &AKRWheeledVehicle::Input_LookAxis );
		Input->BindActionByTag( Tags.Vehicle_Handbrake, Event, this, &AKRWheeledVehicle::Input_Handbrake );
	}
	Input->BindActionByTag( Tags.Vehicle_Honk, ETriggerEvent::Triggered, this, &AKRWheeledVehicle::Input_Honk );
	Input->BindActionByTag( Tags.Vehicle_ToggleCamera, ETriggerEvent::Triggered, this, &AKRWheeledVehicle::Input_ToggleCamera );
	Input->BindActionByTag( Tags.Vehicle_ToggleLights, ETriggerEvent::Triggered, this, &AKRWheeledVehicle::Input_ToggleLights );
	Input->BindActionByTag( Tags.Vehicle_WheeledVehicle_OpenRecorder, ETriggerEvent::Triggered, this, &AKRWheeledVehicle::Input_OpenRecorder );
}

// --- Pedals and wheel ---

void AKRWheeledVehicle::MoveForward( float throttle, float brake )
{
	// Without fuel the brake must not drive the vehicle backwards.
	mVehicleMovement->bReverseAsBrake = HasFuel();
	ShutDownEngineWithoutFuel();
	mVehicleMovement->SetThrottleInput( FMath::Clamp( AdjustThrottle( throttle ), 0.f, 1.f ) );
	mVehicleMovement->SetBrakeInput( FMath::Clamp( brake, 0.f, 1.f ) );
}

void AKRWheeledVehicle::MoveRight( float value ) { mVehicleMovement->SetSteeringInput( value ); }

void AKRWheeledVehicle::StopVehicle()
{
	// Switched off, since full brake input could otherwise be taken as reverse.
	mVehicleMovement->bReverseAsBrake = false;
	mVehicleMovement->SetBrakeInput( 1.f );
	mVehicleMovement->SetThrottleInput( 0.f );
	mVehicleMovement->SetHandbrakeInput( true );
}

bool AKRWheeledVehicle::ShouldStopVehicle() const
{
	// All three must hold: at 4 km/h with the handbrake on, a throttle of 0.02 still gives false.
	return mVehicleMovement->GetHandbrakeInput() && FMath::Abs( mVehicleMovement->GetThrottleInput() ) <= 0.01f && mSpeedInKMH < 5;
}

void AKRWheeledVehicle::StopAllMovement()
{
	mVehicleMovement->StopMovementImmediately();
	mVehicleMovement->RecreatePhysicsState();
}

void AKRWheeledVehicle::ApplyAutopilotInputs()
{
	MoveForward( mAutopilotThrottle, mAutopilotBrake );
	// Set after MoveForward, which has just written HasFuel() into it.
	mVehicleMovement->bReverseAsBrake = mAutopilotReverseAllowed;
	MoveRight( mAutopilotSteering );
	// This handler does not ask AcceptsDrivingInput, so the autopilot's handbrake works whatever
	// that says.
	Input_Handbrake( FInputActionValue( mAutopilotHandbrake ) );
}

void AKRWheeledVehicle::Input_ThrottleSteer( const FInputActionValue& value )
{
	if( AcceptsDrivingInput() )
	{
		const FVector Axes = value.Get<FVector>();
		// X is the throttle, Z the brake and Y the steering.
		MoveForward( float( Axes.X ), float( Axes.Z ) );
		MoveRight( float( Axes.Y ) );
	}
}

void AKRWheeledVehicle::Input_GamepadThrottle( const FInputActionValue& value )
{
	if( AcceptsDrivingInput() )
	{
		// MoveForward writes both pedals, so the other one is passed as zero.
		MoveForward( value.Get<float>(), 0.f );
	}
}

void AKRWheeledVehicle::Input_GamepadBrake( const FInputActionValue& value )
{
	if( AcceptsDrivingInput() )
	{
		MoveForward( 0.f, value.Get<float>() );
	}
}

void AKRWheeledVehicle::Input_GamepadSteer( const FInputActionValue& value )
{
	if( AcceptsDrivingInput() )
	{
		MoveRight( value.Get<float>() );
	}
}

void AKRWheeledVehicle::Input_Handbrake( const FInputActionValue& value )
{
	mVehicleMovement->SetHandbrakeInput( value.Get<bool>() );
	if( value.Get<bool>() )
	{
		// Pulling the handbrake also turns off an engine that has run dry.
		ShutDownEngineWithoutFuel();
	}
}

void AKRWheeledVehicle::Input_Honk( const FInputActionValue& value ) { Server_SetHonkStatus( value.Get<bool>() ); }

void AKRWheeledVehicle::Input_OpenRecorder( const FInputActionValue& value )
{
	const AKRPlayerController* const Player = GetController<AKRPlayerController>();
	if( value.Get<bool>() && Player && !Player->GetDisabledInputGate().mVehicleRecording )
	{
		OnOpenRecorderMenu();
	}
}

// --- The camera ---

void AKRWheeledVehicle::Input_ToggleCamera( const FInputActionValue& value )
{
	if( USpringArmComponent* const Arm = mSpringArmComponent.Get() )
	{
		// The lock is flipped and its new value also becomes the rotation lag, so the arm lags
		// only while locked.
		Arm->bEnableCameraRotationLag = mIsCameraLocked = !mIsCameraLocked;
		if( mIsCameraLocked )
		{
			// A steep look has left the arm with a yaw of the world, which would not stay behind the vehicle.
			Arm->bInheritYaw = true;
			Arm->SetRelativeRotation( mDefaultLockedSprintArmRotation );
		}
	}
}

void AKRWheeledVehicle::Input_LookAxis( const FInputActionValue& value )
{
	USpringArmComponent* const Arm = mSpringArmComponent.Get();
	// A released axis arrives here as zero and is dropped.
	if( mIsCameraLocked || !value.Get<bool>() || mIsMenuOpen || !Arm )
	{
		return;
	}
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	const FVector2D Look = value.Get<FVector2D>() * FVector2D( 1.0, Settings && Settings->GetBoolOptionValue( TEXT( "KR.InvertLook" ) ) ? -1.0 : 1.0 );
	// Stopping at 89.9 keeps the arm off the vertical, where yaw and roll can no longer be told
	// apart. From 85, a look of 10 gives 89.9 and not 95.
	const auto Turn = [ &Look ]( const FRotator& from ) { return FRotator( FMath::ClampAngle( from.Pitch + Look.Y, -89.9, 89.9 ), from.Yaw + Look.X, 0.0 ); };

	FRotator Rotation = Turn( Arm->GetRelativeRotation() );
	// With the limit at 65, a pitch of 60 follows the vehicle's yaw and 70 does not.
	const bool ShouldFollow = FMath::Abs( Rotation.Pitch ) <= CVarMaxPitchForYawFollow.GetValueOnGameThread();
	if( ShouldFollow != Arm->bInheritYaw && Arm->GetAttachParent() )
	{
		// The arm's yaw now counts from another frame, and is converted so that the camera does not jump.
		Arm->bInheritYaw = ShouldFollow;
		const FQuat Socket = Arm->GetAttachParent()->GetSocketQuaternion( Arm->GetAttachSocketName() );
		// With the socket at yaw 90 and the arm at 30, leaving the vehicle's yaw gives 120, and
		// coming back takes the 90 off again. Turn starts from the arm's unchanged rotation, so
		// the look counts once.
		Rotation = Turn( ( ( ShouldFollow ? Socket.Inverse() : Socket ) * Arm->GetRelativeRotation().Quaternion() ).Rotator() );
	}
	Arm->SetRelativeRotation( Rotation );
}
