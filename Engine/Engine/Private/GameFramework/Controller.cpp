/*
 * Joins a controller to the pawn it steers and keeps their pointers, attachment and tick order in
 * step. With network authority, Possess runs OnPossess, which frees both sides from former
 * partners before SetPawn makes the change. On a client, the replicated pawn comes in through
 * OnRep_Pawn, which ends in the same SetPawn. ControlRotation holds the view, apart from the
 * pawn's own rotation. The player state is created and destroyed here, too.
 */
#include "GameFramework/Controller.h"

#include "Components/SceneComponent.h"
#include "CollisionQueryParams.h"
#include "Engine/NetConnection.h"
#include "Engine/World.h"
#include "GameFramework/Character.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PawnMovementComponent.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"

DEFINE_LOG_CATEGORY_STATIC(LogController, Log, All);

AController::AController(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, ControlRotation(FRotator::ZeroRotator)
	, bAttachToPawn(false)
	, bIsPlayerController(false)
{
	PrimaryActorTick.bCanEverTick = true;
	bHidden = true;
	bOnlyRelevantToOwner = true;
	SetCanBeDamaged(false);

	USceneComponent* Place = CreateDefaultSubobject<USceneComponent>(TEXT("TransformComponent0"));
	RootComponent = Place;
	Place->SetAbsolute(false, true, false); // the rotation is absolute, because a controller turns independently of the pawn that it is attached to
}

void AController::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	if (IsValid(this))
	{
		GetWorld()->AddController(this);
		// A controller that was placed or spawned with a rotation starts to look in that direction.
		ControlRotation = GetActorRotation();
	}
}

void AController::Destroyed()
{
	UWorld* World = GetWorld();
	// The game mode still needs the player state during Logout, where AGameMode copies it for a
	// player who may return. So it is destroyed only afterwards.
	if (HasAuthority() && PlayerState)
	{
		if (AGameModeBase* GameMode = World->GetAuthGameMode())
		{
			GameMode->Logout(this);
		}
		CleanupPlayerState();
	}
	UnPossess();
	World->RemoveController(this);
	Super::Destroyed();
}

void AController::Reset()
{
	Super::Reset();
	StartSpot = nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Possession

void AController::SetPawn(APawn* InPawn)
{
	if (Pawn != InPawn)
	{
		// The dependency must go while Pawn still names the old pawn.
		RemovePawnTickDependency(Pawn);
		Pawn = InPawn;
		Character = Cast<ACharacter>(InPawn);
		AttachToPawn(InPawn);
		AddPawnTickDependency(InPawn);
	}
}

void AController::SetPawnFromRep(APawn* InPawn)
{
	Pawn = InPawn;
	OnRep_Pawn();
}

void AController::Possess(APawn* InPawn)
{
	if (!HasAuthority())
	{
		UE_LOG(LogController, Warning, TEXT("Trying to possess %s without network authority! Request will be ignored."), *GetNameSafe(InPawn));
		return;
	}
	// Kept for the comparison below, because OnPossess changes Pawn. On a change from a possessed
	// pawn A to pawn B, listeners hear (A, null) from the UnPossess within OnPossess, and then (A,
	// B) from here. If the same pawn is possessed again, they hear nothing, unless it was only
	// assigned before.
	APawn* Before = Pawn;
	const bool bAssignedOnly = Before && !Before->GetController(); // SetPawn has only assigned this pawn, and has informed nobody
	OnPossess(InPawn);
	if (Pawn != Before || bAssignedOnly)
	{
		ReceivePossess(Pawn);
		OnPossessedPawnChanged.Broadcast(bAssignedOnly ? nullptr : Before, Pawn);
	}
}

void AController::OnPossess(APawn* InPawn)
{
	if (Pawn && Pawn != InPawn)
	{
		UnPossess();
	}
	if (!InPawn)
	{
		return;
	}
	// A pawn has one controller at a time. The former one lets go through its own UnPossess, so
	// that its pointer is cleared and its listeners are told.
	if (InPawn->GetController() && InPawn->GetController() != this)
	{
		InPawn->GetController()->UnPossess();
	}
	InPawn->PossessedBy(this);
	SetPawn(InPawn);
	SetControlRotation(InPawn->GetActorRotation());
	InPawn->DispatchRestart(false);
}

void AController::UnPossess()
{
	APawn* Before = Pawn;
	if (!Before)
	{
		return; // the old pawn was only assigned, so it need not be released
	}
	OnUnPossess();
	if (Pawn != Before)
	{
		ReceiveUnPossess(Before);
		OnPossessedPawnChanged.Broadcast(Before, Pawn);
	}
}

void AController::OnUnPossess()
{
	if (Pawn)
	{
		Pawn->UnPossessed();
		SetPawn(nullptr);
	}
}

void AController::PawnPendingDestroy(APawn* InPawn)
{
	if (InPawn && InPawn == Pawn)
	{
		UnPossess();
		ChangeState(NAME_Inactive);
		if (!PlayerState)
		{
			Destroy(); // without a pawn, an AI controller has no use
		}
	}
}

void AController::AttachToPawn(APawn* InPawn)
{
	if (bAttachToPawn && RootComponent)
	{
		DetachFromPawn();
		if (InPawn && InPawn->GetRootComponent())
		{
			RootComponent->AttachToComponent(InPawn->GetRootComponent(), FAttachmentTransformRules::SnapToTargetNotIncludingScale);
		}
	}
}

void AController::DetachFromPawn()
{
	if (RootComponent && RootComponent->GetAttachParent() && Cast<APawn>(RootComponent->GetAttachmentRootActor()))
	{
		RootComponent->DetachFromComponent(FDetachmentTransformRules::KeepWorldTransform);
	}
}

void AController::AddPawnTickDependency(APawn* NewPawn)
{
	// The movement component must tick after the controller, so that it uses the controller's current input.
	if (NewPawn)
	{
		UPawnMovementComponent* Movement = NewPawn->GetMovementComponent();
		// If there is no movement component that can tick, the pawn's own tick waits instead.
		if (Movement && Movement->PrimaryComponentTick.bCanEverTick)
		{
			Movement->PrimaryComponentTick.AddPrerequisite(this, PrimaryActorTick);
		}
		else
		{
			NewPawn->PrimaryActorTick.AddPrerequisite(this, PrimaryActorTick);
		}
	}
}

void AController::RemovePawnTickDependency(APawn* InOldPawn)
{
	if (InOldPawn)
	{
		// Which of the two ticks was made to wait is not recorded, and bCanEverTick may have
		// changed since. So both are released.
		if (UPawnMovementComponent* Movement = InOldPawn->GetMovementComponent())
		{
			Movement->PrimaryComponentTick.RemovePrerequisite(this, PrimaryActorTick);
		}
		InOldPawn->PrimaryActorTick.RemovePrerequisite(this, PrimaryActorTick);
	}
}

void AController::OnRep_Pawn()
{
	// The pawn was replicated, without the calls of Possess and UnPossess that the server made. The old pawn must be released here.
	if (OldPawn.IsValid() && OldPawn.Get() != Pawn && OldPawn->GetController() == this)
	{
		OldPawn->Controller = nullptr;
	}
	OldPawn = Pawn;
	if (Pawn)
	{
		Pawn->Controller = this;
	}
	APawn* NewPawn = Pawn;
	// Replication has already written the new value, so SetPawn would see no change and do
	// nothing. With Pawn emptied first, it sees a step from null to the new pawn, and sets
	// Character, the attachment and the tick order.
	Pawn = nullptr;
	SetPawn(NewPawn);
}

// ---------------------------------------------------------------------------------------------------------------------
// View

FRotator AController::GetControlRotation() const { return ControlRotation; }

void AController::SetControlRotation(const FRotator& NewRotation)
{
	// A rotation that is not finite is refused, and the last one stays. Differences up to 0.001
	// degrees per axis are ignored: from a yaw of 90, a call with 90.0005 changes nothing, and one
	// with 90.01 does. Whole turns do not count, so 360 equals 0.
	if (!ensureMsgf(!NewRotation.ContainsNaN(), TEXT("%s: the control rotation is not a finite number"), *GetName())
		|| ControlRotation.Equals(NewRotation, 1e-3))
	{
		return;
	}
	ControlRotation = NewRotation;
	if (RootComponent && RootComponent->IsUsingAbsoluteRotation())
	{
		RootComponent->SetWorldRotation(GetControlRotation());
	}
}

void AController::SetInitialLocationAndRotation(const FVector& NewLocation, const FRotator& NewRotation)
{
	SetActorLocationAndRotation(NewLocation, NewRotation);
	// SetControlRotation returns early if the view already has this rotation, so the actor is
	// turned by the line above and not left to this call.
	SetControlRotation(NewRotation);
}

void AController::GetPlayerViewPoint(FVector& Location, FRotator& Rotation) const
{
	if (Pawn)
	{
		Location = Pawn->GetPawnViewLocation();
		Rotation = GetControlRotation();
	}
	else
	{
		Location = GetActorLocation();
		Rotation = GetActorRotation();
	}
}

AActor* AController::GetViewTarget() const { return Pawn ? static_cast<AActor*>(Pawn.Get()) : const_cast<AController*>(this); }

// ---------------------------------------------------------------------------------------------------------------------
// State

bool AController::IsPlayerController() const { return bIsPlayerController; }

bool AController::IsLocalController() const
{
	// Standalone, every controller is local. On a client, the one with the local role of
	// autonomous proxy is. With authority, the remote role decides: a controller steered from a
	// client has an autonomous proxy at the other end and is not local, while a host's own
	// controller and AI controllers are.
	const ENetMode NetMode = GetNetMode();
	return NetMode == NM_Standalone || (NetMode == NM_Client && GetLocalRole() == ROLE_AutonomousProxy)
		|| (GetRemoteRole() != ROLE_AutonomousProxy && HasAuthority());
}

void AController::ChangeState(FName NewState)
{
	if (NewState != StateName)
	{
		// The end of the old state is handled while StateName still names it, the beginning of the
		// new one after the change.
		if (StateName == NAME_Inactive)
		{
			EndInactiveState();
		}
		StateName = NewState;
		if (StateName == NAME_Inactive)
		{
			BeginInactiveState();
		}
	}
}

void AController::FailedToSpawnPawn() { ChangeState(NAME_Inactive); }

void AController::StopMovement()
{
	if (UPawnMovementComponent* Movement = Pawn ? Pawn->GetMovementComponent() : nullptr)
	{
		Movement->StopMovementImmediately();
	}
}

void AController::InitPlayerState()
{
	UWorld* World = GetWorld();
	if (GetNetMode() == NM_Client)
	{
		return;
	}
	// Without a game mode in this world, the default object known to the game state serves,
	// because only its class and name settings are read.
	const AGameModeBase* GameMode = World->GetAuthGameMode();
	if (!GameMode)
	{
		const AGameStateBase* GameState = World->GetGameState();
		GameMode = GameState ? GameState->GetDefaultGameMode() : nullptr;
	}
	if (GameMode)
	{
		FActorSpawnParameters Params;
		Params.Owner = this;
		Params.Instigator = GetInstigator();
		Params.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
		Params.ObjectFlags = RF_Transient;
		PlayerState = World->SpawnActor<APlayerState>(GameMode->PlayerStateClass ? *GameMode->PlayerStateClass : APlayerState::StaticClass(), Params);
		if (PlayerState && PlayerState->GetPlayerName().IsEmpty())
		{
			PlayerState->SetPlayerNameInternal(GameMode->DefaultPlayerName.ToString());
		}
	}
}

void AController::CleanupPlayerState()
{
	PlayerState->Destroy();
	PlayerState = nullptr;
}

void AController::OnRep_PlayerState()
{
	// On a client this takes the place of InitPlayerState, which returns there at once.
	if (PlayerState)
	{
		PlayerState->ClientInitialize(this);
	}
}

void AController::ClientSetRotation_Implementation(FRotator NewRotation, bool bResetCamera)
{
	SetControlRotation(NewRotation);
	if (Pawn)
	{
		// SetControlRotation turns only the controller, so the pawn must be turned as well.
		Pawn->FaceRotation(NewRotation, 0.f);
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(Controller)
