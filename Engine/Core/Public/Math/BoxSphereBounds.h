/*
 * Combines a box and a sphere around one origin, so that a quick distance test and a tighter box
 * test can use the same bounds. Whenever bounds are built from a box, merged or transformed, the
 * box is worked out first and gives the origin and a radius that reaches its corners. A smaller
 * radius replaces that one if the known spheres allow it.
 */
#pragma once

#include "Math/Sphere.h"

namespace UE::Math
{
	/** A box and a sphere with the same centre. What they bound lies in both. */
	template<typename T, typename TExtent> struct TBoxSphereBounds
	{
		TVector<T> Origin;
		TVector<TExtent> BoxExtent;
		TExtent SphereRadius;

		TBoxSphereBounds()
			: TBoxSphereBounds(ForceInit)
		{}
		explicit constexpr TBoxSphereBounds(EForceInit)
			: Origin(0, 0, 0)
			, BoxExtent(0, 0, 0)
			, SphereRadius(0)
		{}
		constexpr TBoxSphereBounds(const TVector<T>& InOrigin, const TVector<TExtent>& InExtent, TExtent InRadius)
			: Origin(InOrigin)
			, BoxExtent(InExtent)
			, SphereRadius(InRadius)
		{}
		TBoxSphereBounds(const TBox<T>& Box, const TSphere<T>& Sphere)
			: TBoxSphereBounds(Box)
		{
			// The sphere may have another centre, so its radius must grow by the distance between
			// the centres. With a box extent of (3, 4, 0) the radius starts at 5; a Sphere.W of 4
			// at the same centre lowers it to 4, but 2 units away it would need 6, so 5 stays.
			SphereRadius = FMath::Min(SphereRadius, (TExtent)((Sphere.Center - Origin).Size() + Sphere.W));
		}
		explicit TBoxSphereBounds(const TBox<T>& Box)
			: Origin(Box.GetCenter())
			, BoxExtent(Box.GetExtent())
			, SphereRadius((TExtent)BoxExtent.Size())
		{}
		explicit TBoxSphereBounds(const TSphere<T>& Sphere)
			: Origin(Sphere.Center)
			, BoxExtent((TExtent)Sphere.W)
			, SphereRadius((TExtent)Sphere.W)
		{}
		template<typename U, typename UExtent>
			requires(!std::is_same_v<TBoxSphereBounds, TBoxSphereBounds<U, UExtent>>)
		explicit TBoxSphereBounds(const TBoxSphereBounds<U, UExtent>& B)
			: Origin(B.Origin)
			, BoxExtent(B.BoxExtent)
			, SphereRadius((TExtent)B.SphereRadius)
		{}

		bool operator==(const TBoxSphereBounds& B) const { return Origin == B.Origin && BoxExtent == B.BoxExtent && SphereRadius == B.SphereRadius; }
		TBoxSphereBounds operator+(const TBoxSphereBounds& Other) const
		{
			TBoxSphereBounds Result(GetBox() + Other.GetBox());
			// The new sphere must reach the far side of both old ones. Bounds with extent (1, 1,
			// 1) and radius 1 at X = 0 and X = 4 give a box with extent (3, 1, 1), whose corners
			// are about 3.32 away; the spheres need only 2 + 1 = 3, so the radius is 3.
			Result.SphereRadius = FMath::Min(Result.SphereRadius,
				(TExtent)FMath::Max((Origin - Result.Origin).Size() + SphereRadius, (Other.Origin - Result.Origin).Size() + Other.SphereRadius));
			return Result;
		}
		TBox<T> GetBox() const { return TBox<T>(Origin - TVector<T>(BoxExtent), Origin + TVector<T>(BoxExtent)); }
		TBoxSphereBounds ExpandBy(TExtent V) const { return TBoxSphereBounds(Origin, BoxExtent + V, SphereRadius + V); }
		TBoxSphereBounds TransformBy(const TTransform<T>& M) const
		{
			// If the scale differs between the axes, the sphere around the new box may be smaller than the scaled sphere.
			TBoxSphereBounds Result(GetBox().TransformBy(M));
			Result.SphereRadius = FMath::Min(Result.SphereRadius, (TExtent)(SphereRadius * M.GetMaximumAxisScale()));
			return Result;
		}
		// An infinite radius is reported too, not only NaN.
		bool ContainsNaN() const { return Origin.ContainsNaN() || BoxExtent.ContainsNaN() || !std::isfinite(SphereRadius); }
		FString ToString() const;
		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}
	};

	template<typename T, typename TExtent> CORE_API FArchive& operator<<(FArchive& Ar, TBoxSphereBounds<T, TExtent>& B);
}
