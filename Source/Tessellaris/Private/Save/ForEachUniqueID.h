#pragma once

#include "Save/ForEachBatch.h"
#include "Save/ForEachPrefetched.h"

/** Calls the function for the unique ID of each object, in order. The workers read the IDs, because the game thread would wait for the memory of each object. */
template<class FunctionType> void ForEachUniqueID( TConstArrayView<UObject*> objects, const FunctionType& function )
{
	const auto GetIDs = []( TConstArrayView<UObject*> batch )
	{
		TArray<int32> IDs;
		IDs.Reserve( batch.Num() );
		ForEachPrefetched( batch, [ &IDs ]( const UObject* object ) { IDs.Add( int32( object->GetUniqueID() ) ); } );
		return IDs;
	};
	for( const TArray<int32>& IDs : ForEachBatch( objects, GetIDs ) )
	{
		for( const int32 ID : IDs )
		{
			function( ID );
		}
	}
}
