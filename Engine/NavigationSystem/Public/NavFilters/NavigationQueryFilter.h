#pragma once

#include "NavigationData.h"
#include "Templates/SubclassOf.h"
#include "NavigationQueryFilter.generated.h"

class UNavArea;

/** What a filter changes about one area. */
USTRUCT()
struct NAVIGATIONSYSTEM_API FNavigationFilterArea
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Area)
	TSubclassOf<UNavArea> AreaClass;

	UPROPERTY(EditAnywhere, Category=Area)
	float TravelCostOverride = 1.f;

	UPROPERTY(EditAnywhere, Category=Area)
	bool bIsExcluded = false;

	UPROPERTY(EditAnywhere, Category=Area)
	bool bOverrideTravelCost = false;
};

/** Describes which areas a search may use, and what they cost. A subclass in content is a filter. */
UCLASS(Abstract, Blueprintable)
class NAVIGATIONSYSTEM_API UNavigationQueryFilter : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category=Filter)
	TArray<FNavigationFilterArea> Areas;

	/** Returns the filter of this class for the navigation data, or the data's default filter for a null class. */
	static FSharedConstNavQueryFilter GetQueryFilter(const ANavigationData& NavData, TSubclassOf<UNavigationQueryFilter> FilterClass);
	static FSharedConstNavQueryFilter GetQueryFilter(const ANavigationData& NavData, const UObject* Querier, TSubclassOf<UNavigationQueryFilter> FilterClass)
	{
		return GetQueryFilter(NavData, FilterClass);
	}
};
