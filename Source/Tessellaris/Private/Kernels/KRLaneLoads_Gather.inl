// The loads of the levels with gather instructions. A lane that is off reads no memory and gets 0.

namespace
{
	/** Loads the float at first + lane * stride bytes. */
	FFloats LoadStrided( const float* first, int32 stride, FMask active )
	{
		const FInts Offsets = GetLaneNumbers() * stride;
		return _mm256_mask_i32gather_ps( _mm256_setzero_ps(), first, reinterpret_cast<__m256i>( Offsets ), reinterpret_cast<__m256>( active ), 1 );
	}

	// A register holds only four addresses, so the loads below gather the low and the high half of the lanes separately.

	__m128i GetHalf( FInts values, int32 half )
	{
		const __m256i Register = reinterpret_cast<__m256i>( values );
		return half == 0 ? _mm256_castsi256_si128( Register ) : _mm256_extracti128_si256( Register, 1 );
	}

	__m256i GetAddresses( const FPointers& bases, FInts offsets, int32 half )
	{
		const __m256i Bases = _mm256_loadu_si256( reinterpret_cast<const __m256i*>( &bases.Lane[ half * LaneCount / 2 ] ) );
		return _mm256_add_epi64( Bases, _mm256_cvtepi32_epi64( GetHalf( offsets, half ) ) );
	}

	__m128 GatherFloats( const FPointers& bases, FInts offsets, FMask active, int32 half )
	{
		return _mm256_mask_i64gather_ps( _mm_setzero_ps(), nullptr, GetAddresses( bases, offsets, half ), _mm_castsi128_ps( GetHalf( active, half ) ), 1 );
	}

	__m128 GatherDoublesAsFloats( const FPointers& bases, FInts offsets, FMask active, int32 half )
	{
		const __m256d Mask = _mm256_castsi256_pd( _mm256_cvtepi32_epi64( GetHalf( active, half ) ) );
		return _mm256_cvtpd_ps( _mm256_mask_i64gather_pd( _mm256_setzero_pd(), nullptr, GetAddresses( bases, offsets, half ), Mask, 1 ) );
	}

	/** These load the value at each lane's base + offset bytes. */
	FFloats LoadFloats( const FPointers& bases, FInts offsets, FMask active )
	{
		return _mm256_set_m128( GatherFloats( bases, offsets, active, 1 ), GatherFloats( bases, offsets, active, 0 ) );
	}

	FFloats LoadDoublesAsFloats( const FPointers& bases, FInts offsets, FMask active )
	{
		return _mm256_set_m128( GatherDoublesAsFloats( bases, offsets, active, 1 ), GatherDoublesAsFloats( bases, offsets, active, 0 ) );
	}
}
