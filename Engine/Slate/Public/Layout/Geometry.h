#pragma once

#include "CoreMinimal.h"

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

/** The area in which a widget is drawn. A shell: nothing is laid out, so whoever paints a widget makes its geometry. */
struct FGeometry
{
	static FGeometry MakeRoot(const FVector2f& InLocalSize, const FSlateLayoutTransform& LayoutTransform)
	{
		return { InLocalSize, LayoutTransform.GetScale(), LayoutTransform.GetTranslation() };
	}

	FVector2f GetLocalSize() const { return Size; }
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
