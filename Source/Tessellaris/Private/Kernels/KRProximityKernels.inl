namespace
{
	/** One FProximityEntry for each lane. */
	struct FEntryLanes
	{
		FVectors Position;
		FFloats Weight;
	};
	static_assert( sizeof( FProximityEntry ) == 4 * sizeof( float ), "An entry is loaded as four floats." );

#if KR_LANE_COUNT == 4
	/** Loads one whole entry for each lane, and transposes them. */
	[[gnu::always_inline]] inline FEntryLanes LoadEntries( const FProximityEntry* entries )
	{
		__m128 X = _mm_loadu_ps( &entries[ 0 ].Position.X );
		__m128 Y = _mm_loadu_ps( &entries[ 1 ].Position.X );
		__m128 Z = _mm_loadu_ps( &entries[ 2 ].Position.X );
		__m128 Weight = _mm_loadu_ps( &entries[ 3 ].Position.X );
		_MM_TRANSPOSE4_PS( X, Y, Z, Weight );
		return { { X, Y, Z }, Weight };
	}
#else
	/** Loads one whole entry for each lane, and transposes them within the halves of the registers. This is faster than a gather for each field. */
	[[gnu::always_inline]] inline FEntryLanes LoadEntries( const FProximityEntry* entries )
	{
		const __m256 Row0 = _mm256_loadu2_m128( &entries[ 4 ].Position.X, &entries[ 0 ].Position.X );
		const __m256 Row1 = _mm256_loadu2_m128( &entries[ 5 ].Position.X, &entries[ 1 ].Position.X );
		const __m256 Row2 = _mm256_loadu2_m128( &entries[ 6 ].Position.X, &entries[ 2 ].Position.X );
		const __m256 Row3 = _mm256_loadu2_m128( &entries[ 7 ].Position.X, &entries[ 3 ].Position.X );
		const __m256 XY01 = _mm256_unpacklo_ps( Row0, Row1 );
		const __m256 XY23 = _mm256_unpacklo_ps( Row2, Row3 );
		const __m256 ZW01 = _mm256_unpackhi_ps( Row0, Row1 );
		const __m256 ZW23 = _mm256_unpackhi_ps( Row2, Row3 );

		constexpr int Low = _MM_SHUFFLE( 1, 0, 1, 0 );
		constexpr int High = _MM_SHUFFLE( 3, 2, 3, 2 );
		return { { _mm256_shuffle_ps( XY01, XY23, Low ), _mm256_shuffle_ps( XY01, XY23, High ), _mm256_shuffle_ps( ZW01, ZW23, Low ) },
			_mm256_shuffle_ps( ZW01, ZW23, High ) };
	}
#endif

	/** The weights and counts of the entries in range. Lane k has every LaneCount-th entry, beginning with the k-th. */
	struct FProximitySums
	{
		FFloats Weights;
		FInts Counts;

		[[gnu::always_inline]] void Add( const FEntryLanes& entries, FMask active, const FVector3f& location, float rangeSquared )
		{
			const FVectors Offset = { entries.Position.X - location.X, entries.Position.Y - location.Y, entries.Position.Z - location.Z };
			const FMask InRange = active & ( SizeSquared( Offset ) < rangeSquared );
			Weights += reinterpret_cast<FFloats>( reinterpret_cast<FInts>( entries.Weight ) & InRange );
			Counts -= InRange;
		}
	};

	/** It is always inlined, so that each kernel computes only the sum that it uses. */
	[[gnu::always_inline]] inline FProximitySums SumEntriesInRange(
		const FVector3f& location, float rangeSquared, const FProximityEntry* entries, int32 start, int32 end )
	{
		FProximitySums Sums = {};
		int32 Index = start;
		for( ; Index < end && end - Index >= LaneCount; Index += LaneCount )
		{
			Sums.Add( LoadEntries( entries + Index ), ~FMask{}, location, rangeSquared );
		}
		if( Index < end )
		{
			constexpr int32 Stride = sizeof( FProximityEntry );
			const FMask Active = FirstLanes( end - Index );
			const FProximityEntry& First = entries[ Index ];
			Sums.Add( { LoadVectors( First.Position, Stride, Active ), LoadStrided( &First.Weight, Stride, Active ) }, Active, location, rangeSquared );
		}
		return Sums;
	}

	/** Adds the lanes in pairs. The order is fixed, so all levels of one width round alike. */
	template<class LanesType> auto SumLanes( LanesType lanes )
	{
		auto Sum = ( lanes[ 0 ] + lanes[ 1 ] ) + ( lanes[ 2 ] + lanes[ 3 ] );
#if KR_LANE_COUNT == 8
		Sum += ( lanes[ 4 ] + lanes[ 5 ] ) + ( lanes[ 6 ] + lanes[ 7 ] );
#endif
		return Sum;
	}
}

void KR_VARIANT( ComputeIsNearBase )(
	const FVector3f& Location, float RangeSquared, const FProximityEntry* Entries, int32 StartIndex, int32 EndIndex, float& OutWeight )
{
	OutWeight = SumLanes( SumEntriesInRange( Location, RangeSquared, Entries, StartIndex, EndIndex ).Weights );
}

void KR_VARIANT( ComputeIsNearBaseNoWeight )(
	const FVector3f& Location, float RangeSquared, const FProximityEntry* Entries, int32 StartIndex, int32 EndIndex, int32& OutCount )
{
	OutCount = SumLanes( SumEntriesInRange( Location, RangeSquared, Entries, StartIndex, EndIndex ).Counts );
}
