// The types that hold one value for each lane. Arithmetic, comparisons and the operator ?: work on them lane by lane.

namespace
{
	constexpr int32 LaneCount = KR_LANE_COUNT;

	using FFloats = float __attribute__( ( vector_size( LaneCount * sizeof( float ) ) ) );
	using FInts = int32 __attribute__( ( vector_size( LaneCount * sizeof( int32 ) ) ) );
	/** -1 in the lanes that are on, and 0 in the others. */
	using FMask = FInts;

	struct FVectors
	{
		FFloats X, Y, Z;
	};

	struct FPointers
	{
		const void* Lane[ LaneCount ];
	};

	FFloats Splat( float value ) { return value - FFloats{}; }

	FInts GetLaneNumbers()
	{
#if KR_LANE_COUNT == 4
		return FInts{ 0, 1, 2, 3 };
#else
		return FInts{ 0, 1, 2, 3, 4, 5, 6, 7 };
#endif
	}

	/** Returns how many lanes have work when this many elements are left. */
	int32 CountActiveLanes( int32 numLeft ) { return numLeft < LaneCount ? numLeft : LaneCount; }
	FMask FirstLanes( int32 num ) { return GetLaneNumbers() < num; }

	FVectors operator+( const FVectors& a, const FVectors& b ) { return { a.X + b.X, a.Y + b.Y, a.Z + b.Z }; }
	FVectors operator*( const FVectors& a, FFloats scale ) { return { a.X * scale, a.Y * scale, a.Z * scale }; }
	FVectors Cross( const FVectors& a, const FVectors& b ) { return { a.Y * b.Z - a.Z * b.Y, a.Z * b.X - a.X * b.Z, a.X * b.Y - a.Y * b.X }; }
}
