/*
 * Tests, moves and joins spheres given by a centre and a radius. The containment tests compare
 * squared distances to avoid a root, which is valid only where the radius side is not negative.
 */
#pragma once

#include "Math/Box.h"

namespace UE::Math
{
	template<typename T> struct TSphere
	{
		TVector<T> Center;
		T W; // the radius

		TSphere() = default;
		explicit constexpr TSphere(EForceInit)
			: Center(0, 0, 0)
			, W(0)
		{}
		explicit constexpr TSphere(T InW)
			: Center(0, 0, 0)
			, W(InW)
		{}
		constexpr TSphere(const TVector<T>& InCenter, T InW)
			: Center(InCenter)
			, W(InW)
		{}
		/** Makes a sphere that contains all points. It may be a little larger than the smallest one. */
		TSphere(const TVector<T>* Points, int32 Count);

		bool Equals(const TSphere& S, T Tolerance = UE_KINDA_SMALL_NUMBER) const
		{
			return Center.Equals(S.Center, Tolerance) && std::fabs(W - S.W) <= Tolerance;
		}
		bool IsInside(const TSphere& Other, T Tolerance = UE_KINDA_SMALL_NUMBER) const
		{
			// This sphere fits if the distance of the centres plus its radius is at most the other
			// radius. The first test must stay: with radius 5 in radius 2 the difference is about
			// -3, and its square 9 would accept close centres.
			return W <= Other.W + Tolerance && (Center - Other.Center).SizeSquared() <= FMath::Square(Other.W + Tolerance - W);
		}
		bool IsInside(const TVector<T>& P, T Tolerance = UE_KINDA_SMALL_NUMBER) const { return (Center - P).SizeSquared() <= FMath::Square(W + Tolerance); }
		// Uses the largest scale, so the result still encloses the sphere after uneven scaling:
		// radius 2 with scale (1,2,3) becomes 6.
		TSphere TransformBy(const TTransform<T>& M) const { return TSphere(M.TransformPosition(Center), W * M.GetMaximumAxisScale()); }
		T GetVolume() const { return T(4. / 3. * UE_DOUBLE_PI) * W * W * W; }
		TSphere& operator+=(const TSphere& Other);
		// Joins into a copy, so this sphere stays unchanged.
		TSphere operator+(const TSphere& Other) const { return TSphere(*this) += Other; }
		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}
	};

	template<typename T> CORE_API FArchive& operator<<(FArchive& Ar, TSphere<T>& S);
}
