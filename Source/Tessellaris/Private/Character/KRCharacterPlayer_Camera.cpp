/*
 * Builds the character's body and camera, and decides what the player sees: first or third person,
 * which mesh and equipment are shown, the HUD, the photo camera and the cinematic view. Two fields
 * drive the camera: the target mode changes as soon as a switch is requested, and the current mode
 * follows when the switch really happens. Each mode sets target values for arm, offset and field
 * of view, and CameraTick moves the camera towards them and completes a pending switch. A
 * cinematic driver, while there is one, overrides the preferred mode and the view rotation.
 * Changes of mode, visibility and open widgets are passed on to the active equipment.
 */
#include "Character/KRCharacterPlayer.h"

#include "Camera/CameraComponent.h"
#include "Camera/PlayerCameraManager.h"
#include "Character/KRCineCameraComponent.h"
#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/World.h"
#include "Equipment/KREquipment.h"
#include "GameFramework/SpringArmComponent.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Player/KRPlayerCinematicDriver.h"
#include "Player/KRPlayerController.h"
#include "Settings/KRGameUserSettings.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"
#include "UI/KROpenWidgets.h"
#include "UObject/Package.h"
#include "WheeledVehicles/KRDriveablePawn.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCameraMode )

// This must be called from the constructor, because default subobjects can be created only there.
void AKRCharacterPlayer::CreateBodyAndCamera()
{
	// The second number is half the height, so the capsule stands 192 units tall and is 110 wide.
	GetCapsuleComponent()->InitCapsuleSize( 55.f, 96.f );

	mSpringArmComponent = CreateDefaultSubobject<USpringArmComponent>( TEXT( "CameraSpringArm" ) );
	mSpringArmComponent->SetupAttachment( GetCapsuleComponent() );
	// The direct setter writes the value without updating any transforms, which is enough for a
	// component that is not registered yet.
	mSpringArmComponent->SetRelativeLocation_Direct( FVector( 29.0, 0.0, StandingEyeHeight ) );
	mSpringArmComponent->bUsePawnControlRotation = true;
	mSpringArmComponent->bInheritRoll = false;
	mSpringArmComponent->CameraLagMaxDistance = 100.f;

	// The spaces are part of the subobject's name. Blueprints store their changed defaults under
	// that name, so another spelling would lose them.
	mCameraComponent = CreateDefaultSubobject<UCameraComponent>( TEXT( " PlayerCamera " ) );
	mCameraComponent->SetupAttachment( mSpringArmComponent, USpringArmComponent::SocketName );
	mCameraComponent->bUsePawnControlRotation = true;

	mMesh3P = CreateDefaultSubobject<USkeletalMeshComponent>( TEXT( "CharacterMesh3P" ) );
	mMesh3P->SetupAttachment( GetCapsuleComponent() );
	mMesh3P->SetCollisionProfileName( TEXT( "CharacterMesh" ) );
	mMesh3P->SetGenerateOverlapEvents( false );
}

bool AKRCharacterPlayer::IsLocallyControlled() const
{
	// A driver's body has given its controller to the vehicle, but still counts as local on the
	// driver's machine. A cinematic body counts as local where it has authority, even without a
	// player.
	return Super::IsLocallyControlled() || ( IsValid( mDrivenVehicle ) && mDrivenVehicle->IsLocallyControlled() ) || ( mCinematicDriver && HasAuthority() );
}

// ---------------------------------------------------------------------------------------------------------------------
// Camera modes

void AKRCharacterPlayer::InitializePreferredCameraMode()
{
	if( mCinematicDriver )
	{
		SetCameraMode( mCinematicPlayerSettings.CinematicCameraMode );
	}
	else
	{
		SetCameraMode( IsLocallyControlled() ? mPlayerPreferredCameraMode : ECameraMode::ECM_ThirdPerson );
	}
}

void AKRCharacterPlayer::SetCameraMode( ECameraMode newCameraMode )
{
	// CameraTick calls this on each tick once the arm has arrived, so an unchanged mode must cost
	// nothing and notify nobody. First person is refused for other players' characters, which
	// would otherwise lose their visible body, but a cinematic driver may use it.
	if( newCameraMode == mCurrentCameraMode || ( newCameraMode == ECameraMode::ECM_FirstPerson && !IsLocallyControlled() && !mCinematicDriver ) )
	{
		return;
	}
	// Both fields are set together, so that no switch is left pending after a direct call.
	mTargetCameraMode = mCurrentCameraMode = newCameraMode;
	// Equipment hears of the change twice: here, while the old meshes are still set up, and again
	// after the new mode has been applied.
	ForEachActiveEquipment( [ newCameraMode ]( AKREquipment& equipment ) { equipment.OnCameraModeChanged( newCameraMode ); } );
	ApplyCurrentCameraMode();
	ForEachActiveEquipment( [ newCameraMode ]( AKREquipment& equipment ) { equipment.OnPostCameraModeChanged( newCameraMode ); } );
	mOnPlayerCameraModeChanged.Broadcast( newCameraMode );
}

void AKRCharacterPlayer::ToggleCameraMode( bool force )
{
	if( mAllowCameraToggling || force )
	{
		// The new mode is the opposite of the target, not of the current mode, so a second press
		// halfway through a move turns the camera round.
		const ECameraMode NewMode = mTargetCameraMode == ECameraMode::ECM_ThirdPerson ? ECameraMode::ECM_FirstPerson : ECameraMode::ECM_ThirdPerson;
		TransitionToCameraMode( NewMode );
		// Only a toggle is remembered as the player's preference. TransitionToCameraMode leaves it
		// alone, so a change of view that the game makes, as after a ragdoll, does not replace it.
		mPlayerPreferredCameraMode = NewMode;
	}
}

void AKRCharacterPlayer::TransitionToCameraMode( ECameraMode newCameraMode )
{
	if( mTargetCameraMode == newCameraMode )
	{
		return;
	}
	mTargetCameraMode = newCameraMode;
	if( mCurrentCameraMode == newCameraMode )
	{
		// This is a move that was called off. Halfway into first person the current mode is still
		// third person, so going back only needs the third-person targets restored.
		ApplyCurrentCameraMode();
	}
	else if( newCameraMode == ECameraMode::ECM_FirstPerson )
	{
		// Going in, the camera travels first and the mode changes on arrival. Going out, the mode
		// changes first and the camera travels afterwards. The meshes are thus swapped at the near
		// end of the move both ways.
		SetFirstPersonTransition();
	}
	else if( newCameraMode == ECameraMode::ECM_ThirdPerson )
	{
		SetCameraMode( newCameraMode );
	}
}

void AKRCharacterPlayer::ApplyCurrentCameraMode()
{
	if( mCurrentCameraMode == ECameraMode::ECM_FirstPerson )
	{
		SetFirstPersonMode();
	}
	else if( mCurrentCameraMode == ECameraMode::ECM_ThirdPerson )
	{
		SetThirdPersonMode();
	}
}

void AKRCharacterPlayer::SetFirstPersonMode()
{
	SetMeshViewModeFirstPerson( true );
	mSpringArmComponent->bDoCollisionTest = false;
	mSpringArmComponent->bEnableCameraLag = false;
	// The arm and its target are set together, as are the offset and its target, so nothing is
	// left to interpolate. Only the field of view still eases to its goal.
	mSpringArmComponent->TargetArmLength = mTargetCameraDistance = 0.f;
	mSpringArmComponent->SocketOffset = mTargetCameraOffset = FVector::ZeroVector;
	mTargetCameraFOV = mDefaultFOV;
	SetHeadgearHiddenFromOwner( true );
}

void AKRCharacterPlayer::SetThirdPersonMode()
{
	SetMeshViewModeFirstPerson( false );
	mSpringArmComponent->bDoCollisionTest = true;
	mSpringArmComponent->bEnableCameraLag = true;
	// The arm starts at the transition distance, and CameraTick extends it to the default one from
	// there.
	mSpringArmComponent->TargetArmLength = mStartCameraDistance3PTransition;
	mTargetCameraDistance = mCameraDistanceDefault3P;
	mTargetCameraOffset = mCameraOffset3P;
	SetHeadgearHiddenFromOwner( false );
}

void AKRCharacterPlayer::SetFirstPersonTransition()
{
	// The target is the cutoff distance, not zero. With a cutoff of 40, CameraTick would change
	// the mode once the arm is down to 41, and SetFirstPersonMode then drops the rest to zero at
	// once.
	mTargetCameraDistance = mCutoffCameraDistance1PTransition;
	mTargetCameraOffset = FVector::ZeroVector;
	mTargetCameraFOV = mDefaultFOV;
}

void AKRCharacterPlayer::SetHeadgearHiddenFromOwner( bool isHidden )
{
	if( IsValid( mHelmetMesh ) )
	{
		// This hides the helmet only from the player who owns it. Others still see it.
		mHelmetMesh->SetOwnerNoSee( isHidden );
		UKRBlueprintFunctionLibrary::OccludeOutlineByComponent( mHelmetMesh, !isHidden );
	}
	if( IsValid( mHat ) )
	{
		mHat->SetOwnerNoSee( isHidden );
	}
}

void AKRCharacterPlayer::SetMeshViewModeFirstPerson( bool firstPerson )
{
	const auto Show = [ this ]( USkeletalMeshComponent& mesh, bool isShown, UClass* animClass )
	{
		// The second argument applies the change to attached components too, so whatever hangs on
		// a mesh is shown and hidden with it.
		mesh.SetVisibility( isShown, true );
		// The hidden mesh loses its animation instance and its tick, so only one of the two bodies
		// is animated. The instance is created afresh when the mesh is shown again, and state kept
		// in it does not survive.
		mesh.SetAnimInstanceClass( isShown ? animClass : nullptr );
		mesh.SetComponentTickEnabled( isShown );
		// For a character that is not locally controlled, the custom depth settings are left as
		// they are.
		if( IsLocallyControlled() )
		{
			mesh.SetRenderCustomDepth( isShown );
			mesh.SetCustomDepthStencilValue( isShown ? 1 : 0 );
		}
	};
	Show( *GetMesh1P(), firstPerson, mAnimInstanceClass1P );
	Show( *mMesh3P, !firstPerson, mAnimInstanceClass );
	mMesh3P->SetCastShadow( !firstPerson );
}

void AKRCharacterPlayer::CameraTick( float deltaSeconds )
{
	constexpr float ArrivalDistance = 1.f;
	float& ArmLength = mSpringArmComponent->TargetArmLength;
	// The arm moves at a constant speed and does not overshoot: at a speed of 600, a frame of 0.02
	// seconds moves it by 12 units. The offset and the field of view slow down as they near their
	// goals.
	ArmLength = FMath::FInterpConstantTo( ArmLength, mTargetCameraDistance, deltaSeconds, mCameraOffsetInterpolationSpeed );
	mSpringArmComponent->SocketOffset = FMath::VInterpTo(
		mSpringArmComponent->SocketOffset, mTargetCameraOffset, deltaSeconds, mCameraDistanceInterpolationSpeed );
	mCameraComponent->SetFieldOfView( FMath::FInterpTo( mCameraComponent->FieldOfView, mTargetCameraFOV, deltaSeconds, mCameraFOVInterpolationSpeed ) );
	// The arm length alone decides when a pending switch is completed. The offset and the field of
	// view may still be moving.
	if( FMath::Abs( ArmLength - mTargetCameraDistance ) <= ArrivalDistance )
	{
		SetCameraMode( mTargetCameraMode );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Visibility

void AKRCharacterPlayer::SetPlayerVisibility( bool isVisible )
{
	if( mPlayerVisibility != isVisible )
	{
		mPlayerVisibility = isVisible;
		UpdatePlayerVisibility();
	}
}

void AKRCharacterPlayer::UpdatePlayerVisibility_Implementation()
{
	// The actor must be hidden or shown first, because ShouldShowEquipment reads IsHidden.
	SetActorHiddenInGame( !ShouldShowPlayer() );
	UpdateEquipmentVisibility();
}

bool AKRCharacterPlayer::ShouldShowPlayer_Implementation() const
{
	return mPlayerVisibility && !IsInPortal() && ( !IsValid( mDrivenVehicle ) || mDrivenVehicle->mIsDriverVisible );
}

bool AKRCharacterPlayer::ShouldShowEquipment_Implementation( AKREquipment* equipment ) const
{
	const bool IsHeld = equipment && equipment->mEquipmentSlot == EEquipmentSlot::ES_ARMS;
	// Inside a hypertube only equipment in the arms slot is hidden. What is worn in other slots
	// stays visible.
	return !IsHidden() && !IsRagdolled() && IsPlayerOnline() && !( IsHeld && IsTravellingInHyperTube() );
}

void AKRCharacterPlayer::UpdateEquipmentVisibility()
{
	ForEachActiveEquipment(
		[ this ]( AKREquipment& equipment )
		{
			if( equipment.IsEquipped() )
			{
				equipment.SetEquipmentVisibility( ShouldShowEquipment( &equipment ) );
			}
		} );
}

void AKRCharacterPlayer::ForEachActiveEquipment( TFunctionRef<void( AKREquipment& )> visit ) const
{
	// The list is copied, because an equipment's event may change it.
	for( AKREquipment* const Equipment : GetActiveEquipments() )
	{
		// Each entry is tested just before its visit, because an earlier visit may have destroyed
		// it.
		if( IsValid( Equipment ) )
		{
			visit( *Equipment );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// View and look input

void AKRCharacterPlayer::SetAsCurrentViewTarget()
{
	APlayerController* const Viewer = GetWorld()->GetFirstPlayerController();
	// Authority over a local controller means a standalone game or a host, so a remote client does
	// not change its view here. A body that another controller holds is left alone too.
	if( Viewer && Viewer->IsLocalController() && Viewer->HasAuthority() && ( !GetController() || GetController() == Viewer ) )
	{
		Viewer->SetViewTarget( this );
	}
}

FRotator AKRCharacterPlayer::GetViewRotation() const
{
	return mCinematicDriver ? mCinematicDriver->GetDesiredRotation( GetActorRotation() ) : Super::GetViewRotation();
}

FVector AKRCharacterPlayer::GetPawnViewLocation() const
{
	const AKRPlayerController* const Viewer = GetInstigatorController<AKRPlayerController>();
	// This is where the camera really is, which in third person is behind the body. Without a
	// camera manager the pawn's usual view point is used.
	return Viewer && Viewer->PlayerCameraManager ? Viewer->PlayerCameraManager->GetCameraLocation() : Super::GetPawnViewLocation();
}

FVector AKRCharacterPlayer::GetCameraComponentWorldLocation() const { return mCameraComponent->GetComponentLocation(); }

FVector AKRCharacterPlayer::GetCameraComponentForwardVector() const { return mCameraComponent->GetForwardVector(); }

// Multiplying by the frame time makes the turn independent of the frame rate. With a base rate of
// 90, a rate of 0.5 and a frame of 0.02 seconds, the input is 0.9.
void AKRCharacterPlayer::TurnAtRate( float rate ) { AddControllerYawInput( rate * mBaseTurnRate * GetWorld()->GetDeltaSeconds() ); }

void AKRCharacterPlayer::LookUpAtRate( float rate ) { AddControllerPitchInput( rate * mBaseLookUpRate * GetWorld()->GetDeltaSeconds() ); }

void AKRCharacterPlayer::AddControllerPitchInput( float value )
{
	// LookUpAtRate goes through here as well, so the inversion applies to both kinds of look input
	// and must not be repeated by callers.
	if( value != 0.f && GetController() && GetController()->IsLocalPlayerController() )
	{
		const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
		Super::AddControllerPitchInput( Settings && Settings->GetBoolOptionValue( TEXT( "KR.InvertLook" ) ) ? -value : value );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// HUD, photo mode and widgets

void AKRCharacterPlayer::ActivateCameraComponents()
{
	mSpringArmComponent->Activate();
	mCameraComponent->Activate();
}

void AKRCharacterPlayer::DeactivateCameraComponents()
{
	mSpringArmComponent->Deactivate();
	mCameraComponent->Deactivate();
}

void AKRCharacterPlayer::Client_SetupHUD_Implementation( AController* newController )
{
	const TSubclassOf<UUserWidget> HUDClass = mPlayerHUDClass.LoadSynchronous();
	const APlayerController* const PlayerController = Cast<APlayerController>( newController );
	if( AKRHUD* const HUD = PlayerController && HUDClass ? PlayerController->GetHUD<AKRHUD>() : nullptr )
	{
		HUD->AddPawnHUD( HUDClass, this );
	}
	// The cameras are switched on even if no HUD could be added.
	ActivateCameraComponents();
}

// The old controller is passed in, because the body may no longer refer to it by the time this
// runs.
void AKRCharacterPlayer::Client_RemoveHUD_Implementation( AController* oldController )
{
	DeactivateCameraComponents();
	const APlayerController* const PlayerController = Cast<APlayerController>( oldController );
	const AKRHUD* const HUD = PlayerController ? PlayerController->GetHUD<AKRHUD>() : nullptr;
	if( HUD && HUD->GetGameUI() )
	{
		HUD->GetGameUI()->RemovePawnHUD();
	}
}

void AKRCharacterPlayer::Photo_SetAdvancedPhotoMode( bool enabled )
{
	if( !enabled )
	{
		mCameraComponent->Activate();
		if( IsValid( mCinematicCameraComponent ) )
		{
			mCinematicCameraComponent->Deactivate();
			// The photo camera is kept for a while, so that switching the mode on again soon can
			// reuse it.
			mCinematicCameraComponent->StartDelayedDestruction();
		}
		return;
	}

	if( IsValid( mCinematicCameraComponent ) )
	{
		mCinematicCameraComponent->StopDelayedDestruction();
	}
	else
	{
		// A destroyed camera keeps its name until it is collected.
		const FName Name( TEXT( "AdvancedPhotoModeCineCamera" ) );
		// A valid camera took the other branch, so a pointer that is not null here belongs to a
		// destroyed one.
		const bool IsNameTaken = mCinematicCameraComponent != nullptr;
		mCinematicCameraComponent = NewObject<UKRCineCameraComponent>(
			this, IsNameTaken ? MakeUniqueObjectName( this, UKRCineCameraComponent::StaticClass(), Name ) : Name );
		mCinematicCameraComponent->SetupAttachment( mSpringArmComponent, USpringArmComponent::SocketName );
		mCinematicCameraComponent->RegisterComponent();
	}
	mCinematicCameraComponent->Activate();
	// The view is taken from an active camera component, so the normal camera must not stay active
	// beside the photo camera.
	mCameraComponent->Deactivate();
}

void AKRCharacterPlayer::Photo_ToggleAdvancedPhotoMode()
{
	// A camera that waits for its destruction is valid but inactive, so the toggle switches it on
	// again.
	Photo_SetAdvancedPhotoMode( !IsValid( mCinematicCameraComponent ) || !mCinematicCameraComponent->IsActive() );
}

void AKRCharacterPlayer::OnPhotoModeToggled( bool enabled )
{
	UpdateActionContexts( *this, mIsLocallyPossessed );
	// Equipment should be holstered exactly while photo mode is on. ToggleEquipment only flips the
	// state, so it is called only if the two differ.
	if( enabled != HasHolsteredEquipment() )
	{
		ToggleEquipment();
	}
}

void AKRCharacterPlayer::OnInteractWidgetAddedOrRemoved( UKRInteractWidget* widget, bool added )
{
	// The state is worked out anew and not taken from the argument, because another open widget
	// may still block the player after this one has closed.
	mIsInteractWidgetOpen = IsDisabledByOpenWidget( *this, &UKRInteractWidget::mDisablePlayerActions );
	UpdateActionContexts( *this, mIsLocallyPossessed );
	ForEachActiveEquipment( [ & ]( AKREquipment& equipment ) { equipment.OnInteractWidgetAddedOrRemoved( widget, added ); } );
}

// ---------------------------------------------------------------------------------------------------------------------
// Cinematics

void AKRCharacterPlayer::SetupCinematicDriver()
{
	if( !mCinematicControlled )
	{
		DestroyCinematicDriver();
		return;
	}
	UClass* const LoadedClass = mCinematicPlayerSettings.CinematicDriverClass.LoadSynchronous();
	// A class that is unset, fails to load or is of the wrong kind falls back to the base driver.
	UClass* const DriverClass = LoadedClass && LoadedClass->IsChildOf( UKRPlayerCinematicDriver::StaticClass() ) ? LoadedClass
																												 : UKRPlayerCinematicDriver::StaticClass();
	// Calling this again with the same class keeps the running driver and its progress.
	if( mCinematicDriver && mCinematicDriver->GetClass() == DriverClass )
	{
		return;
	}

	DestroyCinematicDriver();
	mCinematicDriver = NewObject<UKRPlayerCinematicDriver>( this, DriverClass, TEXT( "CinematicDriver" ) );
	mCinematicDriver->AttachToOwner();
	if( HasActorBegunPlay() )
	{
		// The driver must be assigned by now, because both the choice of camera mode and
		// IsLocallyControlled look at it.
		InitializePreferredCameraMode();
		UpdatePlayerStatus();
		mCinematicDriver->OwnerBeginPlay();
	}
}

void AKRCharacterPlayer::DestroyCinematicDriver()
{
	if( mCinematicDriver )
	{
		// The driver does its own cleanup first, while it is still a valid object and still
		// belongs to this character.
		mCinematicDriver->DestroyCinematicDriver();
		mCinematicDriver->MarkAsGarbage();
		// This frees the name for the next driver.
		const FName UnusedName = MakeUniqueObjectName( GetTransientPackage(), mCinematicDriver->GetClass() );
		mCinematicDriver->Rename( *UnusedName.ToString(), GetTransientPackage() );
		mCinematicDriver = nullptr;
	}
}
