#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "Geometry.generated.h"

/** A uniform scale, followed by a translation. */
class FSlateLayoutTransform
{
public:
	explicit FSlateLayoutTransform(float InScale = 1.f, const FVector2f& InTranslation = FVector2f::ZeroVector)
		: Scale(InScale)
		, Translation(InTranslation)
	{}
	explicit FSlateLayoutTransform(const FVector2f& InTranslation)
		: FSlateLayoutTransform(1.f, InTranslation)
	{}

	float GetScale() const { return Scale; }
	FVector2f GetTranslation() const { return Translation; }

private:
	float Scale;
	FVector2f Translation;
};

/** A scale for each axis, followed by a translation. The shell neither turns nor shears widgets. */
class FSlateRenderTransform
{
public:
	explicit FSlateRenderTransform(const FVector2f& InScale = FVector2f(1.f, 1.f), const FVector2f& InTranslation = FVector2f::ZeroVector)
		: Scale(InScale)
		, Translation(InTranslation)
	{}

	FVector2f TransformPoint(const FVector2f& Point) const { return TransformVector(Point) + Translation; }
	FVector2f TransformVector(const FVector2f& Vector) const { return FVector2f(Vector.X * Scale.X, Vector.Y * Scale.Y); }
	FVector2f GetTranslation() const { return Translation; }

private:
	FVector2f Scale;
	FVector2f Translation;
};

/** Where one element is drawn. */
struct FPaintGeometry
{
	FVector2f GetLocalSize() const { return LocalSize; }

	/** The top left corner, in pixels of the window. */
	FVector2f DrawPosition = FVector2f::ZeroVector;
	/** Pixels for each local unit. */
	float DrawScale = 1.f;
	FVector2f LocalSize = FVector2f::ZeroVector;
};

/** The area of a widget. A shell: nothing is laid out, so code that paints a widget or measures distances between widgets must create their geometry. */
USTRUCT(BlueprintType)
struct SLATE_API FGeometry
{
	GENERATED_BODY()

	static FGeometry MakeRoot(const FVector2f& InLocalSize, const FSlateLayoutTransform& LayoutTransform)
	{
		FGeometry Geometry;
		Geometry.Size = InLocalSize;
		Geometry.Scale = LayoutTransform.GetScale();
		Geometry.AbsolutePosition = LayoutTransform.GetTranslation();
		return Geometry;
	}

	FVector2f GetLocalSize() const { return Size; }
	/** Returns the transform from this geometry's local space to the pixels of the window. */
	FSlateRenderTransform GetAccumulatedRenderTransform() const { return FSlateRenderTransform(FVector2f(Scale, Scale), AbsolutePosition); }
	/** Returns the place of an element whose size and transform are given in this geometry's local space. */
	FPaintGeometry ToPaintGeometry(const FVector2f& InLocalSize, const FSlateLayoutTransform& InLayoutTransform) const
	{
		return { AbsolutePosition + InLayoutTransform.GetTranslation() * Scale, InLayoutTransform.GetScale() * Scale, InLocalSize };
	}

	FVector2f Size = FVector2f::ZeroVector;
	/** Pixels for each local unit. */
	float Scale = 1.f;
	FVector2f AbsolutePosition = FVector2f::ZeroVector;
};
