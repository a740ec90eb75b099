#pragma once

#include "CoreMinimal.h"

/** Repairs what a damaged save has made of a drone's vectors. */
namespace DroneValues
{
	inline void Repair( FVector& value, const FVector& replacement )
	{
		if( value.ContainsNaN() )
		{
			value = replacement;
		}
	}

	inline void RemoveInvalidPoints( TArray<FVector>& path )
	{
		path.RemoveAll( []( const FVector& point ) { return point.ContainsNaN(); } );
	}
}
