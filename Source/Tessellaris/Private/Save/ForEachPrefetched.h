#pragma once

#include "Containers/ArrayView.h"
#include "HAL/PlatformMisc.h"

class UObject;

/** Calls the function for each object in order, and prefetches the objects ahead. A short call on a million objects otherwise mostly waits for memory. */
template<class FunctionType> void ForEachPrefetched( TConstArrayView<UObject*> objects, const FunctionType& function )
{
	constexpr int32 Ahead = 16;
	for( int32 Index = 0; Index < objects.Num(); ++Index )
	{
		if( Index + Ahead < objects.Num() )
		{
			FPlatformMisc::Prefetch( objects[ Index + Ahead ] );
		}
		function( objects[ Index ] );
	}
}
