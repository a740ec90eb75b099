// Spawns and destroys actors.

#include "Components/SceneComponent.h"
#include "Engine/NetDriver.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "GameFramework/GameModeBase.h"
#include "Misc/WorldAccessCheck.h"
#include "UObject/Package.h"

// Creates actors in the levels of a world, starts their play and tears them down again. The other
// spawn functions turn their arguments into a transform and end in the SpawnActor that takes one.
// It makes its own checks before it creates the object, then adds the actor to its level, runs the
// pre-spawn hooks and initializes it. DispatchBeginPlay and DestroyActor share a per-thread stack
// of running BeginPlay calls, through which a destruction requested meanwhile is postponed.
DEFINE_LOG_CATEGORY_STATIC(LogSpawn, Log, All);

FActorSpawnParameters::FActorSpawnParameters()
	: ObjectFlags(RF_NoFlags)
	, bNoFail(false)
	, bDeferConstruction(false)
	, bAllowDuringConstructionScript(true)
	, bForceGloballyUniqueName(false)
	, bRemoteOwned(false)
{}

AActor* UWorld::SpawnActor(UClass* Class, const FVector* Location, const FRotator* Rotation, const FActorSpawnParameters& SpawnParameters)
{
	// Location and Rotation are optional independently of each other, and a missing one counts as
	// zero.
	const FTransform Transform(Rotation ? *Rotation : FRotator::ZeroRotator, Location ? *Location : FVector::ZeroVector);
	return SpawnActor(Class, &Transform, SpawnParameters);
}

AActor* UWorld::SpawnActorAbsolute(UClass* Class, const FTransform& AbsoluteTransform, const FActorSpawnParameters& SpawnParameters)
{
	const AActor* Template = SpawnParameters.Template ? SpawnParameters.Template : GetDefault<AActor>(Class);
	FTransform Transform = AbsoluteTransform;
	if (Template && Template->GetRootComponent())
	{
		// SpawnActor's transform is combined with the root's own relative transform, so that
		// offset is taken out first. Without rotation or scale, a root at (0, 0, 50) and an
		// absolute location of (100, 0, 200) give (100, 0, 150).
		Transform = Template->GetRootComponent()->GetRelativeTransform().Inverse() * AbsoluteTransform;
	}
	return SpawnActor(Class, &Transform, SpawnParameters);
}

bool UWorld::CanPlaceActor(const AActor* Template, ESpawnActorCollisionHandlingMethod Method, FTransform& InOutTransform)
{
	// The search for a free spot works on this copy, so a failed search leaves the caller's
	// transform as it was.
	FVector Location = InOutTransform.GetLocation();
	const FRotator Rotation = InOutTransform.Rotator();
	switch (Method)
	{
	case ESpawnActorCollisionHandlingMethod::AdjustIfPossibleButAlwaysSpawn:
		if (FindTeleportSpot(Template, Location, Rotation))
		{
			InOutTransform.SetLocation(Location);
		}
		return true;
	case ESpawnActorCollisionHandlingMethod::AdjustIfPossibleButDontSpawnIfColliding:
		if (!FindTeleportSpot(Template, Location, Rotation))
		{
			return false;
		}
		InOutTransform.SetLocation(Location);
		return true;
	// This method tests the given spot as it is and never moves the actor.
	case ESpawnActorCollisionHandlingMethod::DontSpawnIfColliding: return !EncroachingBlockingGeometry(Template, Location, Rotation);
	default: return true;
	}
}

/** Returns whether actors of the class can be spawned with these parameters. Logs the reason if not. */
static bool CanSpawnClass(const UClass* Class, const FActorSpawnParameters& SpawnParameters)
{
	if (!Class)
	{
		UE_LOG(LogSpawn, Warning, TEXT("SpawnActor failed because no class was specified"));
		return false;
	}
	if (!Class->IsChildOf(AActor::StaticClass()) || Class->HasAnyClassFlags(CLASS_Abstract | CLASS_Deprecated))
	{
		UE_LOG(LogSpawn, Warning, TEXT("SpawnActor failed because %s is %s"), *Class->GetPathName(),
			Class->IsChildOf(AActor::StaticClass()) ? TEXT("abstract or deprecated") : TEXT("not an actor class"));
		return false;
	}
	// The classes must match exactly; even a template of a subclass is refused.
	if (SpawnParameters.Template && SpawnParameters.Template->GetClass() != Class)
	{
		UE_LOG(LogSpawn, Error, TEXT("SpawnActor failed because the template is a %s, not a %s"), *SpawnParameters.Template->GetClass()->GetName(),
			*Class->GetName());
		return false;
	}
	return true;
}

/** Chooses the name of a new actor; None lets NewObject generate one. Returns false if the requested name is taken and must not be changed. */
static bool ChooseActorName(ULevel* Level, const UClass* Class, const FActorSpawnParameters& SpawnParameters, FName& OutName)
{
	OutName = SpawnParameters.Name;
	// An object that is already marked as garbage does not count as holding the name.
	if (OutName.IsNone() || !IsValid(StaticFindObjectFast(nullptr, Level, OutName)))
	{
		return true;
	}
	switch (SpawnParameters.NameMode)
	{
	// Only this mode may change the name, so the actor can end up with a different one than was
	// asked for.
	case FActorSpawnParameters::ESpawnActorNameMode::Requested: OutName = MakeUniqueObjectName(Level, Class, OutName); return true;
	case FActorSpawnParameters::ESpawnActorNameMode::Required_Fatal:
		UE_LOG(LogSpawn, Fatal, TEXT("Cannot generate unique name for '%s' in level '%s'."), *OutName.ToString(), *Level->GetFullName());
		return false;
	case FActorSpawnParameters::ESpawnActorNameMode::Required_ErrorAndReturnNull:
		UE_LOG(LogSpawn, Error, TEXT("SpawnActor failed because the name '%s' is taken in level '%s'."), *OutName.ToString(), *Level->GetFullName());
		return false;
	case FActorSpawnParameters::ESpawnActorNameMode::Required_ReturnNull: return false;
	}
	return true;
}

AActor* UWorld::SpawnActor(UClass* Class, const FTransform* UserTransform, const FActorSpawnParameters& SpawnParameters)
{
	CheckWorldAccess(TEXT("Spawning an actor"));
	// This must precede CanSpawnClass, which refuses a null class and compares the class with that
	// of the template.
	if (!Class && SpawnParameters.Template)
	{
		Class = SpawnParameters.Template->GetClass();
	}
	if (!CanSpawnClass(Class, SpawnParameters))
	{
		return nullptr;
	}
	if (bIsTearingDown)
	{
		UE_LOG(LogSpawn, Warning, TEXT("SpawnActor of %s failed because the world is ending"), *Class->GetName());
		return nullptr;
	}
	// An explicit level wins over the level of the owner, and the persistent level is the last
	// resort.
	ULevel* Level = SpawnParameters.OverrideLevel ? SpawnParameters.OverrideLevel
		: SpawnParameters.Owner                   ? SpawnParameters.Owner->GetLevel()
												  : PersistentLevel.Get();
	if (!ensureMsgf(Level && Level->OwningWorld == this, TEXT("%s cannot be spawned in a level of another world"), *Class->GetName()))
	{
		return nullptr;
	}

	// This is a copy because the collision handling below may move it; the actor is then
	// initialized with the moved location.
	FTransform Transform = UserTransform ? *UserTransform : FTransform::Identity;
	if (!Transform.IsValid())
	{
		UE_LOG(LogSpawn, Warning, TEXT("SpawnActor of %s failed because the transform is not finite: %s"), *Class->GetName(), *Transform.ToString());
		return nullptr;
	}

	FName Name;
	if (!ChooseActorName(Level, Class, SpawnParameters, Name))
	{
		return nullptr;
	}

	const AActor* Template = SpawnParameters.Template ? SpawnParameters.Template : GetDefault<AActor>(Class);
	// Undefined means that the caller has no preference, so the template's own setting decides.
	const ESpawnActorCollisionHandlingMethod Method = SpawnParameters.SpawnCollisionHandlingOverride != ESpawnActorCollisionHandlingMethod::Undefined
		? SpawnParameters.SpawnCollisionHandlingOverride
		: Template->SpawnCollisionHandlingMethod;
	// With bNoFail the whole test is skipped, so the location is not adjusted either.
	if (!SpawnParameters.bNoFail && !CanPlaceActor(Template, Method, Transform))
	{
		UE_LOG(LogSpawn, Log, TEXT("SpawnActor failed because of collision at the spawn location [%s] for [%s]"), *Transform.GetLocation().ToString(),
			*Class->GetName());
		return nullptr;
	}

	// A null template makes NewObject take its defaults from the class.
	AActor* Actor = NewObject<AActor>(Level, Class, Name, SpawnParameters.ObjectFlags, SpawnParameters.Template);
	Level->AddActor(Actor);
	// The callback runs before PostSpawnInitialize, so what it sets on the actor is already there
	// during initialization.
	if (SpawnParameters.CustomPreSpawnInitalization)
	{
		SpawnParameters.CustomPreSpawnInitalization(Actor);
	}
	// Requested is left out because its name may have been made unique locally and then differs
	// between machines.
	if (!SpawnParameters.Name.IsNone() && SpawnParameters.NameMode != FActorSpawnParameters::ESpawnActorNameMode::Requested)
	{
		Actor->SetNetAddressable(); // an actor with a given name is the same one on the server and the clients
	}
	if (SpawnParameters.bRemoteOwned)
	{
		Actor->ExchangeNetRoles(true);
	}
	OnActorPreSpawnInitialization.Broadcast(Actor);
	Actor->PostSpawnInitialize(Transform, SpawnParameters.Owner, SpawnParameters.Instigator, SpawnParameters.bNoFail, SpawnParameters.bDeferConstruction,
		SpawnParameters.TransformScaleMethod);

	// Code that runs during initialization may destroy the actor again. With bNoFail the caller
	// receives it even then.
	if (Actor->IsPendingKillPending() && !SpawnParameters.bNoFail)
	{
		UE_LOG(LogSpawn, Log, TEXT("SpawnActor failed because the spawned actor %s IsPendingKill"), *Actor->GetPathName());
		return nullptr;
	}
	OnActorSpawned.Broadcast(Actor);
	return Actor;
}

/**
 * The actors whose BeginPlay is running on this thread, the innermost last. One that is destroyed meanwhile goes only when its BeginPlay has returned.
 * Otherwise its class would go on to add the destroyed actor to the lists of others.
 */
static thread_local TArray<const AActor*, TInlineAllocator<8>> ActorsInBeginPlay;

void AActor::DispatchBeginPlay(bool bFromLevelStreaming)
{
	UWorld* World = GetWorld();
	// The state check makes BeginPlay run at most once per actor, and also stops a nested call
	// while it is running.
	if (!World || ActorHasBegunPlay != EActorBeginPlayState::HasNotBegunPlay || !bActorInitialized || bHoldsBeginPlay || IsPendingKillPending())
	{
		return;
	}
	ActorHasBegunPlay = EActorBeginPlayState::BeginningPlay;
	++World->BeginPlayCallDepth;
	ActorsInBeginPlay.Push(this);
	BeginPlay();
	ActorsInBeginPlay.Pop();
	--World->BeginPlayCallDepth;
	// The base class moves the state on, so an override that leaves it out is caught here.
	checkf(ActorHasBegunPlay != EActorBeginPlayState::BeginningPlay, TEXT("%s does not call the base class in BeginPlay"), *GetFullName());

	if (bWantsDestroyDuringBeginPlay)
	{
		// The actor has left the stack by now, so this call is not postponed again. It is forced
		// because the original request already passed the client check.
		World->DestroyActor(this, true);
	}
	else if (!IsPendingKillPending() && (!bFromLevelStreaming || bGenerateOverlapEventsDuringLevelStreaming))
	{
		UpdateOverlaps(); // the actor may have been spawned inside of other bodies
	}
}

bool UWorld::DestroyActor(AActor* Actor, bool bNetForce, bool bShouldModifyLevel)
{
	CheckWorldAccess(TEXT("Destroying an actor"));
	if (!Actor || !Actor->GetLevel())
	{
		return false;
	}
	// Repeated calls count as success, so Destroy may be called again from within a destruction.
	if (Actor->IsPendingKillPending())
	{
		return true;
	}
	if (!bNetForce && GetNetMode() == NM_Client && Actor->GetLocalRole() != ROLE_Authority && !Actor->bNetTemporary && !Actor->bTearOff)
	{
		return false; // only the server may destroy it
	}
	// If the actor handles the request itself, success is reported and nothing below runs.
	if (Actor->DestroyNetworkActorHandled())
	{
		return true;
	}
	if (ActorsInBeginPlay.Contains(Actor))
	{
		Actor->bWantsDestroyDuringBeginPlay = true;
		return true;
	}

	Actor->bActorIsBeingDestroyed = true; // set before any event is broadcast, because a listener may call Destroy too
	// The actor still has its attachments, owner, level and components here, so its handlers can
	// use them.
	Actor->Destroyed();

	TArray<AActor*> Attached;
	Actor->GetAttachedActors(Attached);
	for (AActor* Child : Attached)
	{
		// The child may be attached to any component of this actor.
		Child->DetachFromActor(FDetachmentTransformRules::KeepWorldTransform);
	}
	Actor->DetachFromActor(FDetachmentTransformRules::KeepWorldTransform);
	// The loop runs over a copy because SetOwner changes the owner's list of children.
	for (const TObjectPtr<AActor>& Child : TArray<TObjectPtr<AActor>>(Actor->Children))
	{
		if (Child && Child->GetOwner() == Actor)
		{
			Child->SetOwner(nullptr);
		}
	}
	Actor->SetOwner(nullptr);

	if (NetDriver)
	{
		NetDriver->NotifyActorDestroyed(Actor);
	}
	RemoveNetworkActor(Actor);
	Actor->GetLevel()->RemoveActor(Actor);
	Actor->UnregisterAllComponents();
	Actor->MarkAsGarbage();
	// The components are collected first, so OnComponentDestroyed may change the actor's own set
	// during the loop.
	for (UActorComponent* Component : TInlineComponentArray<UActorComponent*>(Actor))
	{
		Component->OnComponentDestroyed(true);
		Component->MarkAsGarbage();
	}
	Actor->RegisterAllActorTickFunctions(false, true);
	return true;
}

int32 UWorld::GetActorCount() const
{
	int32 Count = 0;
	for (const ULevel* Level : Levels)
	{
		// Places of removed actors stay in the array, so 10 entries with 3 empty places count as
		// 7.
		Count += Level->Actors.Num() - Level->NumEmptyPlaces;
	}
	return Count;
}

void UWorld::AddNetworkActor(AActor* Actor)
{
	if (NetDriver && Actor && !Actor->IsPendingKillPending())
	{
		NetDriver->AddNetworkActor(Actor);
	}
}

void UWorld::RemoveNetworkActor(AActor* Actor) const
{
	// Unlike in AddNetworkActor, an actor being destroyed is accepted, because DestroyActor calls
	// this after it has set that flag.
	if (NetDriver && Actor)
	{
		NetDriver->RemoveNetworkActor(Actor);
	}
}
