/*
 * Adds its one excluded area in the constructor, so every instance has it, including the class
 * default object.
 */
#pragma once

#include "NavAreas/NavArea.h"
#include "NavFilters/NavigationQueryFilter.h"
#include "DryFeetFilter.generated.h"

/** Keeps walkers out of obstacle areas altogether. */
UCLASS()
class UDryFeetFilter : public UNavigationQueryFilter
{
	GENERATED_BODY()

public:
	UDryFeetFilter()
	{
		FNavigationFilterArea& Area = Areas.AddDefaulted_GetRef();
		Area.AreaClass = UNavArea_Obstacle::StaticClass();
		Area.bIsExcluded = true;
	}
};
