#pragma once

#include "Algo/RandomShuffle.h"
#include "Containers/Array.h"

/** Draws what a gift is, and what it holds. */
namespace KRGiftDraw
{
	/**
	 * Draws one of the candidates, which must not be empty. The chance of each is its weight, and the lightest has one chance more. Among candidates of the
	 * same weight, it is random which one counts as lighter.
	 */
	template<class GetWeightType> int32 DrawByWeight( TArray<int32> candidates, GetWeightType getWeight )
	{
		Algo::RandomShuffle( candidates );
		candidates.StableSort( [ & ]( int32 a, int32 b ) { return getWeight( a ) < getWeight( b ); } );

		int64 Total = 0;
		for( const int32 Candidate : candidates )
		{
			Total += getWeight( Candidate );
		}
		int64 Left = FMath::Min( static_cast<int64>( static_cast<double>( Total + 1 ) * FMath::FRand() ), Total );
		for( const int32 Candidate : candidates )
		{
			if( getWeight( Candidate ) >= Left )
			{
				return Candidate;
			}
			Left -= getWeight( Candidate );
		}
		return candidates[ 0 ];
	}
}
