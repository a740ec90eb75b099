/*
 * Represents transforms in space as 4x4 matrices and applies them to points and directions. Both
 * kinds run through TransformFVector4, where W decides whether the origin row takes part. The
 * inverse transforms build the inverse matrix first. The accessors for axes and origin touch only
 * the first three columns, so the fourth stays as it was constructed.
 */
#pragma once

#include "Math/Plane.h"
#include "Math/Quat.h"

namespace UE::Math
{
	/** A matrix whose rows are three axes and the origin. Points are row vectors, so the left matrix of a product is applied first. */
	template<typename T> struct alignas(16) TMatrix
	{
		using FReal = T;

		T M[4][4];

		/* Leaves the numbers unset; Identity or ForceInit gives a defined start. */
		TMatrix() = default;
		TMatrix(const TPlane<T>& InX, const TPlane<T>& InY, const TPlane<T>& InZ, const TPlane<T>& InW);
		/* Fills the fourth column with 0, 0, 0, 1, which keeps W unchanged in a transform. */
		constexpr TMatrix(const TVector<T>& InX, const TVector<T>& InY, const TVector<T>& InZ, const TVector<T>& InW)
			: M{ { InX.X, InX.Y, InX.Z, 0 }, { InY.X, InY.Y, InY.Z, 0 }, { InZ.X, InZ.Y, InZ.Z, 0 }, { InW.X, InW.Y, InW.Z, 1 } }
		{}
		/* Gives all zeros, not the identity. */
		explicit TMatrix(EForceInit) { std::memset(M, 0, sizeof(M)); }
		template<typename U>
			requires(!std::is_same_v<T, U>)
		explicit TMatrix(const TMatrix<U>& Other)
		{
			for (int32 I = 0; I < 16; ++I)
			{
				(&M[0][0])[I] = (T)(&Other.M[0][0])[I];
			}
		}

		static const TMatrix Identity;
		void SetIdentity() { *this = Identity; }

		TMatrix operator*(const TMatrix& Other) const;
		/* Other is applied after the transform held so far. */
		void operator*=(const TMatrix& Other) { *this = *this * Other; }
		TMatrix operator+(const TMatrix& Other) const;
		TMatrix operator*(T Factor) const;
		bool operator==(const TMatrix& Other) const;
		bool operator!=(const TMatrix& Other) const { return !(*this == Other); }
		bool Equals(const TMatrix& Other, T Tolerance = UE_KINDA_SMALL_NUMBER) const;
		bool ContainsNaN() const;

		TVector4<T> TransformFVector4(const TVector4<T>& V) const;
		/* W = 1 adds the origin row once: with unit axes and the origin (10, 0, 0), the point (1,
		   2, 3) becomes (11, 2, 3). */
		TVector4<T> TransformPosition(const TVector<T>& V) const { return TransformFVector4(TVector4<T>(V.X, V.Y, V.Z, 1)); }
		/* W = 0 leaves out the origin row, so directions turn and scale but do not move. */
		TVector4<T> TransformVector(const TVector<T>& V) const { return TransformFVector4(TVector4<T>(V.X, V.Y, V.Z, 0)); }
		/* Inverts the matrix on each call. For many points, call Inverse() once and use
		   TransformPosition on the result. */
		TVector<T> InverseTransformPosition(const TVector<T>& V) const { return TVector<T>(Inverse().TransformPosition(V)); }
		TVector<T> InverseTransformVector(const TVector<T>& V) const { return TVector<T>(Inverse().TransformVector(V)); }
		TMatrix GetTransposed() const;
		T Determinant() const;
		T RotDeterminant() const;
		/** Returns the identity if the matrix cannot be inverted. */
		TMatrix Inverse() const;

		TMatrix ApplyScale(T Scale) const;
		void RemoveScaling(T Tolerance = UE_SMALL_NUMBER) { ExtractScaling(Tolerance); }
		/** Returns the lengths of the three axes, and normalises them. */
		TVector<T> ExtractScaling(T Tolerance = UE_SMALL_NUMBER);
		T GetMaximumAxisScale() const;

		TVector<T> GetOrigin() const { return TVector<T>(M[3][0], M[3][1], M[3][2]); }
		void SetOrigin(const TVector<T>& V)
		{
			M[3][0] = V.X;
			M[3][1] = V.Y;
			M[3][2] = V.Z;
		}
		/* None is handled first because the subtraction would give a row outside of the matrix. */
		TVector<T> GetScaledAxis(EAxis::Type Axis) const { return Axis == EAxis::None ? TVector<T>::Zero() : GetRow(Axis - EAxis::X); }
		/* An axis scaled to zero has no direction and comes back as the zero vector. */
		TVector<T> GetUnitAxis(EAxis::Type Axis) const { return GetScaledAxis(Axis).GetSafeNormal(); }
		/** Sets one of the rows 0 to 2, which are the axes. */
		void SetAxis(int32 Row, const TVector<T>& V)
		{
			M[Row][0] = V.X;
			M[Row][1] = V.Y;
			M[Row][2] = V.Z;
		}

		TRotator<T> Rotator() const;
		TQuat<T> ToQuat() const { return TQuat<T>(*this); }
		FString ToString() const;
		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}

	private:
		TVector<T> GetRow(int32 Row) const { return TVector<T>(M[Row][0], M[Row][1], M[Row][2]); }
	};

	template<typename T> inline constexpr TMatrix<T> TMatrix<T>::Identity{ TVector<T>(1, 0, 0), TVector<T>(0, 1, 0), TVector<T>(0, 0, 1), TVector<T>(0, 0, 0) };

	template<typename T> CORE_API FArchive& operator<<(FArchive& Ar, TMatrix<T>& M);
}
