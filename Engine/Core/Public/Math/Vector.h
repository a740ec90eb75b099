/*
 * Defines the three-component vector for a chosen number type, with its arithmetic, products,
 * length, normalisation and projection. Small operations carry the larger ones: lengths come from
 * SizeSquared, projections from the dot product, and per-component limits from the scalar
 * functions of FMath. Methods that return a vector leave the object alone, while Set, Normalize,
 * the compound operators and the reading functions change it. Several methods expect a normal of
 * length 1 and do not check it, so callers normalise first.
 */
#pragma once

#include "Math/UnrealMathUtility.h"
#include "Math/Axis.h"

namespace UE::Math
{
	/** A point or direction in space. Its text form is "X=1.000 Y=2.000 Z=3.000". */
	template<typename T> struct TVector
	{
		using FReal = T;

		/* The order and adjacency of the three are relied on: indexed access counts on from the
		   address of X. Do not reorder them or put another field between them. */
		T X, Y, Z;

		/* Leaves the components uninitialised in a plain declaration such as TVector V; while
		   empty braces set them to 0. */
		TVector() = default;
		/* Explicit, so that a lone number does not silently turn into a vector. */
		explicit constexpr TVector(T F)
			: X(F)
			, Y(F)
			, Z(F)
		{}
		constexpr TVector(T InX, T InY, T InZ)
			: X(InX)
			, Y(InY)
			, Z(InZ)
		{}
		explicit TVector(const TVector2<T>& V, T InZ);
		TVector(const TVector4<T>& V);
		explicit TVector(const FLinearColor& Color);
		template<typename IntType> explicit TVector(const TIntVector3<IntType>& V);
		template<typename IntType> explicit TVector(const TIntPoint<IntType>& V);
		explicit constexpr TVector(EForceInit)
			: X(0)
			, Y(0)
			, Z(0)
		{}
		/* Conversion between precisions must be written out, because going from double to float
		   loses digits. The constraint leaves vectors of the same type to the ordinary copy
		   constructor. */
		template<typename U>
			requires(!std::is_same_v<T, U>)
		explicit constexpr TVector(const TVector<U>& V)
			: X((T)V.X)
			, Y((T)V.Y)
			, Z((T)V.Z)
		{}

		/* Declared without values here, since the class is still incomplete at this point; the
		   definitions follow after it. */
		static const TVector ZeroVector, OneVector, UpVector, DownVector, ForwardVector, BackwardVector, RightVector, LeftVector;
		static constexpr TVector Zero() { return TVector(0, 0, 0); }
		static constexpr TVector One() { return TVector(1, 1, 1); }

		/* Index must be 0, 1 or 2; nothing checks it. The same goes for Component. */
		T& operator[](int32 Index) { return (&X)[Index]; }
		T operator[](int32 Index) const { return (&X)[Index]; }
		T& Component(int32 Index) { return (&X)[Index]; }
		T Component(int32 Index) const { return (&X)[Index]; }
		/* An axis other than the three gives 0 rather than an error. */
		T GetComponentForAxis(EAxis::Type Axis) const { return Axis == EAxis::X ? X : Axis == EAxis::Y ? Y : Axis == EAxis::Z ? Z : T(0); }
		void Set(T InX, T InY, T InZ)
		{
			X = InX;
			Y = InY;
			Z = InZ;
		}

		/** Returns the cross product. */
		constexpr TVector operator^(const TVector& V) const { return TVector(Y * V.Z - Z * V.Y, Z * V.X - X * V.Z, X * V.Y - Y * V.X); }
		/* The order matters, and swapping the operands flips the sign: ForwardVector ^ RightVector
		   is (0, 0, 1), which is UpVector. */
		constexpr TVector Cross(const TVector& V) const { return *this ^ V; }
		static constexpr TVector CrossProduct(const TVector& A, const TVector& B) { return A ^ B; }
		/** Returns the dot product. */
		constexpr T operator|(const TVector& V) const { return X * V.X + Y * V.Y + Z * V.Z; }
		/* The operators | and ^ bind more loosely than +, * and == in C++, so a product inside a
		   larger expression needs its own brackets. */
		constexpr T Dot(const TVector& V) const { return *this | V; }
		static constexpr T DotProduct(const TVector& A, const TVector& B) { return A | B; }

		constexpr TVector operator+(const TVector& V) const { return TVector(X + V.X, Y + V.Y, Z + V.Z); }
		constexpr TVector operator-(const TVector& V) const { return TVector(X - V.X, Y - V.Y, Z - V.Z); }
		/* Multiplies component by component; it is neither the dot nor the cross product. */
		constexpr TVector operator*(const TVector& V) const { return TVector(X * V.X, Y * V.Y, Z * V.Z); }
		constexpr TVector operator/(const TVector& V) const { return TVector(X / V.X, Y / V.Y, Z / V.Z); }
		constexpr TVector operator-() const { return TVector(-X, -Y, -Z); }
		template<typename U>
			requires std::is_arithmetic_v<U>
		constexpr TVector operator+(U F) const
		{
			return TVector(X + (T)F, Y + (T)F, Z + (T)F);
		}
		template<typename U>
			requires std::is_arithmetic_v<U>
		constexpr TVector operator-(U F) const
		{
			return TVector(X - (T)F, Y - (T)F, Z - (T)F);
		}
		template<typename U>
			requires std::is_arithmetic_v<U>
		constexpr TVector operator*(U F) const
		{
			return TVector(X * (T)F, Y * (T)F, Z * (T)F);
		}
		template<typename U>
			requires std::is_arithmetic_v<U>
		constexpr TVector operator/(U F) const
		{
			/* One division and three multiplications replace three divisions, so the last digit
			   can differ from a direct division. F must not be 0: the factor would be infinite,
			   and components of 0 would become NaN. */
			const T R = T(1) / (T)F;
			return TVector(X * R, Y * R, Z * R);
		}
		TVector& operator+=(const TVector& V)
		{
			X += V.X;
			Y += V.Y;
			Z += V.Z;
			return *this;
		}
		TVector& operator-=(const TVector& V)
		{
			X -= V.X;
			Y -= V.Y;
			Z -= V.Z;
			return *this;
		}
		TVector& operator*=(const TVector& V)
		{
			X *= V.X;
			Y *= V.Y;
			Z *= V.Z;
			return *this;
		}
		TVector& operator/=(const TVector& V)
		{
			X /= V.X;
			Y /= V.Y;
			Z /= V.Z;
			return *this;
		}
		template<typename U>
			requires std::is_arithmetic_v<U>
		TVector& operator*=(U F)
		{
			X *= (T)F;
			Y *= (T)F;
			Z *= (T)F;
			return *this;
		}
		template<typename U>
			requires std::is_arithmetic_v<U>
		TVector& operator/=(U F)
		{
			/* Uses the same reciprocal as operator/, so both forms round in the same way. */
			return *this *= T(1) / (T)F;
		}

		/* Exact comparison. A vector with a NaN component is not even equal to itself. */
		constexpr bool operator==(const TVector& V) const { return X == V.X && Y == V.Y && Z == V.Z; }
		constexpr bool operator!=(const TVector& V) const { return !(*this == V); }
		bool Equals(const TVector& V, T Tolerance = UE_KINDA_SMALL_NUMBER) const
		{
			/* Each component is tested by itself, so the accepted region is a cube and the
			   distance between the points may be larger than the tolerance. A NaN fails the test. */
			return std::fabs(X - V.X) <= Tolerance && std::fabs(Y - V.Y) <= Tolerance && std::fabs(Z - V.Z) <= Tolerance;
		}
		bool IsNearlyZero(T Tolerance = UE_KINDA_SMALL_NUMBER) const
		{
			return std::fabs(X) <= Tolerance && std::fabs(Y) <= Tolerance && std::fabs(Z) <= Tolerance;
		}
		constexpr bool IsZero() const { return X == 0 && Y == 0 && Z == 0; }
		/* Also true for infinite components, not just for NaN. */
		bool ContainsNaN() const { return !std::isfinite(X) || !std::isfinite(Y) || !std::isfinite(Z); }
		/* The threshold of 0.01 applies to the squared length, so lengths from about 0.995 to
		   1.005 pass. */
		bool IsNormalized() const { return std::fabs(T(1) - SizeSquared()) < T(UE_THRESH_VECTOR_NORMALIZED); }

		constexpr T GetMax() const { return FMath::Max3(X, Y, Z); }
		constexpr T GetMin() const { return FMath::Min3(X, Y, Z); }
		T GetAbsMax() const { return GetAbs().GetMax(); }
		T GetAbsMin() const { return GetAbs().GetMin(); }
		TVector GetAbs() const { return TVector(std::fabs(X), std::fabs(Y), std::fabs(Z)); }
		constexpr TVector ComponentMin(const TVector& V) const { return TVector(FMath::Min(X, V.X), FMath::Min(Y, V.Y), FMath::Min(Z, V.Z)); }
		constexpr TVector ComponentMax(const TVector& V) const { return TVector(FMath::Max(X, V.X), FMath::Max(Y, V.Y), FMath::Max(Z, V.Z)); }
		static constexpr TVector Min(const TVector& A, const TVector& B) { return A.ComponentMin(B); }
		static constexpr TVector Max(const TVector& A, const TVector& B) { return A.ComponentMax(B); }
		static constexpr TVector Min3(const TVector& A, const TVector& B, const TVector& C) { return A.ComponentMin(B).ComponentMin(C); }
		static constexpr TVector Max3(const TVector& A, const TVector& B, const TVector& C) { return A.ComponentMax(B).ComponentMax(C); }
		/* A component of 0 counts as positive and gives 1, whereas FMath::Sign gives 0. */
		constexpr TVector GetSignVector() const { return TVector(X >= 0 ? 1 : -1, Y >= 0 ? 1 : -1, Z >= 0 ? 1 : -1); }
		constexpr TVector Reciprocal() const
		{
			/* A component of 0 gives a huge finite number instead of infinity, which would turn
			   into NaN when multiplied by 0 later. */
			return TVector(X != 0 ? 1 / X : T(UE_BIG_NUMBER), Y != 0 ? 1 / Y : T(UE_BIG_NUMBER), Z != 0 ? 1 / Z : T(UE_BIG_NUMBER));
		}

		T Size() const { return std::sqrt(SizeSquared()); }
		T Length() const { return Size(); }
		/* Needs no square root, so it is the cheaper choice for comparing distances; the limit
		   must then be squared as well. */
		constexpr T SizeSquared() const { return X * X + Y * Y + Z * Z; }
		T Size2D() const { return std::sqrt(SizeSquared2D()); }
		constexpr T SizeSquared2D() const { return X * X + Y * Y; }
		static T Dist(const TVector& A, const TVector& B) { return (A - B).Size(); }
		static T Distance(const TVector& A, const TVector& B) { return (A - B).Size(); }
		static constexpr T DistSquared(const TVector& A, const TVector& B) { return (A - B).SizeSquared(); }
		static T Dist2D(const TVector& A, const TVector& B) { return (A - B).Size2D(); }
		static constexpr T DistSquaredXY(const TVector& A, const TVector& B) { return (A - B).SizeSquared2D(); }
		static constexpr T DistSquared2D(const TVector& A, const TVector& B) { return (A - B).SizeSquared2D(); }

		/** Scales the vector to length 1. If its squared length is not above the tolerance, returns false and changes nothing. */
		bool Normalize(T Tolerance = UE_SMALL_NUMBER)
		{
			const T SquareSum = SizeSquared();
			/* The tolerance is held against the squared length, so the default of 1e-8 stands for
			   a length of 0.0001. A NaN fails the comparison, and the vector stays as it was. */
			if (SquareSum > Tolerance)
			{
				*this *= T(1) / std::sqrt(SquareSum);
				return true;
			}
			return false;
		}
		/** Returns the vector with length 1, or ResultIfZero if its squared length is below the tolerance. */
		TVector GetSafeNormal(T Tolerance = UE_SMALL_NUMBER, const TVector& ResultIfZero = Zero()) const
		{
			const T SquareSum = SizeSquared();
			/* Returns a vector of exact unit length unchanged, which saves the root and avoids new
			   rounding. */
			if (SquareSum == T(1))
			{
				return *this;
			}
			/* A NaN is not below the tolerance, so it passes through to the result here, while
			   Normalize reports false. */
			return SquareSum < Tolerance ? ResultIfZero : *this * (T(1) / std::sqrt(SquareSum));
		}
		TVector GetSafeNormal2D(T Tolerance = UE_SMALL_NUMBER, const TVector& ResultIfZero = Zero()) const
		{
			const T SquareSum = SizeSquared2D();
			if (SquareSum == T(1))
			{
				/* Z has to be dropped even when X and Y already have length 1. ResultIfZero, by
				   contrast, is returned with its own Z. */
				return TVector(X, Y, 0);
			}
			return SquareSum < Tolerance ? ResultIfZero : TVector(X, Y, 0) * (T(1) / std::sqrt(SquareSum));
		}
		/* The caller must know that the length is not 0; otherwise the division yields infinite or
		   NaN components. */
		TVector GetUnsafeNormal() const { return *this * (T(1) / Size()); }
		void ToDirectionAndLength(TVector& OutDir, double& OutLength) const
		{
			OutLength = Size();
			/* Tests the length itself, not its square, so it accepts shorter vectors than
			   Normalize: a length of 0.00001 still gives a direction here, though its square of
			   1e-10 is below the default there. OutLength holds the true length even when the
			   direction is set to zero. */
			OutDir = OutLength > UE_SMALL_NUMBER ? *this * (T(1) / (T)OutLength) : Zero();
		}
		void ToDirectionAndLength(TVector& OutDir, float& OutLength) const
		{
			double Length;
			ToDirectionAndLength(OutDir, Length);
			OutLength = (float)Length;
		}

		TVector GridSnap(T Grid) const { return TVector(FMath::GridSnap(X, Grid), FMath::GridSnap(Y, Grid), FMath::GridSnap(Z, Grid)); }
		TVector BoundToCube(T Radius) const { return BoundToBox(TVector(-Radius), TVector(Radius)); }
		/* The lower limit is applied last and wins if the limits are crossed, as in FMath::Clamp. */
		TVector BoundToBox(const TVector& MinValue, const TVector& MaxValue) const { return ComponentMin(MaxValue).ComponentMax(MinValue); }
		TVector GetClampedToMaxSize(T MaxSize) const
		{
			/* Tiny and negative limits end here. Without this, a negative limit would be squared
			   to a positive one and the scaling below would turn the vector around. */
			if (MaxSize < T(UE_KINDA_SMALL_NUMBER))
			{
				return Zero();
			}
			const T SquareSum = SizeSquared();
			/* Compares squares, so the root is taken just when scaling is needed. For (3, 4, 0)
			   and a limit of 2, 25 is above 4 and the factor 2 / 5 gives (1.2, 1.6, 0). */
			return SquareSum > MaxSize * MaxSize ? *this * (MaxSize / std::sqrt(SquareSum)) : *this;
		}

		/* Normal must have length 1, or the result is scaled by its squared length. Projecting (3,
		   4, 5) on UpVector gives (0, 0, 5), and VectorPlaneProject subtracts that to leave (3, 4,
		   0). */
		TVector ProjectOnToNormal(const TVector& Normal) const { return Normal * (*this | Normal); }
		static TVector VectorPlaneProject(const TVector& V, const TVector& PlaneNormal) { return V - V.ProjectOnToNormal(PlaneNormal); }
		static TVector PointPlaneProject(const TVector& Point, const TVector& PlaneBase, const TVector& PlaneNormal)
		{
			/* The dot product is the signed distance from the plane, which is then taken back
			   along the normal. For the point (1, 2, 7), the base (0, 0, 3) and an upward normal
			   it is 4, giving (1, 2, 3). */
			return Point - PlaneNormal * ((Point - PlaneBase) | PlaneNormal);
		}
		static TVector PointPlaneProject(const TVector& Point, const TPlane<T>& Plane);
		/* Subtracting the part along the normal once would reach the plane; twice reaches the
		   other side. With an upward normal, (1, 0, -1) becomes (1, 0, 1). Normal must have length
		   1. */
		TVector MirrorByVector(const TVector& Normal) const { return *this - Normal * (T(2) * (*this | Normal)); }
		/** Rotates the vector around a normalised axis. */
		TVector RotateAngleAxis(T AngleDegrees, const TVector& Axis) const { return RotateAngleAxisRad(FMath::DegreesToRadians(AngleDegrees), Axis); }
		TVector RotateAngleAxisRad(T AngleRadians, const TVector& Axis) const;
		T HeadingAngle() const;
		/** Returns two unit vectors that are at right angles to this one and to each other. */
		void FindBestAxisVectors(TVector& Axis1, TVector& Axis2) const;

		TRotator<T> ToOrientationRotator() const;
		TQuat<T> ToOrientationQuat() const;
		TRotator<T> Rotation() const;
		TVector2<T> UnitCartesianToSpherical() const;

		/* The absolute value makes opposite directions count as parallel. Both vectors must have
		   length 1 for the dot product to be a cosine; the default of 0.99998 allows about 0.36
		   degrees. */
		static bool Parallel(const TVector& A, const TVector& B, T Cosine = T(1) - T(UE_THRESH_NORMALS_ARE_SAME)) { return std::fabs(A | B) >= Cosine; }
		static TVector RadiansToDegrees(const TVector& V) { return V * T(180. / UE_DOUBLE_PI); }
		static TVector DegreesToRadians(const TVector& V) { return V * T(UE_DOUBLE_PI / 180.); }
		static TVector SlerpNormals(TVector A, TVector B, T Alpha);

		FString ToString() const;
		FString ToCompactString() const;
		/** Reads a text that ToString has written. Returns false if a component is missing. */
		bool InitFromString(const FString& Text);
		bool InitFromCompactString(const FString& Text);

		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}
		bool NetSerialize(FArchive& Ar, class UPackageMap* Map, bool& bOutSuccess)
		{
			/* Uses the same operator as Serialize and leaves Map unused, so a change to that
			   operator changes the network form and the archive form together. */
			Ar << *this;
			bOutSuccess = true;
			return true;
		}
	};

	/* The type is complete from here on, so the constants can be constexpr. They are set at
	   compile time and can be used while other static objects are being initialised. */
	template<typename T> inline constexpr TVector<T> TVector<T>::ZeroVector{ 0, 0, 0 };
	template<typename T> inline constexpr TVector<T> TVector<T>::OneVector{ 1, 1, 1 };
	template<typename T> inline constexpr TVector<T> TVector<T>::UpVector{ 0, 0, 1 };
	template<typename T> inline constexpr TVector<T> TVector<T>::DownVector{ 0, 0, -1 };
	template<typename T> inline constexpr TVector<T> TVector<T>::ForwardVector{ 1, 0, 0 };
	template<typename T> inline constexpr TVector<T> TVector<T>::BackwardVector{ -1, 0, 0 };
	template<typename T> inline constexpr TVector<T> TVector<T>::RightVector{ 0, 1, 0 };
	template<typename T> inline constexpr TVector<T> TVector<T>::LeftVector{ 0, -1, 0 };

	/* Allows the number on the left, which the member operator cannot offer.
	   FMath::CubicInterpDerivative relies on this form for vectors, as in 6.f * P0. */
	template<typename U, typename T>
		requires std::is_arithmetic_v<U>
	constexpr TVector<T> operator*(U Scale, const TVector<T>& V)
	{
		return V * Scale;
	}

	template<typename T> CORE_API uint32 GetTypeHash(const TVector<T>& V);
	template<typename T> CORE_API FArchive& operator<<(FArchive& Ar, TVector<T>& V);
}
