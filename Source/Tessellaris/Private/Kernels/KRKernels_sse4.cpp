/*
 * Compiles the shared kernels for SSE4.1 with four floats to a vector, and supplies their small
 * operations.
 */
#include "Kernels/KRKernelIncludes.h"

#pragma GCC push_options
#pragma GCC target( "sse4.1" )

#define KR_VARIANT( Name ) Name##_sse4
#define KR_LANE_COUNT 4
#include "Kernels/KRLanes.inl"

namespace
{
	FFloats MultiplyAdd( FFloats a, FFloats b, FFloats c ) { return a * b + c; }
	FFloats EstimateInverseSqrt( FFloats value ) { return _mm_rsqrt_ps( value ); }
	// Tests the sign bits, which are set in a lane of all ones.
	bool AnyLane( FMask mask ) { return _mm_movemask_ps( reinterpret_cast<__m128>( mask ) ) != 0; }
	// This instruction is what requires SSE4.1.
	FFloats Floor( FFloats value ) { return _mm_floor_ps( value ); }
	FFloats Sqrt( FFloats value ) { return _mm_sqrt_ps( value ); }
}

#include "Kernels/KRLaneLoads_Scalar.inl"
#include "Kernels/KRKernels.inl"

#pragma GCC pop_options
