#pragma once

#include "Containers/ArrayView.h"
#include "HAL/PlatformMisc.h"
#include "UObject/Class.h"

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

/** The same for functions that use most properties of each object. */
template<class FunctionType> void ForEachWhollyPrefetched( TConstArrayView<UObject*> objects, const FunctionType& function )
{
	constexpr int32 Ahead = 8;
	for( int32 Index = 0; Index < objects.Num(); ++Index )
	{
		if( Index + 2 * Ahead < objects.Num() )
		{
			FPlatformMisc::Prefetch( objects[ Index + 2 * Ahead ] ); // Its class must be known when its properties are prefetched.
		}
		if( Index + Ahead < objects.Num() )
		{
			const UObject* const Later = objects[ Index + Ahead ];
			for( int32 Offset = PLATFORM_CACHE_LINE_SIZE, Size = Later->GetClass()->GetPropertiesSize(); Offset < Size; Offset += PLATFORM_CACHE_LINE_SIZE )
			{
				FPlatformMisc::Prefetch( Later, Offset );
			}
		}
		function( objects[ Index ] );
	}
}
