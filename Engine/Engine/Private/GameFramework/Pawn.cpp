/*
 * Ties a pawn to its controller and keeps the links between pawn, controller and player state
 * consistent on server and client. PossessedBy and UnPossessed change the links on the server,
 * while the OnRep functions repair them after replication; both ways end in
 * NotifyControllerChanged, which uses PreviousController to tell old from new. Movement input
 * gathers in a vector until the movement component consumes it. The rest answers where the pawn
 * looks and who damaged it, and sets up the default and spectator variants.
 */
#include "GameFramework/Pawn.h"

#include "Components/InputComponent.h"
#include "Components/PrimitiveComponent.h"
#include "Components/SceneComponent.h"
#include "Engine/GameInstance.h"
#include "Engine/NetConnection.h"
#include "Engine/World.h"
#include "GameFramework/Character.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/DamageType.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/InputSettings.h"
#include "GameFramework/PhysicsVolume.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "GameFramework/SpectatorPawn.h"

DEFINE_LOG_CATEGORY_STATIC(LogPawn, Log, All);

APawn::APawn(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bUseControllerRotationPitch(false)
	, bUseControllerRotationYaw(false)
	, bUseControllerRotationRoll(false)
	, bCanAffectNavigationGeneration(false)
	, bInputEnabled(true)
	, BaseEyeHeight(64.f)
	, AutoPossessAI(EAutoPossessAI::PlacedInWorld)
	, AutoPossessPlayer(EAutoReceiveInput::Disabled)
	, RemoteViewPitch(0)
	, ControlInputVector(FVector::ZeroVector)
	, LastControlInputVector(FVector::ZeroVector)
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.TickGroup = TG_PrePhysics;
	SetCanBeDamaged(true);
	bReplicates = true;
	bReplicateMovement = true;
	NetPriority = 3.f;
	NetUpdateFrequency = 100.f;
}

void APawn::PreInitializeComponents()
{
	Super::PreInitializeComponents();
	// Set this early because a controller spawned in PostInitializeComponents takes over the
	// pawn's instigator.
	if (!GetInstigator())
	{
		SetInstigator(this);
	}
}

void APawn::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	// The pawn may have been destroyed while its components were initialized, and a client must
	// not spawn controllers of its own.
	if (!IsValid(this) || GetWorld()->GetNetMode() == NM_Client)
	{
		return;
	}
	const bool bPlaced = HasAnyFlags(RF_WasLoaded);
	// The loaded flag tells placed pawns from spawned ones. With the default PlacedInWorld, a pawn
	// from the map gets a controller here and one spawned during play does not.
	if (AutoPossessPlayer == EAutoReceiveInput::Disabled && AutoPossessAI != EAutoPossessAI::Disabled && !Controller
		&& (AutoPossessAI == EAutoPossessAI::PlacedInWorldOrSpawned || AutoPossessAI == (bPlaced ? EAutoPossessAI::PlacedInWorld : EAutoPossessAI::Spawned)))
	{
		SpawnDefaultController();
	}
}

void APawn::PostRegisterAllComponents() { Super::PostRegisterAllComponents(); }

void APawn::EndPlay(const EEndPlayReason::Type EndPlayReason)
{
	// A pawn whose level is streamed out loses its controller here. If the pawn is destroyed, Destroyed does the same.
	if (EndPlayReason == EEndPlayReason::RemovedFromWorld)
	{
		DetachFromControllerPendingDestroy();
	}
	Super::EndPlay(EndPlayReason);
}

void APawn::Destroyed()
{
	DetachFromControllerPendingDestroy();
	Super::Destroyed();
}

void APawn::Reset()
{
	// Only a pawn whose controller has a player state survives a reset. Any other is detached and
	// destroyed; the second detach in Destroyed then finds no controller and does nothing.
	if (!Controller || !Controller->PlayerState)
	{
		DetachFromControllerPendingDestroy();
		Destroy();
	}
	else
	{
		Super::Reset();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Control

void APawn::SpawnDefaultController()
{
	if (Controller || GetNetMode() == NM_Client || !AIControllerClass)
	{
		return;
	}
	FActorSpawnParameters Params;
	Params.Instigator = GetInstigator();
	// Puts the controller in the pawn's level, so both belong to the same level when it is
	// streamed.
	Params.OverrideLevel = GetLevel();
	// The controller appears at the pawn's own location, so a collision there must not prevent the
	// spawn.
	Params.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	Params.ObjectFlags = RF_Transient;
	if (AController* NewController = GetWorld()->SpawnActor<AController>(AIControllerClass, GetActorLocation(), GetActorRotation(), Params))
	{
		NewController->Possess(this);
	}
}

// NewController must not be null, as it is read without a check. Calling this again with the same
// controller refreshes owner, player state and roles but sends no events.
void APawn::PossessedBy(AController* NewController)
{
	SetOwner(NewController);
	AController* const OldController = Controller;
	Controller = NewController;
	ForceNetUpdate();
	if (Controller->PlayerState)
	{
		SetPlayerState(Controller->PlayerState);
	}
	if (APlayerController* PlayerController = Cast<APlayerController>(Controller))
	{
		if (GetNetMode() != NM_Standalone)
		{
			SetReplicates(true);
			// A pawn played from another machine becomes an autonomous proxy there, so that client
			// can move it ahead of the server. For the host's own player this is turned off.
			SetAutonomousProxy(!PlayerController->IsLocalController());
		}
	}
	else
	{
		// Brings back the class default remote role, in case a player had made this pawn an
		// autonomous proxy before.
		CopyRemoteRoleFrom(GetDefault<APawn>());
	}
	if (OldController != NewController)
	{
		ReceivePossessed(Controller);
		NotifyControllerChanged();
	}
}

void APawn::UnPossessed()
{
	// Kept for the event below, which runs when Controller is already null.
	AController* const OldController = Controller;
	ForceNetUpdate();
	SetPlayerState(nullptr);
	SetOwner(nullptr);
	Controller = nullptr;
	// The bindings belong to the player who leaves. PawnClientRestart creates a component only
	// when there is none, so the next local player gets a new one.
	DestroyPlayerInputComponent();
	if (OldController)
	{
		ReceiveUnpossessed(OldController);
	}
	NotifyControllerChanged();
	// Drops input that was gathered but not used, otherwise the pawn would still move on behalf of
	// the old controller.
	ConsumeMovementInputVector();
}

void APawn::NotifyControllerChanged()
{
	ReceiveControllerChanged(PreviousController, Controller);
	ReceiveControllerChangedDelegate.Broadcast(this, PreviousController, Controller);
	if (UGameInstance* GameInstance = GetGameInstance())
	{
		GameInstance->GetOnPawnControllerChanged().Broadcast(this, Controller);
	}
	// Must come last: the events above pass the old value, and OnRep_Controller compares against
	// it to avoid announcing a change twice.
	PreviousController = Controller;
}

void APawn::DetachFromControllerPendingDestroy()
{
	// If the controller already has another pawn, it is left alone, so that it does not lose the
	// new one.
	if (Controller && Controller->GetPawn() == this)
	{
		Controller->PawnPendingDestroy(this);
		// Checked again because PawnPendingDestroy may already have released this pawn, and
		// UnPossessed clears Controller.
		if (Controller)
		{
			Controller->UnPossess();
			Controller = nullptr;
		}
	}
}

void APawn::DispatchRestart(bool bCallClientRestart)
{
	if (bCallClientRestart)
	{
		PawnClientRestart();
	}
	// Runs after the input component is set up, so Restart already finds the bindings in place.
	Restart();
	ReceiveRestarted();
}

void APawn::Restart()
{
	if (UPawnMovementComponent* Movement = GetMovementComponent())
	{
		Movement->StopMovementImmediately();
	}
	// Together with the stop above, this lets a restarted pawn begin at rest, with no input left
	// over.
	ConsumeMovementInputVector();
	RecalculateBaseEyeHeight();
}

void APawn::PawnClientRestart()
{
	APlayerController* PlayerController = Cast<APlayerController>(Controller);
	// Only the machine of the local player needs bindings, and an existing component is kept, so
	// repeated restarts do not bind twice.
	if (PlayerController && PlayerController->IsLocalController() && !InputComponent)
	{
		InputComponent = CreatePlayerInputComponent();
		if (InputComponent)
		{
			SetupPlayerInputComponent(InputComponent);
			InputComponent->RegisterComponent();
		}
	}
}

UInputComponent* APawn::CreatePlayerInputComponent() { return NewObject<UInputComponent>(this, UInputSettings::GetDefaultInputComponentClass()); }

void APawn::EnableInput(APlayerController* PlayerController)
{
	// Null stands for whichever controller there is. A player controller that does not hold this
	// pawn has no effect.
	if (!PlayerController || PlayerController == Controller)
	{
		bInputEnabled = true;
	}
}

void APawn::DisableInput(APlayerController* PlayerController)
{
	if (!PlayerController || PlayerController == Controller)
	{
		bInputEnabled = false;
	}
}

void APawn::DestroyPlayerInputComponent()
{
	if (InputComponent)
	{
		InputComponent->DestroyComponent();
		InputComponent = nullptr;
	}
}

void APawn::SetPlayerState(APlayerState* NewPlayerState)
{
	// The old player state may already point to another pawn, and that link must not be cleared.
	if (PlayerState && PlayerState->GetPawn() == this)
	{
		PlayerState->SetPawnPrivate(nullptr);
	}
	PlayerState = NewPlayerState;
	if (PlayerState)
	{
		PlayerState->SetPawnPrivate(this);
	}

	// After replication PlayerState already holds the new value, so the old one is known only from
	// AnnouncedPlayerState. The comparison also keeps a repeated call with the same state from
	// announcing it again.
	if (APlayerState* const OldPlayerState = Cast<APlayerState>(AnnouncedPlayerState.Get()); OldPlayerState != NewPlayerState)
	{
		AnnouncedPlayerState = NewPlayerState;
		OnPlayerStateChanged(NewPlayerState, OldPlayerState);
	}
}

// Asks the player state and not the controller, so the answer does not depend on a controller
// being present on this machine.
bool APawn::IsPlayerControlled() const { return PlayerState && !PlayerState->IsABot(); }

bool APawn::IsLocallyControlled() const { return Controller && Controller->IsLocalController(); }

void APawn::OnRep_Controller()
{
	bool bChanged = false;
	if (Controller)
	{
		// A controller without a pawn is linked here. One that has another pawn is not
		// overwritten; if it is local, the server is asked to settle which pawn is right.
		if (!Controller->GetPawn())
		{
			Controller->SetPawnFromRep(this);
		}
		else if (Controller->GetPawn() != this)
		{
			if (APlayerController* PlayerController = Cast<APlayerController>(Controller); PlayerController && PlayerController->IsLocalController())
			{
				PlayerController->ServerCheckClientPossession(); // the replicated pawn and the server's call may arrive in either order
			}
		}
		bChanged = PreviousController != Controller;
	}
	else
	{
		// Replication has already cleared Controller, so the old one can be reached only through
		// PreviousController. Its link is cut only if it still points to this pawn.
		if (PreviousController && PreviousController->GetPawn() == this)
		{
			PreviousController->SetPawn(nullptr);
		}
		bChanged = PreviousController != nullptr; // The controller may have told of the change by now.
	}
	if (bChanged)
	{
		NotifyControllerChanged();
	}
}

void APawn::OnRep_PlayerState() { SetPlayerState(PlayerState); }

// ---------------------------------------------------------------------------------------------------------------------
// View

void APawn::FaceRotation(FRotator NewControlRotation, float DeltaTime)
{
	// Each axis is chosen separately. With only yaw enabled, a control rotation of pitch 30 and
	// yaw 90 turns the actor to yaw 90 and leaves its pitch alone.
	if (bUseControllerRotationPitch || bUseControllerRotationYaw || bUseControllerRotationRoll)
	{
		const FRotator Current = GetActorRotation();
		SetActorRotation(FRotator(bUseControllerRotationPitch ? NewControlRotation.Pitch : Current.Pitch,
			bUseControllerRotationYaw ? NewControlRotation.Yaw : Current.Yaw, bUseControllerRotationRoll ? NewControlRotation.Roll : Current.Roll));
	}
}

FRotator APawn::GetControlRotation() const { return Controller ? Controller->GetControlRotation() : FRotator::ZeroRotator; }

FRotator APawn::GetViewRotation() const
{
	if (Controller)
	{
		return Controller->GetControlRotation();
	}
	// Unlike GetControlRotation, which returns zero without a controller, this falls back to where
	// the actor faces.
	return GetActorRotation();
}

FVector APawn::GetPawnViewLocation() const { return GetActorLocation() + FVector(0.0, 0.0, BaseEyeHeight); }

FRotator APawn::GetBaseAimRotation() const
{
	if (Controller)
	{
		FVector Location;
		FRotator Rotation;
		Controller->GetPlayerViewPoint(Location, Rotation);
		return Rotation;
	}
	FRotator Rotation = GetActorRotation();
	// The replicated pitch is used only for an actor that stands level; one that is tilted itself
	// keeps its own pitch.
	if (FMath::IsNearlyZero(Rotation.Pitch))
	{
		Rotation.Pitch = FRotator::DecompressAxisFromByte(RemoteViewPitch); // only the pitch of a remote pawn is replicated
	}
	return Rotation;
}

// One byte stores the pitch in steps of 360 / 256, about 1.4 degrees. A pitch of -45 is stored as
// 224 and comes back as 315, the same direction.
void APawn::SetRemoteViewPitch(float NewRemoteViewPitch) { RemoteViewPitch = FRotator::CompressAxisToByte(NewRemoteViewPitch); }

// Goes back to the class default, which discards changes made to this pawn's eye height.
void APawn::RecalculateBaseEyeHeight() { BaseEyeHeight = GetDefault<APawn>(GetClass())->BaseEyeHeight; }

void APawn::GetActorEyesViewPoint(FVector& OutLocation, FRotator& OutRotation) const
{
	OutLocation = GetPawnViewLocation();
	OutRotation = GetViewRotation();
}

void APawn::BecomeViewTarget(APlayerController* PC) { Super::BecomeViewTarget(PC); }

// ---------------------------------------------------------------------------------------------------------------------
// Movement and damage

UPawnMovementComponent* APawn::GetMovementComponent() const { return FindComponentByClass<UPawnMovementComponent>(); }

float APawn::GetDefaultHalfHeight() const { return GetDefault<APawn>(GetClass())->GetSimpleCollisionHalfHeight(); }

FVector APawn::GetVelocity() const
{
	// Searches the components on each call, so code that needs the result often should keep it.
	const UPawnMovementComponent* Movement = GetMovementComponent();
	return Movement ? Movement->Velocity : Super::GetVelocity();
}

void APawn::AddMovementInput(FVector WorldDirection, float ScaleValue, bool bForce)
{
	if (bForce || !IsMoveInputIgnored())
	{
		// Calls add up until the vector is consumed: (1, 0, 0) at 1 and (0, 1, 0) at 0.5 give (1,
		// 0.5, 0). The length is not limited here.
		ControlInputVector += WorldDirection * ScaleValue;
	}
}

// A pawn without a controller accepts input.
bool APawn::IsMoveInputIgnored() const { return Controller && Controller->IsMoveInputIgnored(); }

FVector APawn::ConsumeMovementInputVector()
{
	// Meant for one call per update. A second call without new input returns zero and also
	// overwrites the last vector with zero.
	LastControlInputVector = ControlInputVector;
	ControlInputVector = FVector::ZeroVector;
	return LastControlInputVector;
}

void APawn::AddControllerPitchInput(float Val)
{
	// Looking around is stored in the player controller, not in the pawn, so with an AI controller
	// or none the value is dropped.
	if (APlayerController* PlayerController = Cast<APlayerController>(Controller))
	{
		PlayerController->AddPitchInput(Val);
	}
}

void APawn::AddControllerYawInput(float Val)
{
	if (APlayerController* PlayerController = Cast<APlayerController>(Controller))
	{
		PlayerController->AddYawInput(Val);
	}
}

void APawn::TeleportSucceeded(bool bIsATest) { Super::TeleportSucceeded(bIsATest); }

bool APawn::ShouldTakeDamage(float Damage, const FDamageEvent& DamageEvent, AController* EventInstigator, AActor* DamageCauser) const
{
	// The game mode exists only on the server. The test is for nonzero, so negative amounts pass
	// as well.
	return HasAuthority() && CanBeDamaged() && GetWorld()->GetAuthGameMode() && Damage != 0.f;
}

float APawn::TakeDamage(float Damage, const FDamageEvent& DamageEvent, AController* EventInstigator, AActor* DamageCauser)
{
	if (!ShouldTakeDamage(Damage, DamageEvent, EventInstigator, DamageCauser))
	{
		return 0.f;
	}
	const float ActualDamage = Super::TakeDamage(Damage, DamageEvent, EventInstigator, DamageCauser);
	// Damage a pawn does to itself, or that has no instigator, leaves the earlier LastHitBy in
	// place.
	if (ActualDamage != 0.f && EventInstigator && EventInstigator != Controller)
	{
		LastHitBy = EventInstigator;
	}
	return ActualDamage;
}

// ---------------------------------------------------------------------------------------------------------------------

ADefaultPawn::ADefaultPawn(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	// A plain scene component with no shape, whatever its name says, so this pawn's root does not
	// collide.
	RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("CollisionComponent0"));
	bUseControllerRotationPitch = bUseControllerRotationYaw = true;
	// Puts the view exactly at the actor's location.
	BaseEyeHeight = 0.f;
}

ASpectatorPawn::ASpectatorPawn(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	SetCanBeDamaged(false);
	// A spectator pawn exists only on the machine that spawned it.
	bReplicates = false;
}

// Super is not called, so PreviousController keeps its value and NotifyControllerChanged does not
// run.
void ASpectatorPawn::PossessedBy(AController* NewController)
{
	// Only the controller is assigned. Its own pawn is another one, so nothing else changes.
	Controller = NewController;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(Pawn)
#include UE_INLINE_GENERATED_CPP_BY_NAME(DefaultPawn)
#include UE_INLINE_GENERATED_CPP_BY_NAME(SpectatorPawn)
