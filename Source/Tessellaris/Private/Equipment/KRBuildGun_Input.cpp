/*
 * Turns key events into actions of the gun's current state. The input handlers split each event
 * into a press or a release by its value, and a primary press either fires at once or starts a
 * delay that TickBuildGunDelay() completes. Shots, secondary fire and scrolling run on the client
 * and again on the server, whose RPC handlers call the same methods; sampling and mode selection
 * send nothing from here. mIsPrimaryFireHeld and mModeSelectHoldTime carry a held key from one
 * event or tick to the next.
 */
#include "Equipment/KRBuildGun.h"

#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRBuildGunModeDescriptor.h"
#include "Factory/KRLightweightBuildableInstanceRef.h"
#include "GameFramework/Controller.h"
#include "Input/KREnhancedInputComponent.h"
#include "InputActionValue.h"
#include "KRFiniteNumbers.h"
#include "KRGameplayTags.h"

// One handler serves both the Triggered and the Completed event, and a released key reads 0.
static bool IsBuildGunKeyDown( const FInputActionValue& actionValue ) { return actionValue.Get<float>() != 0.f; }

// --- Bindings ---

UKREnhancedInputComponent* AKRBuildGun::GetEnhancedInputComponent() const { return Cast<UKREnhancedInputComponent>( InputComponent ); }

void AKRBuildGun::AddEquipmentActionBindings()
{
	Super::AddEquipmentActionBindings();
	UKREnhancedInputComponent* const Input = GetEnhancedInputComponent();
	if( !Input )
	{
		return;
	}

	const FKRGameplayTags::FInputTags& Tags = FKRGameplayTags::Input;
	// Completed is bound as well so that the handlers hear of the release. Triggered can arrive
	// again while a key is held, so a press handler must cope with repeats.
	for( const ETriggerEvent Event : { ETriggerEvent::Triggered, ETriggerEvent::Completed } )
	{
		Input->BindActionByTag( Tags.Equipment_BuildGun_PrimaryFire, Event, this, &AKRBuildGun::Input_PrimaryFire );
		Input->BindActionByTag( Tags.Equipment_BuildGun_SecondaryFire, Event, this, &AKRBuildGun::Input_SecondaryFire );
		Input->BindActionByTag( Tags.Equipment_BuildGun_ModeSelect, Event, this, &AKRBuildGun::Input_ModeSelect );
	}
	Input->BindActionByTag( Tags.Equipment_BuildGun_Scroll, ETriggerEvent::Triggered, this, &AKRBuildGun::Input_ScrollAxis );
	Input->BindActionByTag( Tags.PlayerActions_SampleBuilding, ETriggerEvent::Triggered, this, &AKRBuildGun::Input_BuildSample );
}

void AKRBuildGun::SetMappingContextApplied( bool applied )
{
	// A second call with the same value would bind the state's actions twice.
	if( IsMappingContextApplied() == applied )
	{
		return;
	}
	Super::SetMappingContextApplied( applied );
	if( mCurrentState )
	{
		// The state's keys must come and go together with the gun's, or a state could react while
		// the gun's own context is off.
		applied ? mCurrentState->BindInputActions( GetEnhancedInputComponent() ) : mCurrentState->ClearInputActions( GetEnhancedInputComponent() );
	}
}

bool AKRBuildGun::OnShortcutPressed( int32 shortcutIndex ) { return mCurrentState && mCurrentState->OnShortcutPressed( shortcutIndex ); }

void AKRBuildGun::Input_PrimaryFire( const FInputActionValue& actionValue )
{
	IsBuildGunKeyDown( actionValue ) ? OnPrimaryFirePressed() : OnPrimaryFireReleased();
}

void AKRBuildGun::Input_SecondaryFire( const FInputActionValue& actionValue )
{
	IsBuildGunKeyDown( actionValue ) ? OnSecondaryFirePressed() : OnSecondaryFireReleased();
}

void AKRBuildGun::Input_ModeSelect( const FInputActionValue& actionValue )
{
	IsBuildGunKeyDown( actionValue ) ? OnModeSelectPressed() : OnModeSelectReleased();
}

void AKRBuildGun::Input_BuildSample( const FInputActionValue& actionValue )
{
	IsBuildGunKeyDown( actionValue ) ? OnBuildSamplePressed() : OnBuildSampleReleased();
}

void AKRBuildGun::Input_ScrollAxis( const FInputActionValue& actionValue )
{
	if( IsBuildGunKeyDown( actionValue ) )
	{
		// The clamp comes first because casting a float outside the int32 range is undefined. The
		// cast drops the fraction, so 1.7 scrolls by 1 and -1.7 by -1.
		Scroll( static_cast<int32>( FMath::Clamp<double>( actionValue.Get<float>(), MIN_int32, MAX_int32 ) ) );
	}
}

// --- Primary fire and its delay ---

void AKRBuildGun::OnPrimaryFirePressed()
{
	// Repeated events from a held key end here, so one press gives one shot until the release
	// clears the flag.
	if( !mCurrentState || mIsPrimaryFireHeld )
	{
		return;
	}

	mIsPrimaryFireHeld = true;
	if( !mCurrentState->HasBuildGunDelay() )
	{
		FirePrimary();
	}
	else if( IsLocalInstigator() && mCurrentState->CanBeginBuildGunDelay() )
	{
		mCurrentState->BeginBuildGunDelay();
	}
}

void AKRBuildGun::OnPrimaryFireReleased()
{
	if( !IsLocalInstigator() )
	{
		return;
	}
	if( UKRBuildGunState* const State = mCurrentState )
	{
		// The state hears of a release only if the press was noted. The delay is reset in either
		// case.
		if( mIsPrimaryFireHeld )
		{
			State->PrimaryFireRelease();
		}
		State->ResetBuildGunDelay();
	}
	mIsPrimaryFireHeld = false;
}

void AKRBuildGun::TickBuildGunDelay()
{
	if( !mCurrentState || !mCurrentState->HasBuildGunDelay() )
	{
		return;
	}
	// If the condition is lost halfway, the progress is dropped and not paused.
	if( !mCurrentState->CanBeginBuildGunDelay() )
	{
		mCurrentState->ResetBuildGunDelay();
	}
	else if( mCurrentState->BuildGunDelayIsComplete() )
	{
		// Reset before the shot, for two reasons: the next tick must not find the same delay
		// complete, and the shot may change mCurrentState.
		mCurrentState->ResetBuildGunDelay();
		FirePrimary();
	}
}

void AKRBuildGun::FirePrimary()
{
	if( !HasAuthority() )
	{
		if( const AController* const Player = IsInState( EBuildGunState::BGS_PAINT ) ? GetInstigatorController() : nullptr )
		{
			// The server paints what it finds along the view. Requests to build or dismantle name their place or their targets.
			FVector Location;
			FRotator Rotation;
			Player->GetPlayerViewPoint( Location, Rotation );
			// Sent ahead of the shot, so that the server has traced along this view when it comes
			// to paint.
			Server_SetView( Location, Rotation );
		}
		Server_PrimaryFire();
	}
	if( mCurrentState )
	{
		mCurrentState->PrimaryFire();
	}
}

void AKRBuildGun::Server_PrimaryFire_Implementation() { FirePrimary(); }

// The engine closes the connection of a client whose call fails validation, so this refuses
// nothing but numbers that are not finite. A call in the wrong state is merely ignored by the
// implementation.
bool AKRBuildGun::Server_SetView_Validate( FVector location, FRotator rotation ) { return AreNumbersFinite( location, rotation ); }

void AKRBuildGun::Server_SetView_Implementation( FVector location, FRotator rotation )
{
	AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( !Character || !IsInState( EBuildGunState::BGS_PAINT ) )
	{
		return; // Only a shot of paint needs it, and to aim a hologram takes longer.
	}
	Character->GetKRMovementComponent()->Server_SetView( location, rotation );
	TraceForBuilding( Character, mHitResult );
	// A lightweight has no actor that the hit could name. Once its temporary is spawned, a second
	// trace finds that actor.
	if( FLightweightBuildableInstanceRef Instance; ResolveLightweightHit( mHitResult, Instance ) && Instance.SpawnTemporaryBuildable() )
	{
		TraceForBuilding( Character, mHitResult );
	}
	if( mCurrentState )
	{
		// Lets the state take in the new hit right away, since the shot may follow before the next
		// regular tick. No time passes for it.
		mCurrentState->TickState( 0.f );
	}
}

float AKRBuildGun::GetCurrentBuildGunDelayPercentage() const { return mCurrentState ? mCurrentState->GetBuildGunDelayPercentage() : 0.f; }

FText AKRBuildGun::GetCurrentBuildGunDelayMessage() const { return mCurrentState ? mCurrentState->mActionMessage : FText::GetEmpty(); }

// --- The other keys ---

void AKRBuildGun::OnSecondaryFirePressed()
{
	if( !HasAuthority() )
	{
		Server_SecondaryFire();
	}
	if( mCurrentState )
	{
		mCurrentState->SecondaryFire();
	}
}

void AKRBuildGun::Server_SecondaryFire_Implementation() { OnSecondaryFirePressed(); }

void AKRBuildGun::Scroll( int32 delta )
{
	if( !HasAuthority() )
	{
		Server_Scroll( delta );
	}
	if( mCurrentState )
	{
		mCurrentState->Scroll( delta );
	}
}

void AKRBuildGun::Server_Scroll_Implementation( int32 delta ) { Scroll( delta ); }

// Runs only where the key was pressed. The server learns of the result through the calls that
// follow from it, such as Server_GotoBuildState().
void AKRBuildGun::OnBuildSamplePressed()
{
	if( mCurrentState )
	{
		mCurrentState->BuildSamplePressed();
	}
}

void AKRBuildGun::OnBuildSampleReleased()
{
	if( mCurrentState )
	{
		mCurrentState->BuildSampleRelease();
	}
}

void AKRBuildGun::OnModeSelectPressed()
{
	// Without modes to choose from the count never starts, and so the menu does not open.
	if( !GetSupportedBuildModes().IsEmpty() )
	{
		mModeSelectHoldTime = 0.f;
	}
}

void AKRBuildGun::OnModeSelectReleased()
{
	// A negative time marks the key as up and stops TickModeSelectHold().
	mModeSelectHoldTime = -1.f;
	if( mIsWaitingForSelectionUI )
	{
		CloseBuildGunModeSelectUI();
		mIsWaitingForSelectionUI = false;
	}
}

void AKRBuildGun::TickModeSelectHold( float deltaSeconds )
{
	if( mModeSelectHoldTime < 0.f )
	{
		return;
	}

	// Tested before the time is added, so the menu opens one tick after the duration is reached.
	// With a duration of 0.5 and ticks of 0.25 the test sees 0, 0.25 and 0.5, and the third tick
	// opens it. The flag keeps it from opening again during the same hold.
	const bool IsDue = !mIsWaitingForSelectionUI && mModeSelectHoldTime >= mBuildModeSelectHoldDownDurationForUI;
	mModeSelectHoldTime += deltaSeconds;
	if( IsDue )
	{
		mIsWaitingForSelectionUI = true;
		ShowBuildGunModeSelectUI();
	}
}
