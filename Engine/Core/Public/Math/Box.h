/*
 * Stores a box as two corners and a validity flag, and does the arithmetic to grow, measure,
 * compare and test it. An empty box grows through operator+=, which the constructors for lists of
 * points use too, and the flag tells that operator whether the corners already mean something. The
 * measuring and containment methods read the corners without looking at the flag, so a caller that
 * may hold an empty box has to check IsValid itself.
 */
#pragma once

#include "Math/Transform.h"

namespace UE::Math
{
	/** An axis-aligned box. An invalid box is empty, and becomes valid with the first point that is added. */
	template<typename T> struct TBox
	{
		using FReal = T;

		TVector<T> Min;
		TVector<T> Max;
		uint8 IsValid;

		TBox()
			: TBox(ForceInit)
		{}
		explicit constexpr TBox(EForceInit)
			: Min(0, 0, 0)
			, Max(0, 0, 0)
			, IsValid(0)
		{}
		constexpr TBox(const TVector<T>& InMin, const TVector<T>& InMax)
			: Min(InMin)
			, Max(InMax)
			, IsValid(1)
		{}
		TBox(const TVector<T>* Points, int32 Count)
			: TBox(ForceInit)
		{
			for (int32 I = 0; I < Count; ++I)
			{
				*this += Points[I];
			}
		}
		template<typename ArrayType>
			requires requires(const ArrayType& A) {
				A.GetData();
				A.Num();
			}
		explicit TBox(const ArrayType& Points)
			: TBox(Points.GetData(), (int32)Points.Num())
		{}
		template<typename U>
			requires(!std::is_same_v<T, U>)
		explicit TBox(const TBox<U>& B)
			: Min(B.Min)
			, Max(B.Max)
			, IsValid(B.IsValid)
		{}
		static TBox BuildAABB(const TVector<T>& Origin, const TVector<T>& Extent) { return TBox(Origin - Extent, Origin + Extent); }
		void Init() { *this = TBox(ForceInit); }

		/* Two invalid boxes are equal whatever their corners hold. An invalid box never equals a
		   valid one, not even a valid box of no size at the origin. */
		bool operator==(const TBox& Other) const { return (!IsValid && !Other.IsValid) || (IsValid && Other.IsValid && Min == Other.Min && Max == Other.Max); }
		bool operator!=(const TBox& Other) const { return !(*this == Other); }
		bool Equals(const TBox& Other, T Tolerance = UE_KINDA_SMALL_NUMBER) const
		{
			return (!IsValid && !Other.IsValid) || (IsValid && Other.IsValid && Min.Equals(Other.Min, Tolerance) && Max.Equals(Other.Max, Tolerance));
		}
		TBox& operator+=(const TVector<T>& P)
		{
			/* The first point replaces both corners, because the zeros of an empty box would
			   otherwise pull the origin into the bounds. Adding (5, 5, 5) and then (3, 8, 5) to an
			   empty box gives (3, 5, 5) to (5, 8, 5). */
			Min = IsValid ? Min.ComponentMin(P) : P;
			Max = IsValid ? Max.ComponentMax(P) : P;
			IsValid = 1;
			return *this;
		}
		TBox& operator+=(const TBox& Other)
		{
			if (!IsValid)
			{
				/* Copies the flag as well, so the sum of two empty boxes stays empty. */
				return *this = Other;
			}
			if (Other.IsValid)
			{
				Min = Min.ComponentMin(Other.Min);
				Max = Max.ComponentMax(Other.Max);
			}
			return *this;
		}
		TBox operator+(const TVector<T>& P) const { return TBox(*this) += P; }
		TBox operator+(const TBox& Other) const { return TBox(*this) += Other; }
		TVector<T>& operator[](int32 Index) { return Index == 0 ? Min : Max; }

		TVector<T> GetCenter() const { return (Min + Max) * T(0.5); }
		TVector<T> GetExtent() const { return (Max - Min) * T(0.5); }
		TVector<T> GetSize() const { return Max - Min; }
		void GetCenterAndExtents(TVector<T>& OutCenter, TVector<T>& OutExtent) const
		{
			/* The extent must be set first, since the centre is derived from it: from 2 to 10 the
			   extent is 4 and the centre 2 + 4 = 6. */
			OutExtent = GetExtent();
			OutCenter = Min + OutExtent;
		}
		T GetVolume() const { return (Max.X - Min.X) * (Max.Y - Min.Y) * (Max.Z - Min.Z); }
		/** Returns the eight corners. */
		void GetVertices(TVector<T> (&Vertices)[8]) const
		{
			for (int32 I = 0; I < 8; ++I)
			{
				/* Each of the three low bits of the index picks the maximum on one axis. Index 5
				   is binary 101 and gives (Max.X, Min.Y, Max.Z). */
				Vertices[I] = TVector<T>(I & 1 ? Max.X : Min.X, I & 2 ? Max.Y : Min.Y, I & 4 ? Max.Z : Min.Z);
			}
		}
		/* Clamps each component to the box, so a point inside is returned unchanged and its
		   distance is 0. For a box from 0 to 10 on each axis, (12, 5, -3) becomes (10, 5, 0), at a
		   squared distance of 4 + 9 = 13. */
		TVector<T> GetClosestPointTo(const TVector<T>& P) const { return P.ComponentMax(Min).ComponentMin(Max); }
		T ComputeSquaredDistanceToPoint(const TVector<T>& P) const { return (GetClosestPointTo(P) - P).SizeSquared(); }

		TBox ExpandBy(T W) const { return TBox(Min - TVector<T>(W), Max + TVector<T>(W)); }
		TBox ExpandBy(const TVector<T>& V) const { return TBox(Min - V, Max + V); }
		TBox ExpandBy(const TVector<T>& Neg, const TVector<T>& Pos) const { return TBox(Min - Neg, Max + Pos); }
		TBox ShiftBy(const TVector<T>& Offset) const { return TBox(Min + Offset, Max + Offset); }
		TBox MoveTo(const TVector<T>& Destination) const { return ShiftBy(Destination - GetCenter()); }
		/** Returns the part that lies in both boxes, or an invalid box if they do not touch. */
		TBox Overlap(const TBox& Other) const { return Intersect(Other) ? TBox(Min.ComponentMax(Other.Min), Max.ComponentMin(Other.Max)) : TBox(ForceInit); }

		bool Intersect(const TBox& Other) const
		{
			/* The ranges must meet on all three axes. Touching counts, so Overlap can return a
			   valid box that is flat. */
			return Min.X <= Other.Max.X && Other.Min.X <= Max.X && Min.Y <= Other.Max.Y && Other.Min.Y <= Max.Y && Min.Z <= Other.Max.Z && Other.Min.Z <= Max.Z;
		}
		bool IsInside(const TVector<T>& P) const { return P.X > Min.X && P.X < Max.X && P.Y > Min.Y && P.Y < Max.Y && P.Z > Min.Z && P.Z < Max.Z; }
		bool IsInsideOrOn(const TVector<T>& P) const { return P.X >= Min.X && P.X <= Max.X && P.Y >= Min.Y && P.Y <= Max.Y && P.Z >= Min.Z && P.Z <= Max.Z; }
		/* Testing two opposite corners is enough for axis-aligned boxes. The test is strict, so a
		   box is not inside itself, but it passes IsInsideOrOn. */
		bool IsInside(const TBox& Other) const { return IsInside(Other.Min) && IsInside(Other.Max); }
		bool IsInsideOrOn(const TBox& Other) const { return IsInsideOrOn(Other.Min) && IsInsideOrOn(Other.Max); }
		bool ContainsNaN() const { return Min.ContainsNaN() || Max.ContainsNaN(); }

		/** Returns the axis-aligned box around the transformed box. */
		TBox TransformBy(const TTransform<T>& M) const;
		TBox TransformBy(const TMatrix<T>& M) const;
		TBox InverseTransformBy(const TTransform<T>& M) const;

		FString ToString() const;
		bool Serialize(FArchive& Ar)
		{
			Ar << *this;
			return true;
		}
	};

	template<typename T> CORE_API uint32 GetTypeHash(const TBox<T>& B);
	template<typename T> CORE_API FArchive& operator<<(FArchive& Ar, TBox<T>& B);
}
