/*
 * Flattens a double-precision transform into twelve floats that can be copied as a block.
 */
#pragma once

#include "CoreMinimal.h"

/** A transform as the renderer stores it: three scaled axes and an origin, in single precision. */
struct FRenderTransform
{
	FVector3f TransformRows[3] = { FVector3f(1.f, 0.f, 0.f), FVector3f(0.f, 1.f, 0.f), FVector3f(0.f, 0.f, 1.f) };
	FVector3f Origin = FVector3f(0.f, 0.f, 0.f);

	FRenderTransform() = default;
	FRenderTransform(const FVector3f& InXAxis, const FVector3f& InYAxis, const FVector3f& InZAxis, const FVector3f& InOrigin)
		: TransformRows{ InXAxis, InYAxis, InZAxis }
		, Origin(InOrigin)
	{}
	/* TransformVector applies rotation and scale but no translation, so each row keeps its axis's
	   scale: unrotated with scale (2, 1, 1), the first row is (2, 0, 0). */
	FRenderTransform(const FTransform& Transform)
		: FRenderTransform(FVector3f(Transform.TransformVector(FVector::ForwardVector)), FVector3f(Transform.TransformVector(FVector::RightVector)),
			  FVector3f(Transform.TransformVector(FVector::UpVector)), FVector3f(Transform.GetTranslation()))
	{}

	static ENGINE_API const FRenderTransform Identity;
};

/* Four vectors of three 4-byte floats give 48; another member or padding would break this. */
static_assert(sizeof(FRenderTransform) == 48, "Render transforms are copied as raw memory.");
