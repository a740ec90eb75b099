#pragma once

#include "AI/Navigation/NavigationTypes.h"
#include "Async/Future.h"
#include "NavMesh/NavTile.h"
#include "NavigationInvokerPriority.h"
#include "UObject/ObjectKey.h"

class ARecastNavMesh;
class UNavModifierComponent;
class UWorld;
struct FSpatialBodyInfo;

/** An actor around which the tiles are built. */
struct FNavigationInvoker
{
	TWeakObjectPtr<AActor> Actor;
	float GenerationRadius = 0.f;
	float RemovalRadius = 0.f;
	FNavAgentSelector Agents;
	ENavigationInvokerPriority Priority = ENavigationInvokerPriority::Default;
};

/**
 * Decides which tiles a world's navigation meshes need, and builds them. At the end of a frame, the collision for the next tiles is copied, and
 * workers build them during the following frame. A tile therefore always appears in the frame after its copy was made, however busy the workers are.
 */
class FNavMeshBuilder
{
public:
	explicit FNavMeshBuilder(UWorld& InWorld);
	~FNavMeshBuilder();

	/** Adds the mesh of the next agent. It may be null. */
	void AddMesh(ARecastNavMesh* Mesh);

	void SetInvoker(const AActor& Actor, const FNavigationInvoker& Invoker);
	void RemoveInvoker(const AActor& Actor);

	void AddModifier(UNavModifierComponent& Modifier) { Modifiers.AddUnique(&Modifier); }
	void RemoveModifier(UNavModifierComponent& Modifier) { Modifiers.Remove(&Modifier); }

	/** Adds an actor that implements INavRelevantInterface. */
	void AddRelevantActor(AActor& Actor) { RelevantActors.AddUnique(&Actor); }
	void RemoveRelevantActor(AActor& Actor) { RelevantActors.Remove(&Actor); }

	void Tick(float DeltaSeconds, float UpdateInterval, int32 MaxTiles);
	void BuildAll();
	bool IsBuilding() const { return Queue.Num() > 0 || Tasks.Num() > 0; }
	void AddDirtyArea(const FBox& Area);

private:
	/** A tile that waits to be built. */
	struct FQueuedTile
	{
		int32 Mesh;
		FIntPoint Tile;
		ENavigationInvokerPriority Priority = ENavigationInvokerPriority::VeryLow;
		double DistanceSquared = MAX_dbl;

		bool operator<(const FQueuedTile& Other) const;
	};

	struct FTask
	{
		int32 Mesh;
		FIntPoint Tile;
		TSharedPtr<const FNavTileSource> Source;
		TFuture<TSharedPtr<FNavTileData>> Data;
	};

	/** Adds the tiles that invokers need, and removes those that are too far from all of them. */
	void UpdateTiles();
	void UpdateTilesOf(int32 MeshIndex);
	void StartTasks(int32 MaxTiles);
	void FinishTasks();
	TSharedPtr<FNavTileSource> CopySource(const ARecastNavMesh& Mesh, const FIntPoint& Tile) const;
	void CopyModifiers(const ARecastNavMesh& Mesh, const FBox& Area, TArray<FNavTileModifier>& OutModifiers) const;

	UWorld& World;
	TArray<TWeakObjectPtr<ARecastNavMesh>> Meshes;
	TMap<TObjectKey<AActor>, FNavigationInvoker> Invokers;
	TArray<TWeakObjectPtr<UNavModifierComponent>> Modifiers;
	TArray<TWeakObjectPtr<AActor>> RelevantActors;
	TArray<FQueuedTile> Queue;
	TArray<FTask> Tasks;
	float TimeToUpdate = 0.f;
};
