// The loads of the levels without gather instructions. A lane that is off reads no memory and gets 0.

namespace
{
	/** Loads the float at first + lane * stride bytes. */
	FFloats LoadStrided( const float* first, int32 stride, FMask active )
	{
		FFloats Result = {};
		for( int32 Lane = 0; Lane < LaneCount; ++Lane )
		{
			if( active[ Lane ] )
			{
				Result[ Lane ] = *reinterpret_cast<const float*>( reinterpret_cast<const uint8*>( first ) + Lane * stride );
			}
		}
		return Result;
	}

	template<class ValueType> FFloats LoadEachLane( const FPointers& bases, FInts offsets, FMask active )
	{
		FFloats Result = {};
		for( int32 Lane = 0; Lane < LaneCount; ++Lane )
		{
			if( active[ Lane ] )
			{
				Result[ Lane ] = static_cast<float>( *reinterpret_cast<const ValueType*>( static_cast<const uint8*>( bases.Lane[ Lane ] ) + offsets[ Lane ] ) );
			}
		}
		return Result;
	}

	/** These load the value at each lane's base + offset bytes. */
	FFloats LoadFloats( const FPointers& bases, FInts offsets, FMask active ) { return LoadEachLane<float>( bases, offsets, active ); }
	FFloats LoadDoublesAsFloats( const FPointers& bases, FInts offsets, FMask active ) { return LoadEachLane<double>( bases, offsets, active ); }
}
