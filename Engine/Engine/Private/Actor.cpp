/*
 * Takes an actor from spawning to destruction, and handles its ticking, owner and input.
 * PostSpawnInitialize() leads to FinishSpawning(), at once or through a later call by the spawner.
 * That builds the components and, if the world has initialised its actors, initialises them and
 * may begin play. RouteEndPlay() takes the actor back down: it ends play, uninitialises the
 * components and unregisters the ticks. bHasFinishedSpawning, bActorInitialized and
 * ActorHasBegunPlay record how far the actor has come, and guard steps against running twice or
 * too early.
 */
#include "GameFramework/Actor.h"

#include "Components/InputComponent.h"
#include "Components/ActorComponent.h"
#include "Components/SceneComponent.h"
#include "Engine/GameInstance.h"
#include "Engine/Level.h"
#include "Engine/World.h"
#include "GameFramework/Controller.h"
#include "GameFramework/DamageType.h"
#include "GameFramework/InputSettings.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/WorldSettings.h"
#include "Misc/WorldAccessCheck.h"
#include "TimerManager.h"
#include "UObject/ContentClass.h"
#include "WorldBounds.h"

DEFINE_LOG_CATEGORY_STATIC(LogActor, Log, All);

// NetCullDistanceSquared holds a squared distance: 225000000 is 15000 * 15000, so the default
// distance is 15000 units.
AActor::AActor(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bNetTemporary(false)
	, bNetStartup(false)
	, bOnlyRelevantToOwner(false)
	, bAlwaysRelevant(false)
	, bReplicateMovement(false)
	, bCallPreReplication(true)
	, bNetLoadOnClient(true)
	, bNetUseOwnerRelevancy(false)
	, bReplicateUsingRegisteredSubObjectList(false)
	, bTearOff(false)
	, bForceNetAddressable(false)
	, bRelevantForNetworkReplays(true)
	, NetDormancy(DORM_Awake)
	, NetDriverName(TEXT("GameNetDriver"))
	, NetCullDistanceSquared(225000000.f)
	, NetTag(0)
	, NetUpdateFrequency(100.f)
	, MinNetUpdateFrequency(2.f)
	, NetPriority(1.f)
	, bHidden(false)
	, bCanBeDamaged(true)
	, bBlockInput(false)
	, bCollideWhenPlacing(false)
	, bGenerateOverlapEventsDuringLevelStreaming(false)
	, bFindCameraComponentWhenViewTarget(true)
	, bAllowReceiveTickEventOnDedicatedServer(true)
	, bAutoDestroyWhenFinished(false)
	, bDeferBeginPlay(false)
	, CustomTimeDilation(1.f)
	, InitialLifeSpan(0.f)
	, SpawnCollisionHandlingMethod(ESpawnActorCollisionHandlingMethod::AlwaysSpawn)
	, AutoReceiveInput(EAutoReceiveInput::Disabled)
	, InputPriority(0)
	, bReplicates(false)
	, bActorEnableCollision(true)
	, bActorInitialized(false)
	, bActorIsBeingDestroyed(false)
	, bHasFinishedSpawning(false)
	, bHasRegisteredAllComponents(false)
	, bTickFunctionsRegistered(false)
	, bHoldsBeginPlay(false)
	, bWantsDestroyDuringBeginPlay(false)
	, ActorHasBegunPlay(EActorBeginPlayState::HasNotBegunPlay)
	, RemoteRole(ROLE_None)
	, Role(ROLE_Authority)
	, CreationTime(0.0)
	, LevelIndex(INDEX_NONE)
{
	PrimaryActorTick.bStartWithTickEnabled = true;
	PrimaryActorTick.TickGroup = TG_PrePhysics;
}

void AActor::PostInitProperties()
{
	Super::PostInitProperties();
	// The constructor runs before the object takes over the property values of its class, so
	// bReplicates cannot be relied on until here.
	RemoteRole = bReplicates ? ROLE_SimulatedProxy : ROLE_None;
}

void AActor::PostLoad()
{
	Super::PostLoad();
	// An Owner set by loading has not passed through SetOwner(), so the actor is entered in its
	// owner's Children here.
	JoinOwner();
}

void AActor::BeginDestroy()
{
	// The tick function is a member of the actor, so it has to leave the tick lists before the
	// actor's memory is released.
	PrimaryActorTick.UnRegisterTickFunction();
	Super::BeginDestroy();
}

void AActor::AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector)
{
	AActor* This = static_cast<AActor*>(InThis);
	Collector.AddReferencedObjects(This->OwnedComponents, This);
	Super::AddReferencedObjects(InThis, Collector);
}

// ---------------------------------------------------------------------------------------------------------------------
// Spawning

void AActor::PostSpawnInitialize(
	const FTransform& SpawnTransform, AActor* InOwner, APawn* InInstigator, bool bNoFail, bool bDeferConstruction, ESpawnActorScaleMethod ScaleMethod)
{
	// The world is used without a test, so the actor must already be in a level that belongs to
	// one.
	UWorld* World = GetWorld();
	CreationTime = World->GetTimeSeconds();
	SetOwner(InOwner);
	SetInstigator(InInstigator);

	// Kept for the later steps: a root component created during construction is placed by it, and
	// FinishSpawning() measures a changed transform against it.
	TransformWithoutRoot = SpawnTransform;
	if (RootComponent)
	{
		// The class may place the root component within the actor. That transform is applied first.
		FTransform Place = RootComponent->GetRelativeTransform() * SpawnTransform;
		if (ScaleMethod == ESpawnActorScaleMethod::OverrideRootScale)
		{
			// Combining the transforms has multiplied the scales: a root of scale 2 spawned at
			// scale 3 has 6 by now. This method puts back the 3.
			Place.SetScale3D(SpawnTransform.GetScale3D());
		}
		RootComponent->SetWorldTransform(Place, false, nullptr, ETeleportType::ResetPhysics);
	}
	RegisterAllComponents();
	PostActorCreated();
	// With deferred construction the caller sets up the actor first and must then call
	// FinishSpawning() itself. Until then no construction script runs.
	if (!bDeferConstruction)
	{
		FinishSpawning(SpawnTransform, true);
	}
}

void AActor::FinishSpawning(const FTransform& Transform, bool bIsDefaultTransform)
{
	CheckWorldAccess(TEXT("Spawning an actor"));
	if (!ensureMsgf(!bHasFinishedSpawning, TEXT("%s has already been spawned"), *GetName()))
	{
		return;
	}
	// Set before construction starts, so that a call made from a construction script is refused as
	// well.
	bHasFinishedSpawning = true;

	if (!bIsDefaultTransform && !Transform.Equals(TransformWithoutRoot))
	{
		if (RootComponent)
		{
			// Keeps the root's own offset when the final transform differs from the first one. For
			// example, an actor spawned at X = 100 whose root is at 110 has an offset of 10, and
			// finishing at X = 500 puts the root at 510.
			const FTransform OwnPart = RootComponent->GetComponentTransform().GetRelativeTransform(TransformWithoutRoot);
			RootComponent->SetWorldTransform(OwnPart * Transform, false, nullptr, ETeleportType::ResetPhysics);
		}
		TransformWithoutRoot = Transform;
	}
	ExecuteConstruction(ActorToWorld());
	PostActorConstruction();
	if (UWorld* World = GetWorld())
	{
		World->AddNetworkActor(this); // only now, so that clients receive the actor with its transform and its initial values
	}
}

void AActor::ExecuteConstruction(const FTransform& Transform)
{
	// The components come first and are registered, so that OnConstruction() and the construction
	// script can work with them. The second registration is for the components that were just
	// created.
	CreateContentComponents();
	RegisterAllComponents();
	OnConstruction(Transform);
	UserConstructionScript();
}

void AActor::CreateContentComponents()
{
	// Collect the content classes, the oldest first, because a class attaches its components to those of its parent.
	TArray<const UContentClass*, TInlineAllocator<8>> Classes;
	// The walk ends at the first class that is not a content class. If content class B derives
	// from content class A, the array holds B, A, and the loop below reads it backwards.
	for (const UClass* Class = GetClass(); const UContentClass* ContentClass = Cast<const UContentClass>(Class); Class = Class->GetSuperClass())
	{
		Classes.Add(ContentClass);
	}
	for (int32 Index = Classes.Num() - 1; Index >= 0; --Index)
	{
		for (const FConstructionNode& Node : Classes[Index]->GetConstructionNodes())
		{
			// A name that is already taken within the actor counts as an existing component, so
			// running construction again does not add it twice.
			if (!Node.Template || StaticFindObjectFast(nullptr, this, Node.VariableName))
			{
				continue;
			}
			// A class may change a component that its parent class adds.
			UObject* Template = GetClass()->FindArchetype(Node.Template->GetClass(), Node.VariableName);
			UActorComponent* Component = NewObject<UActorComponent>(this, Node.Template->GetClass(), Node.VariableName, RF_NoFlags, Template);
			Component->CreationMethod = EComponentCreationMethod::SimpleConstructionScript;
			// The name comes from the class and is therefore the same on server and client, which
			// lets the network refer to the component by its name.
			Component->SetNetAddressable();
			if (USceneComponent* SceneComponent = Cast<USceneComponent>(Component))
			{
				// A parent has to be created before its children to be found here. A component
				// without a parent, or whose parent is not found, is attached to the root instead,
				// and becomes the root if the actor has none.
				USceneComponent* Parent = Node.ParentName.IsNone() ? nullptr : FindObjectFast<USceneComponent>(this, Node.ParentName);
				if (Parent || RootComponent)
				{
					SceneComponent->SetupAttachment(Parent ? Parent : RootComponent.Get(), Node.AttachToName);
				}
				else
				{
					RootComponent = SceneComponent;
					// PostSpawnInitialize() had no root to place, so the spawn transform is
					// applied now, on top of the component's own.
					SceneComponent->SetWorldTransform(SceneComponent->GetRelativeTransform() * TransformWithoutRoot);
				}
			}
			Component->OnComponentCreated();
		}
	}
}

void AActor::PostActorConstruction()
{
	UWorld* World = GetWorld();
	if (!IsValid(this) || !World->AreActorsInitialized())
	{
		return; // the actor is initialised when its world begins play
	}
	PreInitializeComponents();
	// Any of these overridable steps may destroy the actor, so this is tested again before going
	// on.
	if (IsPendingKillPending())
	{
		return;
	}
	InitializeComponents();
	PostInitializeComponents();
	if (IsPendingKillPending())
	{
		return;
	}
	checkf(bActorInitialized, TEXT("%s does not call the base class in PostInitializeComponents"), *GetFullName());

	if (bDeferBeginPlay)
	{
		// DeferredBeginPlay() picks this up and begins play later.
		bHoldsBeginPlay = true;
	}
	else if (World->BeginPlayCallDepth > 0 || World->GetBegunPlay())
	{
		DispatchBeginPlay();
	}
}

void AActor::DeferredBeginPlay()
{
	// Before the actor is held, this call just clears bDeferBeginPlay, and play then begins in the
	// normal way. Once it is held, play begins here, provided that the world is playing.
	if (bHoldsBeginPlay)
	{
		// Cleared before play begins, so that a nested call does not begin it a second time.
		bHoldsBeginPlay = false;
		if (GetWorld()->BeginPlayCallDepth > 0 || GetWorld()->GetBegunPlay())
		{
			DispatchBeginPlay();
		}
	}
	bDeferBeginPlay = false;
}

// ---------------------------------------------------------------------------------------------------------------------
// Play

void AActor::PreInitializeComponents() {}

void AActor::PostInitializeComponents()
{
	if (IsValid(this))
	{
		// Overrides must call this base version: PostActorConstruction() checks the flag, and
		// RouteEndPlay() does nothing without it.
		bActorInitialized = true;
	}
}

void AActor::BeginPlay()
{
	SetLifeSpan(InitialLifeSpan);
	// Registers the actor's own tick only. Each component's ticks are registered in the loop
	// below, right before that component begins play.
	RegisterAllActorTickFunctions(true, false);

	for (UActorComponent* Component : GetOwnedComponentsIncludingChildActors(false))
	{
		// A component that is registered but not initialised was added during this loop, and begins play by itself.
		if (IsValid(Component) && Component->IsRegistered() && !Component->HasBegunPlay())
		{
			Component->RegisterAllComponentTickFunctions(true);
			Component->BeginPlay();
		}
	}
	ReceiveBeginPlay();
	// Set last, so an EndPlay() call made from one of the steps above returns without doing
	// anything.
	ActorHasBegunPlay = EActorBeginPlayState::HasBegunPlay;
}

void AActor::RouteEndPlay(const EEndPlayReason::Type EndPlayReason)
{
	// Also makes a second call harmless, because the flag is cleared below.
	if (!bActorInitialized)
	{
		return;
	}
	if (ActorHasBegunPlay == EActorBeginPlayState::HasBegunPlay)
	{
		// Play ends while the components are still initialised, so their EndPlay() can use what
		// initialisation set up.
		EndPlay(EndPlayReason);
	}
	bActorInitialized = false;
	UninitializeComponents();
	RegisterAllActorTickFunctions(false, true);
	if (EndPlayReason == EEndPlayReason::RemovedFromWorld)
	{
		GetWorld()->RemoveNetworkActor(this);
	}
}

void AActor::EndPlay(const EEndPlayReason::Type EndPlayReason)
{
	if (ActorHasBegunPlay != EActorBeginPlayState::HasBegunPlay)
	{
		return;
	}
	// Changed before the events are sent, so that a handler which ends play again, for instance by
	// destroying the actor, does not cause them twice.
	ActorHasBegunPlay = EActorBeginPlayState::HasNotBegunPlay;
	ReceiveEndPlay(EndPlayReason);
	OnEndPlay.Broadcast(this, EndPlayReason);

	for (UActorComponent* Component : GetOwnedComponentsIncludingChildActors(false))
	{
		if (Component->HasBegunPlay())
		{
			Component->EndPlay(EndPlayReason);
		}
	}
	if (UWorld* World = GetWorld())
	{
		World->GetTimerManager().ClearTimer(TimerHandle_LifeSpanExpired);
		World->GetLatentActionManager().RemoveActionsForObject(this);
	}
}

bool AActor::Destroy(bool bNetForce, bool bShouldModifyLevel)
{
	UWorld* World = GetWorld();
	// Returns false for an actor that is already being destroyed or has no world, so repeated
	// calls do no harm.
	return !IsPendingKillPending() && World && World->DestroyActor(this, bNetForce, bShouldModifyLevel);
}

void AActor::K2_DestroyActor() { Destroy(); }

void AActor::Destroyed()
{
	// Play ends first, so handlers of the destroyed events see an actor that has already stopped
	// playing.
	RouteEndPlay(EEndPlayReason::Destroyed);
	ReceiveDestroyed();
	OnDestroyed.Broadcast(this);
}

bool AActor::IsPendingKillPending() const { return bActorIsBeingDestroyed || !IsValid(this); }

float AActor::GetGameTimeSinceCreation() const
{
	const UWorld* World = GetWorld();
	// Subtracting before narrowing to float keeps a small age precise even when the world time is
	// large.
	return World ? static_cast<float>(World->GetTimeSeconds() - CreationTime) : 0.f;
}

void AActor::SetLifeSpan(float InLifespan)
{
	// BeginPlay() passes this field back in, so a life span set before play is kept, and its time
	// starts again when play begins.
	InitialLifeSpan = InLifespan;
	// The server removes the copies of its actors on clients, so a client's copy runs a timer of
	// its own only once it is torn off.
	if (UWorld* World = GetWorld(); World && (Role == ROLE_Authority || bTearOff) && IsValid(this))
	{
		World->GetTimerManager().SetTimer(TimerHandle_LifeSpanExpired, this, &AActor::LifeSpanExpired, InLifespan); // a life span of 0 only clears the timer
	}
}

float AActor::GetLifeSpan() const
{
	const UWorld* World = GetWorld();
	const float Left = World ? World->GetTimerManager().GetTimerRemaining(TimerHandle_LifeSpanExpired) : 0.f;
	// The timer manager reports -1 for a timer that is not running. The result is therefore 0 for
	// an actor without a life span.
	return Left < 0.f ? 0.f : Left;
}

void AActor::LifeSpanExpired() { Destroy(); }

void AActor::Reset() {}

void AActor::FellOutOfWorld(const UDamageType& DmgType)
{
	// A client's copy of a server's actor meets neither condition and waits for the server to
	// remove it.
	if (Role == ROLE_Authority || RemoteRole == ROLE_None)
	{
		SetActorHiddenInGame(true);
		SetActorEnableCollision(false);
		Destroy();
	}
}

// Returns false once the actor has been told that it fell out, after which it may be destroyed.
// True can also mean that nothing was checked. With a KillZ of -1000, an actor at Z = -1000 stays
// and one at -1001 falls out.
bool WorldBounds::CheckStillInWorld(AActor& Actor)
{
	const AWorldSettings* const Settings = Actor.HasAuthority() ? Actor.GetWorldSettings() : nullptr;
	if (!Settings || !Settings->bEnableWorldBoundsChecks || Actor.GetActorLocation().Z >= Settings->KillZ)
	{
		return true;
	}
	Actor.FellOutOfWorld(*GetDefault<UDamageType>(Settings->KillZDamageType ? *Settings->KillZDamageType : UDamageType::StaticClass()));
	return false;
}

// ---------------------------------------------------------------------------------------------------------------------
// Ticking

void AActor::TickActor(float DeltaTime, ELevelTick TickType, FActorTickFunction& ThisTickFunction)
{
	if (IsValid(this) && (TickType != LEVELTICK_ViewportsOnly || ShouldTickIfViewportsOnly()))
	{
		Tick(DeltaTime);
	}
}

void AActor::Tick(float DeltaSeconds)
{
	// Purely native classes have no script event to receive, so they skip this and the latent
	// actions.
	if (!GetClass()->HasAnyClassFlags(CLASS_Native))
	{
		ReceiveTick(DeltaSeconds);
		if (UWorld* World = GetWorld())
		{
			World->GetLatentActionManager().ProcessLatentActions(this, World->GetDeltaSeconds());
		}
	}
	// One active component is enough to keep the actor. If none is active, or it has no
	// components, it is destroyed on this tick, so the feature needs an actor that ticks.
	if (bAutoDestroyWhenFinished)
	{
		for (const UActorComponent* Component : OwnedComponents)
		{
			if (Component->IsActive() && !Component->IsBeingDestroyed())
			{
				return;
			}
		}
		Destroy();
	}
}

void AActor::SetActorTickEnabled(bool bEnabled)
{
	if (!IsTemplate() && PrimaryActorTick.bCanEverTick)
	{
		PrimaryActorTick.SetTickFunctionEnable(bEnabled);
	}
}

bool AActor::IsActorTickEnabled() const { return PrimaryActorTick.IsTickFunctionEnabled(); }

void AActor::SetActorTickInterval(float TickInterval) { PrimaryActorTick.UpdateTickIntervalAndCoolDown(TickInterval); }

float AActor::GetActorTickInterval() const { return PrimaryActorTick.TickInterval; }

void AActor::RegisterActorTickFunctions(bool bRegister)
{
	// Does not depend on bCanEverTick, so a function is removed even if that flag was cleared
	// after it was registered.
	if (!bRegister)
	{
		PrimaryActorTick.UnRegisterTickFunction();
	}
	else if (PrimaryActorTick.bCanEverTick)
	{
		PrimaryActorTick.Target = this;
		PrimaryActorTick.RegisterTickFunction(GetLevel());
	}
}

void AActor::RegisterAllActorTickFunctions(bool bRegister, bool bDoComponents)
{
	// The flag covers just the actor's own functions. Components are handled outside this test,
	// because BeginPlay() registers the actor without them.
	if (!IsTemplate() && bTickFunctionsRegistered != bRegister)
	{
		RegisterActorTickFunctions(bRegister);
		bTickFunctionsRegistered = bRegister;
	}
	if (bDoComponents)
	{
		for (UActorComponent* Component : OwnedComponents)
		{
			Component->RegisterAllComponentTickFunctions(bRegister);
		}
	}
}

void AActor::AddTickPrerequisiteActor(AActor* PrerequisiteActor)
{
	if (PrimaryActorTick.bCanEverTick && PrerequisiteActor)
	{
		// The actor goes along with its tick function so that the tick system can tell when the
		// owner of a prerequisite is gone.
		PrimaryActorTick.AddPrerequisite(PrerequisiteActor, PrerequisiteActor->PrimaryActorTick);
	}
}

void AActor::AddTickPrerequisiteComponent(UActorComponent* PrerequisiteComponent)
{
	if (PrimaryActorTick.bCanEverTick && PrerequisiteComponent)
	{
		PrimaryActorTick.AddPrerequisite(PrerequisiteComponent, PrerequisiteComponent->PrimaryComponentTick);
	}
}

void AActor::RemoveTickPrerequisiteActor(AActor* PrerequisiteActor)
{
	if (PrerequisiteActor)
	{
		PrimaryActorTick.RemovePrerequisite(PrerequisiteActor, PrerequisiteActor->PrimaryActorTick);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// World and owner

UWorld* AActor::GetWorld() const
{
	// Templates and actors that were removed from their level have no world.
	const ULevel* Level = HasAnyFlags(RF_ClassDefaultObject) ? nullptr : GetLevel();
	return Level ? Level->OwningWorld.Get() : nullptr;
}

UGameInstance* AActor::GetGameInstance() const
{
	const UWorld* World = GetWorld();
	return World ? World->GetGameInstance() : nullptr;
}

// Needs an actor with a world: a reference cannot express "none", as the null results of the
// neighbouring getters do.
FTimerManager& AActor::GetWorldTimerManager() const { return GetWorld()->GetTimerManager(); }

AWorldSettings* AActor::GetWorldSettings() const
{
	const UWorld* World = GetWorld();
	return World ? World->GetWorldSettings() : nullptr;
}

ULevel* AActor::GetLevel() const
{
	UObject* Outer = GetOuter();
	// The usual case, an actor directly inside a level, is answered without walking the chain of
	// outers.
	return Outer && Outer->GetClass() == ULevel::StaticClass() ? static_cast<ULevel*>(Outer) : GetTypedOuter<ULevel>();
}

bool AActor::IsInPersistentLevel(bool bIncludeLevelStreamingPersistent) const
{
	const ULevel* Level = GetLevel();
	return Level && Level->IsPersistentLevel();
}

void AActor::SetOwner(AActor* NewOwner)
{
	if (Owner == NewOwner || !IsValid(this))
	{
		return;
	}
	// A loop would keep IsOwnedBy() from ending. If A owns B, making B the owner of A is refused,
	// and so is making A its own owner.
	if (NewOwner && NewOwner->IsOwnedBy(this))
	{
		UE_LOG(LogActor, Error, TEXT("SetOwner(): Failed to set '%s' owner of '%s' because it would cause an Owner loop"), *NewOwner->GetName(), *GetName());
		return;
	}
	Owner = NewOwner;
	// Children is brought up to date before NetOwnerChanged(), so that both directions of the link
	// agree by then.
	JoinOwner();
	NetOwnerChanged();
}

void AActor::JoinOwner()
{
	// ListedBy is the owner whose Children holds this actor now. It can lag behind Owner, and this
	// method brings the two together.
	if (ListedBy == Owner)
	{
		return;
	}
	if (ListedBy)
	{
		// Children is public, so other code may have changed it.
		TArray<TObjectPtr<AActor>>& Siblings = ListedBy->Children;
		// The remembered index avoids a search, but it is used only if this actor really is at
		// that place.
		const int32 Index = Siblings.IsValidIndex(ListedAtIndex) && Siblings[ListedAtIndex] == this ? ListedAtIndex : Siblings.Find(this);
		if (Index != INDEX_NONE)
		{
			// The last entry moves into the gap and must learn its new index. Removing A from [A,
			// B, C] gives [C, B], and C's index changes from 2 to 0. If the last entry itself is
			// removed, nothing moves.
			Siblings.RemoveAtSwap(Index);
			if (Index < Siblings.Num() && Siblings[Index])
			{
				Siblings[Index]->ListedAtIndex = Index;
			}
		}
	}
	ListedBy = Owner;
	ListedAtIndex = ListedBy ? ListedBy->Children.Add(this) : INDEX_NONE;
}

// The walk starts at the actor itself, so an actor counts as owned by itself. A null TestOwner
// gives false.
bool AActor::IsOwnedBy(const AActor* TestOwner) const
{
	for (const AActor* Actor = this; Actor; Actor = Actor->Owner)
	{
		if (Actor == TestOwner)
		{
			return true;
		}
	}
	return false;
}

AController* AActor::GetInstigatorController() const { return Instigator ? Instigator->GetController() : nullptr; }

void AActor::EnableInput(APlayerController* PlayerController)
{
	if (!PlayerController)
	{
		return;
	}
	// Created once and shared by all controllers enabled later. Blocking and priority are copied
	// at that moment, so later changes to the actor's fields do not reach the component.
	if (!InputComponent)
	{
		InputComponent = NewObject<UInputComponent>(this, UInputSettings::GetDefaultInputComponentClass());
		InputComponent->bBlockInput = bBlockInput;
		InputComponent->Priority = InputPriority;
		InputComponent->RegisterComponent();
	}
	PlayerController->PushInputComponent(InputComponent);
}

void AActor::DisableInput(APlayerController* PlayerController)
{
	if (!InputComponent)
	{
		return;
	}
	if (PlayerController)
	{
		PlayerController->PopInputComponent(InputComponent);
		return;
	}
	// Without a given controller, input is taken from every player controller in the world. The
	// component itself remains, ready for the next EnableInput().
	for (auto It = GetWorld()->GetPlayerControllerIterator(); It; ++It)
	{
		if (APlayerController* const Each = It->Get())
		{
			Each->PopInputComponent(InputComponent);
		}
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(Actor)
