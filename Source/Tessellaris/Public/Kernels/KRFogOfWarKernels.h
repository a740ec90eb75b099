#pragma once

#include "Kernels/KRInstructionSet.h"

/**
 * These kernels clear a disc of the fog of war. Data is a square image of four bytes for each pixel, of which only the third, the red one, is changed,
 * and only upwards. Start and End limit the work to a part of the pixels in the disc's bounding box, which are counted row by row. So workers can
 * share a disc. Pixels outside the image are skipped.
 */

/** Raises the pixels within the inner radius to UpperRange, and those beyond it to values that fall by 255 up to the outer radius. MaxValue is not used. */
KR_DECLARE_KERNEL( ComputeFOVGradiant, uint8* Data, int32 Start, int32 End, float UpperRange, int32 TextureSize, int32 TextureSizeSquared, int32 BoxWidth,
	int32 BoxHeight, int32 BoxMinX, int32 BoxMinY, float CenterX, float CenterY, float RadiusSquared, float Radius, float OuterRadius, uint8 MaxValue );

/** Raises the pixels within the radius to MaxValue. UpperRange is not used. */
KR_DECLARE_KERNEL( ComputeFOVNoGradiant, uint8* Data, int32 Start, int32 End, float UpperRange, int32 TextureSize, int32 TextureSizeSquared, int32 BoxWidth,
	int32 BoxHeight, int32 BoxMinX, int32 BoxMinY, float CenterX, float CenterY, float RadiusSquared, uint8 MaxValue );
