#pragma once

#include "Containers/Array.h"
#include "Math/Interval.h"
#include "Math/UnrealMathUtility.h"

/** The random draws of the gift rain. */
namespace KRGiftDraw
{
	/** Returns a random index of a list that is not empty. */
	inline int32 DrawIndex( int32 num ) { return FMath::Min( FMath::TruncToInt32( num * FMath::FRand() ), num - 1 ); }

	inline float DrawFrom( const FFloatInterval& interval ) { return interval.Min + FMath::FRand() * ( interval.Max - interval.Min ); }

	/**
	 * Draws one of the candidates, which must not be empty. The chance of each is its weight, and the lightest has one chance more. Among candidates of the
	 * same weight, it is random which one counts as lighter.
	 */
	template<class GetWeightType> int32 DrawByWeight( TArray<int32> candidates, GetWeightType getWeight )
	{
		for( int32 Index = candidates.Num() - 1; Index > 0; --Index )
		{
			candidates.Swap( Index, DrawIndex( Index + 1 ) );
		}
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
