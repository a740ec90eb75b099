/*
 * Holds rotations as four numbers and combines, compares, blends and applies them to vectors.
 * Nearly everything here expects length 1: RotateVector, Inverse and the angle functions give
 * wrong results for other lengths, and no constructor from components checks it. Sums, scaled
 * copies and FastLerp leave that length, so call Normalize before such a result is used as a
 * rotation. A quaternion and its negative turn vectors alike, which is why the comparisons and
 * blends take care of the sign.
 */
#pragma once

#include "Math/Rotator.h"

namespace UE::Math
{
	/** A rotation as a quaternion. The right factor of a product is applied first. */
	template<typename T> struct alignas(16) TQuat
	{
		using FReal = T;

		/* X, Y and Z are the axis times the sine of half the angle, and W is the cosine of half
		   the angle. */
		T X, Y, Z, W;

		/* Leaves the components unset. */
		TQuat() = default;
		constexpr TQuat(T InX, T InY, T InZ, T InW)
			: X(InX)
			, Y(InY)
			, Z(InZ)
			, W(InW)
		{}
		/* Just ForceInit gives the identity. Another value gives four zeros, which is not a
		   rotation. */
		explicit constexpr TQuat(EForceInit Init)
			: X(0)
			, Y(0)
			, Z(0)
			, W(Init == ForceInit ? T(1) : T(0))
		{}
		explicit TQuat(const TRotator<T>& R)
			: TQuat(R.Quaternion())
		{}
		/** Takes the rotation of a matrix without scale. */
		explicit TQuat(const TMatrix<T>& M);
		/* The axis must have length 1, as it is not normalised here. The angle is halved because
		   rotating a vector applies the quaternion twice, once from each side. 90 degrees around Z
		   gives about (0, 0, 0.7071, 0.7071). */
		TQuat(TVector<T> Axis, T AngleRad)
			: X(Axis.X * std::sin(AngleRad / 2))
			, Y(Axis.Y * std::sin(AngleRad / 2))
			, Z(Axis.Z * std::sin(AngleRad / 2))
			, W(std::cos(AngleRad / 2))
		{}
		/* Converts between precisions. Rounding can change the length slightly, and it is not
		   corrected here. */
		template<typename U>
			requires(!std::is_same_v<T, U>)
		explicit constexpr TQuat(const TQuat<U>& Q)
			: X((T)Q.X)
			, Y((T)Q.Y)
			, Z((T)Q.Z)
			, W((T)Q.W)
		{}

		static const TQuat Identity;

		constexpr TQuat operator*(const TQuat& Q) const
		{
			/* The order of the factors matters, because the cross terms such as Y * Q.Z - Z * Q.Y
			   change sign when they are swapped. */
			return TQuat(W * Q.X + X * Q.W + Y * Q.Z - Z * Q.Y, W * Q.Y - X * Q.Z + Y * Q.W + Z * Q.X, W * Q.Z + X * Q.Y - Y * Q.X + Z * Q.W,
				W * Q.W - X * Q.X - Y * Q.Y - Z * Q.Z);
		}
		/* The new rotation is the right factor, so it acts before the one already held. */
		TQuat& operator*=(const TQuat& Q) { return *this = *this * Q; }
		constexpr TVector<T> operator*(const TVector<T>& V) const { return RotateVector(V); }
		TMatrix<T> operator*(const TMatrix<T>& M) const;
		constexpr TQuat operator+(const TQuat& Q) const { return TQuat(X + Q.X, Y + Q.Y, Z + Q.Z, W + Q.W); }
		constexpr TQuat operator-(const TQuat& Q) const { return TQuat(X - Q.X, Y - Q.Y, Z - Q.Z, W - Q.W); }
		constexpr TQuat operator-() const { return TQuat(-X, -Y, -Z, -W); }
		template<typename U>
			requires std::is_arithmetic_v<U>
		constexpr TQuat operator*(U F) const
		{
			return TQuat(X * (T)F, Y * (T)F, Z * (T)F, W * (T)F);
		}
		template<typename U>
			requires std::is_arithmetic_v<U>
		constexpr TQuat operator/(U F) const
		{
			return *this * (T(1) / (T)F);
		}
		TQuat& operator+=(const TQuat& Q) { return *this = *this + Q; }
		TQuat& operator-=(const TQuat& Q) { return *this = *this - Q; }
		/* For two quaternions of length 1 this is the cosine of half the angle between them, with
		   a sign that depends on which of the two equal forms each one has. */
		constexpr T operator|(const TQuat& Q) const { return X * Q.X + Y * Q.Y + Z * Q.Z + W * Q.W; }
		constexpr bool operator==(const TQuat& Q) const { return X == Q.X && Y == Q.Y && Z == Q.Z && W == Q.W; }
		constexpr bool operator!=(const TQuat& Q) const { return !(*this == Q); }

		/** Returns whether both are nearly the same rotation. A quaternion and its negative are. */
		bool Equals(const TQuat& Q, T Tolerance = UE_KINDA_SMALL_NUMBER) const
		{
			/* The first group compares the components directly, the second compares with the
			   negative of Q. All four must match within the same group, since a mix of signs would
			   be another rotation. */
			return (std::fabs(X - Q.X) <= Tolerance && std::fabs(Y - Q.Y) <= Tolerance && std::fabs(Z - Q.Z) <= Tolerance && std::fabs(W - Q.W) <= Tolerance)
				|| (std::fabs(X + Q.X) <= Tolerance && std::fabs(Y + Q.Y) <= Tolerance && std::fabs(Z + Q.Z) <= Tolerance && std::fabs(W + Q.W) <= Tolerance);
		}
		bool IsIdentity(T Tolerance = UE_SMALL_NUMBER) const { return Equals(Identity, Tolerance); }

		constexpr T SizeSquared() const { return *this | *this; }
		T Size() const { return std::sqrt(SizeSquared()); }
		/* Compares the squared length with 1, which saves the root. */
		bool IsNormalized() const { return std::fabs(T(1) - SizeSquared()) < T(UE_THRESH_QUAT_NORMALIZED); }
		/* Infinite components count too. */
		bool ContainsNaN() const { return !std::isfinite(X) || !std::isfinite(Y) || !std::isfinite(Z) || !std::isfinite(W); }
		/** Scales the quaternion to length 1. One that is nearly 0 becomes the identity. */
		void Normalize(T Tolerance = UE_SMALL_NUMBER)
		{
			/* A NaN component makes the comparison below false, so such a quaternion also becomes
			   the identity. */
			const T SquareSum = SizeSquared();
			*this = SquareSum >= Tolerance ? *this * (T(1) / std::sqrt(SquareSum)) : Identity;
		}
		TQuat GetNormalized(T Tolerance = UE_SMALL_NUMBER) const
		{
			TQuat Result(*this);
			Result.Normalize(Tolerance);
			return Result;
		}
		/** Returns the opposite rotation of a normalised quaternion. */
		constexpr TQuat Inverse() const { return TQuat(-X, -Y, -Z, W); }

		constexpr TVector<T> RotateVector(const TVector<T>& V) const
		{
			/* Expands the product of quaternion, vector and inverse into two cross products. For
			   90 degrees around Z and V=(1,0,0), Q is (0,0,0.7071) and TT is (0,1.4142,0). W * TT
			   adds (0,1,0) and Q ^ TT adds (-1,0,0), so the result is (0,1,0). */
			const TVector<T> Q(X, Y, Z);
			const TVector<T> TT = T(2) * (Q ^ V);
			return V + (W * TT) + (Q ^ TT);
		}
		/* Relies on Inverse, which just negates the axis part and so is right for length 1 only. */
		constexpr TVector<T> UnrotateVector(const TVector<T>& V) const { return Inverse().RotateVector(V); }
		TVector<T> GetAxisX() const { return RotateVector(TVector<T>(1, 0, 0)); }
		TVector<T> GetAxisY() const { return RotateVector(TVector<T>(0, 1, 0)); }
		TVector<T> GetAxisZ() const { return RotateVector(TVector<T>(0, 0, 1)); }
		TVector<T> GetForwardVector() const { return GetAxisX(); }
		TVector<T> GetRightVector() const { return GetAxisY(); }
		TVector<T> GetUpVector() const { return GetAxisZ(); }
		TVector<T> Vector() const { return GetAxisX(); }

		TRotator<T> Rotator() const;
		TMatrix<T> ToMatrix() const;
		TVector<T> Euler() const { return Rotator().Euler(); }
		/* Takes degrees, with roll in X, pitch in Y and yaw in Z, and is the counterpart of Euler. */
		static TQuat MakeFromEuler(const TVector<T>& Euler) { return TRotator<T>::MakeFromEuler(Euler).Quaternion(); }
		/* In radians. W=0.7071 gives about 1.5708, a quarter turn. A negative W gives more than
		   half a turn, so a quaternion and its negative differ here. */
		T GetAngle() const { return T(2) * FMath::Acos(W); }
		void ToSwingTwist(const TVector<T>& TwistAxis, TQuat& OutSwing, TQuat& OutTwist) const;
		T GetTwistAngle(const TVector<T>& TwistAxis) const;
		T AngularDistance(const TQuat& Q) const
		{
			/* Twice the square minus 1 turns the cosine of the half angle into that of the full
			   angle, and squaring drops the sign. An inner product of 0.7071 gives 2 * 0.5 - 1 =
			   0, which is 90 degrees, returned in radians. */
			const T Inner = *this | Q;
			return FMath::Acos(T(2) * Inner * Inner - T(1));
		}
		static T Error(const TQuat& A, const TQuat& B)
		{
			/* The absolute value makes opposite signs equal. Without doubling, the result is half
			   the angle between the rotations. */
			const T C = std::fabs(A | B);
			return std::fabs(FMath::Acos(C));
		}

		/** Returns the shortest rotation from one direction to the other. */
		static TQuat FindBetweenNormals(const TVector<T>& A, const TVector<T>& B);
		static TQuat FindBetweenVectors(const TVector<T>& A, const TVector<T>& B);

		static TQuat FastLerp(const TQuat& A, const TQuat& B, T Alpha)
		{
			/* A negative product means that the two lie on opposite sides, and blending them
			   directly would go the long way round. Negating A fixes that without changing its
			   rotation. At Alpha 0 the result can therefore be -A. */
			const T Bias = (A | B) >= 0 ? T(1) : T(-1);
			return (B * Alpha) + (A * (Bias * (T(1) - Alpha)));
		}
		static TQuat Slerp_NotNormalized(const TQuat& A, const TQuat& B, T Alpha);
		static TQuat Slerp(const TQuat& A, const TQuat& B, T Alpha) { return Slerp_NotNormalized(A, B, Alpha).GetNormalized(); }
		static TQuat SlerpFullPath(const TQuat& A, const TQuat& B, T Alpha);
		static TQuat Squad(const TQuat& A, const TQuat& TangentA, const TQuat& B, const TQuat& TangentB, T Alpha);
		static void CalcTangents(const TQuat& PrevP, const TQuat& P, const TQuat& NextP, T Tension, TQuat& OutTan);
		TQuat Log() const;
		TQuat Exp() const;

		/** Returns a text such as "X=0.000000000 Y=0.000000000 Z=0.000000000 W=1.000000000". */
		FString ToString() const;
		bool InitFromString(const FString& Text);
		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}
		/** Writes or reads three components and the sign of the fourth. */
		bool NetSerialize(FArchive& Ar, class UPackageMap* Map, bool& bOutSuccess);
	};

	template<typename T> inline constexpr TQuat<T> TQuat<T>::Identity{ 0, 0, 0, 1 };

	template<typename T> CORE_API uint32 GetTypeHash(const TQuat<T>& Q);
	template<typename T> CORE_API FArchive& operator<<(FArchive& Ar, TQuat<T>& Q);
}

template<typename T, typename U> UE::Math::TQuat<T> FMath::Lerp(const UE::Math::TQuat<T>& A, const UE::Math::TQuat<T>& B, const U& Alpha)
{
	/* Blends along the arc and not component by component, so the result has length 1. */
	return UE::Math::TQuat<T>::Slerp(A, B, (T)Alpha);
}

/** Interpolates between two quaternions. The tangents are the two middle control points of the arc. */
template<typename T, typename U>
UE::Math::TQuat<T> FMath::CubicInterp(
	const UE::Math::TQuat<T>& P0, const UE::Math::TQuat<T>& T0, const UE::Math::TQuat<T>& P1, const UE::Math::TQuat<T>& T1, const U& A)
{
	return UE::Math::TQuat<T>::Squad(P0, T0, P1, T1, (T)A);
}
