/*
 * Sums up the neighbours of one crab in a swarm, four crabs at a time with SSE. Assign copies
 * locations and directions into separate float arrays, padded to whole groups of four, and
 * FindNeighbours reads only those copies. Assign must therefore run first, and again once crabs
 * have moved or gone. An index means the same crab in the array given to Assign and in
 * FindNeighbours.
 */
#include "Creature/KRCrabSwarm.h"

#include "Creature/KRFlyingBabyCrab.h"

#include <xmmintrin.h>

namespace
{
	// Tied to the four-float SSE intrinsics and to the lane numbers 0 to 3 written out in
	// FindNeighbours, so it cannot be changed alone.
	constexpr int32 NumCrabLanes = 4;

	using FCrabFloats = float __attribute__( ( vector_size( NumCrabLanes * sizeof( float ) ) ) );
	using FCrabInts = int32 __attribute__( ( vector_size( NumCrabLanes * sizeof( int32 ) ) ) );

	/** Stands for the coordinates of a crab that is gone. It is out of sight of every other one. */
	const FVector NowhereNear( 1e18 );

	struct FCrabVectors
	{
		FCrabFloats X = {}, Y = {}, Z = {};

		void Add( const FCrabVectors& other )
		{
			X += other.X;
			Y += other.Y;
			Z += other.Z;
		}
		FCrabVectors Scale( FCrabFloats factor ) const { return { X * factor, Y * factor, Z * factor }; }
		/** Returns zero in the lanes that are off. */
		FCrabVectors Only( FCrabInts mask ) const { return { mask ? X : FCrabFloats{}, mask ? Y : FCrabFloats{}, mask ? Z : FCrabFloats{} }; }
	};

	double SumCrabLanes( FCrabFloats lanes ) { return ( lanes[ 0 ] + lanes[ 1 ] ) + ( lanes[ 2 ] + lanes[ 3 ] ); }
	FVector SumCrabLanes( const FCrabVectors& lanes ) { return FVector( SumCrabLanes( lanes.X ), SumCrabLanes( lanes.Y ), SumCrabLanes( lanes.Z ) ); }
}

void FKRCrabSwarm::FCoordinates::SetNum( int32 num )
{
	for( TArray<float>* const Axis : { &X, &Y, &Z } )
	{
		Axis->SetNum( num, EAllowShrinking::No );
	}
}

void FKRCrabSwarm::FCoordinates::Set( int32 index, const FVector& value )
{
	X[ index ] = static_cast<float>( value.X );
	Y[ index ] = static_cast<float>( value.Y );
	Z[ index ] = static_cast<float>( value.Z );
}

void FKRCrabSwarm::Assign( const TArray<TObjectPtr<AKRFlyingBabyCrab>>& crabs )
{
	// Rounds up to full groups: 5 crabs give 8 slots, and the last 3 hold null. FindNeighbours can
	// then load four values at a time without reading past the end.
	const int32 Num = FMath::DivideAndRoundUp( crabs.Num(), NumCrabLanes ) * NumCrabLanes;
	mCrabs.SetNum( Num, EAllowShrinking::No );
	mLocations.SetNum( Num );
	mDirections.SetNum( Num );

	const AKRFlyingBabyCrab* First = nullptr;
	for( int32 Index = 0; Index < Num; ++Index )
	{
		AKRFlyingBabyCrab* const Crab = crabs.IsValidIndex( Index ) && IsValid( crabs[ Index ] ) ? crabs[ Index ].Get() : nullptr;
		First = First ? First : Crab;
		mCrabs[ Index ] = Crab;
		// Locations are relative to the first valid crab, because floats are coarse far from the
		// origin: near 1,000,000 their step is 0.0625. First is set before this line, so it is
		// never null when Crab is valid. The common shift cancels out in the offsets between
		// crabs.
		mLocations.Set( Index, Crab ? Crab->GetActorLocation() - First->GetActorLocation() : NowhereNear );
		mDirections.Set( Index, Crab ? Crab->GetActorForwardVector() : FVector::ZeroVector );
	}
}

// The index must be that of a live crab. Empty slots all share one location and would count as
// neighbours of each other.
FKRCrabSwarm::FNeighbourSums FKRCrabSwarm::FindNeighbours(
	int32 index, float viewDistance, float avoidanceRadius, TArray<TObjectPtr<AKRFlyingBabyCrab>>& out_neighbours ) const
{
	const auto Load = []( const FCoordinates& coordinates, int32 first )
	{ return FCrabVectors{ _mm_loadu_ps( &coordinates.X[ first ] ), _mm_loadu_ps( &coordinates.Y[ first ] ), _mm_loadu_ps( &coordinates.Z[ first ] ) }; };
	const float X = mLocations.X[ index ], Y = mLocations.Y[ index ], Z = mLocations.Z[ index ];
	const float ViewDistanceSq = FMath::Square( viewDistance );
	const float MaxWeight = avoidanceRadius > SMALL_NUMBER ? 1.f : 0.f;
	// The weight falls in a line from 1 at no distance to 0 at the radius: radius 200 and distance
	// 50 give 0.75. For a radius near zero, MaxWeight is 0 and no weight is left; the lower bound
	// here avoids a division by zero.
	const float InvAvoidanceRadius = 1.f / FMath::Max( avoidanceRadius, SMALL_NUMBER );

	// Makes room for every slot, since the loop below writes each crab before it knows whether to
	// keep it.
	out_neighbours.SetNum( mCrabs.Num(), EAllowShrinking::No );
	TObjectPtr<AKRFlyingBabyCrab>* const Neighbours = out_neighbours.GetData();
	AKRFlyingBabyCrab* const* const Crabs = mCrabs.GetData();
	int32 NumNeighbours = 0;
	FCrabVectors Offsets, Directions, Avoidance;
	FCrabFloats Weights = {};
	for( int32 First = 0; First < mCrabs.Num(); First += NumCrabLanes )
	{
		const FCrabVectors Location = Load( mLocations, First );
		const FCrabVectors Offset = { Location.X - X, Location.Y - Y, Location.Z - Z };
		// An empty slot gives about 3e36 here, which still fits in a float, so the comparison
		// works on a finite number.
		const FCrabFloats DistanceSq = Offset.X * Offset.X + Offset.Y * Offset.Y + Offset.Z * Offset.Z;
		// A lane is -1 where both tests hold, otherwise 0. The second test leaves out the crab
		// itself: for index 6, the group starting at 4 has lane 2 switched off, and no other group
		// is affected.
		const FCrabInts IsNeighbour = ( DistanceSq <= ViewDistanceSq ) & ( FCrabInts{ 0, 1, 2, 3 } != index - First );
		const FCrabFloats Distance = _mm_sqrt_ps( DistanceSq );
		const FCrabFloats Weight = _mm_max_ps( MaxWeight - Distance * InvAvoidanceRadius, FCrabFloats{} );
		// Subtracting a zero vector spreads SMALL_NUMBER over the four lanes. This floor keeps the
		// division finite if two crabs share a spot.
		const FCrabFloats InvDistance = 1.f / FCrabFloats( _mm_max_ps( Distance, SMALL_NUMBER - FCrabFloats{} ) );

		const FCrabVectors Seen = Offset.Only( IsNeighbour );
		const FCrabFloats SeenWeight = IsNeighbour ? Weight : FCrabFloats{};
		Offsets.Add( Seen );
		Directions.Add( Load( mDirections, First ).Only( IsNeighbour ) );
		// The minus sign turns the offset into a push away from the neighbour. Offset (30, 40, 0),
		// distance 50 and weight 0.75 add (-0.45, -0.6, 0).
		Avoidance.Add( Seen.Scale( -SeenWeight * InvDistance ) );
		Weights += SeenWeight;

		// Each crab is written, and the next one takes its place if it is no neighbour. A branch would often be predicted wrongly.
		for( int32 Lane = 0; Lane < NumCrabLanes; ++Lane )
		{
			Neighbours[ NumNeighbours ] = Crabs[ First + Lane ];
			// Subtracting the mask's -1 moves on by one. The count never exceeds the slots already
			// visited, so the writes stay inside the array.
			NumNeighbours -= IsNeighbour[ Lane ];
		}
	}
	out_neighbours.SetNum( NumNeighbours, EAllowShrinking::No );
	// These are sums, not averages; the number of neighbours is the length of out_neighbours.
	return { SumCrabLanes( Offsets ), SumCrabLanes( Directions ), SumCrabLanes( Avoidance ), SumCrabLanes( Weights ) };
}
