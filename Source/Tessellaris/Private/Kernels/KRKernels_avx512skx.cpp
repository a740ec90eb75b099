/*
 * Compiles the shared kernels for AVX-512 but stays at eight lanes, using the 256-bit forms of its
 * instructions.
 */
#include "Kernels/KRKernelIncludes.h"

#pragma GCC push_options
#pragma GCC target( "avx2,fma,avx512f,avx512vl,avx512bw,avx512dq,prefer-vector-width=256" )

#define KR_VARIANT( Name ) Name##_avx512skx
#define KR_LANE_COUNT 8
#include "Kernels/KRLanes.inl"

namespace
{
	// Rounds once, so the last bits can differ from the AVX and SSE4 variants.
	FFloats MultiplyAdd( FFloats a, FFloats b, FFloats c ) { return _mm256_fmadd_ps( a, b, c ); }
	FFloats EstimateInverseSqrt( FFloats value ) { return _mm256_rsqrt14_ps( value ); }
	// Collects the sign bit of each lane.
	bool AnyLane( FMask mask ) { return _mm256_movepi32_mask( reinterpret_cast<__m256i>( mask ) ) != 0; }
	FFloats Floor( FFloats value ) { return _mm256_floor_ps( value ); }
	FFloats Sqrt( FFloats value ) { return _mm256_sqrt_ps( value ); }
}

#include "Kernels/KRLaneLoads_Gather.inl"
#include "Kernels/KRKernels.inl"

#pragma GCC pop_options
