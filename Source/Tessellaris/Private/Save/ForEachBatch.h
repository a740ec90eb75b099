#pragma once

#include "Async/ParallelFor.h"
#include "Containers/ArrayView.h"

/** Cuts a long list into batches, and calls the function for each of them on the workers. Returns the results in the order of the list. */
template<class T, class FunctionType> auto ForEachBatch( TConstArrayView<T> list, const FunctionType& function )
{
	constexpr int32 BatchSize = 1024;
	TArray<decltype( function( list ) )> Results;
	Results.SetNum( FMath::DivideAndRoundUp( list.Num(), BatchSize ) );
	ParallelFor(
		TEXT( "ForEachBatch" ), Results.Num(), 1,
		[ & ]( int32 batch )
		{
			const int32 First = batch * BatchSize;
			Results[ batch ] = function( list.Slice( First, FMath::Min( BatchSize, list.Num() - First ) ) );
		},
		EParallelForFlags::Unbalanced );
	return Results;
}
