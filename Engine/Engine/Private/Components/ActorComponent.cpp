/*
 * Carries a component through its life: creation, registration with a world, physics state,
 * activation, play, ticking and destruction. RegisterComponentWithWorld is the centre of it, and
 * for an owner that is already running it also makes up for the steps that the component has
 * missed. UnregisterComponent and DestroyComponent undo the steps. Flags such as bRegistered and
 * bHasBegunPlay record which steps are done, so that each is undone just when needed. Content
 * events can run in the middle of these methods and change the flags, which is why they are tested
 * again between steps.
 */
#include "Components/ActorComponent.h"

#include "Engine/Level.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "Misc/WorldAccessCheck.h"
#include "UObject/UObjectHash.h"

DEFINE_LOG_CATEGORY_STATIC(LogActorComponent, Log, All);

UActorComponent::UActorComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, CreationMethod(EComponentCreationMethod::Native)
	, bWantsInitializeComponent(false)
	, bAutoRegister(true)
	, bTickInEditor(false)
	, bNeverNeedsRenderUpdate(false)
	, bNavigationRelevant(false)
	, bNetAddressable(false)
	, bAutoActivate(false)
	, bEditableWhenInherited(true)
	, bPhysicsStateCreated(false)
	, bReplicates(false)
	, bIsActive(false)
	, bRegistered(false)
	, bHasBeenCreated(false)
	, bHasBeenInitialized(false)
	, bHasBegunPlay(false)
	, bIsBeingDestroyed(false)
	, bTickFunctionsRegistered(false)
{
	PrimaryComponentTick.TickGroup = TG_DuringPhysics;
	PrimaryComponentTick.bStartWithTickEnabled = true;
}

void UActorComponent::PostInitProperties()
{
	Super::PostInitProperties();
	// Searches the whole chain of outers, so a component inside another component belongs to the
	// same actor.
	OwnerPrivate = GetTypedOuter<AActor>();
	if (OwnerPrivate)
	{
		if (!HasAnyFlags(RF_DefaultSubObject) && CreationMethod == EComponentCreationMethod::Native)
		{
			CreationMethod = EComponentCreationMethod::Instance; // the component was created at run time; other code changes this value if it was not
		}
		OwnerPrivate->AddOwnedComponent(this);
	}
}

void UActorComponent::BeginDestroy()
{
	// The tick function is a part of this object, so it has to leave the tick system before the
	// object goes away.
	PrimaryComponentTick.UnRegisterTickFunction();
	Super::BeginDestroy();
}

UWorld* UActorComponent::GetWorld() const
{
	// Set from registration to unregistration. Outside that time, the owner's world is the answer.
	if (WorldPrivate)
	{
		return WorldPrivate;
	}
	return OwnerPrivate ? OwnerPrivate->GetWorld() : nullptr;
}

ULevel* UActorComponent::GetComponentLevel() const { return OwnerPrivate ? OwnerPrivate->GetLevel() : GetTypedOuter<ULevel>(); }

// ---------------------------------------------------------------------------------------------------------------------
// Registration

void UActorComponent::RegisterComponent()
{
	UWorld* World = OwnerPrivate ? OwnerPrivate->GetWorld() : nullptr;
	if (ensureMsgf(World, TEXT("%s has no world to register with"), *GetFullName()))
	{
		RegisterComponentWithWorld(World);
	}
}

void UActorComponent::RegisterComponentWithWorld(UWorld* InWorld)
{
	CheckWorldAccess(TEXT("Registering a component"));
	// A second registration does nothing, which also lets the loop over child components below
	// meet some that are registered already.
	if (bRegistered || !InWorld || !IsValid(this))
	{
		return;
	}
	if (OwnerPrivate && OwnerPrivate->IsPendingKillPending())
	{
		UE_LOG(LogActorComponent, Log, TEXT("%s is not registered, because its owner is being destroyed"), *GetFullName());
		return;
	}
	// OnComponentCreated sets the flag, so registering again after an unregistration does not
	// repeat the call.
	if (!bHasBeenCreated)
	{
		OnComponentCreated();
	}
	// Both members must be set before OnRegister, which reads WorldPrivate, and which may itself
	// lead to the component being unregistered.
	WorldPrivate = InWorld;
	bRegistered = true;
	OnRegister();
	if (!bRegistered)
	{
		return; // An event of the content has destroyed the actor.
	}
	if (ShouldCreatePhysicsState())
	{
		CreatePhysicsState();
	}

	// The actor has begun already, so the component catches up.
	if (OwnerPrivate && OwnerPrivate->IsActorInitialized())
	{
		if (bAutoActivate && !bIsActive)
		{
			// Passes true, so the component is activated without asking ShouldActivate.
			Activate(true);
		}
		if (bWantsInitializeComponent && !bHasBeenInitialized)
		{
			InitializeComponent();
		}
	}
	// Tests bRegistered again, because activation or initialisation may have destroyed the
	// component. Without an owner it starts to tick at once, but gets no BeginPlay.
	if (bRegistered && (!OwnerPrivate || OwnerPrivate->HasActorBegunPlay() || OwnerPrivate->IsActorBeginningPlay()))
	{
		RegisterAllComponentTickFunctions(true);
		if (OwnerPrivate && !bHasBegunPlay)
		{
			BeginPlay();
		}
	}
	if (bRegistered && OwnerPrivate && OwnerPrivate->bHasRegisteredAllComponents)
	{
		// A replicated component may have brought components of its own.
		TArray<UObject*> Parts;
		// Includes nested objects at any depth and leaves out those already marked as garbage. The
		// result is a separate array, so registering a child cannot disturb the loop.
		GetObjectsWithOuter(this, Parts, true, RF_MirroredGarbage);
		for (UObject* Part : Parts)
		{
			UActorComponent* Child = Cast<UActorComponent>(Part);
			if (Child && Child->bAutoRegister)
			{
				Child->RegisterComponentWithWorld(InWorld);
			}
		}
	}
}

void UActorComponent::UnregisterComponent()
{
	CheckWorldAccessIf(bRegistered, TEXT("Unregistering a component"));
	if (!bRegistered)
	{
		return;
	}
	// Ticking stops first, so that no tick meets a component that is half taken down. OnUnregister
	// runs before the members are cleared and can still use the world.
	RegisterAllComponentTickFunctions(false);
	if (bPhysicsStateCreated)
	{
		DestroyPhysicsState();
	}
	OnUnregister();
	bRegistered = false;
	WorldPrivate = nullptr;
}

void UActorComponent::ReregisterComponent()
{
	// Keeps the world in a local variable, because UnregisterComponent clears WorldPrivate.
	if (UWorld* World = bRegistered && AllowReregistration() ? WorldPrivate : nullptr)
	{
		UnregisterComponent();
		RegisterComponentWithWorld(World);
	}
}

void UActorComponent::OnRegister()
{
	// Activates the component at once in worlds that are not game worlds. In a game world, this is
	// left until the actor is initialised.
	if (bAutoActivate && !bIsActive && WorldPrivate && !WorldPrivate->IsGameWorld())
	{
		Activate(true);
	}
}

void UActorComponent::OnUnregister() {}

void UActorComponent::OnComponentCreated() { bHasBeenCreated = true; }

void UActorComponent::CreatePhysicsState(bool bAllowDeferral)
{
	// The flag is tested here but not set, so OnCreatePhysicsState has to set it, or a second call
	// would create the state twice. The same holds in reverse for DestroyPhysicsState.
	if (!bPhysicsStateCreated && WorldPrivate)
	{
		OnCreatePhysicsState();
	}
}

void UActorComponent::DestroyPhysicsState()
{
	if (bPhysicsStateCreated)
	{
		OnDestroyPhysicsState();
	}
}

void UActorComponent::RecreatePhysicsState()
{
	DestroyPhysicsState();
	// The old state is removed in any case; a new one is made only if the component is registered
	// and still wants it.
	if (bRegistered && ShouldCreatePhysicsState())
	{
		CreatePhysicsState();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Play

void UActorComponent::InitializeComponent() { bHasBeenInitialized = true; }

void UActorComponent::UninitializeComponent() { bHasBeenInitialized = false; }

void UActorComponent::BeginPlay()
{
	ReceiveBeginPlay();
	// Set after the event, so bHasBegunPlay is still false while ReceiveBeginPlay runs.
	bHasBegunPlay = true;
}

void UActorComponent::EndPlay(const EEndPlayReason::Type EndPlayReason)
{
	ReceiveEndPlay(EndPlayReason);
	bHasBegunPlay = false;
}

void UActorComponent::DestroyComponent(bool bPromoteChildren)
{
	CheckWorldAccessIf(bRegistered, TEXT("Destroying a component"));
	if (bIsBeingDestroyed)
	{
		return;
	}
	// Set before any event runs, so that a DestroyComponent call from within EndPlay returns at
	// once.
	bIsBeingDestroyed = true;
	if (bHasBegunPlay)
	{
		EndPlay(EEndPlayReason::Destroyed);
	}
	if (bHasBeenInitialized)
	{
		UninitializeComponent();
	}
	// Comes after EndPlay and UninitializeComponent, which can therefore still use the world and
	// the physics state.
	UnregisterComponent();
	if (OwnerPrivate)
	{
		OwnerPrivate->RemoveOwnedComponent(this);
	}
	OnComponentDestroyed(false);
	MarkAsGarbage();
}

void UActorComponent::Activate(bool bReset)
{
	// A reset goes ahead even if ShouldActivate refuses, so listeners can receive the event again
	// for a component that is already active.
	if (bReset || ShouldActivate())
	{
		SetComponentTickEnabled(true);
		SetActiveFlag(true);
		OnComponentActivated.Broadcast(this, bReset);
	}
}

void UActorComponent::Deactivate()
{
	// ShouldActivate returning true is taken to mean that the component is not active, so there is
	// nothing to switch off.
	if (!ShouldActivate())
	{
		SetComponentTickEnabled(false);
		SetActiveFlag(false);
		OnComponentDeactivated.Broadcast(this);
	}
}

void UActorComponent::SetActive(bool bNewActive, bool bReset)
{
	if (bNewActive)
	{
		Activate(bReset);
	}
	else
	{
		Deactivate();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Ticking

void UActorComponent::TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction)
{
	// Classes written in C++ have no script event or latent actions of their own to run here.
	if (!GetClass()->HasAnyClassFlags(CLASS_Native))
	{
		ReceiveTick(DeltaTime);
		if (WorldPrivate)
		{
			// Latent actions get the world's time step instead of DeltaTime, because the two
			// differ for a component that ticks at an interval.
			WorldPrivate->GetLatentActionManager().ProcessLatentActions(this, WorldPrivate->GetDeltaSeconds());
		}
	}
}

void UActorComponent::SetComponentTickEnabled(bool bEnabled)
{
	// Templates are left alone, because they do not tick themselves.
	if (PrimaryComponentTick.bCanEverTick && !IsTemplate())
	{
		PrimaryComponentTick.SetTickFunctionEnable(bEnabled);
	}
}

bool UActorComponent::IsComponentTickEnabled() const { return PrimaryComponentTick.IsTickFunctionEnabled(); }

void UActorComponent::SetComponentTickInterval(float TickInterval) { PrimaryComponentTick.UpdateTickIntervalAndCoolDown(TickInterval); }

bool UActorComponent::SetupActorComponentTickFunction(FTickFunction* TickFunction)
{
	// Neither a template nor a component of a template actor may enter a level's tick list. The
	// result tells the caller whether the function was registered.
	if (TickFunction->bCanEverTick && !IsTemplate() && (!OwnerPrivate || !OwnerPrivate->IsTemplate()))
	{
		TickFunction->RegisterTickFunction(GetComponentLevel());
		return true;
	}
	return false;
}

void UActorComponent::RegisterComponentTickFunctions(bool bRegister)
{
	if (!bRegister)
	{
		PrimaryComponentTick.UnRegisterTickFunction();
	}
	else if (SetupActorComponentTickFunction(&PrimaryComponentTick))
	{
		PrimaryComponentTick.Target = this;
	}
}

void UActorComponent::RegisterAllComponentTickFunctions(bool bRegister)
{
	// Calls that would change nothing are ignored, and ticking can start only while the component
	// is registered. UnregisterComponent relies on the opposite direction working without that
	// condition.
	if (bTickFunctionsRegistered != bRegister && (!bRegister || bRegistered))
	{
		RegisterComponentTickFunctions(bRegister);
		bTickFunctionsRegistered = bRegister;
	}
}

void UActorComponent::AddTickPrerequisiteActor(AActor* PrerequisiteActor)
{
	if (PrimaryComponentTick.bCanEverTick && PrerequisiteActor)
	{
		// Makes this component tick after the actor's primary tick. A component that can never
		// tick needs no such order.
		PrimaryComponentTick.AddPrerequisite(PrerequisiteActor, PrerequisiteActor->PrimaryActorTick);
	}
}

void UActorComponent::AddTickPrerequisiteComponent(UActorComponent* PrerequisiteComponent)
{
	if (PrimaryComponentTick.bCanEverTick && PrerequisiteComponent)
	{
		PrimaryComponentTick.AddPrerequisite(PrerequisiteComponent, PrerequisiteComponent->PrimaryComponentTick);
	}
}

void UActorComponent::RemoveTickPrerequisiteActor(AActor* PrerequisiteActor)
{
	// Does not ask for bCanEverTick, so an order that was added earlier can be removed even if
	// that setting has changed.
	if (PrerequisiteActor)
	{
		PrimaryComponentTick.RemovePrerequisite(PrerequisiteActor, PrerequisiteActor->PrimaryActorTick);
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(ActorComponent)
