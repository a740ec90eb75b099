/*
 * Keeps a rectangle as two corners and derives its size, area and overlaps from them. Because Max
 * is exclusive, the size is a plain difference, and neighbours that share an edge do not
 * intersect.
 */
#pragma once

#include "Math/IntPoint.h"

/** A rectangle with whole numbers. Min lies inside of it, and Max outside. */
struct FIntRect
{
	FIntPoint Min{ 0, 0 };
	FIntPoint Max{ 0, 0 };

	FIntRect() = default;
	FIntRect(int32 X0, int32 Y0, int32 X1, int32 Y1)
		: Min(X0, Y0)
		, Max(X1, Y1)
	{}
	FIntRect(FIntPoint InMin, FIntPoint InMax)
		: Min(InMin)
		, Max(InMax)
	{}
	bool operator==(const FIntRect&) const = default;
	int32 Width() const { return Max.X - Min.X; }
	int32 Height() const { return Max.Y - Min.Y; }
	FIntPoint Size() const { return Max - Min; }
	int32 Area() const { return Width() * Height(); }
	bool IsEmpty() const { return Width() == 0 && Height() == 0; }
	bool Contains(FIntPoint P) const { return P.X >= Min.X && P.X < Max.X && P.Y >= Min.Y && P.Y < Max.Y; }
	bool Intersect(const FIntRect& Other) const { return Other.Min.X < Max.X && Other.Max.X > Min.X && Other.Min.Y < Max.Y && Other.Max.Y > Min.Y; }
	/* Clamps both corners into R, so a rectangle outside of R shrinks to nothing at its edge: X
	   from 0 to 10, clipped to 20 to 30, becomes 20 to 20. */
	void Clip(const FIntRect& R)
	{
		Min = Min.ComponentMax(R.Min).ComponentMin(R.Max);
		Max = Max.ComponentMin(R.Max).ComponentMax(R.Min);
	}
	void Include(FIntPoint P)
	{
		Min = Min.ComponentMin(P);
		Max = Max.ComponentMax(P);
	}
	/* A default rectangle counts as the point (0, 0): its union with (5, 5, 9, 9) is (0, 0, 9, 9). */
	void Union(const FIntRect& R)
	{
		Min = Min.ComponentMin(R.Min);
		Max = Max.ComponentMax(R.Max);
	}
	FString ToString() const;
};
