/*
 * Gives an actor the state it needs to be driven by a controller: who possesses it, where it looks
 * and which movement it was asked to make. Possession starts on the server, and clients learn of
 * it when Controller replicates and its notify runs. Movement input takes another path: calls add
 * to a pending vector, and the next move consumes it and leaves a copy for readers. The pending
 * input is not replicated, so each machine holds its own.
 */
#pragma once

#include "GameFramework/Actor.h"
#include "Pawn.generated.h"

class AAIController;
class AController;
class APhysicsVolume;
class APlayerController;
class APlayerState;
class UPawnMovementComponent;

/* Handlers of a dynamic delegate are bound by name, so a C++ handler must be a UFUNCTION with
   exactly these parameters. */
DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams(FPawnControllerChangedSignature, APawn*, Pawn, AController*, OldController, AController*, NewController);

/** An actor that a controller can possess, such as a character or a vehicle. */
UCLASS(config=Game, BlueprintType, Blueprintable, hideCategories=(Navigation), meta=(ShortTooltip="A Pawn is an actor that can be possessed and receive input from a controller."))
class ENGINE_API APawn : public AActor
{
	GENERATED_BODY()

public:
	APawn(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/* This switch and the next two choose separately which axes FaceRotation takes from the
	   control rotation. A character often follows yaw alone, so that looking up does not tilt its
	   body. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Pawn)
	uint8 bUseControllerRotationPitch : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Pawn)
	uint8 bUseControllerRotationYaw : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Pawn)
	uint8 bUseControllerRotationRoll : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Pawn)
	uint8 bCanAffectNavigationGeneration : 1;

	/* Not a property, so it is neither saved nor replicated; each machine keeps its own value. */
	uint8 bInputEnabled : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Camera)
	float BaseEyeHeight;

	UPROPERTY(EditAnywhere, Category=Pawn)
	EAutoPossessAI AutoPossessAI;

	UPROPERTY(EditAnywhere, Category=Pawn)
	TEnumAsByte<EAutoReceiveInput> AutoPossessPlayer;

	UPROPERTY(EditAnywhere, Category=Pawn)
	TSubclassOf<AController> AIControllerClass;

	/* One byte has 256 values, so a full circle spread over it has steps of 360 / 256, about 1.4
	   degrees. Expect that rounding when comparing it with an exact pitch. */
	UPROPERTY(Replicated)
	uint8 RemoteViewPitch;

	UPROPERTY(BlueprintReadOnly, Transient, Category=Pawn)
	TObjectPtr<AController> LastHitBy;

	UPROPERTY(BlueprintAssignable, Category=Pawn)
	FPawnControllerChangedSignature ReceiveControllerChangedDelegate;

	UFUNCTION(BlueprintCallable, Category=Pawn)
	AController* GetController() const { return Controller; }
	/* Returns null both without a controller and with one of another class. The caller must
	   include the full definition of T. */
	template<class T> T* GetController() const { return Cast<T>(Controller); }
	UFUNCTION(BlueprintCallable, Category=Pawn)
	virtual bool IsPlayerControlled() const;
	UFUNCTION(BlueprintCallable, Category=Pawn)
	virtual bool IsLocallyControlled() const;
	/* True for AI and players alike. On a client it is false for another player's pawn, because
	   that player's controller does not exist there. */
	bool IsPawnControlled() const { return Controller != nullptr; }

	APlayerState* GetPlayerState() const { return PlayerState; }
	template<class T> T* GetPlayerState() const { return Cast<T>(PlayerState); }
	void SetPlayerState(APlayerState* NewPlayerState);

	virtual void PossessedBy(AController* NewController);
	virtual void UnPossessed();
	virtual void NotifyControllerChanged();
	virtual void SpawnDefaultController();
	void DetachFromControllerPendingDestroy();
	/** Called after the pawn was possessed, on the server and on the owning client. */
	virtual void Restart();
	void DispatchRestart(bool bCallClientRestart);
	virtual void PawnClientRestart();
	virtual void SetPlayerDefaults() {}
	virtual void FaceRotation(FRotator NewControlRotation, float DeltaTime = 0.f);

	virtual FRotator GetControlRotation() const;
	virtual FRotator GetViewRotation() const;
	virtual FVector GetPawnViewLocation() const;
	virtual FRotator GetBaseAimRotation() const;
	virtual void SetRemoteViewPitch(float NewRemoteViewPitch);
	virtual void RecalculateBaseEyeHeight();
	virtual void GetActorEyesViewPoint(FVector& OutLocation, FRotator& OutRotation) const override;
	/* Lowers only Z, along the world axis whatever the actor's rotation. With the actor at Z 100
	   and an eye height of 64, the result is Z 36, so changing BaseEyeHeight also moves the point
	   that navigation uses. */
	virtual FVector GetNavAgentLocation() const { return GetActorLocation() - FVector(0.0, 0.0, BaseEyeHeight); }
	virtual float GetDefaultHalfHeight() const;
	virtual FVector GetVelocity() const override;
	/** Adds the text of the controller. */
	virtual void DisplayDebug(UCanvas* Canvas, const FDebugDisplayInfo& DebugDisplay, float& YL, float& YPos) override;
	virtual bool ShouldTakeDamage(float Damage, const FDamageEvent& DamageEvent, AController* EventInstigator, AActor* DamageCauser) const;
	virtual float TakeDamage(float Damage, const FDamageEvent& DamageEvent, AController* EventInstigator, AActor* DamageCauser) override;
	virtual void TeleportSucceeded(bool bIsATest) override;

	virtual UPawnMovementComponent* GetMovementComponent() const;
	virtual UPrimitiveComponent* GetMovementBase() const { return nullptr; }
	/* Calls add up until the input is consumed: (1,0,0) and (0,1,0), both at scale 1, leave
	   (1,1,0) pending. */
	UFUNCTION(BlueprintCallable, Category="Pawn|Input")
	virtual void AddMovementInput(FVector WorldDirection, float ScaleValue = 1.f, bool bForce = false);
	virtual bool IsMoveInputIgnored() const;
	FVector GetLastMovementInputVector() const { return LastControlInputVector; }
	/* Taking the input clears it, so a second call before new input gets zero. Code that only
	   observes should use GetLastMovementInputVector. */
	virtual FVector ConsumeMovementInputVector();
	virtual void AddControllerPitchInput(float Val);
	virtual void AddControllerYawInput(float Val);
	virtual void SetupPlayerInputComponent(UInputComponent* PlayerInputComponent) {}
	virtual UInputComponent* CreatePlayerInputComponent();
	virtual void DestroyPlayerInputComponent();
	/** These two switch the pawn's input component, and accept only the pawn's own controller or null. */
	virtual void EnableInput(APlayerController* PlayerController) override;
	virtual void DisableInput(APlayerController* PlayerController) override;
	bool InputEnabled() const { return bInputEnabled; }

	virtual UPlayer* GetNetOwningPlayer() override;
	virtual UNetConnection* GetNetConnection() const override;
	virtual bool IsNetRelevantFor(const AActor* RealViewer, const AActor* ViewTarget, const FVector& SrcLocation) const override;
	virtual void PostNetReceiveLocationAndRotation() override;
	/* Drops the received velocity; a subclass that wants it must override this. */
	virtual void PostNetReceiveVelocity(const FVector& NewVelocity) override {}

	virtual void PreInitializeComponents() override;
	virtual void PostInitializeComponents() override;
	virtual void PostRegisterAllComponents() override;
	virtual void Destroyed() override;
	virtual void Reset() override;
	virtual void BecomeViewTarget(APlayerController* PC) override;
	/* RemoteViewPitch, Controller and PlayerState must be registered here, since their specifiers
	   alone do not make them replicate. */
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

	UFUNCTION()
	virtual void OnRep_Controller();
	UFUNCTION()
	virtual void OnRep_PlayerState();
	UFUNCTION(BlueprintImplementableEvent, meta=(DisplayName="Possessed"))
	void ReceivePossessed(AController* NewController);
	UFUNCTION(BlueprintImplementableEvent, meta=(DisplayName="UnPossessed"))
	void ReceiveUnpossessed(AController* OldController);
	UFUNCTION(BlueprintImplementableEvent, meta=(DisplayName="Controller Changed"))
	void ReceiveControllerChanged(AController* OldController, AController* NewController);
	UFUNCTION(BlueprintImplementableEvent, meta=(DisplayName="Restarted"))
	void ReceiveRestarted();

	/* The notify runs only where the value arrives by replication. Server code that sets this
	   pointer must trigger the follow-up work itself. */
	UPROPERTY(ReplicatedUsing=OnRep_Controller)
	TObjectPtr<AController> Controller;

	/* Kept apart because replication has already overwritten Controller when its notify runs,
	   while the change events need the old controller too. */
	UPROPERTY(Transient)
	TObjectPtr<AController> PreviousController;

protected:
	/* Handle null for both parameters: a pawn can gain its first player state or lose its last. */
	virtual void OnPlayerStateChanged(APlayerState* NewPlayerState, APlayerState* OldPlayerState) {}
	virtual void EndPlay(const EEndPlayReason::Type EndPlayReason) override;

	UPROPERTY(Transient)
	FVector ControlInputVector;

	UPROPERTY(Transient)
	FVector LastControlInputVector;

private:
	/* Change it through SetPlayerState, so that the change can be announced. AllowPrivateAccess is
	   what lets Blueprints read a private property. */
	UPROPERTY(ReplicatedUsing=OnRep_PlayerState, BlueprintReadOnly, Category=Pawn, meta=(AllowPrivateAccess="true"))
	TObjectPtr<APlayerState> PlayerState;

	/** The player state that OnPlayerStateChanged has announced last. Replication overwrites PlayerState before its notify runs. */
	TWeakObjectPtr<UObject> AnnouncedPlayerState;
};
