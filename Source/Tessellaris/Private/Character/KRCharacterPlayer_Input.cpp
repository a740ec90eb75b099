/*
 * Turns a local player's input actions into calls on the character and decides which mapping
 * contexts his controller holds. BindActions ties gameplay tags to the Input_ handlers group by
 * group and remembers bound groups in mBoundActionCategories, which must be cleared whenever the
 * input component or its bindings go. Possession drives the contexts through
 * Native_OnLocallyPossessedChanged, while SetMenuActive switches the gamepad context as menus open
 * and close. Both end in SetMappingContextBound, which can still reach the last local controller
 * after the pawn has lost it. Several handlers ask the controller's disabled-input gate before
 * they act, and some requests go on to the server.
 */
#include "Character/KRCharacterPlayer.h"

#include "Blueprint/UserWidget.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Engine/Engine.h"
#include "Engine/World.h"
#include "Equipment/KREquipment.h"
#include "Input/KREnhancedInputComponent.h"
#include "InputMappingContext.h"
#include "KRGameplayTags.h"
#include "Player/KRPlayerController.h"
#include "Settings/KRGameUserSettings.h"
#include "UI/KROpenWidgets.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerMappingContext )

// Static, so one delegate serves all player characters; a listener learns from the first argument
// which one it was.
FOnPlayerInputInitialized AKRCharacterPlayer::OnPlayerInputInitialized;
FOnPlayerInputDestroyed AKRCharacterPlayer::OnPlayerInputDestroyed;

// ---------------------------------------------------------------------------------------------------------------------
// Binding the handlers

void AKRCharacterPlayer::SetupPlayerInputComponent( UInputComponent* playerInputComponent )
{
	// BindActions works on the pawn's own InputComponent, which the engine sets before it calls
	// this. The broadcast comes last, so that listeners find the character's own bindings already
	// in place.
	check( playerInputComponent );
	BindActions( GetAvailableActions() );
	OnPlayerInputInitialized.Broadcast( this, playerInputComponent );
}

void AKRCharacterPlayer::DestroyPlayerInputComponent()
{
	Super::DestroyPlayerInputComponent();
	// The bindings die with the component. If the mask kept its bits, BindActions would take the
	// groups for bound and leave the next component without handlers.
	mBoundActionCategories = EActionsToBind::None;
	OnPlayerInputDestroyed.Broadcast( this );
}

// Binds the groups in the mask that are not bound yet, so it can be called again when more groups
// become available. With Movement already bound, a call with Movement and Camera binds just
// Camera; binding Movement again would run its handlers twice per event.
void AKRCharacterPlayer::BindActions( EActionsToBind actionsToBind )
{
	UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent );
	// This return comes before the mask is updated, so groups asked for without a fitting
	// component do not count as bound and can be asked for later.
	if( !Component )
	{
		return;
	}
	const EActionsToBind NewGroups = actionsToBind & ~mBoundActionCategories;
	if( NewGroups == EActionsToBind::None )
	{
		return;
	}
	mBoundActionCategories |= actionsToBind;

	using enum EActionsToBind;
	constexpr ETriggerEvent Triggered = ETriggerEvent::Triggered;
	constexpr ETriggerEvent Completed = ETriggerEvent::Completed;
	// The handler is a generic parameter because the signatures differ: Input_CycleNextEquipment
	// takes an action instance, the others a value.
	const auto Bind = [ & ]( EActionsToBind group, const FGameplayTag& tag, auto handler, std::initializer_list<ETriggerEvent> events )
	{
		if( EnumHasAnyFlags( NewGroups, group ) )
		{
			for( const ETriggerEvent Event : events )
			{
				Component->BindActionByTag( tag, Event, this, handler );
			}
		}
	};
	const FKRGameplayTags::FInputTags& Tags = FKRGameplayTags::Input;

	Bind( Movement, Tags.PlayerMovement_MoveAxis, &ThisClass::Input_MoveAxis, { Triggered } );
	// Actions that are held listen to both events with the same handler. Completed arrives with a
	// zero value once the key is up, and the handler tells press from release by that.
	Bind( Movement, Tags.PlayerMovement_Jump, &ThisClass::Input_Jump, { Triggered, Completed } );
	Bind( Movement, Tags.PlayerMovement_Sprint, &ThisClass::Input_Sprint, { Triggered, Completed } );
	Bind( Movement, Tags.PlayerMovement_Crouch, &ThisClass::Input_Crouch, { Triggered, Completed } );
	Bind( Movement, Tags.PlayerMovement_RadialMenuDirectionAxis, &ThisClass::Input_RadialMenuDirectionAxis, { Triggered } );
	Bind( Movement, Tags.PlayerMovement_RadialMenuDirectionCursor, &ThisClass::Input_RadialMenuDirectionCursor, { Triggered } );
	Bind( Camera, Tags.PlayerMovement_LookAxis, &ThisClass::Input_LookAxis, { Triggered } );
	Bind( Camera, Tags.PlayerMovement_TurnAxis, &ThisClass::Input_TurnAxis, { Triggered } );
	Bind( Actions, Tags.PlayerActions_Use, &ThisClass::Input_Use, { Triggered, Completed } );
	Bind( Actions, Tags.PlayerActions_SecondaryFire, &ThisClass::Input_CloseBuildGunMenu, { Triggered } );
	// Bound to Completed alone, these run once when the key is let go, however long it was held.
	Bind( Actions, Tags.PlayerActions_BuildGun_Build, &ThisClass::Input_ToggleBuildGunBuild, { Completed } );
	Bind( Actions, Tags.PlayerActions_BuildGun_Dismantle, &ThisClass::Input_ToggleBuildGunDismantle, { Completed } );
	Bind( Actions, Tags.PlayerActions_BuildGun_Paint, &ThisClass::Input_ToggleBuildGunPaint, { Completed } );
	Bind( Actions, Tags.Equipment_CycleNext, &ThisClass::Input_CycleNextEquipment, { Completed } );
	Bind( Actions, Tags.Equipment_Cycle, &ThisClass::Input_CycleEquipmentAxis, { Triggered } );
	Bind( Actions, Tags.Equipment_Holster, &ThisClass::Input_Holster, { Triggered } );
	Bind( Actions, Tags.PlayerActions_EmoteWheel, &ThisClass::Input_EmoteWheel, { Triggered, Completed } );
	Bind( Actions, Tags.PlayerActions_SampleBuilding, &ThisClass::Input_SampleBuilding, { Triggered } );
	Bind( Actions, Tags.PlayerActions_ToggleInventory, &ThisClass::Input_ToggleInventory, { Triggered } );
	Bind( Actions, Tags.PlayerActions_ToggleCodex, &ThisClass::Input_ToggleCodex, { Triggered } );
	Bind( Actions, Tags.PlayerActions_ToggleQuickSearch, &ThisClass::Input_ToggleQuickSearch, { Triggered } );
	Bind( Actions, Tags.PlayerActions_ToggleFlashlight, &ThisClass::Input_ToggleFlashlight, { Triggered } );
	Bind( Cheats, Tags.Cheats_ToggleFly, &ThisClass::Input_ToggleFly, { Triggered } );
	Bind( Cheats, Tags.Cheats_ToggleGhostFly, &ThisClass::Input_ToggleGhostFly, { Triggered } );
	Bind( Cheats, Tags.Cheats_Teleport, &ThisClass::Input_Teleport, { Triggered } );
}

void AKRCharacterPlayer::UnbindActions()
{
	// Held actions must be released first: once the bindings are cleared, the Completed event that
	// would have ended them no longer reaches this object.
	ReleaseHeldActions();
	if( InputComponent )
	{
		InputComponent->ClearBindingsForObject( this );
	}
	mBoundActionCategories = EActionsToBind::None;
}

FDisabledInputGate AKRCharacterPlayer::GetDisabledInputGate() const
{
	// Without a controller the caller gets a default-constructed gate, so it needs no null check
	// of its own.
	const AKRPlayerController* const PlayerController = GetKRPlayerController();
	return PlayerController ? PlayerController->GetDisabledInputGate() : FDisabledInputGate();
}

// ---------------------------------------------------------------------------------------------------------------------
// Mapping contexts

void AKRCharacterPlayer::SetMappingContextEnabled( EPlayerMappingContextCategory contextMask, bool enabled )
{
	// An entry is taken if it shares at least one category with the mask, so an entry in two
	// categories follows a change to either. The Cheats bit is stripped from the mask first: an
	// entry that has that category alone is left as it is, whatever the caller passes.
	for( const FPlayerMappingContext& Entry : mMappingContexts )
	{
		if( EnumHasAnyFlags( Entry.ContextCategory, contextMask & ~EPlayerMappingContextCategory::Cheats ) )
		{
			SetMappingContextBound( Entry.MappingContext, enabled, Entry.Priority );
		}
	}
}

void AKRCharacterPlayer::SetMappingContextBound( UInputMappingContext* context, bool bind, int32 priority )
{
	AKRPlayerController* PlayerController = GetKRPlayerController();
	// Finds out what the last local controller steers now. The fallback below accepts it if that
	// is still this character, a pawn that is not a player character, such as a vehicle, or
	// nothing at all.
	const APawn* const LastControlled = mLastLocalController.IsValid() ? mLastLocalController->GetPawn() : nullptr;
	if( !PlayerController && mLastLocalController.IsValid() && ( LastControlled == this || !Cast<AKRCharacterPlayer>( LastControlled ) ) )
	{
		// The contexts are unbound after the controller has gone. If it has a new body by then, they belong to that.
		PlayerController = mLastLocalController.Get();
	}
	if( PlayerController )
	{
		PlayerController->SetMappingContextBound( context, bind, priority );
	}
}

// Hands local control over or takes it away. On gain, the controller is remembered before any
// context is added; on loss, it is forgotten only at the very end, because the contexts may need
// it as a fallback to be removed.
void AKRCharacterPlayer::Native_OnLocallyPossessedChanged( bool isLocallyPossessed )
{
	using enum EPlayerMappingContextCategory;
	if( isLocallyPossessed )
	{
		mLastLocalController = GetKRPlayerController();
		// A window that has opened or closed in the meantime has told only the vehicle.
		mIsInteractWidgetOpen = IsDisabledByOpenWidget( *this, &UKRInteractWidget::mDisablePlayerActions );
	}
	else
	{
		// Must come before the contexts go, since keys held at this moment may send no release
		// afterwards.
		ReleaseHeldActions();
	}
	for( const EPlayerMappingContextCategory Category : { Movement, Camera, Interface } )
	{
		SetMappingContextEnabled( Category, isLocallyPossessed );
	}
	UpdateActionContexts( *this, mIsLocallyPossessed );
	// The gamepad context is kept out while a menu is open, the same rule that SetMenuActive
	// follows, so taking control with an open menu does not bring it back.
	SetMappingContextEnabled( GamepadDefault, isLocallyPossessed && !mActiveMenu );

	// A client may have equipped its tools before it learnt that the character is its own, and may still hold those that the server has just put away.
	for( AKREquipment* const Equipment : TArray<AKREquipment*>( mClientActiveEquipments ) )
	{
		// The loop runs over a copy of the list, so equipment that adds or removes itself during
		// the call cannot upset the iteration.
		if( IsValid( Equipment ) )
		{
			Equipment->SetLocalControlActive( isLocallyPossessed );
		}
	}
	if( !isLocallyPossessed )
	{
		mLastLocalController.Reset();
	}
}

// Keeps track of the one active menu. A widget can end only its own turn: if B opens over A and A
// then reports that it has closed, mActiveMenu stays B and the gamepad context stays off. Opening
// a menu also cancels the delay that an earlier closing had started.
void AKRCharacterPlayer::SetMenuActive( bool active, UUserWidget* menuWidget )
{
	constexpr int32 TicksAfterClosing = 30;
	ensureMsgf( menuWidget, TEXT( "%s::SetMenuActive was called without a widget." ), *GetName() );
	if( active )
	{
		mActiveMenu = menuWidget;
		mMenuWasDeactivatedTickDelay = 0;
	}
	else if( menuWidget == mActiveMenu )
	{
		mActiveMenu = nullptr;
		mMenuWasDeactivatedTickDelay = TicksAfterClosing;
	}
	SetMappingContextEnabled( EPlayerMappingContextCategory::GamepadDefault, !mActiveMenu );
	mOnActiveMenuUpdated.Broadcast( mActiveMenu != nullptr );
}

// ---------------------------------------------------------------------------------------------------------------------
// Moving and looking

void AKRCharacterPlayer::Input_MoveAxis( const FInputActionValue& actionValue )
{
	const FVector2D Axis = actionValue.Get<FVector2D>();
	// X is forward and Y is right. In a hypertube, forward follows the view instead of the body.
	AddMovementInput( IsTravellingInHyperTube() ? GetControlRotation().Vector() : GetActorForwardVector(), float( Axis.X ) );
	AddMovementInput( GetActorRightVector(), float( Axis.Y ) );
}

void AKRCharacterPlayer::Input_Jump( const FInputActionValue& actionValue )
{
	// Release, ignored movement and a closed gate all count as not wanting to jump, so a gate that
	// closes while the key is held ends the jump at the next event.
	const bool WantsToJump = actionValue.IsNonZero() && !IsMoveInputIgnored() && !GetDisabledInputGate().mJump;
	UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	// The exchange stores the new state and returns the old one. Triggered can fire in every frame
	// while the key is down, and without this test each of those would count as a new press and
	// soon as a double one.
	if( Movement && std::exchange( Movement->mIsPressingJump, WantsToJump ) == WantsToJump )
	{
		return;
	}
	if( !WantsToJump )
	{
		StopJumping();
		return;
	}
	const double Now = GetWorld()->GetTimeSeconds();
	// Two presses within mFlyToggleTime toggle flight. With a limit of 0.3 s, presses at 10.0 and
	// 10.2 do, while presses at 10.0 and 10.5 are two plain jumps.
	if( Movement && mLastJumpPressTime && Now - *mLastJumpPressTime <= mFlyToggleTime )
	{
		Cheat_ToggleFly();
	}
	mLastJumpPressTime = Now;
	Jump();
}

void AKRCharacterPlayer::Input_Sprint( const FInputActionValue& actionValue )
{
	UKRCharacterMovementComponent* const Movement = GetKRMovementComponent();
	if( !Movement )
	{
		return;
	}
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	const bool AutoRelease = Settings && Settings->GetBoolOptionValue( TEXT( "KR.AutoReleaseSprint" ) );
	// Holding is also the mode when there are no settings. Press and release both matter there; in
	// toggle mode the release is passed over, or letting go would undo the press.
	if( !Settings || Settings->GetBoolOptionValue( TEXT( "KR.HoldToSprint" ) ) )
	{
		Movement->SetWantsToSprintAndHoldSprint( actionValue.IsNonZero(), true, AutoRelease );
	}
	else if( actionValue.IsNonZero() )
	{
		Movement->ToggleWantsToSprintAndSetAutoRelease( false, AutoRelease );
	}
}

void AKRCharacterPlayer::Input_Crouch( const FInputActionValue& actionValue )
{
	// The else branch takes the release and also a press that is not allowed, so a closed gate
	// makes the character rise rather than stay down.
	if( actionValue.IsNonZero() && !IsMoveInputIgnored() && !GetDisabledInputGate().mCrouch )
	{
		Crouch();
	}
	else
	{
		UnCrouch();
	}
}

void AKRCharacterPlayer::Input_RadialMenuDirectionAxis( const FInputActionValue& actionValue )
{
	const FVector2D Axis = actionValue.Get<FVector2D>();
	// Y is flipped and the length dropped: a stick at (0.3, 0.4) gives (0.6, -0.8). A centred
	// stick gives a zero vector, not the last direction.
	mRadialMenuDirection = FVector2f( float( Axis.X ), float( -Axis.Y ) ).GetSafeNormal();
}

void AKRCharacterPlayer::Input_RadialMenuDirectionCursor( const FInputActionValue& actionValue )
{
	constexpr float CursorScale = 0.1f;
	if( GEngine )
	{
		GEngine->AddOnScreenDebugMessage( INDEX_NONE, 0.5f, FColor::Yellow, TEXT( "Input_RadialMenuDirectionCursor" ) );
	}
	const FVector2D Delta = actionValue.Get<FVector2D>();
	// Cursor movement is relative, so it is added to the current direction and the sum normalised.
	// From (1, 0), a movement of (0, 10) is scaled to (0, -1) and gives about (0.71, -0.71). A
	// larger movement turns the direction further.
	mRadialMenuDirection = ( mRadialMenuDirection + FVector2f( float( Delta.X ), float( -Delta.Y ) ) * CursorScale ).GetSafeNormal();
}

void AKRCharacterPlayer::Input_LookAxis( const FInputActionValue& actionValue )
{
	const AKRPlayerController* const PlayerController = GetKRPlayerController();
	// The controller's factor scales both axes alike; without a controller the input passes
	// unscaled.
	const FVector2D Axis = actionValue.Get<FVector2D>() * ( PlayerController ? PlayerController->GetLookInputFadeFactor() : 1.f );
	AddControllerYawInput( float( Axis.X ) );
	AddControllerPitchInput( float( -Axis.Y ) );
}

void AKRCharacterPlayer::Input_TurnAxis( const FInputActionValue& actionValue )
{
	const FVector2D Axis = actionValue.Get<FVector2D>();
	TurnAtRate( float( Axis.X ) );
	LookUpAtRate( float( Axis.Y ) );
}

void AKRCharacterPlayer::Input_ToggleFly( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		Cheat_ToggleFly();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Actions

void AKRCharacterPlayer::Input_Use( const FInputActionValue& actionValue )
{
	// Press and release both pass this test. On a client the use also runs locally, next to the
	// call to the server; with authority the local call is the only one.
	if( !CanInteractWithEnvironment() )
	{
		return;
	}
	if( actionValue.IsNonZero() )
	{
		// The input gate is kept on the player's own machine, so the server could not refuse the use.
		if( !HasAuthority() && !GetDisabledInputGate().mUse )
		{
			// The view goes ahead of the request, so that the server can judge the use from where
			// the player was looking.
			GetKRMovementComponent()->SendViewToServer();
			Server_OnUse();
		}
		OnUse();
	}
	else
	{
		// The release does not ask the gate, so a use that began before the gate closed can still
		// be ended on the server.
		if( !HasAuthority() )
		{
			Server_OnUseReleased();
		}
		OnUseStop();
	}
}

void AKRCharacterPlayer::RequestCycleEquipment( int32 direction )
{
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	// Only the value 1 keeps the direction. With any other value, a step of 1 is sent as -1;
	// without settings it is sent unchanged.
	const bool IsReversed = Settings && Settings->GetIntOptionValue( TEXT( "KR.EquipmentSwapDirection" ) ) != 1;
	Server_CycleHandEquipmentPressed( IsReversed ? -direction : direction );
}

// Ignores the action value, which is zero on the Completed event that this is bound to.
void AKRCharacterPlayer::Input_CycleNextEquipment( const FInputActionInstance& actionInstance ) { RequestCycleEquipment( 1 ); }

void AKRCharacterPlayer::Input_CycleEquipmentAxis( const FInputActionValue& actionValue )
{
	if( const float Axis = actionValue.Get<float>(); Axis != 0.f )
	{
		// The size of the axis does not matter: 0.25 and 3 both move one step on, and -3 moves one
		// step back.
		RequestCycleEquipment( Axis > 0.f ? 1 : -1 );
	}
}

void AKRCharacterPlayer::Input_Holster( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		ToggleEquipment();
	}
}

void AKRCharacterPlayer::Input_ToggleInventory( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		NotifyOnToggleInventory();
	}
}

void AKRCharacterPlayer::Input_ToggleCodex( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		NotifyOnToggleCodex();
	}
}

void AKRCharacterPlayer::Input_ToggleQuickSearch( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		NotifyOnToggleQuickSearch();
	}
}

void AKRCharacterPlayer::Input_ToggleFlashlight( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		HandleFlashlightToggle();
	}
}

void AKRCharacterPlayer::Server_UpdateFlySpeedMultiplier_Implementation( float newFlySpeedMultiplier ) {}
