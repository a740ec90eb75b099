// All kernels of one level, and what they share. The including file has defined the level's primitives and loads.

namespace
{
	/** Loads the vector at first + lane * stride bytes. */
	FVectors LoadVectors( const FVector3f& first, int32 stride, FMask active )
	{
		return { LoadStrided( &first.X, stride, active ), LoadStrided( &first.Y, stride, active ), LoadStrided( &first.Z, stride, active ) };
	}

	FFloats SizeSquared( const FVectors& v ) { return MultiplyAdd( v.Z, v.Z, MultiplyAdd( v.X, v.X, v.Y * v.Y ) ); }
}

#include "Kernels/KRProximityKernels.inl"
#include "Kernels/KRConveyorPrepKernel.inl"
#include "Kernels/KRConveyorTransformKernels.inl"
#include "Kernels/KRFogOfWarKernels.inl"
