#pragma once

#include "Engine/HitResult.h"
#include "GameFramework/CharacterMovementReplication.h"
#include "GameFramework/Pawn.h"
#include "Character.generated.h"

class ACharacter;
class UCapsuleComponent;
class UCharacterMovementComponent;
class USkeletalMeshComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams(
	FMovementModeChangedSignature, ACharacter*, Character, EMovementMode, PrevMovementMode, uint8, PreviousCustomMode);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam(FLandedSignature, const FHitResult&, Hit);

/** A pawn with an upright capsule as its body, which walks, jumps, crouches, falls, swims and flies. Its movement component does the moving. */
UCLASS(config=Game, BlueprintType, meta=(ShortTooltip="A character is a type of Pawn that includes the ability to walk around."))
class ENGINE_API ACharacter : public APawn
{
	GENERATED_BODY()

public:
	ACharacter(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	static FName MeshComponentName;
	static FName CapsuleComponentName;
	static FName CharacterMovementComponentName;

	USkeletalMeshComponent* GetMesh() const { return Mesh; }
	UCapsuleComponent* GetCapsuleComponent() const { return CapsuleComponent; }
	UCharacterMovementComponent* GetCharacterMovement() const { return CharacterMovement; }
	template<class T> T* GetCharacterMovement() const { return CastChecked<T>(CharacterMovement, ECastCheckedType::NullAllowed); }
	virtual UPawnMovementComponent* GetMovementComponent() const override;

	virtual float GetDefaultHalfHeight() const override;
	virtual FVector GetNavAgentLocation() const override;
	virtual void GetSimpleCollisionCylinder(float& CollisionRadius, float& CollisionHalfHeight) const override;

	virtual void PostInitializeComponents() override;
	virtual void PossessedBy(AController* NewController) override;
	virtual void UnPossessed() override;
	virtual void Restart() override;
	virtual void PawnClientRestart() override;
	virtual void TeleportSucceeded(bool bIsATest) override;

	// --- Jumping and landing ---

	/** Whether the character should jump in the next move. */
	UPROPERTY(BlueprintReadOnly, Category=Character)
	bool bPressedJump = false;

	/** Whether the last move applied the speed of a jump. */
	UPROPERTY(Transient, BlueprintReadOnly, Category=Character)
	bool bWasJumping = false;

	/** The seconds for which holding the key keeps up the speed of a jump. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Character)
	float JumpMaxHoldTime = 0.f;

	UPROPERTY(Transient, BlueprintReadOnly, Category=Character)
	float JumpKeyHoldTime = 0.f;

	/** The number of jumps between two landings. Falling off an edge counts as the first. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Character)
	int32 JumpMaxCount = 1;

	UPROPERTY(Transient, BlueprintReadOnly, Category=Character)
	int32 JumpCurrentCount = 0;

	UPROPERTY(BlueprintAssignable, Category=Character)
	FLandedSignature LandedDelegate;

	UFUNCTION(BlueprintCallable, Category=Character)
	virtual void Jump();
	UFUNCTION(BlueprintCallable, Category=Character)
	virtual void StopJumping();
	UFUNCTION(BlueprintCallable, Category=Character)
	bool CanJump() const { return CanJumpInternal(); }
	/** Called once for each jump, when the velocity has been set. A client calls it again when it replays the move. */
	UFUNCTION(BlueprintNativeEvent, Category=Character)
	void OnJumped();

	/** Jumps if bPressedJump is set and a jump is possible. The movement component calls this before each move, and ClearJumpInput after it. */
	virtual void CheckJumpInput(float DeltaTime);
	virtual void ClearJumpInput(float DeltaTime);
	virtual void ResetJumpState();

	/** Sets the velocity in the next move, and lets the character fall. Without its override flag, a part is added to the current velocity. */
	UFUNCTION(BlueprintCallable, Category=Character)
	virtual void LaunchCharacter(FVector LaunchVelocity, bool bXYOverride, bool bZOverride);
	/** Pushes the character away from a hit, with the impulse of the damage type. */
	virtual void ApplyDamageMomentum(float DamageTaken, const FDamageEvent& DamageEvent, APawn* PawnInstigator, AActor* DamageCauser);
	/** Called when the character starts to fall. */
	virtual void Falling() {}
	/** Called when a fall ends on walkable ground. The character is still falling then, and its velocity is that of the impact. */
	virtual void Landed(const FHitResult& Hit);
	virtual bool ShouldNotifyLanded(const FHitResult& Hit) { return !bClientUpdating; }
	/** Called when a move is blocked by something that the character cannot step onto. */
	virtual void MoveBlockedBy(const FHitResult& Impact) {}

	// --- Crouching ---

	UPROPERTY(BlueprintReadOnly, ReplicatedUsing=OnRep_IsCrouched, Category=Character)
	bool bIsCrouched = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Camera)
	float CrouchedEyeHeight = 32.f;

	/** Asks to crouch in the next move that allows it. */
	UFUNCTION(BlueprintCallable, Category=Character)
	virtual void Crouch(bool bClientSimulation = false);
	/** Asks to stand up in the next move that has room for it. */
	UFUNCTION(BlueprintCallable, Category=Character)
	virtual void UnCrouch(bool bClientSimulation = false);
	virtual bool CanCrouch() const;
	/** Called when the capsule has been resized. The arguments are the difference between the standing and the crouched half height. */
	virtual void OnStartCrouch(float HalfHeightAdjust, float ScaledHalfHeightAdjust);
	virtual void OnEndCrouch(float HalfHeightAdjust, float ScaledHalfHeightAdjust);
	virtual void RecalculateBaseEyeHeight() override;
	UFUNCTION()
	virtual void OnRep_IsCrouched();

	// --- Movement mode and base ---

	UPROPERTY(BlueprintAssignable, Category=Character)
	FMovementModeChangedSignature MovementModeChangedDelegate;

	virtual void OnMovementModeChanged(EMovementMode PrevMovementMode, uint8 PreviousCustomMode = 0);

	/** Returns the component that the character stands on and moves along with, or null. */
	virtual UPrimitiveComponent* GetMovementBase() const override;
	virtual void SetBase(UPrimitiveComponent* NewBase);
	/** Returns false: nobody stands on a character, unless a subclass allows it. */
	virtual bool CanBeBaseForCharacter(APawn* Pawn) const override { return false; }

	/** These end and start a cheat flight, on the machine of the controlling player. */
	UFUNCTION(Reliable, Client)
	void ClientCheatWalk();
	virtual void ClientCheatWalk_Implementation();
	UFUNCTION(Reliable, Client)
	void ClientCheatFly();
	virtual void ClientCheatFly_Implementation();

	// --- Network ---

	/** Whether the client is replaying its saved moves after a correction. */
	UPROPERTY(Transient)
	bool bClientUpdating = false;

	/** Carries the client's latest moves, oldest first, and its result of the last one. Moves are repeated in case a call was lost. */
	UFUNCTION(Unreliable, Server)
	void ServerMove(const TArray<FCharacterNetworkMoveData>& Moves, const FCharacterMoveResult& ClientResult);
	UFUNCTION(Unreliable, Client)
	void ClientAckGoodMove(double TimeStamp);
	UFUNCTION(Unreliable, Client)
	void ClientAdjustPosition(const FClientAdjustment& Adjustment);

	/** Returns the relative transform of the mesh without the offset that network smoothing adds. */
	const FVector& GetBaseTranslationOffset() const { return BaseTranslationOffset; }
	const FQuat& GetBaseRotationOffset() const { return BaseRotationOffset; }
	/** Sets that transform. Call this after placing the mesh at run time. */
	virtual void CacheInitialMeshOffset(FVector MeshRelativeLocation, FRotator MeshRelativeRotation);

	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;
	virtual void GatherCurrentMovement() override;
	virtual void PostNetReceiveVelocity(const FVector& NewVelocity) override;
	virtual void PostNetReceiveLocationAndRotation() override;

protected:
	UFUNCTION(BlueprintNativeEvent, Category=Character)
	bool CanJumpInternal() const;
	/** Applies the rules for jumping, except the one that forbids it while crouched. */
	bool JumpIsAllowedInternal() const;
	/** Called when the movement base has changed. */
	virtual void BaseChange() {}

private:
	UFUNCTION()
	void OnRep_ReplicatedMovementMode();
	UFUNCTION()
	void OnRep_ReplicatedBasedMovement();

	/** Places the mesh this far above the height that it has in the class. */
	void RaiseMesh(float Height);

	UPROPERTY(Category=Character, VisibleAnywhere, BlueprintReadOnly, meta=(AllowPrivateAccess="true"))
	TObjectPtr<USkeletalMeshComponent> Mesh;

	UPROPERTY(Category=Character, VisibleAnywhere, BlueprintReadOnly, meta=(AllowPrivateAccess="true"))
	TObjectPtr<UCharacterMovementComponent> CharacterMovement;

	UPROPERTY(Category=Character, VisibleAnywhere, BlueprintReadOnly, meta=(AllowPrivateAccess="true"))
	TObjectPtr<UCapsuleComponent> CapsuleComponent;

	/** The server's packed movement mode, for simulated proxies. */
	UPROPERTY(Transient, ReplicatedUsing=OnRep_ReplicatedMovementMode)
	uint8 ReplicatedMovementMode = 0;

	/** Takes precedence over the place of ReplicatedMovement, because no two machines see a moving base at the same place. */
	UPROPERTY(Transient, ReplicatedUsing=OnRep_ReplicatedBasedMovement)
	FBasedMovementInfo ReplicatedBasedMovement;

	TWeakObjectPtr<UPrimitiveComponent> MovementBase;
	FVector BaseTranslationOffset = FVector::ZeroVector;
	FQuat BaseRotationOffset = FQuat::Identity;
};
