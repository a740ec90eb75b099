#pragma once

#include "Math/Matrix.h"

/** A matrix of a rotation and a translation. */
struct CORE_API FRotationTranslationMatrix : FMatrix
{
	FRotationTranslationMatrix(const FRotator& Rotation, const FVector& Origin);
	static FMatrix Make(const FRotator& Rotation, const FVector& Origin) { return FRotationTranslationMatrix(Rotation, Origin); }
};

/** A matrix of a rotation. Its functions with two axes keep the first one exactly, and the second only roughly. */
struct CORE_API FRotationMatrix : FRotationTranslationMatrix
{
	explicit FRotationMatrix(const FRotator& Rotation)
		: FRotationTranslationMatrix(Rotation, FVector::ZeroVector)
	{}
	static FMatrix Make(const FRotator& Rotation) { return FRotationMatrix(Rotation); }
	static FMatrix Make(const FQuat& Rotation) { return Rotation.ToMatrix(); }
	static FMatrix MakeFromX(const FVector& XAxis);
	static FMatrix MakeFromZ(const FVector& ZAxis);
	static FMatrix MakeFromXY(const FVector& XAxis, const FVector& YAxis);
	static FMatrix MakeFromXZ(const FVector& XAxis, const FVector& ZAxis);
	static FMatrix MakeFromYX(const FVector& YAxis, const FVector& XAxis);
	static FMatrix MakeFromYZ(const FVector& YAxis, const FVector& ZAxis);
	static FMatrix MakeFromZX(const FVector& ZAxis, const FVector& XAxis);
	static FMatrix MakeFromZY(const FVector& ZAxis, const FVector& YAxis);
};
