#pragma once

#include "AI/Navigation/NavigationTypes.h"
#include "GameFramework/Actor.h"
#include "Templates/SharedPointer.h"
#include "NavigationData.generated.h"

class ANavigationData;
class UNavArea;

/** The costs with which a search weighs the areas of navigation data. An area number is that of ANavigationData::GetAreaID. */
struct NAVIGATIONSYSTEM_API FNavigationQueryFilter
{
	static constexpr int32 MaxAreas = 16;

	FNavigationQueryFilter();

	void SetAreaCost(uint8 AreaType, float Cost) { TravelCosts[AreaType] = Cost; }
	void SetExcludedArea(uint8 AreaType) { ExcludedAreas |= 1u << AreaType; }
	bool IsExcluded(uint8 AreaType) const { return ExcludedAreas >> AreaType & 1; }
	float GetAreaCost(uint8 AreaType) const { return TravelCosts[AreaType]; }

private:
	float TravelCosts[MaxAreas];
	uint32 ExcludedAreas = 0;
};

using FSharedNavQueryFilter = TSharedPtr<FNavigationQueryFilter>;
using FSharedConstNavQueryFilter = TSharedPtr<const FNavigationQueryFilter>;

struct FNavPathPoint : public FNavLocation
{
	using FNavLocation::FNavLocation;
};

/** A path over navigation data, from its first point to its last. */
struct NAVIGATIONSYSTEM_API FNavigationPath : public TSharedFromThis<FNavigationPath>
{
	/** Returns whether the path can be followed. A partial path is valid, too. */
	bool IsValid() const { return bIsReady && PathPoints.Num() > 0; }
	/** Returns whether the path ends at the point that is closest to an unreachable goal. */
	bool IsPartial() const { return bIsPartial; }
	void SetIsPartial(bool bPartial) { bIsPartial = bPartial; }
	bool IsReady() const { return bIsReady; }
	void MarkReady() { bIsReady = true; }
	/** Returns false once a tile that the path crosses has been rebuilt or removed. */
	bool IsUpToDate() const;
	void Invalidate() { bUpToDate = false; }

	TArray<FNavPathPoint>& GetPathPoints() { return PathPoints; }
	const TArray<FNavPathPoint>& GetPathPoints() const { return PathPoints; }
	/** Returns the polygons that the path crosses. A straight line without pathfinding has none. */
	TArray<NavNodeRef>& GetPathCorridor() { return PathCorridor; }
	FVector GetEndLocation() const { return PathPoints.Num() > 0 ? PathPoints.Last().Location : FVector::ZeroVector; }
	/** Returns the location that the path was requested for. A partial path ends elsewhere. */
	FVector GetGoalLocation() const { return GoalLocation; }
	void SetGoalLocation(const FVector& InGoalLocation) { GoalLocation = InGoalLocation; }
	double GetLength() const;
	/** Returns the navigation data that the path was found on, or null. */
	ANavigationData* GetNavigationDataUsed() const { return NavigationData.Get(); }
	void SetNavigationDataUsed(ANavigationData* NavData) { NavigationData = NavData; }

private:
	TArray<FNavPathPoint> PathPoints;
	TArray<NavNodeRef> PathCorridor;
	TWeakObjectPtr<ANavigationData> NavigationData;
	FVector GoalLocation = FVector::ZeroVector;
	bool bIsPartial = false;
	bool bIsReady = false;
	bool bUpToDate = true;
};

using FNavPathSharedPtr = TSharedPtr<FNavigationPath>;

struct NAVIGATIONSYSTEM_API FPathFindingQuery
{
	TWeakObjectPtr<const UObject> Owner;
	TWeakObjectPtr<const ANavigationData> NavData;
	FVector StartLocation = FVector::ZeroVector;
	FVector EndLocation = FVector::ZeroVector;
	FSharedConstNavQueryFilter QueryFilter;
	FNavAgentProperties NavAgentProperties;
	bool bAllowPartialPaths = true;

	FPathFindingQuery() = default;
	/** Without a filter, the default filter of the navigation data is used. */
	FPathFindingQuery(const UObject* InOwner, const ANavigationData& InNavData, const FVector& Start, const FVector& End,
		FSharedConstNavQueryFilter SourceQueryFilter = nullptr);
	FPathFindingQuery& SetAllowPartialPaths(bool bAllow)
	{
		bAllowPartialPaths = bAllow;
		return *this;
	}
};

struct FPathFindingResult
{
	FNavPathSharedPtr Path;
	ENavigationQueryResult::Type Result = ENavigationQueryResult::Invalid;

	bool IsSuccessful() const { return Result == ENavigationQueryResult::Success; }
	bool IsPartial() const { return Result != ENavigationQueryResult::Error && Path && Path->IsPartial(); }
};

/** The ground that one supported agent can stand on. The navigation system spawns one such actor for each of its agents. */
UCLASS(Config=Engine, NotBlueprintable, Abstract)
class NAVIGATIONSYSTEM_API ANavigationData : public AActor
{
	GENERATED_BODY()

public:
	ANavigationData();

	const FNavDataConfig& GetConfig() const { return NavDataConfig; }
	virtual void SetConfig(const FNavDataConfig& Src) { NavDataConfig = Src; }
	FVector GetDefaultQueryExtent() const { return NavDataConfig.DefaultQueryExtent; }
	FSharedConstNavQueryFilter GetDefaultQueryFilter() const;

	/** Returns the area's number on this data, and gives it one at the first call. */
	uint8 GetAreaID(const UClass* AreaClass) const;
	const UClass* GetAreaClass(int32 AreaID) const { return AreaClasses.IsValidIndex(AreaID) ? AreaClasses[AreaID] : nullptr; }

	/** Finds the closest ground within an extent around the point. */
	virtual bool ProjectPoint(const FVector& Point, FNavLocation& OutLocation, const FVector& Extent, FSharedConstNavQueryFilter Filter = nullptr,
		const UObject* Querier = nullptr) const PURE_VIRTUAL(ANavigationData::ProjectPoint, return false;);
	/** Picks a point that a path of any length leads to, no farther than Radius from Origin. */
	virtual bool GetRandomReachablePointInRadius(const FVector& Origin, float Radius, FNavLocation& OutResult, FSharedConstNavQueryFilter Filter = nullptr,
		const UObject* Querier = nullptr) const PURE_VIRTUAL(ANavigationData::GetRandomReachablePointInRadius, return false;);
	/** Follows the ground in a straight line. Returns true, with the last point on the ground, if the ground ends before RayEnd. */
	virtual bool Raycast(const FVector& RayStart, const FVector& RayEnd, FVector& HitLocation, FSharedConstNavQueryFilter Filter = nullptr,
		const UObject* Querier = nullptr) const PURE_VIRTUAL(ANavigationData::Raycast, return false;);
	virtual FPathFindingResult FindPath(const FNavAgentProperties& AgentProperties, const FPathFindingQuery& Query) const
		PURE_VIRTUAL(ANavigationData::FindPath, return FPathFindingResult(););
	/** Returns whether a path leads all the way, without the cost of building it. */
	bool TestPath(const FNavAgentProperties& AgentProperties, const FPathFindingQuery& Query) const;

	/** Switches the drawing of the mesh, which is only stored. */
	void SetNavRenderingEnabled(bool bEnable) { bEnableDrawing = bEnable; }

	/** Returns whether all polygons still exist. */
	virtual bool AreNodesValid(const TArray<NavNodeRef>& Nodes) const { return true; }

protected:
	UPROPERTY(EditAnywhere, Transient, Category=Display)
	bool bEnableDrawing = false;

	UPROPERTY()
	FNavDataConfig NavDataConfig;

private:
	/** The first two are UNavArea_Null and UNavArea_Default. */
	UPROPERTY(Transient)
	mutable TArray<TObjectPtr<const UClass>> AreaClasses;

	mutable FSharedConstNavQueryFilter DefaultQueryFilter;
};
