/*
 * Passes the driver's input to a pipe-building sledge and keeps its spline and support matched to
 * its state. On each tick they are cleared without an active driver, and set up once the sledge
 * stands still and is not ready to build. The build and move actions go to the primary and
 * secondary fire handlers.
 */
#include "PipeSledge.h"

#include "Input/KREnhancedInputComponent.h"
#include "KRGameplayTags.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( PipeSledge )

void APipeSledge::Tick( float deltaTime )
{
	// Read before the base tick, so that a move which ends during it still counts for this frame
	// and the setup waits for the next.
	const bool WasMoving = mIsMoving;
	Super::Tick( deltaTime );
	if( !HasActiveDriver() )
	{
		ClearSplineAndSupport();
	}
	// A move ends in the air, and the sledge comes down in the next frame.
	else if( !IsReadyToBuild() && !mIsMoving && !WasMoving )
	{
		SetupSplineAndSupport();
	}
}

void APipeSledge::AddInputBindings( UInputComponent* inputComponent )
{
	Super::AddInputBindings( inputComponent );
	if( UKREnhancedInputComponent* const Input = Cast<UKREnhancedInputComponent>( inputComponent ) )
	{
		Input->BindActionByTag( FKRGameplayTags::Input.PlayerMovement_LookAxis, ETriggerEvent::Triggered, this, &APipeSledge::Input_Look );
		Input->BindAction( mBuildAction, ETriggerEvent::Triggered, this, &APipeSledge::Input_Build );
		Input->BindAction( mMoveAction, ETriggerEvent::Triggered, this, &APipeSledge::Input_Move );
	}
}

void APipeSledge::Input_Look( const FInputActionValue& value )
{
	const FVector2D Axis = value.Get<FVector2D>();
	AddControllerYawInput( float( Axis.X ) );
	AddControllerPitchInput( float( -Axis.Y ) );
}

void APipeSledge::Input_Build( const FInputActionValue& value )
{
	if( value.IsNonZero() )
	{
		OnPrimaryFirePressed();
	}
}

void APipeSledge::Input_Move( const FInputActionValue& value )
{
	if( value.IsNonZero() )
	{
		OnSecondaryFirePressed();
	}
}
