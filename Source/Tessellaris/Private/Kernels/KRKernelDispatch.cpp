/*
 * Gives callers one plain function for each kernel and forwards its arguments unchanged to the
 * variant that KR_BEST_KERNEL selects. The variants are the same kernels compiled for different
 * instruction sets, with suffixes such as _sse4 and _avx. A changed parameter therefore has to
 * change here, in the declarations and in the shared kernel source together.
 */
#include "Kernels/KRConveyorKernels.h"
#include "Kernels/KRFogOfWarKernels.h"
#include "Kernels/KRProximityKernels.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRProximityKernels )

void ComputeIsNearBase( const FVector3f& Location, float RangeSquared, const FProximityEntry* Entries, int32 StartIndex, int32 EndIndex, float& OutWeight )
{
	KR_BEST_KERNEL( ComputeIsNearBase )( Location, RangeSquared, Entries, StartIndex, EndIndex, OutWeight );
}

// Differs from ComputeIsNearBase in its result alone: an integer count instead of a float weight.
void ComputeIsNearBaseNoWeight(
	const FVector3f& Location, float RangeSquared, const FProximityEntry* Entries, int32 StartIndex, int32 EndIndex, int32& OutCount )
{
	KR_BEST_KERNEL( ComputeIsNearBaseNoWeight )( Location, RangeSquared, Entries, StartIndex, EndIndex, OutCount );
}

// Fills five arrays whose types match the ones that ComputeTransforms reads, so its output can be
// passed on there. SplineTransforms has to come from the caller.
void CalculuatePrepData( const FPrepEntry* Entries, FVector3f* StartPositions, FVector3f* StartTangents, FVector3f* EndPositions, FVector3f* EndTangents,
	float* Alphas, int32 Count )
{
	KR_BEST_KERNEL( CalculuatePrepData )( Entries, StartPositions, StartTangents, EndPositions, EndTangents, Alphas, Count );
}

// The inputs are single precision while FMatrix holds doubles, so the results are widened on the
// way out.
void ComputeTransforms( FMatrix* OutTransforms, const FVector3f* StartPositions, const FVector3f* StartTangents, const FVector3f* EndPositions,
	const FVector3f* EndTangents, const FTransform3f* SplineTransforms, const float* Alphas, int32 Count )
{
	KR_BEST_KERNEL( ComputeTransforms )( OutTransforms, StartPositions, StartTangents, EndPositions, EndTangents, SplineTransforms, Alphas, Count );
}

// Items is the only pointer and nothing is returned, so the results go into the items themselves.
void ComputeItemsRenderTransforms( FConveyorItemData* Items, int32 Count, float Unused )
{
	KR_BEST_KERNEL( ComputeItemsRenderTransforms )( Items, Count, Unused );
}

// Takes Radius and OuterRadius in addition to what ComputeFOVNoGradiant takes. Many neighbouring
// parameters share a type, so the compiler does not notice two swapped arguments.
void ComputeFOVGradiant( uint8* Data, int32 Start, int32 End, float UpperRange, int32 TextureSize, int32 TextureSizeSquared, int32 BoxWidth, int32 BoxHeight,
	int32 BoxMinX, int32 BoxMinY, float CenterX, float CenterY, float RadiusSquared, float Radius, float OuterRadius, uint8 MaxValue )
{
	KR_BEST_KERNEL( ComputeFOVGradiant )
	( Data, Start, End, UpperRange, TextureSize, TextureSizeSquared, BoxWidth, BoxHeight, BoxMinX, BoxMinY, CenterX, CenterY, RadiusSquared, Radius,
		OuterRadius, MaxValue );
}

void ComputeFOVNoGradiant( uint8* Data, int32 Start, int32 End, float UpperRange, int32 TextureSize, int32 TextureSizeSquared, int32 BoxWidth, int32 BoxHeight,
	int32 BoxMinX, int32 BoxMinY, float CenterX, float CenterY, float RadiusSquared, uint8 MaxValue )
{
	KR_BEST_KERNEL( ComputeFOVNoGradiant )
	( Data, Start, End, UpperRange, TextureSize, TextureSizeSquared, BoxWidth, BoxHeight, BoxMinX, BoxMinY, CenterX, CenterY, RadiusSquared, MaxValue );
}
