/*
 * Stores a plane as a normal, in the inherited X, Y and Z, and an offset W, which is the dot
 * product of the normal with any point on the plane. The constructors take W as given or derive it
 * from a point, and PlaneDot subtracts it again to tell the side of a point. GetOrigin, PlaneDot
 * and PointPlaneProject give true positions and distances only while the normal has length 1.
 */
#pragma once

#include "Math/Vector4.h"

namespace UE::Math
{
	/** The plane of all points with X*x + Y*y + Z*z = W. */
	template<typename T> struct alignas(16) TPlane : TVector<T>
	{
		using TVector<T>::X;
		using TVector<T>::Y;
		using TVector<T>::Z;
		T W;

		TPlane() = default;
		constexpr TPlane(const TVector4<T>& V)
			: TVector<T>(V.X, V.Y, V.Z)
			, W(V.W)
		{}
		constexpr TPlane(T InX, T InY, T InZ, T InW)
			: TVector<T>(InX, InY, InZ)
			, W(InW)
		{}
		constexpr TPlane(const TVector<T>& Normal, T InW)
			: TVector<T>(Normal)
			, W(InW)
		{}
		constexpr TPlane(const TVector<T>& Base, const TVector<T>& Normal)
			: TVector<T>(Normal)
			, W(Base | Normal)
		{}
		/* The base is initialised before W, so W already reads the finished normal. A=(0,0,5),
		   B=(1,0,5) and C=(0,1,5) give the normal (0,0,1) and W=5. Swapping two points turns the
		   normal round. */
		TPlane(const TVector<T>& A, const TVector<T>& B, const TVector<T>& C)
			: TVector<T>(((B - A) ^ (C - A)).GetSafeNormal())
			, W(A | *this)
		{}
		explicit constexpr TPlane(EForceInit)
			: TVector<T>(0, 0, 0)
			, W(0)
		{}

		/** Returns the distance of a point. It is positive on the side that the normal points to. */
		constexpr T PlaneDot(const TVector<T>& P) const { return X * P.X + Y * P.Y + Z * P.Z - W; }
		TVector<T> GetOrigin() const { return GetNormal() * W; }
		const TVector<T>& GetNormal() const { return *this; }
		/* The same points stay on the plane, but PlaneDot changes its sign. */
		TPlane Flip() const { return TPlane(-X, -Y, -Z, -W); }
		bool Normalize(T Tolerance = UE_SMALL_NUMBER)
		{
			/* W must shrink with the normal, or the plane would move: (0,0,2) with W=10 becomes
			   (0,0,1) with W=5. The tolerance is compared with the squared length. */
			const T SquareSum = TVector<T>::SizeSquared();
			if (SquareSum > Tolerance)
			{
				const T Scale = T(1) / std::sqrt(SquareSum);
				*this = TPlane(X * Scale, Y * Scale, Z * Scale, W * Scale);
				return true;
			}
			/* The plane is left unchanged here. */
			return false;
		}
		TPlane TransformBy(const TMatrix<T>& M) const;
		constexpr bool operator==(const TPlane& P) const { return X == P.X && Y == P.Y && Z == P.Z && W == P.W; }
		constexpr bool operator!=(const TPlane& P) const { return !(*this == P); }
		bool Equals(const TPlane& P, T Tolerance = UE_KINDA_SMALL_NUMBER) const { return TVector<T>::Equals(P, Tolerance) && std::fabs(W - P.W) <= Tolerance; }
		FString ToString() const;
		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}
	};

	template<typename T> TVector<T> TVector<T>::PointPlaneProject(const TVector& Point, const TPlane<T>& Plane)
	{
		/* Goes back along the normal by the signed distance, so it works from both sides. */
		return Point - Plane.GetNormal() * Plane.PlaneDot(Point);
	}

	template<typename T> CORE_API FArchive& operator<<(FArchive& Ar, TPlane<T>& P);
}
