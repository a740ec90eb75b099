#pragma once

#include "NavigationData.h"
#include "Templates/UniquePtr.h"
#include "RecastNavMesh.generated.h"

class FNavMeshTiles;

/** How the tiles of a navigation mesh are built. Lengths are in world units. */
USTRUCT(BlueprintType)
struct NAVIGATIONSYSTEM_API FRecastNavMeshGenerationProperties
{
	GENERATED_BODY()

	/** The most tiles that the mesh holds at once. */
	UPROPERTY(EditAnywhere, Category=Generation)
	int32 TilePoolSize = 4096;

	/** The side of a tile. */
	UPROPERTY(EditAnywhere, Category=Generation)
	float TileSizeUU = 1000.f;

	/** The horizontal side of the cells into which the collision is cut. */
	UPROPERTY(EditAnywhere, Category=Generation)
	float CellSize = 20.f;

	UPROPERTY(EditAnywhere, Category=Generation)
	float CellHeight = 10.f;

	UPROPERTY(EditAnywhere, Category=Generation)
	float AgentRadius = 35.f;

	UPROPERTY(EditAnywhere, Category=Generation)
	float AgentHeight = 144.f;

	/** The steepest slope that is ground, in degrees. */
	UPROPERTY(EditAnywhere, Category=Generation)
	float AgentMaxSlope = 44.f;

	UPROPERTY(EditAnywhere, Category=Generation)
	float AgentMaxStepHeight = 35.f;

	/** Regions of ground that are smaller than this, in square units, are left out. */
	UPROPERTY(EditAnywhere, Category=Generation)
	float MinRegionArea = 0.f;

	/** Regions below this size are merged with their neighbours. */
	UPROPERTY(EditAnywhere, Category=Generation)
	float MergeRegionSize = 400.f;

	/** How far the edge of the simplified ground may be from the real one, in cells. */
	UPROPERTY(EditAnywhere, Category=Generation)
	float MaxSimplificationError = 1.3f;
};

/** A navigation mesh in square tiles, which are built around the navigation system's invokers. */
UCLASS(config=Engine, defaultconfig, hidecategories=(Input, Rendering, Tags, Transformation, Actor, Layers, Replication), notplaceable)
class NAVIGATIONSYSTEM_API ARecastNavMesh : public ANavigationData
{
	GENERATED_BODY()

public:
	ARecastNavMesh();
	virtual ~ARecastNavMesh() override;

	UPROPERTY(EditAnywhere, Category=Generation, config)
	FRecastNavMeshGenerationProperties NavMeshGenerationProperties;

	/** Takes over new properties. The radius, the height and the step of the agent come from its configuration. Drops all tiles. */
	void UpdateGenerationProperties(const FRecastNavMeshGenerationProperties& GenerationProps);

	/** Returns whether all tiles around the location are built and up to date. */
	bool HasCompleteDataInRadius(const FVector& TestLocation, FVector::FReal TestRadius) const;
	int32 GetNavMeshTilesCount() const;

	virtual void SetConfig(const FNavDataConfig& Src) override;
	virtual bool ProjectPoint(const FVector& Point, FNavLocation& OutLocation, const FVector& Extent, FSharedConstNavQueryFilter Filter = nullptr,
		const UObject* Querier = nullptr) const override;
	virtual bool GetRandomReachablePointInRadius(const FVector& Origin, float Radius, FNavLocation& OutResult, FSharedConstNavQueryFilter Filter = nullptr,
		const UObject* Querier = nullptr) const override;
	virtual bool Raycast(const FVector& RayStart, const FVector& RayEnd, FVector& HitLocation, FSharedConstNavQueryFilter Filter = nullptr,
		const UObject* Querier = nullptr) const override;
	virtual FPathFindingResult FindPath(const FNavAgentProperties& AgentProperties, const FPathFindingQuery& Query) const override;
	virtual bool AreNodesValid(const TArray<NavNodeRef>& Nodes) const override;

	/** The tiles, for the navigation system that builds them. */
	FNavMeshTiles& GetTiles() const { return *Tiles; }

private:
	TUniquePtr<FNavMeshTiles> Tiles;
};
