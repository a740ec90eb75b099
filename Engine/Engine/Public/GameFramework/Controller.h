/*
 * Links a controller to the pawn it drives and holds the aim, state name and input blocks that
 * belong to the controller rather than to the pawn. Control changes enter through Possess and
 * UnPossess, which are final, so a subclass adds its own behaviour in OnPossess and OnUnPossess.
 * Pawn and PlayerState replicate, and their OnRep functions let a client react when a new value
 * arrives. View queries meet in GetPlayerViewPoint, while nested requests to ignore input are
 * counted separately for movement and looking.
 */
#pragma once

#include "GameFramework/Actor.h"
#include "UObject/WeakObjectPtr.h"
#include "Controller.generated.h"

class ACharacter;
class APawn;
class APlayerState;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_FiveParams(
	FInstigatedAnyDamageSignature, float, Damage, const UDamageType*, DamageType, AActor*, DamagedActor, AActor*, DamageCauser, AController*, InstigatedBy);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FOnPossessedPawnChanged, APawn*, OldPawn, APawn*, NewPawn);

/** Controls a pawn on behalf of a player or an AI. */
UCLASS(abstract, notplaceable, NotBlueprintable, HideCategories=(Collision, Rendering, Transformation))
class ENGINE_API AController : public AActor
{
	GENERATED_BODY()

public:
	AController(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(ReplicatedUsing=OnRep_PlayerState, BlueprintReadOnly, Category=Controller)
	TObjectPtr<APlayerState> PlayerState;

	/** The actor at which this controller's pawns are spawned. */
	TWeakObjectPtr<AActor> StartSpot;

	UPROPERTY(BlueprintReadOnly, Category=Controller)
	FName StateName;

	UPROPERTY(BlueprintAssignable)
	FInstigatedAnyDamageSignature OnInstigatedAnyDamage;

	UPROPERTY(BlueprintAssignable)
	FOnPossessedPawnChanged OnPossessedPawnChanged;

	/* Gives null both when there is no player state and when it is not a T, so callers cannot tell
	   the two apart. */
	template<class T> T* GetPlayerState() const { return Cast<T>(PlayerState); }
	APawn* GetPawn() const { return Pawn; }
	template<class T> T* GetPawn() const { return Cast<T>(Pawn); }
	/* Returns a stored pointer instead of casting Pawn, so code that changes Pawn has to keep
	   Character in step with it. */
	ACharacter* GetCharacter() const { return Character; }
	virtual void SetPawn(APawn* InPawn);
	void SetPawnFromRep(APawn* InPawn);

	/** Takes control of a pawn, removing it from its previous controller. Server only. */
	UFUNCTION(BlueprintCallable, Category=Pawn)
	virtual void Possess(APawn* InPawn) final;
	UFUNCTION(BlueprintCallable, Category=Pawn)
	virtual void UnPossess() final;
	virtual void PawnPendingDestroy(APawn* InPawn);
	virtual void InstigatedAnyDamage(float Damage, const UDamageType* DamageType, AActor* DamagedActor, AActor* DamageCauser) {}

	UFUNCTION(BlueprintCallable, Category=Pawn)
	virtual FRotator GetControlRotation() const;
	UFUNCTION(BlueprintCallable, Category=Pawn)
	virtual void SetControlRotation(const FRotator& NewRotation);
	virtual void SetInitialLocationAndRotation(const FVector& NewLocation, const FRotator& NewRotation);
	virtual FRotator GetDesiredRotation() const { return GetControlRotation(); }
	virtual void GetPlayerViewPoint(FVector& Location, FRotator& Rotation) const;
	/* Forwards to the virtual view point, so an override of GetPlayerViewPoint changes the result
	   of both functions. */
	virtual void GetActorEyesViewPoint(FVector& OutLocation, FRotator& OutRotation) const override { GetPlayerViewPoint(OutLocation, OutRotation); }
	virtual AActor* GetViewTarget() const;

	UFUNCTION(BlueprintCallable, Category="AI|Controller")
	bool IsPlayerController() const;
	UFUNCTION(BlueprintCallable, Category="AI|Controller")
	virtual bool IsLocalController() const;
	bool IsLocalPlayerController() const { return IsPlayerController() && IsLocalController(); }

	virtual void ChangeState(FName NewState);
	bool IsInState(FName InStateName) const { return StateName == InStateName; }
	FName GetStateName() const { return StateName; }
	virtual void FailedToSpawnPawn();
	virtual void StopMovement();

	virtual bool IsFollowingAPath() const { return false; }
	virtual void UpdateNavigationComponents() {}

	virtual bool IsMoveInputIgnored() const { return IgnoreMoveInput > 0; }
	/* Counts requests, so that several systems can block movement independently. Two calls with
	   true and one with false leave 1, and input stays ignored until the second false. The clamp
	   at 0 absorbs a surplus false, which would otherwise cancel the next true. */
	virtual void SetIgnoreMoveInput(bool bNewMoveInput) { IgnoreMoveInput = FMath::Max(IgnoreMoveInput + (bNewMoveInput ? 1 : -1), 0); }
	virtual void ResetIgnoreMoveInput() { IgnoreMoveInput = 0; }
	virtual bool IsLookInputIgnored() const { return IgnoreLookInput > 0; }
	virtual void SetIgnoreLookInput(bool bNewLookInput) { IgnoreLookInput = FMath::Max(IgnoreLookInput + (bNewLookInput ? 1 : -1), 0); }
	virtual void ResetIgnoreLookInput() { IgnoreLookInput = 0; }
	/* Drops all outstanding requests at once, however many callers made them. A caller that later
	   sends its matching false may then release a block that someone else has set since. */
	virtual void ResetIgnoreInputFlags()
	{
		ResetIgnoreMoveInput();
		ResetIgnoreLookInput();
	}

	virtual void InitPlayerState();
	virtual void CleanupPlayerState();

	virtual void PostInitializeComponents() override;
	virtual void Destroyed() override;
	virtual void Reset() override;
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

	UFUNCTION()
	virtual void OnRep_Pawn();
	UFUNCTION()
	virtual void OnRep_PlayerState();
	/* Called on the server, this runs on the client that owns the controller; the body goes in
	   ClientSetRotation_Implementation. */
	UFUNCTION(Reliable, Client)
	void ClientSetRotation(FRotator NewRotation, bool bResetCamera = false);
	UFUNCTION(BlueprintImplementableEvent, meta=(DisplayName="On Possess"))
	void ReceivePossess(APawn* PossessedPawn);
	UFUNCTION(BlueprintImplementableEvent, meta=(DisplayName="On UnPossess"))
	void ReceiveUnPossess(APawn* UnpossessedPawn);

protected:
	virtual void OnPossess(APawn* InPawn);
	virtual void OnUnPossess();
	virtual void BeginInactiveState() {}
	virtual void EndInactiveState() {}
	virtual void AttachToPawn(APawn* InPawn);
	virtual void DetachFromPawn();
	virtual void AddPawnTickDependency(APawn* NewPawn);
	virtual void RemovePawnTickDependency(APawn* InOldPawn);

	UPROPERTY()
	FRotator ControlRotation;

	UPROPERTY(EditAnywhere, AdvancedDisplay, Category=Controller)
	uint8 bAttachToPawn : 1;

	UPROPERTY()
	uint8 bIsPlayerController : 1;

	UPROPERTY(Transient)
	int32 IgnoreMoveInput = 0;

	UPROPERTY(Transient)
	int32 IgnoreLookInput = 0;

private:
	/* Private, so subclasses read it through GetPawn and change it through SetPawn. */
	UPROPERTY(ReplicatedUsing=OnRep_Pawn)
	TObjectPtr<APawn> Pawn;

	/* Not marked for replication, unlike Pawn, so a client has to derive it from the pawn it
	   receives. */
	UPROPERTY()
	TObjectPtr<ACharacter> Character;

	/* Weak, so it does not keep the pawn alive and reads as null once that pawn is destroyed. */
	TWeakObjectPtr<APawn> OldPawn;
};
