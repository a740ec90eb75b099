#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineBaseTypes.h"
#include "Engine/EngineTypes.h"
#include "Templates/Casts.h"
#include "UObject/CoreNetTypes.h"
#include "UObject/Interface.h"
#include "UObject/Object.h"
#include "UObject/ScriptDelegates.h"
#include "Actor.generated.h"

class AActor;
class AController;
class APawn;
class APlayerController;
class FDebugDisplayInfo;
class FTimerManager;
class UActorChannel;
class UActorComponent;
class UCanvas;
class UChildActorComponent;
class UGameInstance;
class UInputComponent;
class ULevel;
class UNetConnection;
class UNetDriver;
class UPrimitiveComponent;
class USceneComponent;
class UWorld;
struct FHitResult;
struct FMinimalViewInfo;
struct FNetViewer;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_FiveParams(
	FTakeAnyDamageSignature, AActor*, DamagedActor, float, Damage, const UDamageType*, DamageType, AController*, InstigatedBy, AActor*, DamageCauser);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_NineParams(FTakePointDamageSignature, AActor*, DamagedActor, float, Damage, AController*, InstigatedBy, FVector, HitLocation,
	UPrimitiveComponent*, FHitComponent, FName, BoneName, FVector, ShotFromDirection, const UDamageType*, DamageType, AActor*, DamageCauser);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_SevenParams(FTakeRadialDamageSignature, AActor*, DamagedActor, float, Damage, const UDamageType*, DamageType, FVector,
	Origin, const FHitResult&, HitInfo, AController*, InstigatedBy, AActor*, DamageCauser);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FActorBeginOverlapSignature, AActor*, OverlappedActor, AActor*, OtherActor);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FActorEndOverlapSignature, AActor*, OverlappedActor, AActor*, OtherActor);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_FourParams(FActorHitSignature, AActor*, SelfActor, AActor*, OtherActor, FVector, NormalImpulse, const FHitResult&, Hit);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam(FActorDestroyedSignature, AActor*, DestroyedActor);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FActorEndPlaySignature, AActor*, Actor, EEndPlayReason::Type, EndPlayReason);

/** A subobject that replicates with its actor although it is not a component. */
struct FReplicatedSubObject
{
	TWeakObjectPtr<UObject> Object;
	TEnumAsByte<ELifetimeCondition> Condition;
};

/** How far an actor has progressed through BeginPlay. */
enum class EActorBeginPlayState : uint8
{
	HasNotBegunPlay,
	BeginningPlay,
	HasBegunPlay,
};

/**
 * The base class of everything that can be placed or spawned in a level.
 *
 * The lifecycle of a spawned actor is: constructor, PostActorCreated, OnConstruction, PreInitializeComponents, InitializeComponent of each component,
 * PostInitializeComponents, BeginPlay, ticks, EndPlay. An actor that is loaded with its level gets PostLoad instead of PostActorCreated. In a world
 * that has not initialised its actors yet, the steps from PreInitializeComponents on wait until it does.
 */
UCLASS(BlueprintType, Blueprintable, config=Engine, meta=(ShortTooltip="An Actor is an object that can be placed or spawned in the world."))
class ENGINE_API AActor : public UObject
{
	GENERATED_BODY()

public:
	AActor(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditDefaultsOnly, Category=Tick)
	FActorTickFunction PrimaryActorTick;

	// --- Network settings: how the server replicates this actor ---

	/** Whether the actor replicates only once, when it is spawned, and gets no updates afterwards. */
	UPROPERTY()
	uint8 bNetTemporary : 1;

	UPROPERTY()
	uint8 bNetStartup : 1;

	UPROPERTY(Category=Replication, EditDefaultsOnly, BlueprintReadOnly)
	uint8 bOnlyRelevantToOwner : 1;

	UPROPERTY(Category=Replication, EditDefaultsOnly, BlueprintReadWrite)
	uint8 bAlwaysRelevant : 1;

	UPROPERTY(ReplicatedUsing=OnRep_ReplicateMovement, Category=Replication, EditDefaultsOnly)
	uint8 bReplicateMovement : 1;

	UPROPERTY(Category=Replication, EditDefaultsOnly, BlueprintReadOnly)
	uint8 bCallPreReplication : 1;

	UPROPERTY(Category=Replication, EditDefaultsOnly, BlueprintReadOnly)
	uint8 bNetLoadOnClient : 1;

	UPROPERTY(Category=Replication, EditDefaultsOnly, BlueprintReadOnly)
	uint8 bNetUseOwnerRelevancy : 1;

	UPROPERTY(EditDefaultsOnly, Category=Replication, AdvancedDisplay)
	uint8 bReplicateUsingRegisteredSubObjectList : 1;

	/** Whether replication has stopped and the clients' copies live on by themselves. */
	UPROPERTY(ReplicatedUsing=OnRep_TearOff, BlueprintReadOnly, Category=Replication)
	uint8 bTearOff : 1;

	UPROPERTY(Transient)
	uint8 bForceNetAddressable : 1;

	UPROPERTY(EditAnywhere, Category=Replication, AdvancedDisplay)
	uint8 bRelevantForNetworkReplays : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Replication)
	TEnumAsByte<ENetDormancy> NetDormancy;

	UPROPERTY(Transient)
	FName NetDriverName;

	UPROPERTY(BlueprintReadOnly, EditDefaultsOnly, Category=Replication)
	float NetCullDistanceSquared;

	UPROPERTY(Transient)
	int32 NetTag;

	/** The maximum number of times per second that the actor is considered for replication. */
	UPROPERTY(Category=Replication, EditDefaultsOnly, BlueprintReadWrite)
	float NetUpdateFrequency;

	UPROPERTY(Category=Replication, EditDefaultsOnly, BlueprintReadWrite)
	float MinNetUpdateFrequency;

	UPROPERTY(Category=Replication, EditDefaultsOnly, BlueprintReadWrite)
	float NetPriority;

	// --- Play ---

	UPROPERTY(EditAnywhere, ReplicatedUsing=OnRep_Hidden, Category=Rendering, BlueprintReadOnly)
	uint8 bHidden : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Replicated, Category=Actor)
	uint8 bCanBeDamaged : 1;

	UPROPERTY(EditAnywhere, Category=Input)
	uint8 bBlockInput : 1;

	UPROPERTY(EditAnywhere, Category=Collision, BlueprintReadOnly)
	uint8 bCollideWhenPlacing : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Collision)
	uint8 bGenerateOverlapEventsDuringLevelStreaming : 1;

	UPROPERTY(EditDefaultsOnly, Category=Actor)
	uint8 bFindCameraComponentWhenViewTarget : 1;

	UPROPERTY(EditDefaultsOnly, Category=Actor)
	uint8 bAllowReceiveTickEventOnDedicatedServer : 1;

	UPROPERTY(BlueprintReadWrite, Category=Actor)
	uint8 bAutoDestroyWhenFinished : 1;

	/**
	 * If set, FinishSpawning initialises the actor but does not begin its play; DeferredBeginPlay does that later. Set it between the deferred spawn
	 * and FinishSpawning.
	 */
	UPROPERTY(Transient)
	uint8 bDeferBeginPlay : 1;

	/** The factor by which time is scaled for the actor and its components. */
	UPROPERTY(BlueprintReadWrite, AdvancedDisplay, Category=Actor)
	float CustomTimeDilation;

	/** The seconds after which the actor is destroyed; 0 for never. */
	UPROPERTY(EditDefaultsOnly, BlueprintReadOnly, Category=Actor)
	float InitialLifeSpan;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, AdvancedDisplay, Category=Actor)
	TArray<FName> Tags;

	UPROPERTY()
	TArray<FName> Layers;

	UPROPERTY(EditAnywhere, Category=Collision)
	ESpawnActorCollisionHandlingMethod SpawnCollisionHandlingMethod;

	/** The actors that this one owns, in no particular order. */
	UPROPERTY(Transient)
	TArray<TObjectPtr<AActor>> Children;

	UPROPERTY(Transient)
	TObjectPtr<UInputComponent> InputComponent;

	UPROPERTY(EditAnywhere, Category=Input)
	TEnumAsByte<EAutoReceiveInput> AutoReceiveInput;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Input)
	int32 InputPriority;

	// --- Events ---

	UPROPERTY(BlueprintAssignable, Category="Game|Damage")
	FTakeAnyDamageSignature OnTakeAnyDamage;

	UPROPERTY(BlueprintAssignable, Category="Game|Damage")
	FTakePointDamageSignature OnTakePointDamage;

	UPROPERTY(BlueprintAssignable, Category="Game|Damage")
	FTakeRadialDamageSignature OnTakeRadialDamage;

	UPROPERTY(BlueprintAssignable, Category=Collision)
	FActorBeginOverlapSignature OnActorBeginOverlap;

	UPROPERTY(BlueprintAssignable, Category=Collision)
	FActorEndOverlapSignature OnActorEndOverlap;

	UPROPERTY(BlueprintAssignable, Category=Collision)
	FActorHitSignature OnActorHit;

	/** Broadcast only when the actor is explicitly destroyed with Destroy. */
	UPROPERTY(BlueprintAssignable, Category=Game)
	FActorDestroyedSignature OnDestroyed;

	/** Broadcast when the actor ends play, for any reason. */
	UPROPERTY(BlueprintAssignable, Category=Game)
	FActorEndPlaySignature OnEndPlay;

	// --- Lifecycle ---

	/**
	 * Ends the actor's play and marks it as garbage; its memory stays valid until a later collection. A client can destroy only actors that it has
	 * authority over, unless bNetForce is set.
	 */
	bool Destroy(bool bNetForce = false, bool bShouldModifyLevel = true);
	UFUNCTION(BlueprintCallable, Category=Actor, meta=(DisplayName="Destroy Actor"))
	virtual void K2_DestroyActor();
	UFUNCTION(BlueprintCallable, Category=Actor)
	bool IsActorBeingDestroyed() const { return bActorIsBeingDestroyed; }
	bool IsPendingKillPending() const;
	bool IsActorInitialized() const { return bActorInitialized; }
	bool IsActorBeginningPlay() const { return ActorHasBegunPlay == EActorBeginPlayState::BeginningPlay; }
	bool HasActorBegunPlay() const { return ActorHasBegunPlay == EActorBeginPlayState::HasBegunPlay; }
	/** Returns the seconds of game time since the actor was created. */
	UFUNCTION(BlueprintCallable, Category=Actor)
	float GetGameTimeSinceCreation() const;

	/** Completes a deferred spawn. bIsDefaultTransform says that Transform is the one that the spawn began with. */
	void FinishSpawning(const FTransform& Transform, bool bIsDefaultTransform = false);
	bool IsFinishedSpawning() const { return bHasFinishedSpawning; }
	/** Begins play for an actor whose BeginPlay was held back by bDeferBeginPlay. */
	void DeferredBeginPlay();
	/** Calls BeginPlay once, if the actor is ready for it. The world calls this. */
	void DispatchBeginPlay(bool bFromLevelStreaming = false);
	void RouteEndPlay(const EEndPlayReason::Type EndPlayReason);

	/** Destroys the actor after this many seconds. A later call replaces an earlier one, and 0 cancels it. */
	UFUNCTION(BlueprintCallable, Category=Actor)
	virtual void SetLifeSpan(float InLifespan);
	UFUNCTION(BlueprintCallable, Category=Actor)
	virtual float GetLifeSpan() const;
	virtual void LifeSpanExpired();

	virtual void Tick(float DeltaSeconds);
	virtual void TickActor(float DeltaTime, enum ELevelTick TickType, FActorTickFunction& ThisTickFunction);
	virtual bool ShouldTickIfViewportsOnly() const { return false; }

	/** Called right after the constructor of a spawned actor. */
	virtual void PostActorCreated() {}
	virtual void OnConstruction(const FTransform& Transform) {}
	virtual void PreRegisterAllComponents() {}
	virtual void PostRegisterAllComponents() {}
	virtual void PostUnregisterAllComponents() {}
	virtual void PreInitializeComponents();
	virtual void PostInitializeComponents();
	virtual void Destroyed();
	virtual void Reset();
	virtual void FellOutOfWorld(const UDamageType& DmgType);

	UFUNCTION(BlueprintImplementableEvent, Category=Actor, meta=(DisplayName="BeginPlay"))
	void ReceiveBeginPlay();
	UFUNCTION(BlueprintImplementableEvent, Category=Actor, meta=(DisplayName="End Play"))
	void ReceiveEndPlay(EEndPlayReason::Type EndPlayReason);
	UFUNCTION(BlueprintImplementableEvent, Category=Actor, meta=(DisplayName="Tick"))
	void ReceiveTick(float DeltaSeconds);
	UFUNCTION(BlueprintImplementableEvent, Category=Actor, meta=(DisplayName="Destroyed"))
	void ReceiveDestroyed();
	UFUNCTION(BlueprintImplementableEvent, Category=Actor, meta=(DisplayName="Construction Script"))
	void UserConstructionScript();

	// --- World and owner ---

	virtual UWorld* GetWorld() const override final;
	UGameInstance* GetGameInstance() const;
	template<class T> T* GetGameInstance() const { return Cast<T>(GetGameInstance()); }
	FTimerManager& GetWorldTimerManager() const;
	class AWorldSettings* GetWorldSettings() const;
	UFUNCTION(BlueprintCallable, Category=Actor)
	ULevel* GetLevel() const;
	bool IsInPersistentLevel(bool bIncludeLevelStreamingPersistent = false) const;

	UFUNCTION(BlueprintCallable, Category=Actor)
	virtual void SetOwner(AActor* NewOwner);
	UFUNCTION(BlueprintCallable, Category=Actor)
	AActor* GetOwner() const { return Owner; }
	template<class T> T* GetOwner() const { return Cast<T>(Owner); }
	bool HasLocalNetOwner() const;
	bool IsOwnedBy(const AActor* TestOwner) const;

	UFUNCTION(BlueprintCallable, Category=Game)
	APawn* GetInstigator() const { return Instigator; }
	template<class T> T* GetInstigator() const { return Cast<T>(Instigator); }
	UFUNCTION(BlueprintCallable, Category=Game)
	AController* GetInstigatorController() const;
	template<class T> T* GetInstigatorController() const { return Cast<T>(GetInstigatorController()); }
	void SetInstigator(APawn* InInstigator) { Instigator = InInstigator; }

	UFUNCTION(BlueprintCallable, Category=Actor)
	bool ActorHasTag(FName Tag) const { return !Tag.IsNone() && Tags.Contains(Tag); }

	// --- Transform ---

	UFUNCTION(BlueprintCallable, Category=Transformation)
	USceneComponent* K2_GetRootComponent() const { return RootComponent; }
	USceneComponent* GetRootComponent() const { return RootComponent; }
	virtual USceneComponent* GetDefaultAttachComponent() const { return RootComponent; }
	bool SetRootComponent(USceneComponent* NewRootComponent);

	/** Returns the root component's world transform or, without a root component, the transform that the actor was spawned with. */
	const FTransform& GetTransform() const { return ActorToWorld(); }
	const FTransform& ActorToWorld() const;
	const FTransform& GetActorTransform() const { return ActorToWorld(); }
	FVector GetActorLocation() const { return ActorToWorld().GetLocation(); }
	FRotator GetActorRotation() const { return ActorToWorld().Rotator(); }
	FQuat GetActorQuat() const { return ActorToWorld().GetRotation(); }
	FVector GetActorScale3D() const { return ActorToWorld().GetScale3D(); }
	FVector GetActorForwardVector() const { return ActorToWorld().GetUnitAxis(EAxis::X); }
	FVector GetActorRightVector() const { return ActorToWorld().GetUnitAxis(EAxis::Y); }
	FVector GetActorUpVector() const { return ActorToWorld().GetUnitAxis(EAxis::Z); }
	virtual FVector GetVelocity() const;

	/** Writes debug text about the actor onto the canvas, and moves YPos below it. YL is the height of a line. */
	virtual void DisplayDebug(UCanvas* Canvas, const FDebugDisplayInfo& DebugDisplay, float& YL, float& YPos);

	bool SetActorLocation(
		const FVector& NewLocation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	bool SetActorRotation(FRotator NewRotation, ETeleportType Teleport = ETeleportType::None);
	bool SetActorRotation(const FQuat& NewRotation, ETeleportType Teleport = ETeleportType::None);
	bool SetActorLocationAndRotation(
		FVector NewLocation, FRotator NewRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	bool SetActorLocationAndRotation(FVector NewLocation, const FQuat& NewRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr,
		ETeleportType Teleport = ETeleportType::None);
	bool SetActorTransform(
		const FTransform& NewTransform, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void SetActorScale3D(FVector NewScale3D);
	void SetActorRelativeLocation(
		FVector NewRelativeLocation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void SetActorRelativeRotation(
		FRotator NewRelativeRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void SetActorRelativeRotation(
		const FQuat& NewRelativeRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void AddActorWorldOffset(FVector DeltaLocation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void AddActorLocalRotation(
		FRotator DeltaRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	void AddActorLocalRotation(
		const FQuat& DeltaRotation, bool bSweep = false, FHitResult* OutSweepHitResult = nullptr, ETeleportType Teleport = ETeleportType::None);
	/** Teleports the actor to the destination or to a free location near it. Returns false, without moving it, if there is none. */
	virtual bool TeleportTo(const FVector& DestLocation, const FRotator& DestRotation, bool bIsATest = false, bool bNoCheck = false);
	virtual void TeleportSucceeded(bool bIsATest) {}

	float GetDistanceTo(const AActor* OtherActor) const;
	float GetSquaredDistanceTo(const AActor* OtherActor) const;

	/** Returns the bounds of the colliding components or, with bNonColliding, of all components. */
	virtual FBox GetComponentsBoundingBox(bool bNonColliding = false, bool bIncludeFromChildActors = false) const;
	virtual FBox CalculateComponentsBoundingBoxInLocalSpace(bool bNonColliding = false, bool bIncludeFromChildActors = false) const;
	/** Returns whether the actor counts towards the bounds of its level. */
	virtual bool IsLevelBoundsRelevant() const { return true; }
	virtual void GetActorBounds(bool bOnlyCollidingComponents, FVector& Origin, FVector& BoxExtent, bool bIncludeFromChildActors = false) const;
	virtual void GetSimpleCollisionCylinder(float& CollisionRadius, float& CollisionHalfHeight) const;
	float GetSimpleCollisionRadius() const;
	float GetSimpleCollisionHalfHeight() const;
	FVector GetSimpleCollisionCylinderExtent() const;

	virtual void GetActorEyesViewPoint(FVector& OutLocation, FRotator& OutRotation) const;
	virtual FVector GetTargetLocation(AActor* RequestedBy = nullptr) const;
	/** Returns the view of the actor's first active camera component or, without one, that of its eyes. */
	virtual void CalcCamera(float DeltaTime, FMinimalViewInfo& OutResult);
	virtual bool HasActiveCameraComponent(bool bForceFindCamera = false) const;
	virtual void BecomeViewTarget(APlayerController* PC);
	virtual void EndViewTarget(APlayerController* PC);

	// --- Attachment ---

	bool AttachToActor(AActor* ParentActor, const FAttachmentTransformRules& AttachmentRules, FName SocketName = NAME_None);
	bool AttachToComponent(USceneComponent* Parent, const FAttachmentTransformRules& AttachmentRules, FName SocketName = NAME_None);
	void DetachFromActor(const FDetachmentTransformRules& DetachmentRules);
	AActor* GetAttachParentActor() const;
	FName GetAttachParentSocketName() const;
	void GetAttachedActors(TArray<AActor*>& OutActors, bool bResetArray = true, bool bRecursivelyIncludeAttachedActors = false) const;
	bool IsAttachedTo(const AActor* Other) const;

	// --- Components, in the order of their creation ---

	UActorComponent* FindComponentByClass(const TSubclassOf<UActorComponent> ComponentClass) const;
	template<class T> T* FindComponentByClass() const { return static_cast<T*>(FindComponentByClass(T::StaticClass())); }
	TArray<UActorComponent*> GetComponentsByTag(TSubclassOf<UActorComponent> ComponentClass, FName Tag) const;

	template<class ComponentType, class AllocatorType>
	void GetComponents(TArray<ComponentType, AllocatorType>& OutComponents, bool bIncludeFromChildActors = false) const
	{
		OutComponents.Reset();
		ForEachComponent<std::remove_pointer_t<ComponentType>>(bIncludeFromChildActors, [&OutComponents](auto* Component) { OutComponents.Add(Component); });
	}
	template<class AllocatorType>
	void GetComponents(
		TSubclassOf<UActorComponent> ComponentClass, TArray<UActorComponent*, AllocatorType>& OutComponents, bool bIncludeFromChildActors = false) const
	{
		OutComponents.Reset();
		ForEachComponent<UActorComponent>(bIncludeFromChildActors,
			[&OutComponents, &ComponentClass](UActorComponent* Component)
			{
				if (AsObject(Component)->IsA(ComponentClass))
				{
					OutComponents.Add(Component);
				}
			});
	}
	template<class ComponentType, class Func> void ForEachComponent(bool bIncludeFromChildActors, Func InFunc) const
	{
		for (UActorComponent* Component : GetOwnedComponentsIncludingChildActors(bIncludeFromChildActors))
		{
			if constexpr (std::is_same_v<ComponentType, UActorComponent>)
			{
				InFunc(Component);
			}
			else if (ComponentType* Typed = Cast<ComponentType>(AsObject(Component)))
			{
				InFunc(Typed);
			}
		}
	}
	template<class Func> void ForEachComponent(bool bIncludeFromChildActors, Func InFunc) const
	{
		ForEachComponent<UActorComponent>(bIncludeFromChildActors, InFunc);
	}
	const TArray<TObjectPtr<UActorComponent>>& GetComponents() const { return OwnedComponents; }

	void AddOwnedComponent(UActorComponent* Component);
	void RemoveOwnedComponent(UActorComponent* Component);
	virtual void RegisterAllComponents();
	virtual void UnregisterAllComponents(bool bForReregister = false);
	void ReregisterAllComponents();
	bool HasValidRootComponent() const;
	void InitializeComponents();
	void UninitializeComponents();
	void MarkComponentsRenderStateDirty();

	// --- Ticking ---

	UFUNCTION(BlueprintCallable, Category="Actor|Tick")
	virtual void SetActorTickEnabled(bool bEnabled);
	UFUNCTION(BlueprintCallable, Category="Actor|Tick")
	bool IsActorTickEnabled() const;
	UFUNCTION(BlueprintCallable, Category="Actor|Tick")
	void SetActorTickInterval(float TickInterval);
	UFUNCTION(BlueprintCallable, Category="Actor|Tick")
	float GetActorTickInterval() const;
	void SetTickableWhenPaused(bool bTickableWhenPaused) { PrimaryActorTick.bTickEvenWhenPaused = bTickableWhenPaused; }
	void RegisterAllActorTickFunctions(bool bRegister, bool bDoComponents);
	void AddTickPrerequisiteActor(AActor* PrerequisiteActor);
	void AddTickPrerequisiteComponent(UActorComponent* PrerequisiteComponent);
	void RemoveTickPrerequisiteActor(AActor* PrerequisiteActor);

	// --- Visibility and collision ---

	UFUNCTION(BlueprintCallable, Category=Rendering)
	virtual void SetActorHiddenInGame(bool bNewHidden);
	bool IsHidden() const { return bHidden; }
	void SetHidden(bool bInHidden) { bHidden = bInHidden; }
	UFUNCTION(BlueprintCallable, Category=Collision)
	void SetActorEnableCollision(bool bNewActorEnableCollision);
	UFUNCTION(BlueprintCallable, Category=Collision)
	bool GetActorEnableCollision() const { return bActorEnableCollision; }
	/** Returns the latest world time at which one of the actor's components was rendered; -1000 if none ever was. */
	virtual float GetLastRenderTime() const;
	bool WasRecentlyRendered(float Tolerance = 0.2f) const;

	/** Returns whether the pawn may stand on those components of this actor that leave the choice to their owner (ECB_Owner). */
	virtual bool CanBeBaseForCharacter(APawn* Pawn) const { return true; }

	void UpdateOverlaps(bool bDoNotifies = true);
	void GetOverlappingActors(TArray<AActor*>& OverlappingActors, TSubclassOf<AActor> ClassFilter = nullptr) const;
	void GetOverlappingActors(TSet<AActor*>& OverlappingActors, TSubclassOf<AActor> ClassFilter = nullptr) const;
	bool IsOverlappingActor(const AActor* Other) const;
	virtual void NotifyActorBeginOverlap(AActor* OtherActor);
	virtual void NotifyActorEndOverlap(AActor* OtherActor);
	virtual void NotifyHit(UPrimitiveComponent* MyComp, AActor* Other, UPrimitiveComponent* OtherComp, bool bSelfMoved, FVector HitLocation, FVector HitNormal,
		FVector NormalImpulse, const FHitResult& Hit);
	void DispatchBlockingHit(UPrimitiveComponent* MyComp, UPrimitiveComponent* OtherComp, bool bSelfMoved, const FHitResult& Hit);
	UFUNCTION(BlueprintImplementableEvent, Category=Collision)
	void ReceiveActorBeginOverlap(AActor* OtherActor);
	UFUNCTION(BlueprintImplementableEvent, Category=Collision)
	void ReceiveActorEndOverlap(AActor* OtherActor);
	UFUNCTION(BlueprintImplementableEvent, Category=Collision)
	void ReceiveHit(UPrimitiveComponent* MyComp, AActor* Other, UPrimitiveComponent* OtherComp, bool bSelfMoved, FVector HitLocation, FVector HitNormal,
		FVector NormalImpulse, const FHitResult& Hit);

	// --- Damage ---

	/** Applies damage to the actor and returns the amount that was actually taken. */
	virtual float TakeDamage(float DamageAmount, const FDamageEvent& DamageEvent, AController* EventInstigator, AActor* DamageCauser);
	bool CanBeDamaged() const { return bCanBeDamaged; }
	void SetCanBeDamaged(bool bInCanBeDamaged);
	UFUNCTION(BlueprintImplementableEvent, Category="Game|Damage")
	void ReceiveAnyDamage(float Damage, const UDamageType* DamageType, AController* InstigatedBy, AActor* DamageCauser);

	// --- Input ---

	virtual void EnableInput(APlayerController* PlayerController);
	virtual void DisableInput(APlayerController* PlayerController);
	bool InputEnabled() const { return InputComponent != nullptr; }

	// --- Replication, implemented in ActorReplication.cpp ---

	ENetRole GetLocalRole() const { return Role; }
	ENetRole GetRemoteRole() const { return RemoteRole; }
	void SetRole(ENetRole InRole) { Role = InRole; }
	UFUNCTION(BlueprintCallable, Category=Replication)
	bool HasAuthority() const { return Role == ROLE_Authority; }
	ENetMode GetNetMode() const;
	bool IsNetMode(ENetMode Mode) const { return GetNetMode() == Mode; }
	UNetDriver* GetNetDriver() const;

	bool GetIsReplicated() const { return bReplicates; }
	UFUNCTION(BlueprintCallable, Category=Replication)
	void SetReplicates(bool bInReplicates);
	void SetAutonomousProxy(bool bInAutonomousProxy, bool bAllowForcePropertyCompare = true);
	void CopyRemoteRoleFrom(const AActor* CopyFromActor);
	void ExchangeNetRoles(bool bRemoteOwner);
	void SwapRoles();
	bool IsReplicatingMovement() const { return bReplicateMovement; }
	UFUNCTION(BlueprintCallable, Category=Replication)
	virtual void SetReplicateMovement(bool bInReplicateMovement);
	UFUNCTION(BlueprintCallable, Category=Replication)
	virtual void TearOff();
	virtual void TornOff() {}
	bool GetTearOff() const { return bTearOff; }
	UFUNCTION(BlueprintCallable, Category=Replication)
	virtual void ForceNetUpdate();
	UFUNCTION(BlueprintCallable, Category=Replication)
	void SetNetDormancy(ENetDormancy NewDormancy);
	UFUNCTION(BlueprintCallable, Category=Replication)
	void FlushNetDormancy();
	void ForcePropertyCompare();
	bool IsNetStartupActor() const { return bNetStartup; }

	virtual bool IsNetRelevantFor(const AActor* RealViewer, const AActor* ViewTarget, const FVector& SrcLocation) const;
	bool IsWithinNetRelevancyDistance(const FVector& SrcLocation) const;
	virtual bool IsRelevancyOwnerFor(const AActor* ReplicatedActor, const AActor* ActorOwner, const AActor* ConnectionActor) const;
	virtual float GetNetPriority(
		const FVector& ViewPos, const FVector& ViewDir, AActor* Viewer, AActor* ViewTarget, UActorChannel* InChannel, float Time, bool bLowBandwidth);
	virtual bool GetNetDormancy(
		const FVector& ViewPos, const FVector& ViewDir, AActor* Viewer, AActor* ViewTarget, UActorChannel* InChannel, float Time, bool bLowBandwidth);
	virtual class UPlayer* GetNetOwningPlayer();
	virtual UNetConnection* GetNetConnection() const;
	virtual bool DestroyNetworkActorHandled() { return false; }

	virtual bool IsSupportedForNetworking() const override { return true; }
	virtual bool IsNameStableForNetworking() const override;
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;
	virtual void GetReplicatedCustomConditionState(class FCustomPropertyConditionState& OutActiveState) const;
	virtual bool ReplicateSubobjects(UActorChannel* Channel, class FOutBunch* Bunch, struct FReplicationFlags* RepFlags);
	virtual void OnSubobjectCreatedFromReplication(UObject* NewSubobject) {}
	virtual void OnSubobjectDestroyFromReplication(UObject* Subobject) {}
	void AddReplicatedSubObject(UObject* SubObject, ELifetimeCondition NetCondition = COND_None);
	void RemoveReplicatedSubObject(UObject* SubObject);
	const TArray<FReplicatedSubObject>& GetReplicatedSubObjects() const { return ReplicatedSubObjects; }
	void ForgetGoneSubObjects();
	/** Declares that the actor has the same name on the server and the clients, so that it is matched by name. */
	void SetNetAddressable() { bForceNetAddressable = true; }
	virtual void PreReplication(class IRepChangedPropertyTracker& ChangedPropertyTracker);
	virtual void PreNetReceive() override;
	virtual void PostNetReceive() override;
	virtual void PostNetInit();
	virtual void OnNetCleanup(UNetConnection* Connection) {}
	/** Called when the actor's channel on a connection has closed, because the actor is no longer relevant there or the connection has ended. */
	virtual void NotifyActorChannelClosedForNetConnection(UNetConnection* Connection) {}
	virtual void OnActorChannelOpen(class FInBunch& InBunch, UNetConnection* Connection) {}
	virtual void OnSerializeNewActor(class FOutBunch& OutBunch) {}
	virtual void PostNetReceiveRole() {}
	virtual void PostNetReceiveVelocity(const FVector& NewVelocity) {}
	virtual void PostNetReceiveLocationAndRotation();
	virtual void GatherCurrentMovement();
	const FRepMovement& GetReplicatedMovement() const { return ReplicatedMovement; }
	FRepMovement& GetReplicatedMovement_Mutable();
	void SetReplicatedMovement(const FRepMovement& InReplicatedMovement);

	virtual int32 GetFunctionCallspace(UFunction* Function, struct FFrame* Stack) override;
	virtual bool CallRemoteFunction(UFunction* Function, void* Parameters, struct FOutParmRec* OutParms, struct FFrame* Stack) override;

	UFUNCTION()
	virtual void OnRep_ReplicateMovement();
	UFUNCTION()
	virtual void OnRep_ReplicatedMovement();
	UFUNCTION()
	virtual void OnRep_AttachmentReplication();
	UFUNCTION()
	virtual void OnRep_TearOff();
	UFUNCTION()
	virtual void OnRep_Hidden();
	UFUNCTION()
	virtual void OnRep_Owner();
	UFUNCTION()
	virtual void OnRep_Instigator() {}

	// --- UObject ---

	virtual void PostInitProperties() override;
	virtual void PostLoad() override;
	virtual void BeginDestroy() override;
	static void AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector);

protected:
	/** Called when the actor begins play. Overrides must call the base class. */
	virtual void BeginPlay();
	virtual void EndPlay(const EEndPlayReason::Type EndPlayReason);
	virtual void RegisterActorTickFunctions(bool bRegister);

	UPROPERTY(BlueprintGetter=K2_GetRootComponent, Category="Utilities|Transformation")
	TObjectPtr<USceneComponent> RootComponent;

	UPROPERTY(Category=Replication, EditDefaultsOnly, BlueprintReadOnly)
	uint8 bReplicates : 1;

private:
	friend class UWorld;
	friend class ULevel;
	friend class UActorComponent;
	friend struct FActorTickFunction;

	static UObject* AsObject(UActorComponent* Component);
	TArray<UActorComponent*, TInlineAllocator<24>> GetOwnedComponentsIncludingChildActors(bool bIncludeFromChildActors) const;

	void PostSpawnInitialize(
		const FTransform& SpawnTransform, AActor* InOwner, APawn* InInstigator, bool bNoFail, bool bDeferConstruction, ESpawnActorScaleMethod ScaleMethod);
	void PostActorConstruction();
	void ExecuteConstruction(const FTransform& Transform);
	void CreateContentComponents();
	void RegisterComponentAndParents(UActorComponent* Component);
	/** Updates the Children of the old and the new owner to match Owner. */
	void JoinOwner();

	UPROPERTY(EditAnywhere, Category=Collision)
	uint8 bActorEnableCollision : 1;

	uint8 bActorInitialized : 1;
	uint8 bActorIsBeingDestroyed : 1;
	uint8 bHasFinishedSpawning : 1;
	uint8 bHasRegisteredAllComponents : 1;
	uint8 bTickFunctionsRegistered : 1;
	uint8 bHoldsBeginPlay : 1;
	uint8 bWantsDestroyDuringBeginPlay : 1;
	EActorBeginPlayState ActorHasBegunPlay;

	UPROPERTY(Replicated, Transient)
	TEnumAsByte<ENetRole> RemoteRole;

	UPROPERTY(Replicated)
	TEnumAsByte<ENetRole> Role;

	UPROPERTY(ReplicatedUsing=OnRep_Owner)
	TObjectPtr<AActor> Owner;

	/** The actor whose Children currently lists this one. */
	UPROPERTY(Transient)
	TObjectPtr<AActor> ListedBy;
	/** This actor's place in the Children of ListedBy, so that an owner of many actors need not be searched when one leaves. */
	int32 ListedAtIndex = INDEX_NONE;

	UPROPERTY(ReplicatedUsing=OnRep_Instigator, BlueprintReadWrite, meta=(ExposeOnSpawn=true, AllowPrivateAccess=true), Category=Actor)
	TObjectPtr<APawn> Instigator;

	UPROPERTY(ReplicatedUsing=OnRep_ReplicatedMovement, EditDefaultsOnly, Category=Replication, AdvancedDisplay)
	FRepMovement ReplicatedMovement;

	UPROPERTY(Transient, ReplicatedUsing=OnRep_AttachmentReplication)
	FRepAttachment AttachmentReplication;

	// Filled by the components themselves, so never copied from a template.
	TArray<TObjectPtr<UActorComponent>> OwnedComponents;

	/** Forces this actor and the actors that it owns to be compared for replication again, since their owning connection may have changed. */
	void NetOwnerChanged();

	TArray<FReplicatedSubObject> ReplicatedSubObjects;
	FTransform TransformWithoutRoot; // The transform of an actor that has no root component.
	FTimerHandle TimerHandle_LifeSpanExpired;
	double CreationTime;
	int32 LevelIndex; // The index in ULevel::Actors.
};

/** An array of an actor's components with inline storage, so that a short list does not allocate. */
template<class ComponentType, uint32 NumElements = 24> class TInlineComponentArray : public TArray<ComponentType, TInlineAllocator<NumElements>>
{
public:
	TInlineComponentArray() = default;
	explicit TInlineComponentArray(const AActor* Actor, bool bIncludeFromChildActors = false)
	{
		if (Actor)
		{
			Actor->GetComponents(*this, bIncludeFromChildActors);
		}
	}
};
