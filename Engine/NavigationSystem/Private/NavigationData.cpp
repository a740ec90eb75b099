/*
 * Holds the parts of navigation data that do not depend on how the ground is stored: area numbers,
 * query filters and path objects. An area's number is its index in AreaClasses, and filters use
 * that number to look up costs and exclusions. The default filter is made on demand from the known
 * classes, cached, and dropped when a class is added. Other filters start as copies of it.
 */
#include "NavigationData.h"

#include "NavAreas/NavArea.h"
#include "NavFilters/NavigationQueryFilter.h"
#include "NavigationPath.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(NavArea)
#include UE_INLINE_GENERATED_CPP_BY_NAME(NavigationData)
#include UE_INLINE_GENERATED_CPP_BY_NAME(NavigationPath)
#include UE_INLINE_GENERATED_CPP_BY_NAME(NavigationQueryFilter)

// ---------------------------------------------------------------------------------------------------------------------
// Filters

FNavigationQueryFilter::FNavigationQueryFilter()
{
	for (int32 Area = 0; Area < MaxAreas; ++Area)
	{
		TravelCosts[Area] = 1.f;
	}
}

FSharedConstNavQueryFilter UNavigationQueryFilter::GetQueryFilter(const ANavigationData& NavData, TSubclassOf<UNavigationQueryFilter> FilterClass)
{
	if (!FilterClass)
	{
		return NavData.GetDefaultQueryFilter();
	}
	// The default filter is shared by its users, so the changes go into a copy.
	const FSharedNavQueryFilter Filter = MakeShared<FNavigationQueryFilter>(*NavData.GetDefaultQueryFilter());
	for (const FNavigationFilterArea& Area : GetDefault<UNavigationQueryFilter>(FilterClass)->Areas)
	{
		if (!Area.AreaClass)
		{
			continue;
		}
		const uint8 AreaID = NavData.GetAreaID(Area.AreaClass);
		if (Area.bIsExcluded)
		{
			Filter->SetExcludedArea(AreaID);
		}
		if (Area.bOverrideTravelCost)
		{
			// A negative override counts as 0.
			Filter->SetAreaCost(AreaID, FMath::Max(Area.TravelCostOverride, 0.f));
		}
	}
	return Filter;
}

// ---------------------------------------------------------------------------------------------------------------------
// Paths

bool FNavigationPath::IsUpToDate() const
{
	// A path without a corridor has no nodes to check, so the flag alone decides. With a corridor,
	// the path is also out of date once its navigation data is gone.
	return bUpToDate && (PathCorridor.Num() == 0 || (NavigationData.IsValid() && NavigationData->AreNodesValid(PathCorridor)));
}

double FNavigationPath::GetLength() const
{
	// Points at (0,0,0), (300,0,0) and (300,400,0) give 300 + 400 = 700. Fewer than two points
	// give 0.
	double Length = 0.0;
	for (int32 Index = 1; Index < PathPoints.Num(); ++Index)
	{
		Length += FVector::Dist(PathPoints[Index - 1].Location, PathPoints[Index].Location);
	}
	return Length;
}

FPathFindingQuery::FPathFindingQuery(
	const UObject* InOwner, const ANavigationData& InNavData, const FVector& Start, const FVector& End, FSharedConstNavQueryFilter SourceQueryFilter)
	: Owner(InOwner)
	, NavData(&InNavData)
	, StartLocation(Start)
	, EndLocation(End)
	, QueryFilter(SourceQueryFilter ? SourceQueryFilter : InNavData.GetDefaultQueryFilter())
	, NavAgentProperties(InNavData.GetConfig())
{}

void UNavigationPath::SetPath(FNavPathSharedPtr NewSharedPath)
{
	SharedPath = NewSharedPath;
	// Clearing first means that a null path leaves no old points behind.
	PathPoints.Reset();
	if (SharedPath)
	{
		for (const FNavPathPoint& Point : SharedPath->GetPathPoints())
		{
			PathPoints.Add(Point.Location);
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Navigation data

ANavigationData::ANavigationData()
{
	// The order matters: GetDefaultQueryFilter excludes number 0, and GetAreaID falls back to
	// number 1.
	AreaClasses = { UNavArea_Null::StaticClass(), UNavArea_Default::StaticClass() };
	SetCanBeDamaged(false);
}

uint8 ANavigationData::GetAreaID(const UClass* AreaClass) const
{
	int32 AreaID = AreaClasses.IndexOfByKey(AreaClass ? AreaClass : UNavArea_Default::StaticClass());
	if (AreaID == INDEX_NONE)
	{
		// Numbers run from 0 to MaxAreas - 1. Classes are not removed here, so a number keeps its
		// meaning.
		if (AreaClasses.Num() == FNavigationQueryFilter::MaxAreas)
		{
			UE_LOG(LogTemp, Error, TEXT("%s has no number left for the area %s, which counts as the default area."), *GetName(), *GetNameSafe(AreaClass));
			return 1;
		}
		AreaID = AreaClasses.Add(AreaClass);
		// The cached filter lacks the cost of the new class, so the next request builds another.
		// Filters already handed out live on through their shared pointers.
		DefaultQueryFilter = nullptr;
	}
	return uint8(AreaID);
}

FSharedConstNavQueryFilter ANavigationData::GetDefaultQueryFilter() const
{
	if (!DefaultQueryFilter)
	{
		const FSharedNavQueryFilter Filter = MakeShared<FNavigationQueryFilter>();
		Filter->SetExcludedArea(0);
		for (int32 AreaID = 1; AreaID < AreaClasses.Num(); ++AreaID)
		{
			const UNavArea* const Area = GetDefault<UNavArea>(const_cast<UClass*>(AreaClasses[AreaID].Get()));
			Filter->SetAreaCost(uint8(AreaID), FMath::Max(Area->DefaultCost, 0.f));
		}
		DefaultQueryFilter = Filter;
	}
	return DefaultQueryFilter;
}

bool ANavigationData::TestPath(const FNavAgentProperties& AgentProperties, const FPathFindingQuery& Query) const
{
	// A partial path must not pass the test, even if the caller's query allows one.
	FPathFindingQuery WholeQuery = Query;
	WholeQuery.SetAllowPartialPaths(false);
	return FindPath(AgentProperties, WholeQuery).IsSuccessful();
}
