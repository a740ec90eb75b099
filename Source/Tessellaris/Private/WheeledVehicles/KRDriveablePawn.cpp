/*
 * Lets a character take over a pawn as its driver and hands him back on exit; the server decides
 * and the clients follow through replication. DriverEnter() moves the controller from the
 * character to the vehicle, and DriverLeave() moves it back once the character stands beside or on
 * top of the vehicle. A client can learn of mDriver and of Controller in either order, so the
 * callbacks for both call UpdatePlayerStatus(), which refreshes the driver and switches the
 * cameras for the local player. The server calls OnRep_Driver() by hand, so both sides run the
 * same code after a change of driver.
 */
#include "WheeledVehicles/KRDriveablePawn.h"

#include "Animation/AnimSequence.h"
#include "Camera/CameraComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/NetConnection.h"
#include "Engine/World.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/SpringArmComponent.h"
#include "Input/KREnhancedInputComponent.h"
#include "InputMappingContext.h"
#include "KRGameplayTags.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDriveablePawn )

void AKRDriveablePawn::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRDriveablePawn, mIsPossessed );
	DOREPLIFETIME( AKRDriveablePawn, mDriver );
	DOREPLIFETIME( AKRDriveablePawn, mIsDriving );

	// A push based property is compared only after it has been marked dirty, which saves the check
	// on each network update.
	FDoRepLifetimeParams Pushed;
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRDriveablePawn, mPropertyReplicator, Pushed );
}

// Only the connection whose player controls the vehicle gets a yes. Without a controller the
// answer is no for every connection.
bool AKRDriveablePawn::IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const
{
	return connection && Controller && connection->PlayerController == Controller.Get();
}

UKRGameUI* AKRDriveablePawn::GetGameUI() const
{
	const APlayerController* const PlayerController = GetController<APlayerController>();
	const AKRHUD* const HUD = PlayerController ? PlayerController->GetHUD<AKRHUD>() : nullptr;
	return HUD ? HUD->GetGameUI() : nullptr;
}

void AKRDriveablePawn::Destroyed()
{
	// While the world is torn down the driver goes with it, so nobody has to be put back on his
	// feet.
	if( AKRCharacterPlayer* const Driver = mDriver; IsValid( Driver ) && !GetWorld()->bIsTearingDown )
	{
		if( HasAuthority() )
		{
			// A vehicle that falls out of the world would otherwise leave its driver without collision, movement or controller.
			DriverLeave( false );
		}
		else if( IsLocallyControlled() || Driver->IsLocallyControlled() )
		{
			// A destroyed vehicle replicates nothing more, so its driver's machine would never learn that he has left.
			mDriver = nullptr;
			OnRep_Driver( Driver );
		}
	}
	Super::Destroyed();
}

// --- Possession ---

void AKRDriveablePawn::PossessedBy( AController* newController )
{
	// Super sets Controller, and SetPossessed() needs it there to find out through
	// HasLocalDriver() whether the cameras belong on.
	Super::PossessedBy( newController );
	SetOwner( newController );
	SetPossessed( true );
}

void AKRDriveablePawn::UnPossessed()
{
	Super::UnPossessed();
	SetPossessed( false );
}

void AKRDriveablePawn::SetPossessed( bool isPossessed )
{
	UpdatePlayerStatus();
	// The relevance of the properties depends on Controller, which has just changed, so answers
	// kept from before no longer hold.
	mPropertyReplicator.InvalidateRelevantPropertiesCache();
	mIsPossessed = isPossessed;
}

void AKRDriveablePawn::OnRep_Controller()
{
	Super::OnRep_Controller();
	UpdatePlayerStatus(); // A client can hear of the driver before it hears who controls the pawn.
}

void AKRDriveablePawn::OnRep_PlayerState()
{
	Super::OnRep_PlayerState();
	UpdatePlayerStatus();
}

void AKRDriveablePawn::PawnClientRestart()
{
	Super::PawnClientRestart();
	mIsLeavingVehicle = false; // A client does not hear of a driver who has left and come back within moments.
	UpdatePlayerStatus();
}

void AKRDriveablePawn::UpdatePlayerStatus()
{
	if( IsValid( mDriver ) )
	{
		mDriver->UpdatePlayerStatus();
	}
	// A dedicated server draws nothing, so its cameras stay off as PreInitializeComponents() left
	// them.
	if( GetNetMode() != NM_DedicatedServer )
	{
		HasLocalDriver() ? ActivateCameraComponents() : DeactivateCameraComponents();
	}
}

// --- Entering and leaving ---

bool AKRDriveablePawn::HasActiveDriver() const { return mIsPossessed && IsValid( mDriver ); }

bool AKRDriveablePawn::HasLocalDriver() const
{
	// While a character is seated, his player controls this pawn in his place. A client can hear of the driver first.
	const AController* const DriverController = IsValid( mDriver ) ? mDriver->GetController() : nullptr;
	const AController* const Player = DriverController ? DriverController : Controller.Get();
	return Player && Player->IsLocalPlayerController();
}

// A driver who sits in an unpossessed vehicle does not block it: HasActiveDriver() is false then,
// and DriverEnter() puts him out before the new one takes the seat.
bool AKRDriveablePawn::CanDriverEnter( AKRCharacterPlayer* character )
{
	return IsValid( character ) && !HasActiveDriver() && !character->GetDrivenVehicle() && character->IsAliveAndWell() && character->IsUnderControl();
}

// Only an AKRPlayerController whose gate has mUse disabled says no. A missing character, or one
// who is led by no such controller, may leave.
bool AKRDriveablePawn::CanLeaveVehicle( AKRCharacterPlayer* character )
{
	// While a character is seated, his player controls this pawn in his place.
	const APawn* const Controlled = character && character == mDriver && Controller ? static_cast<APawn*>( this ) : character;
	const AKRPlayerController* const Player = IsValid( character ) ? Controlled->GetController<AKRPlayerController>() : nullptr;
	return !Player || !Player->GetDisabledInputGate().mUse;
}

// Nothing has changed when this returns false. The driver is recorded before the controller moves,
// so PossessedBy() already finds him in mDriver when it refreshes the player status.
bool AKRDriveablePawn::DriverEnter( AKRCharacterPlayer* driver )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::DriverEnter() called on client." ), *GetName() );
		return false;
	}
	if( !CanDriverEnter( driver ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::DriverEnter() called but CanEnter() returns false." ), *GetName() );
		return false;
	}
	if( IsValid( mDriver ) )
	{
		DriverLeave( false );
	}

	mDriver = driver;
	// In C++ the engine calls replication callbacks on clients only, so the server has to do it
	// here.
	OnRep_Driver( nullptr );
	driver->StartDriving( this );
	if( AController* const DriverController = driver->GetController() )
	{
		DriverController->UnPossess();
		DriverController->Possess( this );
	}
	// This must follow UnPossess(), which clears the owner of the character. The vehicle is owned
	// by the controller, so through it the character still belongs to the player's connection.
	driver->SetOwner( this );
	SetDriving( true );
	return true;
}

// Returns true on the server even if nobody was seated. With keepDriving, mIsDriving keeps its
// value and OnDrivingStatusChanged() is not called.
bool AKRDriveablePawn::DriverLeave( bool keepDriving )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::DriverLeave() called on client." ), *GetName() );
		return false;
	}
	LeavesVehicle();

	// UnPossess() clears Controller, so it is remembered here to be given back to the character.
	AController* const OldController = IsValid( Controller ) ? Controller.Get() : nullptr;
	if( OldController )
	{
		OldController->UnPossess();
	}
	AKRCharacterPlayer* const OldDriver = mDriver;
	if( IsValid( OldDriver ) )
	{
		// He is moved before he is possessed, so his player takes over at the exit and not in the
		// seat.
		PlaceAtExit( *OldDriver );
		OldDriver->SetOwner( OldController );
		if( OldController )
		{
			OldController->Possess( OldDriver );
		}
		OldDriver->StopDriving( this );
	}
	// Until here mDriver still names the character, so whatever runs during the handover can find
	// him.
	mDriver = nullptr;
	OnRep_Driver( OldDriver );
	if( !keepDriving )
	{
		SetDriving( false );
	}
	return true;
}

void AKRDriveablePawn::Server_DriverLeave_Implementation() { DriverLeave( false ); }

// Fixes the character to the seat socket and takes his own movement away. Without
// mShouldAttachDriver he is left as he is.
void AKRDriveablePawn::AttachDriver( AKRCharacterPlayer* driver )
{
	if( !mShouldAttachDriver )
	{
		return;
	}
	mIsLeavingVehicle = false;
	// His capsule would otherwise collide with the vehicle around it.
	driver->GetCapsuleComponent()->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	if( driver->bIsCrouched )
	{
		driver->GetCharacterMovement()->UnCrouch( true ); // No move will raise him in his seat.
	}
	driver->GetCharacterMovement()->SetMovementMode( MOVE_None );
	driver->AttachToActor( this, FAttachmentTransformRules::SnapToTargetIncludingScale, mDriverSeatSocket );
	// His mesh ticks after the vehicle, so his pose follows the vehicle's place in this frame and
	// does not trail behind.
	driver->GetMesh3P()->AddTickPrerequisiteActor( this );
	driver->TransitionToCameraMode( ECameraMode::ECM_ThirdPerson );
	driver->UpdatePlayerVisibility();
	if( !driver->HasActorBegunPlay() )
	{
		driver->mWaitingClientAttachDrivable = this;
	}
}

void AKRDriveablePawn::PlaceExitingDriver()
{
	if( IsValid( mDriver ) )
	{
		PlaceAtExit( *mDriver );
	}
}

// The result of GetSafeExitLocation() is not needed, because it fills in a fallback when it
// returns false. The move is a teleport without a sweep, so nothing between seat and exit can stop
// it.
void AKRDriveablePawn::PlaceAtExit( AKRCharacterPlayer& character ) const
{
	FVector Location;
	FRotator Rotation;
	GetSafeExitLocation( &character, mDriverExitOffset, Location, Rotation );
	character.SetActorLocationAndRotation( Location, Rotation, false, nullptr, ETeleportType::TeleportPhysics );
}

// Tries the given offset and then its mirror image on the other side, each first by the direct way
// and then over an obstacle. Both outputs are set in any case; false means that the location is
// the fallback above the vehicle. The character must not be null.
bool AKRDriveablePawn::GetSafeExitLocation(
	const AKRCharacterPlayer* character, const FVector& exitOffset, FVector& out_location, FRotator& out_rotation ) const
{
	constexpr double StepUpHeight = 300.0;
	constexpr double RoofGap = 5.0;
	check( character && character->GetCapsuleComponent() );

	FVector Center, Extent;
	// Only colliding components count, so a part that is just for show neither shifts the start of
	// the sweeps nor raises the fallback.
	GetActorBounds( true, Center, Extent, false );
	// The up axis is kept exactly and the forward axis only as nearly as possible, so the
	// character stands upright even if the vehicle is tilted.
	out_rotation = FRotationMatrix::MakeFromZX( FVector::UpVector, GetActorForwardVector() ).Rotator();

	FCollisionQueryParams Params;
	// Without this, something that already reaches into the vehicle's centre would stop a sweep at
	// its start.
	Params.bFindInitialOverlaps = false;
	Params.bIgnoreTouches = true;
	Params.AddIgnoredActor( this );
	Params.AddIgnoredActor( character );
	// The capsule is slightly inflated, which leaves a small gap to whatever stands next to the
	// exit.
	const FCollisionShape Capsule = character->GetCapsuleComponent()->GetCollisionShape( 0.1f );

	// Returns how far somebody gets upwards from the vehicle, which may stand under a roof.
	const auto FindWayUp = [ & ]( double height )
	{
		FHitResult Roof;
		const bool HasRoof = GetWorld()->SweepSingleByChannel( Roof, Center, Center + FVector( 0.0, 0.0, height ), FQuat::Identity, ECC_Pawn, Capsule, Params );
		return FVector( 0.0, 0.0, HasRoof ? Roof.Distance : height );
	};
	const FVector StepUp = FindWayUp( StepUpHeight );

	for( const FVector& Offset : { exitOffset, exitOffset * FVector( 1.0, -1.0, 1.0 ) } )
	{
		// Only the yaw turns the offset, so a tilted vehicle does not push the exit into the
		// ground or the air. With a yaw of 90, an offset of (0, -200, 50) becomes (200, 0, 50),
		// and its mirror image (-200, 0, 50).
		const FVector Exit = GetActorLocation() + FRotator( 0.0, GetActorRotation().Yaw, 0.0 ).RotateVector( Offset );
		FHitResult Hit;
		// A new building can press the vehicle into the ground, and a sweep that begins in the ground does not find it. So the character's upper half must
		// be free as well.
		const FVector Head = Exit + FVector( 0.0, 0.0, character->GetSimpleCollisionHalfHeight() );
		if( !GetWorld()->SweepSingleByChannel( Hit, Center, Exit, FQuat::Identity, ECC_Pawn, Capsule, Params )
			&& !GetWorld()->LineTraceTestByChannel( Head, Exit, ECC_Pawn, Params ) )
		{
			out_location = Exit;
			return true;
		}
		// The obstacle may be low enough to stand on. A wall that is higher must not be between, because the exit may lie behind it.
		if( !GetWorld()->SweepTestByChannel( Center + StepUp, Exit + StepUp, FQuat::Identity, ECC_Pawn, Capsule, Params )
			&& GetWorld()->SweepSingleByChannel( Hit, Exit + StepUp, Exit, FQuat::Identity, ECC_Pawn, Capsule, Params ) && Hit.Distance > 0.f )
		{
			// The sweep downwards stopped on the obstacle. With 300 of free height and a hit after
			// 180, the character ends up 120 above the planned exit. A hit at distance zero is
			// refused, because there was no way down at all.
			out_location = Hit.Location;
			return true;
		}
	}
	// Where the roof leaves no room on top, the character is freed like one who stands in a new building.
	out_location = Center + FindWayUp( Extent.GetMax() + RoofGap );
	// The fallback rises by the largest half size plus the gap: half sizes of 300, 150 and 120
	// give 305, or less where a roof comes first.
	return false;
}

// ReceiveOnDriverLeave() is called only if no valid driver remains, so a direct change from one
// driver to the next does not trigger it.
void AKRDriveablePawn::OnRep_Driver( AKRCharacterPlayer* previousDriver )
{
	UpdatePlayerStatus();
	mIsLeavingVehicle = false;
	if( !IsValid( mDriver ) )
	{
		ReceiveOnDriverLeave();
	}
}

// Reports a real change only, which matches the clients, where OnRep_IsDriving() does the
// reporting.
void AKRDriveablePawn::SetDriving( bool isDriving )
{
	if( mIsDriving != isDriving )
	{
		mIsDriving = isDriving;
		OnDrivingStatusChanged();
	}
}

void AKRDriveablePawn::OnRep_IsDriving()
{
	OnDrivingStatusChanged();
	UpdatePlayerStatus();
}

// --- Input ---

void AKRDriveablePawn::SetupPlayerInputComponent( UInputComponent* inputComponent )
{
	if( !IsLocallyControlled() )
	{
		return;
	}
	if( AKRPlayerController* const Player = GetController<AKRPlayerController>() )
	{
		Player->SetMappingContextBound( mMappingContext, true, mMappingContextPriority );
		// Keys that were held while walking would otherwise still count as pressed in the vehicle.
		Player->FlushPressedKeys();
	}
	AddInputBindings( inputComponent );
}

void AKRDriveablePawn::AddInputBindings( UInputComponent* inputComponent )
{
	if( UKREnhancedInputComponent* const Input = Cast<UKREnhancedInputComponent>( inputComponent ) )
	{
		Input->BindActionByTag( FKRGameplayTags::Input.Vehicle_LeaveVehicle, ETriggerEvent::Triggered, this, &AKRDriveablePawn::Input_LeaveVehicle );
	}
}

// The player is passed in, so this also works once the vehicle has lost its controller.
void AKRDriveablePawn::ClearInputBindings( AKRPlayerController& player )
{
	DestroyPlayerInputComponent();
	player.SetMappingContextBound( mMappingContext, false, 0 );
}

void AKRDriveablePawn::Input_LeaveVehicle( const FInputActionValue& value )
{
	if( value.Get<bool>() && IsValid( mDriver ) && CanLeaveVehicle( mDriver ) )
	{
		Server_DriverLeave();
		// The answer of the server takes a round trip, so the player's machine does its part at
		// once.
		LeavesVehicle();
	}
}

// --- Cameras ---

void AKRDriveablePawn::PreInitializeComponents()
{
	Super::PreInitializeComponents();
	mSpringArmComponent = FindComponentByClass<USpringArmComponent>();
	mCameraComponent = FindComponentByClass<UCameraComponent>();
	for( UActorComponent* const Component : GetCameraComponents() )
	{
		// This has to happen before the components are initialised, or each vehicle would start
		// with a running camera. UpdatePlayerStatus() activates them for the local driver.
		Component->PrimaryComponentTick.bStartWithTickEnabled = false;
		Component->bAutoActivate = false;
	}
}

TArray<UActorComponent*> AKRDriveablePawn::GetCameraComponents() const
{
	TArray<UActorComponent*> Components = { mSpringArmComponent.Get(), mCameraComponent.Get() };
	Components.Remove( nullptr );
	return Components;
}

void AKRDriveablePawn::ActivateCameraComponents()
{
	for( UActorComponent* const Component : GetCameraComponents() )
	{
		// Without a reset, an active component is left alone, so UpdatePlayerStatus() can call
		// this as often as it likes.
		Component->Activate( false );
	}
}

void AKRDriveablePawn::DeactivateCameraComponents()
{
	for( UActorComponent* const Component : GetCameraComponents() )
	{
		Component->Deactivate();
	}
}

// Super takes the view from the camera component together with its field of view. The caller's
// field of view is put back, so the one set on the vehicle's camera has no effect.
void AKRDriveablePawn::CalcCamera( float deltaTime, FMinimalViewInfo& out_result )
{
	const float FieldOfView = out_result.FOV;
	Super::CalcCamera( deltaTime, out_result );
	out_result.FOV = FieldOfView;
}
