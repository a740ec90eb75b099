/*
 * Compiles the shared kernels for AVX with eight floats to a vector, and supplies the small
 * operations they are written with.
 */
#include "Kernels/KRKernelIncludes.h"

#pragma GCC push_options
#pragma GCC target( "avx" )

#define KR_VARIANT( Name ) Name##_avx
#define KR_LANE_COUNT 8
#include "Kernels/KRLanes.inl"

namespace
{
	// AVX alone has no fused multiply-add, so this rounds twice.
	FFloats MultiplyAdd( FFloats a, FFloats b, FFloats c ) { return a * b + c; }
	FFloats EstimateInverseSqrt( FFloats value ) { return _mm256_rsqrt_ps( value ); }
	bool AnyLane( FMask mask ) { return _mm256_movemask_ps( reinterpret_cast<__m256>( mask ) ) != 0; }
	FFloats Floor( FFloats value ) { return _mm256_floor_ps( value ); }
	FFloats Sqrt( FFloats value ) { return _mm256_sqrt_ps( value ); }
}

#include "Kernels/KRLaneLoads_Scalar.inl"
#include "Kernels/KRKernels.inl"

#pragma GCC pop_options
