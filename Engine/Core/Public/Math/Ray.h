/*
 * Follows a half line from an origin, and finds its closest point by projecting onto the
 * direction.
 */
#pragma once

#include "Math/Vector.h"

namespace UE::Math
{
	template<typename T> struct TRay
	{
		TVector<T> Origin;
		TVector<T> Direction;

		TRay()
			: Origin(0, 0, 0)
			, Direction(0, 0, 1)
		{}
		TRay(const TVector<T>& InOrigin, const TVector<T>& InDirection, bool bDirectionIsNormalized = false)
			: Origin(InOrigin)
			, Direction(InDirection)
		{
			/* A direction passed as normalised is stored as given. It must have length 1, or
			   parameters are no longer distances and GetParameter no longer matches PointAt. */
			if (!bDirectionIsNormalized)
			{
				Direction.Normalize();
			}
		}
		TVector<T> PointAt(T Parameter) const { return Origin + Direction * Parameter; }
		T GetParameter(const TVector<T>& Point) const { return Direction | (Point - Origin); }
		/** Points behind the origin belong to the origin. */
		TVector<T> ClosestPoint(const TVector<T>& Point) const { return PointAt(FMath::Max(GetParameter(Point), T(0))); }
		T Dist(const TVector<T>& Point) const { return (Point - ClosestPoint(Point)).Size(); }
	};
}
