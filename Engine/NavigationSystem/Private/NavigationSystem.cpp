/*
 * Creates and runs the navigation system of a world, and answers its queries. The world's host
 * makes the system on first request, and the system then spawns one navigation data actor per
 * supported agent and hands it to the builder. News of actors goes from FNavigationSystem through
 * the host to the builder, which also gets dirty areas, invokers and the tick. Queries only choose
 * the navigation data that fits and pass the work on to it. NavDataSet runs parallel to
 * SupportedAgents, so an entry may be null.
 */
#include "NavigationSystem.h"

#include "AI/Navigation/NavRelevantInterface.h"
#include "AI/NavigationModifier.h"
#include "Components/PrimitiveComponent.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/Controller.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PawnMovementComponent.h"
#include "NavAreas/NavArea.h"
#include "NavFilters/NavigationQueryFilter.h"
#include "NavMesh/NavMeshBuilder.h"
#include "NavMesh/RecastNavMesh.h"
#include "NavigationPath.h"
#include "NavigationSystemHost.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(NavRelevantInterface)
#include UE_INLINE_GENERATED_CPP_BY_NAME(NavigationInvokerPriority)
#include UE_INLINE_GENERATED_CPP_BY_NAME(NavigationSystem)
#include UE_INLINE_GENERATED_CPP_BY_NAME(NavigationSystemBase)
#include UE_INLINE_GENERATED_CPP_BY_NAME(NavigationSystemHost)

DEFINE_LOG_CATEGORY_STATIC(LogNavigation, Log, All);

// ---------------------------------------------------------------------------------------------------------------------
// The system of a world

UNavigationSystemBase* FNavigationSystem::GetCurrentBase(const UWorld* World)
{
	UNavigationSystemHost* const Host = World ? World->GetSubsystem<UNavigationSystemHost>() : nullptr;
	return Host ? Host->GetSystem() : nullptr;
}

UNavigationSystemV1* UNavigationSystemHost::GetSystem()
{
	UWorld* const World = GetWorld();
	// A refusal is not remembered, so a call that comes before the game mode exists does no harm
	// and a later one can succeed. The test for teardown keeps a late request from creating a
	// system in a dying world.
	if (!System && IsInitialized() && !World->bIsTearingDown && World->GetAuthGameMode())
	{
		System = NewObject<UNavigationSystemV1>(World);
		// System is already set at this point. If spawning an actor leads back to GetSystem, the
		// call returns this object instead of creating a second one.
		System->CreateNavigationData();
	}
	return System;
}

void UNavigationSystemHost::Deinitialize()
{
	if (System)
	{
		System->Builder.Reset(); // The builder uses the physics scene of the world, so it must be destroyed first.
		System = nullptr;
	}
	Super::Deinitialize();
}

void UNavigationSystemHost::Tick(float DeltaTime)
{
	if (System)
	{
		System->Tick(DeltaTime);
	}
}

void UNavigationSystemHost::AddRelevantActor(AActor& Actor)
{
	// This reads the member and does not call GetSystem, so registering an actor never creates the
	// system. CreateNavigationData collects the actors that were there before.
	if (System)
	{
		System->Builder->AddRelevantActor(Actor);
		UpdateRelevantActor(Actor);
	}
}

void UNavigationSystemHost::RemoveRelevantActor(AActor& Actor)
{
	if (System)
	{
		System->Builder->RemoveRelevantActor(Actor);
		// The actor's box is marked even though the builder has just let go of it, because the
		// ground there was built with its collision.
		UpdateRelevantActor(Actor);
	}
}

void UNavigationSystemHost::UpdateRelevantActor(AActor& Actor)
{
	// Without a system the box stays invalid, so the test below also guards the use of System. The
	// actor must implement INavRelevantInterface, or the checked cast fails; FindHostFor filters
	// out the others.
	const FBox Bounds = System ? CastChecked<INavRelevantInterface>(&Actor)->GetNavigationBounds() : FBox(ForceInit);
	if (Bounds.IsValid)
	{
		System->AddDirtyArea(Bounds);
	}
}

/** Returns the host of the actor's world if the actor is of interest to navigation, or else null. */
static UNavigationSystemHost* FindHostFor(const AActor& Actor)
{
	const UWorld* const World = Actor.GetClass()->ImplementsInterface(UNavRelevantInterface::StaticClass()) ? Actor.GetWorld() : nullptr;
	return World ? World->GetSubsystem<UNavigationSystemHost>() : nullptr;
}

void FNavigationSystem::OnActorRegistered(AActor& Actor)
{
	if (UNavigationSystemHost* const Host = FindHostFor(Actor))
	{
		Host->AddRelevantActor(Actor);
	}
}

void FNavigationSystem::OnActorUnregistered(AActor& Actor)
{
	if (UNavigationSystemHost* const Host = FindHostFor(Actor))
	{
		Host->RemoveRelevantActor(Actor);
	}
}

void FNavigationSystem::UpdateActorData(AActor& Actor)
{
	if (UNavigationSystemHost* const Host = FindHostFor(Actor))
	{
		Host->UpdateRelevantActor(Actor);
	}
}

TSubclassOf<UNavArea> FNavigationSystem::GetDefaultWalkableArea() { return UNavArea_Default::StaticClass(); }

void FCompositeNavModifier::CreateAreaModifiers(const UPrimitiveComponent* PrimComp, const TSubclassOf<UNavArea> AreaClass)
{
	// The result is a box along the world's axes, so it can cover more than a turned component
	// does. A square of side 100 turned by 45 degrees needs a box about 141 wide. PrimComp must
	// not be null.
	Areas.Add({ PrimComp->CalcBounds(PrimComp->GetComponentTransform()).GetBox(), AreaClass });
}

UNavigationSystemV1::UNavigationSystemV1() = default;
UNavigationSystemV1::~UNavigationSystemV1() = default;

UNavigationSystemV1* UNavigationSystemV1::GetCurrent(const UObject* WorldContextObject)
{
	return FNavigationSystem::GetCurrent<UNavigationSystemV1>(WorldContextObject ? WorldContextObject->GetWorld() : nullptr);
}

void UNavigationSystemV1::CreateNavigationData()
{
	UWorld* const World = GetWorld();
	// The builder must exist before the loops below, which give it the meshes and the actors.
	Builder = MakeUnique<FNavMeshBuilder>(*World);
	for (const FNavDataConfig& Agent : SupportedAgents)
	{
		UClass* const Class = Agent.GetNavDataClass();
		ANavigationData* NavData = nullptr;
		if (Class && Class->IsChildOf(ANavigationData::StaticClass()) && !Class->HasAnyClassFlags(CLASS_Abstract))
		{
			FActorSpawnParameters Params;
			// The actor is made anew for each system, so it must not be saved with the level.
			Params.ObjectFlags |= RF_Transient;
			Params.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
			NavData = World->SpawnActor<ANavigationData>(Class, Params);
			NavData->SetConfig(Agent);
		}
		else
		{
			UE_LOG(LogNavigation, Error, TEXT("The navigation agent %s has no class of navigation data."), *Agent.Name.ToString());
		}
		// A null is added as well when the agent has no usable class. Leaving it out would shift
		// later entries, and GetNavDataForAgentName would then return the data of another agent.
		NavDataSet.Add(NavData);
		// The cast gives null for a missing actor or another kind of navigation data. The call is
		// still made once per agent, in the order of SupportedAgents.
		Builder->AddMesh(Cast<ARecastNavMesh>(NavData));
	}
	// The host ignores actors while there is no system, so those already in the world are picked
	// up here.
	for (TActorIterator<AActor> It(World); It; ++It)
	{
		if (Cast<INavRelevantInterface>(*It))
		{
			Builder->AddRelevantActor(**It);
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Agents

int32 UNavigationSystemV1::GetSupportedAgentIndex(const ANavigationData* NavData) const { return NavData ? NavDataSet.IndexOfByKey(NavData) : INDEX_NONE; }

int32 UNavigationSystemV1::GetSupportedAgentIndex(const FNavAgentProperties& NavAgent) const { return GetSupportedAgentIndex(GetNavDataForProps(NavAgent)); }

ANavigationData* UNavigationSystemV1::GetNavDataForAgentName(const FName AgentName) const
{
	// An unknown name gives INDEX_NONE, which IsValidIndex rejects below. A known agent can still
	// give null if its data could not be made.
	const int32 Index = SupportedAgents.IndexOfByPredicate([&](const FNavDataConfig& Agent) { return Agent.Name == AgentName; });
	return NavDataSet.IsValidIndex(Index) ? NavDataSet[Index].Get() : nullptr;
}

ANavigationData* UNavigationSystemV1::GetMainNavData() const
{
	// Entries of agents without data are skipped, so the main data is that of the first agent that
	// has some.
	const TObjectPtr<ANavigationData>* const First = NavDataSet.FindByPredicate([](const ANavigationData* NavData) { return NavData != nullptr; });
	return First ? First->Get() : nullptr;
}

// Picks the narrowest data in which the agent fits. With equal heights and radii of 35, 50 and
// 100, an agent of radius 40 gets 50. An agent of radius 120 fits nowhere and gets the main data,
// as does one with invalid properties.
ANavigationData* UNavigationSystemV1::GetNavDataForProps(const FNavAgentProperties& AgentProperties) const
{
	ANavigationData* Narrowest = nullptr;
	for (ANavigationData* const NavData : NavDataSet)
	{
		if (!NavData)
		{
			continue;
		}
		const FNavDataConfig& Config = NavData->GetConfig();
		// A preferred class wins at once, without a look at the agent's size. If several agents
		// share the class, the first one is taken.
		if (!AgentProperties.PreferredNavData.IsNull() && AgentProperties.PreferredNavData == Config.NavDataClass)
		{
			return NavData;
		}
		const bool bHasRoom = AgentProperties.IsValid() && AgentProperties.AgentRadius <= Config.AgentRadius
			&& AgentProperties.AgentHeight <= Config.AgentHeight;
		// The comparison is strict, so of two equally narrow meshes the earlier one stays.
		if (bHasRoom && (!Narrowest || Config.AgentRadius < Narrowest->GetConfig().AgentRadius))
		{
			Narrowest = NavData;
		}
	}
	return Narrowest ? Narrowest : GetMainNavData();
}

// ---------------------------------------------------------------------------------------------------------------------
// Invokers and building

void UNavigationSystemV1::RegisterNavigationInvoker(
	AActor& Invoker, float TileGenerationRadius, float TileRemovalRadius, const FNavAgentSelector& Agents, ENavigationInvokerPriority Priority)
{
	if (UNavigationSystemV1* const System = GetCurrent(&Invoker))
	{
		System->RegisterInvoker(Invoker, TileGenerationRadius, TileRemovalRadius, Agents, Priority);
	}
}

void UNavigationSystemV1::RegisterInvoker(
	AActor& Invoker, float TileGenerationRadius, float TileRemovalRadius, const FNavAgentSelector& Agents, ENavigationInvokerPriority Priority)
{
	// The removal radius is never below the generation radius. Radii of 3000 and 2000 become 3000
	// and 3000, as otherwise tiles between the two would be wanted and unwanted at the same time.
	Builder->SetInvoker(Invoker, { &Invoker, TileGenerationRadius, FMath::Max(TileRemovalRadius, TileGenerationRadius), Agents, Priority });
}

void UNavigationSystemV1::UnregisterInvoker(AActor& Invoker) { Builder->RemoveInvoker(Invoker); }

// Both limits are passed on each tick, so a change to them counts from the next tick on.
void UNavigationSystemV1::Tick(float DeltaSeconds) { Builder->Tick(DeltaSeconds, ActiveTilesUpdateInterval, MaxTilesPerFrame); }

void UNavigationSystemV1::Build() { Builder->BuildAll(); }

bool UNavigationSystemV1::IsNavigationBuildInProgress() const { return Builder->IsBuilding(); }

void UNavigationSystemV1::AddDirtyArea(const FBox& NewArea) { Builder->AddDirtyArea(NewArea); }

// ---------------------------------------------------------------------------------------------------------------------
// Queries

bool UNavigationSystemV1::ProjectPointToNavigation(
	const FVector& Point, FNavLocation& OutLocation, const FVector& Extent, const ANavigationData* NavData, FSharedConstNavQueryFilter QueryFilter) const
{
	const ANavigationData* const Used = NavData ? NavData : GetMainNavData();
	// The result is false if there is no navigation data at all. The extent is resolved here, from
	// the data that is actually used.
	return Used && Used->ProjectPoint(Point, OutLocation, Extent == INVALID_NAVEXTENT ? Used->GetDefaultQueryExtent() : Extent, QueryFilter);
}

bool UNavigationSystemV1::ProjectPointToNavigation(const FVector& Point, FNavLocation& OutLocation, const FVector& Extent,
	const FNavAgentProperties* AgentProperties, FSharedConstNavQueryFilter QueryFilter) const
{
	// Without agent properties the main data is used, not the narrowest.
	return ProjectPointToNavigation(Point, OutLocation, Extent, AgentProperties ? GetNavDataForProps(*AgentProperties) : GetMainNavData(), QueryFilter);
}

bool UNavigationSystemV1::GetRandomReachablePointInRadius(
	const FVector& Origin, float Radius, FNavLocation& ResultLocation, ANavigationData* NavData, FSharedConstNavQueryFilter QueryFilter) const
{
	const ANavigationData* const Used = NavData ? NavData : GetMainNavData();
	return Used && Used->GetRandomReachablePointInRadius(Origin, Radius, ResultLocation, QueryFilter);
}

FPathFindingResult UNavigationSystemV1::FindPathSync(const FNavAgentProperties& AgentProperties, FPathFindingQuery Query) const
{
	// Data named by the query goes before the agent's properties. If it has been destroyed in the
	// meantime, the choice falls back to the properties.
	const ANavigationData* const NavData = Query.NavData.IsValid() ? Query.NavData.Get() : GetNavDataForProps(AgentProperties);
	return NavData ? NavData->FindPath(AgentProperties, Query) : FPathFindingResult();
}

bool UNavigationSystemV1::TestPathSync(FPathFindingQuery Query) const
{
	// Unlike FindPathSync, this takes the agent from the query itself.
	const ANavigationData* const NavData = Query.NavData.IsValid() ? Query.NavData.Get() : GetNavDataForProps(Query.NavAgentProperties);
	return NavData && NavData->TestPath(Query.NavAgentProperties, Query);
}

bool UNavigationSystemV1::K2_GetRandomReachablePointInRadius(UObject* WorldContextObject, const FVector& Origin, FVector& RandomLocation, float Radius,
	ANavigationData* NavData, TSubclassOf<UNavigationQueryFilter> FilterClass)
{
	const UNavigationSystemV1* const System = GetCurrent(WorldContextObject);
	const ANavigationData* const Used = NavData ? NavData : System ? System->GetMainNavData() : nullptr;
	// Starting from Origin gives RandomLocation a defined value even when there is no navigation
	// data to ask.
	FNavLocation Location(Origin);
	// Used is tested first, so the filter is only made when there is data to make it for.
	const bool bFound = Used && Used->GetRandomReachablePointInRadius(Origin, Radius, Location, UNavigationQueryFilter::GetQueryFilter(*Used, FilterClass));
	RandomLocation = Location.Location;
	return bFound;
}

UNavigationPath* UNavigationSystemV1::FindPathToLocationSynchronously(
	UObject* WorldContextObject, const FVector& PathStart, const FVector& PathEnd, AActor* PathfindingContext, TSubclassOf<UNavigationQueryFilter> FilterClass)
{
	const UNavigationSystemV1* const System = GetCurrent(WorldContextObject);
	if (!System)
	{
		return nullptr;
	}
	// The context may be a controller, a pawn or navigation data. A controller stands for its
	// pawn, and the pawn's movement component describes the agent.
	const AController* const Controller = Cast<AController>(PathfindingContext);
	const APawn* const Pawn = Controller ? Controller->GetPawn() : Cast<APawn>(PathfindingContext);
	const UPawnMovementComponent* const Movement = Pawn ? Pawn->GetMovementComponent() : nullptr;
	const ANavigationData* NavData = Cast<ANavigationData>(PathfindingContext);
	if (!NavData)
	{
		// Any other context, a null one included, leads to the main data, as does a pawn without a
		// movement component.
		NavData = Movement ? System->GetNavDataForProps(Movement->GetNavAgentPropertiesRef()) : System->GetMainNavData();
	}
	if (!NavData)
	{
		return nullptr;
	}
	const FPathFindingQuery Query(PathfindingContext, *NavData, PathStart, PathEnd, UNavigationQueryFilter::GetQueryFilter(*NavData, FilterClass));
	UNavigationPath* const Path = NewObject<UNavigationPath>(System->GetWorld());
	// The query already names NavData, so FindPathSync uses exactly that and does not choose again
	// by the agent's size. This matters because the filter was made with the area numbers of
	// NavData.
	const FPathFindingResult Result = System->FindPathSync(NavData->GetConfig(), Query);
	// After a failed search the caller gets a path object without points. Null is returned only if
	// there is no system or no navigation data.
	if (Result.IsSuccessful())
	{
		Path->SetPath(Result.Path);
	}
	return Path;
}
