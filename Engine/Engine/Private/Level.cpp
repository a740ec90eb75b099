/*
 * Holds the actors of a level and takes them through registration, network setup and
 * initialisation. Every actor knows its index in the list, so removing one only empties its entry,
 * and CompactActors closes the gaps later. InitializeNetworkActors must run before
 * RouteActorInitialize, because it passes over actors that are already initialised. Loops that
 * call into actors go by index and read the length anew, since such calls may add actors.
 */
#include "Engine/Level.h"

#include "Components/SceneComponent.h"
#include "Engine/LevelStreaming.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "GameFramework/WorldSettings.h"
#include "UObject/Package.h"
#include "WorldPartition/WorldPartitionRuntimeCell.h"

ULevel::ULevel(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bIsVisible(false)
	, bIsAssociatingLevel(false)
	, bIsBeingRemoved(false)
	, bAreComponentsCurrentlyRegistered(false)
	, bAlreadyInitializedActors(false)
{}

bool ULevel::IsPersistentLevel() const { return OwningWorld && OwningWorld->PersistentLevel == this; }

AWorldSettings* ULevel::GetWorldSettings(bool bChecked) const
{
	if (bChecked)
	{
		checkf(WorldSettings, TEXT("%s has no world settings"), *GetPathName());
	}
	return WorldSettings;
}

void ULevel::SetWorldSettings(AWorldSettings* NewWorldSettings) { WorldSettings = NewWorldSettings; }

void ULevel::AddActor(AActor* Actor) { Actor->LevelIndex = Actors.Add(Actor); }

// Builds an actor as if it had been loaded with the level. It returns null for a class that cannot
// be placed or a name that a valid object in this level already has.
AActor* ULevel::PlaceActor(UClass* Class, FName Name, const FTransform& Transform, TFunctionRef<void(AActor*)> SetValues)
{
	if (!Class || !Class->IsChildOf(AActor::StaticClass()) || Class->HasAnyClassFlags(CLASS_Abstract | CLASS_Deprecated)
		|| IsValid(StaticFindObjectFast(nullptr, this, Name)))
	{
		return nullptr;
	}
	AActor* Actor = NewObject<AActor>(this, Class, Name, RF_WasLoaded);
	AddActor(Actor);
	Actor->TransformWithoutRoot = Transform;
	if (USceneComponent* Root = Actor->GetRootComponent())
	{
		// The root's own offset applies first, then the placement.
		Root->SetWorldTransform(Root->GetRelativeTransform() * Transform);
	}
	Actor->CreateContentComponents();
	SetValues(Actor);
	// RouteActorInitialize passes over actors whose spawning is not finished.
	Actor->bHasFinishedSpawning = true;

	for (UActorComponent* Component : TInlineComponentArray<UActorComponent*>(Actor))
	{
		// ConditionalPostLoad acts only on objects with RF_NeedPostLoad. The components go first,
		// so they are ready when the actor's own PostLoad runs, and both see what SetValues wrote.
		Component->SetFlags(EObjectFlags(RF_WasLoaded | RF_NeedPostLoad));
		Component->ConditionalPostLoad();
	}
	Actor->SetFlags(RF_NeedPostLoad);
	Actor->ConditionalPostLoad();
	return Actor;
}

void ULevel::RemoveActor(AActor* Actor)
{
	// The comparison protects the entry of another actor if this one's index is out of date.
	// Emptying the entry instead of removing it keeps the indices of all others valid.
	if (Actors.IsValidIndex(Actor->LevelIndex) && Actors[Actor->LevelIndex] == Actor)
	{
		Actors[Actor->LevelIndex] = nullptr;
		++NumEmptyPlaces;
	}
	Actor->LevelIndex = INDEX_NONE;
}

void ULevel::CompactActors()
{
	// Call this only between frames, because many loops go through the actors by their index.
	if (NumEmptyPlaces == 0)
	{
		return;
	}

	// Moving an actor up writes to its memory. In a large level, the empty entries therefore move to the end over several
	// frames. Each new one near the start makes the work longer, so a frame moves more actors as their number grows.
	constexpr int32 MinMovesPerFrame = 1000;
	// NumEmptyPlaces is above zero here, so there is a gap to find.
	int32 Gap = Actors.IndexOfByPredicate([](const TObjectPtr<AActor>& Actor) { return !Actor; });
	// Gap advances by one with each move, so this limits the moves. With 5 empty entries and the
	// first at 10, the frame stops at 1015, after 1005 moves.
	const int32 LastGap = Gap + MinMovesPerFrame + NumEmptyPlaces;
	for (int32 Index = Gap; Index < Actors.Num(); ++Index)
	{
		if (Gap == LastGap)
		{
			// NumEmptyPlaces stays as it is, so the next call goes on from the first gap.
			return;
		}
		// Index is ahead of Gap whenever it finds an actor, so the actor moves into an empty entry
		// and the order is kept.
		if (AActor* const Actor = std::exchange(Actors[Index], nullptr))
		{
			Actor->LevelIndex = Gap;
			Actors[Gap++] = Actor;
		}
	}
	Actors.SetNum(Gap, EAllowShrinking::No);
	NumEmptyPlaces = 0;
}

void ULevel::UpdateLevelComponents(bool bRerunConstructionScripts)
{
	if (!bAreComponentsCurrentlyRegistered)
	{
		// Set before the loop, so a nested call does not register everything again.
		bAreComponentsCurrentlyRegistered = true;
		for (int32 Index = 0; Index < Actors.Num(); ++Index)
		{
			if (AActor* Actor = Actors[Index]; Actor && !Actor->HasValidRootComponent())
			{
				Actor->RegisterAllComponents();
			}
		}
	}
}

void ULevel::InitializeNetworkActors()
{
	const bool bIsClient = OwningWorld->GetNetMode() == NM_Client;
	for (int32 Index = 0; Index < Actors.Num(); ++Index)
	{
		AActor* Actor = Actors[Index];
		if (!Actor || Actor->IsActorInitialized() || !Actor->HasAnyFlags(RF_WasLoaded))
		{
			continue;
		}
		if (!Actor->bNetLoadOnClient && bIsClient)
		{
			OwningWorld->DestroyActor(Actor, true); // the server replicates the actor if the client needs it
			continue;
		}
		Actor->bNetStartup = true;
		if (bIsClient && Actor->GetIsReplicated())
		{
			// A loaded actor has the roles as the server sees them, so a client swaps them.
			Actor->ExchangeNetRoles(true);
		}
		OwningWorld->AddNetworkActor(Actor);
	}
}

void ULevel::RouteActorInitialize()
{
	// Initialising an actor may add others, but removes none. An actor that was spawned meanwhile is already initialised, and one whose spawn is deferred
	// follows when that is finished.
	const auto IsWaiting = [](const AActor* Actor)
	{ return Actor && !Actor->IsActorInitialized() && Actor->IsFinishedSpawning() && !Actor->IsPendingKillPending(); };
	// Every waiting actor gets PreInitializeComponents before any gets InitializeComponents, so
	// the second pass can rely on what the first prepared in other actors.
	for (int32 Index = 0; Index < Actors.Num(); ++Index)
	{
		if (AActor* Actor = Actors[Index]; IsWaiting(Actor))
		{
			Actor->PreInitializeComponents();
		}
	}
	for (int32 Index = 0; Index < Actors.Num(); ++Index)
	{
		if (AActor* Actor = Actors[Index]; IsWaiting(Actor))
		{
			Actor->InitializeComponents();
			Actor->PostInitializeComponents();
			checkf(Actor->IsActorInitialized() || Actor->IsPendingKillPending(), TEXT("%s does not call the base class in PostInitializeComponents"),
				*Actor->GetFullName());
		}
	}
	bAlreadyInitializedActors = true;
}

void ULevel::Discard()
{
	for (AActor* Actor : Actors)
	{
		if (Actor)
		{
			for (UActorComponent* Component : Actor->GetComponents())
			{
				Component->MarkAsGarbage();
			}
			Actor->MarkAsGarbage();
		}
	}
	MarkAsGarbage();
	GetOuter()->MarkAsGarbage();
	UPackage* Package = GetOutermost();
	if (Package != GetTransientPackage())
	{
		// Garbage keeps its name until it is collected. The new name lets the same level be loaded
		// again before that. The transient package is shared with other objects and must stay.
		Package->Rename(*MakeUniqueObjectName(nullptr, UPackage::StaticClass(), TEXT("/Temp/Discarded")).ToString());
		Package->MarkAsGarbage();
	}
}

void ULevel::ResetRouteActorInitializationState() { bAlreadyInitializedActors = false; }

#include UE_INLINE_GENERATED_CPP_BY_NAME(Level)
