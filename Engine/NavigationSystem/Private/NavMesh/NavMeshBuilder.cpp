/*
 * Keeps navigation mesh tiles built around the invokers, and rebuilds those whose surroundings
 * change. Tick takes in the finished tasks, decides at intervals which tiles should exist, and
 * starts new tasks from the queue. Each task works on a source that was gathered beforehand, and
 * its result counts only if the tile still holds that same source. The queue, the tasks and the
 * invokers refer to a mesh by its index, so the entries of Meshes must keep their places.
 */
#include "NavMesh/NavMeshBuilder.h"

#include "AI/Navigation/NavRelevantInterface.h"
#include "AI/Navigation/NavigationRelevantData.h"
#include "Async/Async.h"
#include "Components/PrimitiveComponent.h"
#include "Engine/World.h"
#include "NavAreas/NavArea.h"
#include "NavMesh/NavMeshTiles.h"
#include "NavMesh/RecastNavMesh.h"
#include "NavModifierComponent.h"
#include "Physics/PhysicsScene.h"

#include <tuple>

/** Only bodies that never move count as ground or as obstacles. */
static constexpr uint32 GroundObjectTypes = 1u << ECC_WorldStatic;

FNavMeshBuilder::FNavMeshBuilder(UWorld& InWorld)
	: World(InWorld)
{
	// The callback holds a pointer to this object, so the destructor has to take it back.
	World.GetPhysicsScene()->Spatial.SetAreaListener(GroundObjectTypes, [this](const FBox& Area) { AddDirtyArea(Area); });
}

FNavMeshBuilder::~FNavMeshBuilder()
{
	World.GetPhysicsScene()->Spatial.SetAreaListener(0, nullptr);
	for (const FTask& Task : Tasks)
	{
		Task.Data.Wait();
	}
}

void FNavMeshBuilder::AddMesh(ARecastNavMesh* Mesh) { Meshes.Add(Mesh); }

void FNavMeshBuilder::SetInvoker(const AActor& Actor, const FNavigationInvoker& Invoker)
{
	Invokers.Add(&Actor, Invoker);
	// The next Tick then updates the tiles without waiting for the rest of the interval.
	// RemoveInvoker does not do this, so its tiles stay until the next regular update.
	TimeToUpdate = 0.f;
}

void FNavMeshBuilder::RemoveInvoker(const AActor& Actor) { Invokers.Remove(&Actor); }

void FNavMeshBuilder::Tick(float DeltaSeconds, float UpdateInterval, int32 MaxTiles)
{
	FinishTasks();
	TimeToUpdate -= DeltaSeconds;
	if (TimeToUpdate <= 0.f)
	{
		TimeToUpdate = UpdateInterval;
		UpdateTiles();
	}
	StartTasks(MaxTiles);
}

// Returns when all wanted tiles are up to date: the limit is lifted, and the second FinishTasks
// waits for the results. A tile whose new source is the same as its old one is not built again,
// although it was marked.
void FNavMeshBuilder::BuildAll()
{
	FinishTasks();
	for (const TWeakObjectPtr<ARecastNavMesh>& Mesh : Meshes)
	{
		if (Mesh.IsValid())
		{
			Mesh->GetTiles().MarkAllDirty();
		}
	}
	UpdateTiles();
	StartTasks(MAX_int32);
	FinishTasks();
}

// ---------------------------------------------------------------------------------------------------------------------
// Choosing the tiles

bool FNavMeshBuilder::FQueuedTile::operator<(const FQueuedTile& Other) const
{
	// The priority is negated so that a larger one comes first; among equals, the nearer tile
	// does. The mesh and the coordinates only break ties, which makes the order independent of how
	// the map lists its entries.
	return std::make_tuple(-int32(Priority), DistanceSquared, Mesh, Tile.X, Tile.Y)
		< std::make_tuple(-int32(Other.Priority), Other.DistanceSquared, Other.Mesh, Other.Tile.X, Other.Tile.Y);
}

void FNavMeshBuilder::UpdateTiles()
{
	for (auto It = Invokers.CreateIterator(); It; ++It)
	{
		// UpdateTilesOf uses the actor without a check, so invokers whose actor is gone must be
		// removed first.
		if (!It->Value.Actor.IsValid())
		{
			It.RemoveCurrent();
		}
	}
	Modifiers.RemoveAll([](const TWeakObjectPtr<UNavModifierComponent>& Modifier) { return !Modifier.IsValid(); });
	RelevantActors.RemoveAll([](const TWeakObjectPtr<AActor>& Actor) { return !Actor.IsValid(); });
	// Nothing is lost here, because a waiting tile is still marked as dirty and is queued again if
	// it is still wanted.
	Queue.Reset();
	for (int32 Index = 0; Index < Meshes.Num(); ++Index)
	{
		if (Meshes[Index].IsValid())
		{
			UpdateTilesOf(Index);
		}
	}
	Queue.Sort();
}

void FNavMeshBuilder::UpdateTilesOf(int32 MeshIndex)
{
	FNavMeshTiles& Tiles = Meshes[MeshIndex]->GetTiles();
	TMap<FIntPoint, FQueuedTile> Near; // all tiles that are built now or are to be kept
	for (const auto& [Key, Invoker] : Invokers)
	{
		if (!Invoker.Agents.Contains(MeshIndex))
		{
			continue;
		}
		const FVector Place = Invoker.Actor->GetActorLocation();
		const FIntPoint First = Tiles.GetTileAt(Place - FVector(Invoker.RemovalRadius));
		const FIntPoint Last = Tiles.GetTileAt(Place + FVector(Invoker.RemovalRadius));
		for (int32 Y = First.Y; Y <= Last.Y; ++Y)
		{
			for (int32 X = First.X; X <= Last.X; ++X)
			{
				const FQueuedTile Tile = { MeshIndex, FIntPoint(X, Y), Invoker.Priority, Tiles.GetDistanceSquared(FIntPoint(X, Y), Place) };
				const bool bIsKnown = Tiles.Find(Tile.Tile) != nullptr;
				// A tile that exists is kept up to the removal radius, but a new one is only made
				// within the generation radius. With radii of 3000 and 5000, a tile at 4000 stays
				// if it is there and is not added if it is not. This keeps tiles from coming and
				// going when an invoker moves back and forth.
				const double Radius = bIsKnown ? Invoker.RemovalRadius : Invoker.GenerationRadius;
				FQueuedTile* const Other = Near.Find(Tile.Tile);
				if (Tile.DistanceSquared <= FMath::Square(Radius) && (!Other || Tile < *Other))
				{
					Near.Add(Tile.Tile, Tile);
				}
			}
		}
	}

	// If there is not room for all, each invoker keeps the ground that is nearest to it.
	TArray<FQueuedTile> Wanted;
	Near.GenerateValueArray(Wanted);
	Wanted.Sort();
	// The last entry has the lowest priority and the greatest distance. It also leaves Near, so
	// that the tile is removed below if it exists.
	while (Wanted.Num() > Tiles.GetNumThatFit(Wanted.Num()))
	{
		Near.Remove(Wanted.Pop().Tile);
	}

	// The places are collected first, because removing tiles would disturb the loop over the same
	// map.
	TArray<FIntPoint> Far;
	for (const auto& [Place, Tile] : Tiles.GetTiles())
	{
		if (!Near.Contains(Place))
		{
			Far.Add(Place);
		}
	}
	for (const FIntPoint& Place : Far)
	{
		Tiles.Remove(Place);
	}
	for (const FQueuedTile& Tile : Wanted)
	{
		FNavMeshTiles::FTile& Known = Tiles.FindOrAdd(Tile.Tile);
		// The queue was emptied, so the flag must be set anew to match it. AddDirtyArea relies on
		// it to avoid queuing a tile twice.
		Known.bQueued = Known.bDirty;
		if (Known.bDirty)
		{
			Queue.Add(Tile);
		}
	}
}

void FNavMeshBuilder::AddDirtyArea(const FBox& Area)
{
	for (int32 Index = 0; Index < Meshes.Num(); ++Index)
	{
		FNavMeshTiles* const Tiles = Meshes[Index].IsValid() ? &Meshes[Index]->GetTiles() : nullptr;
		if (!Tiles || Tiles->GetTiles().Num() == 0)
		{
			continue;
		}
		// A tile is also built from what lies just outside it, so a change there must mark it too.
		// With a border of 4 cells of 20 units, a change 50 units beyond the edge still counts.
		const double Border = double(Tiles->GetSettings().GetBorderCells()) * Tiles->GetSettings().CellSize;
		const FIntPoint First = Tiles->GetTileAt(Area.Min - FVector(Border));
		const FIntPoint Last = Tiles->GetTileAt(Area.Max + FVector(Border));
		const auto Mark = [&](const FIntPoint& Place)
		{
			FNavMeshTiles::FTile* const Tile = Tiles->Find(Place);
			if (Tile)
			{
				Tile->bDirty = true;
				if (!Tile->bQueued)
				{
					Tile->bQueued = true;
					// Added at the end without regard to priority; the next UpdateTiles sorts it
					// in.
					Queue.Add({ Index, Place });
				}
			}
		};
		// Takes the shorter way: an area of 3 by 2 places is looked up place by place if there are
		// 40 tiles, while for one of 100 by 100 the 40 tiles are checked instead. The 64-bit type
		// keeps the differences from overflowing.
		if ((int64(Last.X) - First.X + 1) * (int64(Last.Y) - First.Y + 1) <= Tiles->GetTiles().Num())
		{
			for (int32 Y = First.Y; Y <= Last.Y; ++Y)
			{
				for (int32 X = First.X; X <= Last.X; ++X)
				{
					Mark(FIntPoint(X, Y));
				}
			}
			continue;
		}
		TArray<FIntPoint> Places;
		Tiles->GetTiles().GenerateKeyArray(Places);
		for (const FIntPoint& Place : Places)
		{
			if (Place.X >= First.X && Place.X <= Last.X && Place.Y >= First.Y && Place.Y <= Last.Y)
			{
				Mark(Place);
			}
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Building

void FNavMeshBuilder::CopyModifiers(const ARecastNavMesh& Mesh, const FBox& Area, TArray<FNavTileModifier>& OutModifiers) const
{
	for (const TWeakObjectPtr<UNavModifierComponent>& Modifier : Modifiers)
	{
		// A component that is gone gets an invalid box, which the next check skips.
		const FBox Bounds = Modifier.IsValid() ? Modifier->GetNavigationBounds() : FBox(ForceInit);
		if (Bounds.IsValid && Bounds.Intersect(Area))
		{
			OutModifiers.Add({ Bounds, Mesh.GetAreaID(Modifier->AreaClass) });
		}
	}
	for (const TWeakObjectPtr<AActor>& Actor : RelevantActors)
	{
		const INavRelevantInterface* const Relevant = Cast<INavRelevantInterface>(Actor.Get());
		if (!Relevant || !Relevant->IsNavigationRelevant() || !Relevant->GetNavigationBounds().Intersect(Area))
		{
			continue;
		}
		FNavigationRelevantData Data;
		Relevant->GetNavigationData(Data);
		for (const FAreaNavModifier& Modifier : Data.Modifiers.GetAreas())
		{
			OutModifiers.Add({ Modifier.GetBounds(), Mesh.GetAreaID(Modifier.GetAreaClass()) });
		}
	}
	// Where two modifiers overlap, the last one counts. Sorting them makes that independent of the order in which they were added.
	OutModifiers.StableSort(
		[&](const FNavTileModifier& A, const FNavTileModifier& B)
		{
			const UClass* const AreaA = Mesh.GetAreaClass(A.AreaID);
			const UClass* const AreaB = Mesh.GetAreaClass(B.AreaID);
			// The cheaper area comes first, so the more expensive one wins where they overlap: of
			// the costs 1 and 10, the ground gets 10. Path names decide between different areas of
			// equal cost.
			const float CostA = GetDefault<UNavArea>(const_cast<UClass*>(AreaA))->DefaultCost;
			const float CostB = GetDefault<UNavArea>(const_cast<UClass*>(AreaB))->DefaultCost;
			return CostA != CostB ? CostA < CostB : AreaA != AreaB && AreaA->GetPathName() < AreaB->GetPathName();
		});
}

TSharedPtr<FNavTileSource> FNavMeshBuilder::CopySource(const ARecastNavMesh& Mesh, const FIntPoint& Tile) const
{
	const TSharedPtr<FNavTileSource> Source = MakeShared<FNavTileSource>();
	Source->Settings = Mesh.GetTiles().GetSettings();
	Source->Tile = Tile;
	const FBox Area = Source->Settings.GetArea(Tile, true);
	const FSpatialScene& Scene = World.GetPhysicsScene()->Spatial;
	Scene.ForEachBodyIn(Area,
		[&](int32 Body)
		{
			const FSpatialBodyInfo& Info = Scene.GetInfo(Body);
			const UPrimitiveComponent* const Component = static_cast<const UPrimitiveComponent*>(Info.UserData);
			// The shift tests the bit of the body's object type. A body must also take part in
			// queries and block pawns, and its component must be allowed to affect navigation.
			if ((GroundObjectTypes >> Info.ObjectType & 1) && Info.bQuery && Info.Responses.Get(ECC_Pawn) == ESpatialResponse::Block && Component
				&& Component->CanEverAffectNavigation())
			{
				Source->Bodies.Add({ Scene.GetSharedGeometry(Body), Scene.GetTransform(Body) });
			}
		});
	CopyModifiers(Mesh, Area, Source->Modifiers);
	Source->Sort();
	return Source;
}

void FNavMeshBuilder::StartTasks(int32 MaxTiles)
{
	int32 NumTaken = 0;
	int32 NumCopies = 0;
	// The limit counts the sources gathered, as that work is done on this thread. Outdated entries
	// are skipped free of charge, but a source that turns out to be unchanged counts.
	while (NumTaken < Queue.Num() && NumCopies < MaxTiles)
	{
		const FQueuedTile& Queued = Queue[NumTaken++];
		ARecastNavMesh* const Mesh = Meshes[Queued.Mesh].Get();
		FNavMeshTiles::FTile* const Tile = Mesh ? Mesh->GetTiles().Find(Queued.Tile) : nullptr;
		if (!Tile || !Tile->bDirty)
		{
			continue;
		}
		const TSharedPtr<const FNavTileSource> Source = CopySource(*Mesh, Queued.Tile);
		++NumCopies;
		// Cleared before the task runs, so a change that arrives during the build marks and queues
		// the tile again.
		Tile->bDirty = false;
		Tile->bQueued = false;
		// The tile keeps the source that it was built from. Otherwise, many changes that are each too small to count could add up unnoticed.
		if (!Tile->Source || !Tile->Source->IsSameAs(*Source))
		{
			Tile->Source = Source;
			// The task shares ownership of the source, which therefore outlives the tile if that
			// is removed during the build.
			Tasks.Add({ Queued.Mesh, Queued.Tile, Source,
				Async(EAsyncExecution::TaskGraph, [Source] { return TSharedPtr<FNavTileData>(MakeShared<FNavTileData>(BuildNavTile(*Source))); }) });
		}
	}
	Queue.RemoveAt(0, NumTaken);
}

void FNavMeshBuilder::FinishTasks()
{
	for (const FTask& Task : Tasks)
	{
		// Get blocks until the task is done, so what one Tick starts is finished at the latest in
		// the next one.
		const TSharedPtr<FNavTileData> Data = Task.Data.Get();
		ARecastNavMesh* const Mesh = Meshes[Task.Mesh].Get();
		FNavMeshTiles::FTile* const Tile = Mesh ? Mesh->GetTiles().Find(Task.Tile) : nullptr;
		// The tile may have been removed in the meantime, and even added again.
		if (Tile && Tile->Source == Task.Source)
		{
			Mesh->GetTiles().Replace(Task.Tile, MoveTemp(*Data));
			Tile->bBuilt = true;
		}
	}
	Tasks.Reset();
}
