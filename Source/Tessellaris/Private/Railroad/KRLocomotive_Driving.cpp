/*
 * Passes the controls of a train between its self-driving and the player in a locomotive, and
 * turns that player's input into commands for the movement component. Entering makes this
 * locomotive the multiple-unit master and takes over with the throttle at zero and the brake
 * applied; leaving gives the role up again. Possession is treated apart from the seat, because a
 * player can lose his connection and keep his seat. When a train starts from standstill, the
 * Started handler must run before the Triggered one, since the first sets the reverser by which
 * the second multiplies the axis.
 */
#include "Railroad/KRLocomotive.h"

#include "Input/KREnhancedInputComponent.h"
#include "KRGameplayTags.h"
#include "Player/KRPlayerController.h"
#include "Railroad/KRLocomotiveMovementComponent.h"
#include "Railroad/KRTrain.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"

// ---------------------------------------------------------------------------------------------------------------------
// Drivers

bool AKRLocomotive::DriverEnter( AKRCharacterPlayer* driver )
{
	if( !Super::DriverEnter( driver ) )
	{
		return false;
	}
	// A load seats also the players who are not in the game yet.
	if( mTrain && !mTrain->IsSelfDrivingEnabled() && HasActiveDriver() )
	{
		SetMultipleUnitControlMaster( true );
		GiveHumanDriverControl();
	}
	// The train is told of a new driver also while it drives itself; just the handover of the
	// controls depends on self-driving being off.
	if( mTrain )
	{
		mTrain->OnDriverEntered();
	}
	return true;
}

bool AKRLocomotive::DriverLeave( bool keepDriving )
{
	mIsLeavingVehicle = HasAuthority(); // So UnPossessed does not take this for a lost connection. OnRep_Driver clears it.
	if( !Super::DriverLeave( keepDriving ) )
	{
		return false;
	}
	if( mTrain && !mTrain->IsSelfDrivingEnabled() )
	{
		// Brakes before the role is given up, so that the train is not left running under the
		// inputs of someone who is gone.
		mVehicleMovement->SetSteeringInput( 0 );
		mVehicleMovement->SetAirBrakeInput( 1.f );
		ClearMultipleUnitControlMaster();
		// Control is passed on only if the train now has no master at all. A master in another
		// locomotive keeps it.
		if( !mTrain->GetMultipleUnitMaster() )
		{
			mTrain->GiveControlToDriver();
		}
	}
	if( mTrain )
	{
		mTrain->OnDriverLeft();
	}
	return true;
}

void AKRLocomotive::GiveHumanDriverControl()
{
	if( mVehicleMovement->IsMoving() )
	{
		// A moving train needs a reverser that fits its motion, because the throttle is multiplied
		// by it. Rolling backwards at -500 with the reverser at 0 sets it to -1, while a reverser
		// that is already 1 stays 1.
		const int32 Direction = mVehicleMovement->GetRelativeForwardSpeed() > 0.f ? 1 : -1;
		mVehicleMovement->SetReverserInput( mVehicleMovement->GetReverser() != 0 ? mVehicleMovement->GetReverser() : Direction );
	}
	// The last driver may have left with his keys pressed. Without this, the train would start as soon as the brake is released.
	mVehicleMovement->SetThrottleInput( 0.f );
	mVehicleMovement->SetSteeringInput( 0 );
	mVehicleMovement->SetAirBrakeInput( 1.f );
	if( HasAuthority() )
	{
		mVehicleMovement->BrakeUntilDriverActs();
	}
}

void AKRLocomotive::PawnClientRestart()
{
	Super::PawnClientRestart();
	mVehicleMovement->SetHornInput( false );
	// The server has prepared its own inputs in DriverEnter, but a client drives with those of its own machine.
	if( !HasAuthority() && IsInputEnabled() )
	{
		GiveHumanDriverControl();
	}
}

void AKRLocomotive::PossessedBy( AController* newController )
{
	Super::PossessedBy( newController );
	OnPossessedBy.Broadcast( this, newController );
	// A player who was disconnected finds himself in his seat again.
	if( IsDriving() && mTrain && !mTrain->IsSelfDrivingEnabled() && !mTrain->IsPlayerDriven() )
	{
		mTrain->GiveControlToDriver();
		mTrain->OnDriverEntered();
	}
}

void AKRLocomotive::UnPossessed()
{
	// The base class clears the controller, so it has to be read first for the broadcast below.
	AController* const OldController = Controller;
	Super::UnPossessed();
	if( !HasAuthority() )
	{
		return;
	}
	if( OldController )
	{
		OnUnPossessed.Broadcast( this, OldController );
	}
	// Once the controller is gone, no release of the key arrives here any more, and a horn held at
	// that moment would go on sounding.
	mVehicleMovement->StopHorn();
	// A player who is disconnected stays in his seat.
	if( mTrain && !mTrain->IsSelfDrivingEnabled() && !mIsLeavingVehicle )
	{
		// DriverLeave does these steps itself, hence the flag. Only the loss of the master leaves
		// the train without control, but the train is told of any other lost driver too.
		if( GetMultipleUnitRole() == EMultipleUnitControl::MUC_Master )
		{
			mTrain->GiveControlToDriver();
		}
		mTrain->OnDriverLeft();
	}
}

void AKRLocomotive::UpdatePlayerStatus()
{
	Super::UpdatePlayerStatus();
	if( mTrain )
	{
		mTrain->UpdateRepresentation_Local();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Input

void AKRLocomotive::AddInputBindings( UInputComponent* inputComponent )
{
	Super::AddInputBindings( inputComponent );
	UKREnhancedInputComponent* const Input = Cast<UKREnhancedInputComponent>( inputComponent );
	if( !Input )
	{
		return;
	}
	const auto& Tags = FKRGameplayTags::Input;
	// Started is fired once per press and ahead of Triggered in the same frame, so the reverser is
	// set before the throttle is computed from it.
	Input->BindActionByTag( Tags.Vehicle_Train_ThrottleAxis, ETriggerEvent::Started, this, &AKRLocomotive::Input_ThrottleAxis_Started );
	// A released key completes with a zero value, which takes the input back.
	for( const ETriggerEvent Event : { ETriggerEvent::Triggered, ETriggerEvent::Completed } )
	{
		Input->BindActionByTag( Tags.Vehicle_Train_ThrottleAxis, Event, this, &AKRLocomotive::Input_ThrottleAxis );
		Input->BindActionByTag( Tags.Vehicle_Train_SteerAxis, Event, this, &AKRLocomotive::Input_SteerAxis );
		Input->BindActionByTag( Tags.Vehicle_Handbrake, Event, this, &AKRLocomotive::Input_Handbrake );
		Input->BindActionByTag( Tags.Vehicle_Honk, Event, this, &AKRLocomotive::Input_Honk );
	}
	Input->BindActionByTag( Tags.Vehicle_Train_OpenLocomotiveMenu, ETriggerEvent::Triggered, this, &AKRLocomotive::Input_OpenLocomotiveMenu );
}

void AKRLocomotive::Input_ThrottleAxis_Started( const FInputActionValue& value )
{
	// The direction can be chosen at standstill only. While the train moves, the reverser stays,
	// and the opposite key yields a negative throttle instead.
	if( IsInputEnabled() && !mVehicleMovement->IsMoving() )
	{
		mVehicleMovement->SetAirBrakeInput( 0.f );
		mVehicleMovement->SetReverserInput( int32( FMath::Sign( value.Get<float>() ) ) );
	}
}

void AKRLocomotive::Input_ThrottleAxis( const FInputActionValue& value )
{
	if( IsInputEnabled() )
	{
		// The product is positive when the key points the way the reverser does. With the reverser
		// at -1, the axis at -1 gives a throttle of 1, and the axis at 1 gives -1.
		mVehicleMovement->SetThrottleInput( float( mVehicleMovement->GetReverser() ) * value.Get<float>() );
	}
}

void AKRLocomotive::Input_SteerAxis( const FInputActionValue& value )
{
	if( IsInputEnabled() )
	{
		mVehicleMovement->SetSteeringInput( int32( FMath::Sign( value.Get<float>() ) ) );
	}
}

void AKRLocomotive::Input_Handbrake( const FInputActionValue& value )
{
	if( IsInputEnabled() )
	{
		// Letting go of the key sets the brake input to 0, whoever applied it before.
		mVehicleMovement->SetAirBrakeInput( value.Get<bool>() ? 1.f : 0.f );
	}
}

// Has no check for enabled input, so the release of the key gets through even if input was
// disabled while the horn sounded.
void AKRLocomotive::Input_Honk( const FInputActionValue& value ) { mVehicleMovement->SetHornInput( value.Get<bool>() ); }

void AKRLocomotive::Input_OpenLocomotiveMenu( const FInputActionValue& value )
{
	const AKRPlayerController* const Player = GetController<AKRPlayerController>();
	if( IsInputEnabled() && value.Get<bool>() && Player && !Player->GetDisabledInputGate().mVehicleRecording )
	{
		OpenLocomotiveMenu();
	}
}

void AKRLocomotive::OpenLocomotiveMenu()
{
	UKRGameUI* const GameUI = GetGameUI();
	if( GameUI && !mLocomotiveMenuWidgetClass.IsNull() )
	{
		GameUI->OnToggleInteractWidget( mLocomotiveMenuWidgetClass.LoadSynchronous(), this );
	}
}

bool AKRLocomotive::CanLeaveVehicle( AKRCharacterPlayer* character )
{
	const UKRGameUI* const GameUI = GetGameUI();
	// The driver has to close the menu before he can get out. Without a game UI the base class
	// alone decides. Get does not load the class, unlike the call that opens the menu.
	return Super::CanLeaveVehicle( character ) && ( !GameUI || !GameUI->GetInteractWidgetOfClass( mLocomotiveMenuWidgetClass.Get() ) );
}
