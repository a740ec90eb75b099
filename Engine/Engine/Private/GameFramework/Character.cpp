/*
 * Joins a capsule, a movement component and an optional mesh into a pawn and leaves the motion
 * itself to the movement component. The actor keeps the state that others need: jump counters, the
 * crouch flag, the movement base and the replicated copies of mode and base. Jump and Crouch
 * merely record a wish, and the movement component acts on it during its next move, calling back
 * into CheckJumpInput, ClearJumpInput and OnStartCrouch. On the server, mode changes and
 * GatherCurrentMovement fill the replicated properties. On simulated proxies, the OnRep functions
 * pass these back to the movement component.
 */
#include "GameFramework/Character.h"

#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/DamageType.h"
#include "Net/UnrealNetwork.h"

// Subobjects are identified by these names. A derived class has to use the same name to replace a
// component's class or to leave out the mesh.
FName ACharacter::MeshComponentName(TEXT("CharacterMesh0"));
FName ACharacter::CapsuleComponentName(TEXT("CollisionCylinder"));
FName ACharacter::CharacterMovementComponentName(TEXT("CharMoveComp"));

ACharacter::ACharacter(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	// The capsule comes first, because it becomes the root, the movement component moves it, and
	// the mesh is attached to it.
	CapsuleComponent = CreateDefaultSubobject<UCapsuleComponent>(CapsuleComponentName);
	// Radius and half height. The half height includes the round ends, so the character is 176
	// units tall.
	CapsuleComponent->InitCapsuleSize(34.f, 88.f);
	CapsuleComponent->SetCollisionProfileName(TEXT("Pawn"));
	CapsuleComponent->CanCharacterStepUpOn = ECB_Owner;
	RootComponent = CapsuleComponent;
	bUseControllerRotationYaw = true;

	CharacterMovement = CreateDefaultSubobject<UCharacterMovementComponent>(CharacterMovementComponentName);
	CharacterMovement->UpdatedComponent = CapsuleComponent;

	// A derived class may leave the mesh out, so code that uses Mesh has to check it for null.
	Mesh = CreateOptionalDefaultSubobject<USkeletalMeshComponent>(MeshComponentName);
	if (Mesh)
	{
		Mesh->SetupAttachment(CapsuleComponent);
		Mesh->SetCollisionProfileName(TEXT("CharacterMesh"));
		Mesh->SetGenerateOverlapEvents(false);
	}
}

UPawnMovementComponent* ACharacter::GetMovementComponent() const { return CharacterMovement; }

float ACharacter::GetDefaultHalfHeight() const
{
	// Reads the class defaults and not this instance, whose capsule is shorter while it crouches.
	const ACharacter* Default = GetDefault<ACharacter>(GetClass());
	return Default->CapsuleComponent ? Default->CapsuleComponent->GetScaledCapsuleHalfHeight() : Super::GetDefaultHalfHeight();
}

FVector ACharacter::GetNavAgentLocation() const { return CharacterMovement ? CharacterMovement->GetActorFeetLocation() : Super::GetNavAgentLocation(); }

void ACharacter::GetSimpleCollisionCylinder(float& CollisionRadius, float& CollisionHalfHeight) const
{
	CapsuleComponent->GetScaledCapsuleSize(CollisionRadius, CollisionHalfHeight);
}

// ---------------------------------------------------------------------------------------------------------------------
// Lifecycle

void ACharacter::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	if (Mesh)
	{
		// Keeps the mesh placement that the finished character starts with. RaiseMesh later
		// changes the Z part of this offset.
		CacheInitialMeshOffset(Mesh->GetRelativeLocation(), Mesh->GetRelativeRotation());
	}
	// Agent settings that are already valid are kept. Otherwise they are taken from this actor.
	if (!CharacterMovement->NavAgentProps.IsValid())
	{
		CharacterMovement->UpdateNavAgent(*this);
	}
	// Restart picks the mode for a possessed character. One that moves without a controller gets
	// its mode here instead.
	if (IsValid(this) && !Controller && CharacterMovement->bRunPhysicsWithNoController)
	{
		CharacterMovement->SetDefaultMovementMode();
	}
}

void ACharacter::PossessedBy(AController* NewController)
{
	// Clears the prediction state before the new controller takes over, so that its moves are not
	// compared with those of the previous one.
	CharacterMovement->ResetPredictionData_Server();
	Super::PossessedBy(NewController);
}

void ACharacter::UnPossessed()
{
	Super::UnPossessed();
	CharacterMovement->ResetPredictionData_Client();
	CharacterMovement->ResetPredictionData_Server();
	if (!CharacterMovement->bRunPhysicsWithNoController)
	{
		// Simulated proxies would go on moving with the last velocity.
		CharacterMovement->StopMovementImmediately();
	}
}

void ACharacter::Restart()
{
	Super::Restart();
	// Has to be set here, because ResetJumpState keeps the count of a character that is falling.
	JumpCurrentCount = 0;
	ResetJumpState();
	// Just withdraws the wish. The capsule grows in a later move, if there is room.
	UnCrouch();
	CharacterMovement->SetDefaultMovementMode();
}

void ACharacter::PawnClientRestart()
{
	CharacterMovement->ResetPredictionData_Client();
	Super::PawnClientRestart();
}

void ACharacter::TeleportSucceeded(bool bIsATest)
{
	// A test moves nothing, so the movement component must not drop its base for it.
	if (!bIsATest)
	{
		CharacterMovement->OnTeleported();
	}
	Super::TeleportSucceeded(bIsATest);
}

// ---------------------------------------------------------------------------------------------------------------------
// Jumping and landing

void ACharacter::Jump()
{
	// CheckJumpInput does the jump in the next move. The hold time starts anew with each press.
	bPressedJump = true;
	JumpKeyHoldTime = 0.f;
}

void ACharacter::StopJumping() { ResetJumpState(); }

void ACharacter::ResetJumpState()
{
	bPressedJump = false;
	bWasJumping = false;
	JumpKeyHoldTime = 0.f;
	// The count survives in the air. Otherwise, releasing the key there would give back the jumps
	// already used.
	if (!CharacterMovement->IsFalling())
	{
		JumpCurrentCount = 0;
	}
}

bool ACharacter::CanJumpInternal_Implementation() const { return !bIsCrouched && JumpIsAllowedInternal(); }

bool ACharacter::JumpIsAllowedInternal() const
{
	if (!CharacterMovement->CanAttemptJump())
	{
		return false;
	}
	// A jump in progress goes on while the key is held, until the hold time reaches the maximum.
	// The count does not matter here, since this is still the same jump.
	if (bWasJumping && JumpMaxHoldTime > 0.f)
	{
		return bPressedJump && JumpKeyHoldTime < JumpMaxHoldTime;
	}
	// Falling without a jump counts as one jump used. A character that walks off a ledge with
	// JumpMaxCount 1 gets 1 < 1 and cannot jump. With 2, it has one jump left in the air.
	return (CharacterMovement->IsFalling() ? FMath::Max(JumpCurrentCount, 1) : JumpCurrentCount) < JumpMaxCount;
}

void ACharacter::CheckJumpInput(float DeltaTime)
{
	if (!bPressedJump)
	{
		return;
	}
	// Read before DoJump, which may make the character fall. From the ground this gives 0 and a
	// new count of 1, but after the jump it would give 1 and a count of 2.
	const int32 JumpsSoFar = CharacterMovement->IsFalling() ? FMath::Max(JumpCurrentCount, 1) : JumpCurrentCount;
	const bool bDidJump = CanJump() && CharacterMovement->DoJump(bClientUpdating);
	// While the key is held, DoJump may succeed in several moves. The first of them counts as the
	// jump and notifies.
	if (bDidJump && !bWasJumping)
	{
		JumpCurrentCount = JumpsSoFar + 1;
		OnJumped();
	}
	bWasJumping = bDidJump;
}

void ACharacter::ClearJumpInput(float DeltaTime)
{
	JumpKeyHoldTime += DeltaTime;
	// This runs after the move. With a JumpMaxHoldTime of 0, the condition already holds after the
	// first move, so one press cannot jump again on its own.
	if (!bPressedJump || JumpKeyHoldTime >= JumpMaxHoldTime)
	{
		ResetJumpState();
	}
}

void ACharacter::OnJumped_Implementation() {}

void ACharacter::LaunchCharacter(FVector LaunchVelocity, bool bXYOverride, bool bZOverride)
{
	const FVector Current = GetVelocity();
	// An axis that is not overridden keeps its current speed in the sum, because the launch later
	// replaces the whole velocity. With a velocity of (300, 0, -200), a launch of (0, 0, 500) that
	// overrides Z gives (300, 0, 500).
	CharacterMovement->Launch(LaunchVelocity + FVector(bXYOverride ? 0.0 : Current.X, bXYOverride ? 0.0 : Current.Y, bZOverride ? 0.0 : Current.Z));
}

void ACharacter::ApplyDamageMomentum(float DamageTaken, const FDamageEvent& DamageEvent, APawn* PawnInstigator, AActor* DamageCauser)
{
	const UDamageType* const DamageType = DamageEvent.DamageTypeClass.GetDefaultObject();
	if (!DamageType || DamageType->DamageImpulse <= 0.f || !CharacterMovement)
	{
		return;
	}
	FHitResult Hit;
	FVector Direction;
	DamageEvent.GetBestHitInfo(this, PawnInstigator, Hit, Direction);
	// The last argument is the opposite of scaling by mass. With an impulse of 800 and a mass of
	// 100, the speed changes by 8 if it scales, and by 800 if not.
	CharacterMovement->AddImpulse(Direction.GetSafeNormal() * DamageType->DamageImpulse, !DamageType->bScaleMomentumByMass);
}

void ACharacter::Landed(const FHitResult& Hit) { LandedDelegate.Broadcast(Hit); }

// ---------------------------------------------------------------------------------------------------------------------
// Crouching

bool ACharacter::CanCrouch() const { return !bIsCrouched && CharacterMovement->CanEverCrouch(); }

void ACharacter::Crouch(bool bClientSimulation)
{
	if (CanCrouch())
	{
		CharacterMovement->bWantsToCrouch = true;
	}
}

void ACharacter::UnCrouch(bool bClientSimulation) { CharacterMovement->bWantsToCrouch = false; }

void ACharacter::OnStartCrouch(float HalfHeightAdjust, float ScaledHalfHeightAdjust)
{
	// Reads bIsCrouched, so the flag must be set before this is called.
	RecalculateBaseEyeHeight();
	// On the ground the capsule's centre sinks, so the mesh has to rise by as much relative to it
	// to keep its feet in place. The unscaled value is right, because the relative location is
	// scaled along with the capsule.
	RaiseMesh(HalfHeightAdjust);
}

void ACharacter::OnEndCrouch(float HalfHeightAdjust, float ScaledHalfHeightAdjust)
{
	RecalculateBaseEyeHeight();
	RaiseMesh(0.f);
}

void ACharacter::RaiseMesh(float Height)
{
	const USkeletalMeshComponent* const DefaultMesh = GetDefault<ACharacter>(GetClass())->Mesh;
	if (Mesh && DefaultMesh)
	{
		// Starts from the class default and not from the current height, so that repeated calls do
		// not add up. A default Z of -88 and a Height of 28 give -60, and a Height of 0 restores
		// -88.
		BaseTranslationOffset.Z = DefaultMesh->GetRelativeLocation().Z + Height;
		const FVector Location = Mesh->GetRelativeLocation();
		Mesh->SetRelativeLocation(FVector(Location.X, Location.Y, BaseTranslationOffset.Z));
	}
}

void ACharacter::RecalculateBaseEyeHeight()
{
	if (bIsCrouched)
	{
		BaseEyeHeight = CrouchedEyeHeight;
	}
	else
	{
		Super::RecalculateBaseEyeHeight();
	}
}

void ACharacter::OnRep_IsCrouched()
{
	// Keeps the wish in line with the replicated state. The argument true below skips the checks
	// of state and room, which are the server's decision.
	CharacterMovement->bWantsToCrouch = bIsCrouched;
	if (bIsCrouched)
	{
		CharacterMovement->Crouch(true);
	}
	else
	{
		CharacterMovement->UnCrouch(true);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Movement mode and base

void ACharacter::OnMovementModeChanged(EMovementMode PrevMovementMode, uint8 PreviousCustomMode)
{
	// Any mode but falling gives the jumps back, so swimming or flying does so as well as landing.
	if (!CharacterMovement->IsFalling())
	{
		JumpCurrentCount = 0;
		bWasJumping = false;
	}
	if (HasAuthority())
	{
		ReplicatedMovementMode = CharacterMovement->PackNetworkMovementMode();
	}
	MovementModeChangedDelegate.Broadcast(this, PrevMovementMode, PreviousCustomMode);
}

void ACharacter::ClientCheatWalk_Implementation()
{
	SetActorEnableCollision(true);
	CharacterMovement->bCheatFlying = false;
	// Falling needs no floor to begin with, so this works wherever the flight ends.
	CharacterMovement->SetMovementMode(MOVE_Falling);
}

void ACharacter::ClientCheatFly_Implementation()
{
	SetActorEnableCollision(true);
	CharacterMovement->bCheatFlying = true;
	CharacterMovement->SetMovementMode(MOVE_Flying);
}

UPrimitiveComponent* ACharacter::GetMovementBase() const { return MovementBase.Get(); }

void ACharacter::SetBase(UPrimitiveComponent* NewBase)
{
	if (GetLocalRole() == ROLE_SimulatedProxy && IsReplicatingMovement() && CharacterMovement->IsMovingOnGround())
	{
		// Only the server knows what carries the character. Here, he or what he touches may still be on the way to another place.
		UPrimitiveComponent* const Carrier = ReplicatedBasedMovement.MovementBase.Get();
		// A carrier reported by the server wins. If it reports none, a touched component that has
		// moving copies is refused and the base becomes null. Any other component is kept as
		// found.
		NewBase = Carrier || UCharacterMovementComponent::HasMovingCopies(NewBase) ? Carrier : NewBase;
	}
	if (NewBase != MovementBase.Get())
	{
		MovementBase = NewBase;
		// Stores where the new base is now, so that its later movement is measured from here and
		// not from the old base.
		CharacterMovement->SaveBaseLocation();
		BaseChange();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Network

void ACharacter::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	// The owning client predicts these values itself and is corrected through
	// ClientAdjustPosition, so they go to simulated proxies.
	DOREPLIFETIME_CONDITION(ACharacter, bIsCrouched, COND_SimulatedOnly);
	DOREPLIFETIME_CONDITION(ACharacter, ReplicatedMovementMode, COND_SimulatedOnly);
	DOREPLIFETIME_CONDITION(ACharacter, ReplicatedBasedMovement, COND_SimulatedOnly);
}

void ACharacter::ServerMove_Implementation(const TArray<FCharacterNetworkMoveData>& Moves, const FCharacterMoveResult& ClientResult)
{
	CharacterMovement->ServerReceiveMoves(Moves, ClientResult);
}

void ACharacter::ClientAckGoodMove_Implementation(double TimeStamp) { CharacterMovement->ClientReceiveAck(TimeStamp); }

void ACharacter::ClientAdjustPosition_Implementation(const FClientAdjustment& Adjustment) { CharacterMovement->ClientReceiveAdjustment(Adjustment); }

void ACharacter::CacheInitialMeshOffset(FVector MeshRelativeLocation, FRotator MeshRelativeRotation)
{
	BaseTranslationOffset = MeshRelativeLocation;
	BaseRotationOffset = MeshRelativeRotation.Quaternion();
}

void ACharacter::OnRep_ReplicatedMovementMode() { CharacterMovement->ApplyNetworkMovementMode(ReplicatedMovementMode); }

// The place relative to the base may change while the world location does not, so it has to
// trigger the same update of the proxy.
void ACharacter::OnRep_ReplicatedBasedMovement() { OnRep_ReplicatedMovement(); }

void ACharacter::GatherCurrentMovement()
{
	Super::GatherCurrentMovement();
	// Taken together with the movement of the base class, so that both describe the same moment.
	ReplicatedBasedMovement = CharacterMovement->GetBasedMovement();
}

void ACharacter::PostNetReceiveVelocity(const FVector& NewVelocity)
{
	CharacterMovement->Velocity = NewVelocity;
	CharacterMovement->UpdateComponentVelocity();
}

void ACharacter::PostNetReceiveLocationAndRotation()
{
	if (GetLocalRole() == ROLE_SimulatedProxy)
	{
		// What the base has moved since the last tick is no error of the proxy.
		CharacterMovement->UpdateBasedMovement(0.f);
		// The proxy may have predicted a landing that the server did not make.
		CharacterMovement->ApplyNetworkMovementMode(ReplicatedMovementMode);
		const FRepMovement& Movement = GetReplicatedMovement();
		PostNetReceiveVelocity(Movement.LinearVelocity);
		FVector Location = Movement.Location;
		FRotator Rotation = Movement.Rotation;
		if (const UPrimitiveComponent* const Base = ReplicatedBasedMovement.MovementBase.Get())
		{
			// The base may stand elsewhere here than on the server, so the place is rebuilt from
			// the base's local frame. With a base at (1000, 0, 0) turned by a yaw of 90, a stored
			// location of (100, 0, 50) becomes (1000, 100, 50), and a stored yaw of 10 becomes
			// 100. Pitch and roll stay as replicated.
			const FTransform Frame = UCharacterMovementComponent::GetFrameOfBase(*Base);
			Location = Frame.TransformPositionNoScale(ReplicatedBasedMovement.Location);
			Rotation.Yaw = Frame.Rotator().Yaw + ReplicatedBasedMovement.Rotation.Yaw;
		}
		// Passes both the old and the new transform, so that the difference can be smoothed
		// instead of shown as a jump.
		CharacterMovement->SmoothCorrection(GetActorLocation(), GetActorQuat(), Location, Rotation.Quaternion());
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(Character)
#include UE_INLINE_GENERATED_CPP_BY_NAME(CharacterMovementReplication)
