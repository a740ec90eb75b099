#pragma once

#include "Containers/Array.h"
#include "Math/InterpCurvePoint.h"

/** A curve through points with a key and a value each. Between two points, it is a cubic, a line or a step. */
template<class T> class FInterpCurve
{
public:
	TArray<FInterpCurvePoint<T>> Points; // sorted by key
	bool bIsLooped = false;
	float LoopKeyOffset = 0.f; // the distance in keys from the last point back to the first, if the curve is a loop

	/** Adds a linear point. It comes after the points with the same key. */
	int32 AddPoint(const float InVal, const T& OutVal)
	{
		int32 Index = Points.Num();
		while (Index > 0 && Points[Index - 1].InVal > InVal)
		{
			--Index;
		}
		Points.Insert(FInterpCurvePoint<T>(InVal, OutVal), Index);
		return Index;
	}
	void Reset() { Points.Empty(); }
	void SetLoopKey(float InLoopKey)
	{
		const float Last = Points.Num() > 0 ? Points[Points.Num() - 1].InVal : 0.f;
		bIsLooped = Points.Num() > 0 && InLoopKey > Last; // the key of the loop's end must lie behind the last point
		LoopKeyOffset = bIsLooped ? InLoopKey - Last : 0.f;
	}
	void ClearLoopKey() { bIsLooped = false; }

	/** Returns the last point whose key is not above the value, or -1 if the value lies before the first point. */
	int32 GetPointIndexForInputValue(const float InValue) const
	{
		int32 Low = 0, High = Points.Num();
		while (Low < High)
		{
			const int32 Middle = (Low + High) / 2;
			if (InValue < Points[Middle].InVal)
			{
				High = Middle;
			}
			else
			{
				Low = Middle + 1;
			}
		}
		return Low - 1;
	}

	T Eval(const float InVal, const T& Default = FInterpCurvePoint<T>::Zero()) const
	{
		FSegment S;
		if (const T* End = FindSegment(InVal, Default, S))
		{
			return *End;
		}
		if (S.Diff <= 0.f || S.Prev->InterpMode == CIM_Constant)
		{
			return S.Prev->OutVal;
		}
		return S.Prev->InterpMode == CIM_Linear
			? FMath::Lerp(S.Prev->OutVal, S.Next->OutVal, S.Alpha)
			: FMath::CubicInterp(S.Prev->OutVal, S.Prev->LeaveTangent * S.Diff, S.Next->OutVal, S.Next->ArriveTangent * S.Diff, S.Alpha);
	}

	/** Returns the derivative of the value by the key. Outside of the curve, that is the tangent of its end. */
	T EvalDerivative(const float InVal, const T& Default = FInterpCurvePoint<T>::Zero()) const
	{
		FSegment S;
		if (FindSegment(InVal, Default, S))
		{
			return Points.Num() == 0      ? Default
				: InVal < Points[0].InVal ? Points[0].LeaveTangent
				: bIsLooped               ? Points[0].ArriveTangent
										  : Points[Points.Num() - 1].ArriveTangent;
		}
		if (S.Diff <= 0.f || S.Prev->InterpMode == CIM_Constant)
		{
			return FInterpCurvePoint<T>::Zero();
		}
		return S.Prev->InterpMode == CIM_Linear
			? (S.Next->OutVal - S.Prev->OutVal) / S.Diff
			: FMath::CubicInterpDerivative(S.Prev->OutVal, S.Prev->LeaveTangent * S.Diff, S.Next->OutVal, S.Next->ArriveTangent * S.Diff, S.Alpha) / S.Diff;
	}

	/** Returns the key at which the curve is nearest to a point. */
	float FindNearest(const T& PointInSpace, float& OutDistanceSq) const
	{
		float Segment;
		return FindNearest(PointInSpace, OutDistanceSq, Segment);
	}
	float FindNearest(const T& PointInSpace, float& OutDistanceSq, float& OutSegment) const
	{
		OutDistanceSq = 0.f;
		OutSegment = 0.f;
		if (Points.Num() < 2)
		{
			if (Points.Num() == 0)
			{
				return 0.f;
			}
			OutDistanceSq = (float)SquaredDistance(Points[0].OutVal, PointInSpace);
			return Points[0].InVal;
		}
		const int32 NumSegments = bIsLooped ? Points.Num() : Points.Num() - 1;
		float Best = FindNearestOnSegment(PointInSpace, 0, OutDistanceSq);
		for (int32 Segment = 1; Segment < NumSegments; ++Segment)
		{
			float DistanceSq;
			const float Key = FindNearestOnSegment(PointInSpace, Segment, DistanceSq);
			if (DistanceSq < OutDistanceSq)
			{
				OutDistanceSq = DistanceSq;
				Best = Key;
				OutSegment = (float)Segment;
			}
		}
		return Best;
	}

	float FindNearestOnSegment(const T& PointInSpace, int32 PointIndex, float& OutSquaredDistance) const
	{
		const int32 LastPoint = Points.Num() - 1;
		const int32 NextIndex = PointIndex == LastPoint ? (bIsLooped ? 0 : LastPoint) : PointIndex + 1;
		const FInterpCurvePoint<T>& Prev = Points[PointIndex];
		const FInterpCurvePoint<T>& Next = Points[NextIndex];
		const float Diff = PointIndex == LastPoint ? (bIsLooped ? LoopKeyOffset : 0.f) : Next.InVal - Prev.InVal;

		if (Diff <= 0.f || Prev.InterpMode == CIM_Constant)
		{
			const double A = SquaredDistance(PointInSpace, Prev.OutVal), B = SquaredDistance(PointInSpace, Next.OutVal);
			OutSquaredDistance = (float)FMath::Min(A, B);
			return A <= B ? Prev.InVal : Prev.InVal + FMath::Max(Diff, 0.f);
		}
		if (Prev.InterpMode == CIM_Linear)
		{
			const T Line = Next.OutVal - Prev.OutVal;
			const double Square = Dot(Line, Line);
			const double Alpha = Square > 0 ? FMath::Clamp(Dot(PointInSpace - Prev.OutVal, Line) / Square, 0.0, 1.0) : 0.0;
			OutSquaredDistance = (float)SquaredDistance(PointInSpace, FMath::Lerp(Prev.OutVal, Next.OutVal, Alpha));
			return Prev.InVal + (float)Alpha * Diff;
		}

		// The distance to a cubic may have several minima. Find the lowest one in steps first, and then narrow it down.
		const auto DistanceAt = [&](double Alpha)
		{ return SquaredDistance(PointInSpace, FMath::CubicInterp(Prev.OutVal, Prev.LeaveTangent * Diff, Next.OutVal, Next.ArriveTangent * Diff, Alpha)); };
		constexpr int32 NumSteps = 16;
		double BestAlpha = 0, Best = DistanceAt(0);
		for (int32 Step = 1; Step <= NumSteps; ++Step)
		{
			const double Alpha = (double)Step / NumSteps, Distance = DistanceAt(Alpha);
			if (Distance < Best)
			{
				Best = Distance;
				BestAlpha = Alpha;
			}
		}
		for (double Room = 0.5 / NumSteps; Room > 1.e-7; Room *= 0.5)
		{
			for (const double Alpha : { FMath::Max(BestAlpha - Room, 0.0), FMath::Min(BestAlpha + Room, 1.0) })
			{
				const double Distance = DistanceAt(Alpha);
				if (Distance < Best)
				{
					Best = Distance;
					BestAlpha = Alpha;
					break;
				}
			}
		}
		OutSquaredDistance = (float)Best;
		return Prev.InVal + (float)BestAlpha * Diff;
	}

	/** Computes the tangents of all points with an automatic, linear or constant mode. */
	void AutoSetTangents(float Tension = 0.0f, bool bStationaryEndpoints = true)
	{
		const int32 Last = Points.Num() - 1;
		for (int32 Index = 0; Index <= Last; ++Index)
		{
			const int32 PrevIndex = Index == 0 ? (bIsLooped ? Last : 0) : Index - 1;
			const int32 NextIndex = Index == Last ? (bIsLooped ? 0 : Last) : Index + 1;
			FInterpCurvePoint<T>& Point = Points[Index];
			const FInterpCurvePoint<T>& Prev = Points[PrevIndex];
			const FInterpCurvePoint<T>& Next = Points[NextIndex];

			if (Point.InterpMode == CIM_CurveAuto || Point.InterpMode == CIM_CurveAutoClamped)
			{
				if (bStationaryEndpoints && !bIsLooped && (Index == 0 || Index == Last))
				{
					Point.ArriveTangent = Point.LeaveTangent = FInterpCurvePoint<T>::Zero();
				}
				else if (Prev.IsCurveKey())
				{
					const float PrevTime = bIsLooped && Index == 0 ? Point.InVal - LoopKeyOffset : Prev.InVal;
					const float NextTime = bIsLooped && Index == Last ? Point.InVal + LoopKeyOffset : Next.InVal;
					Point.ArriveTangent = Point.LeaveTangent = ComputeTangent(
						PrevTime, Prev.OutVal, Point.InVal, Point.OutVal, NextTime, Next.OutVal, Tension, Point.InterpMode == CIM_CurveAutoClamped);
				}
				else // the segment before is a line or a step, so the curve continues its direction
				{
					Point.ArriveTangent = Prev.ArriveTangent;
					Point.LeaveTangent = Prev.LeaveTangent;
				}
			}
			else if (Point.InterpMode == CIM_Linear)
			{
				Point.ArriveTangent = Point.OutVal - Prev.OutVal;
				Point.LeaveTangent = Next.OutVal - Point.OutVal;
			}
			else if (Point.InterpMode == CIM_Constant)
			{
				Point.ArriveTangent = Point.LeaveTangent = FInterpCurvePoint<T>::Zero();
			}
		}
	}

	friend bool operator==(const FInterpCurve& A, const FInterpCurve& B)
	{
		return A.Points == B.Points && A.bIsLooped == B.bIsLooped && (!A.bIsLooped || A.LoopKeyOffset == B.LoopKeyOffset);
	}
	friend FArchive& operator<<(FArchive& Ar, FInterpCurve& Curve) { return Ar << Curve.Points << Curve.bIsLooped << Curve.LoopKeyOffset; }

private:
	struct FSegment
	{
		const FInterpCurvePoint<T>* Prev;
		const FInterpCurvePoint<T>* Next;
		float Diff;
		float Alpha;
	};

	/** Returns the value of an end if the key lies outside of the curve. Otherwise returns null and sets the segment. */
	const T* FindSegment(const float InVal, const T& Default, FSegment& Out) const
	{
		const int32 Last = Points.Num() - 1;
		if (Last < 0)
		{
			return &Default;
		}
		const int32 Index = GetPointIndexForInputValue(InVal);
		if (Index == -1)
		{
			return &Points[0].OutVal;
		}
		if (Index == Last && !bIsLooped)
		{
			return &Points[Last].OutVal;
		}
		if (Index == Last && InVal >= Points[Last].InVal + LoopKeyOffset)
		{
			return &Points[0].OutVal;
		}
		Out.Prev = &Points[Index];
		Out.Next = &Points[Index == Last ? 0 : Index + 1];
		Out.Diff = Index == Last ? LoopKeyOffset : Out.Next->InVal - Out.Prev->InVal;
		Out.Alpha = Out.Diff > 0.f ? (InVal - Out.Prev->InVal) / Out.Diff : 0.f;
		return nullptr;
	}

	static double Dot(const T& A, const T& B)
	{
		if constexpr (std::is_arithmetic_v<T>)
		{
			return A * B;
		}
		else if constexpr (std::is_same_v<T, FLinearColor>)
		{
			return A.R * B.R + A.G * B.G + A.B * B.B + A.A * B.A;
		}
		else
		{
			return A | B;
		}
	}
	static double SquaredDistance(const T& A, const T& B)
	{
		const T D = A - B;
		return Dot(D, D);
	}

	static T ComputeTangent(float PrevTime, const T& PrevPoint, float Time, const T& Point, float NextTime, const T& NextPoint, float Tension, bool bClamp)
	{
		if constexpr (std::is_same_v<T, FQuat>)
		{
			T Tangent;
			FQuat::CalcTangents(PrevPoint, Point, NextPoint, Tension, Tangent);
			return Tangent;
		}
		else
		{
			if (bClamp)
			{
				if constexpr (std::is_arithmetic_v<T>)
				{
					return ClampTangent(PrevPoint, PrevTime, Point, Time, NextPoint, NextTime);
				}
				else if constexpr (requires(T V) {
									   V.X;
									   V[0];
								   })
				{
					T Result = FInterpCurvePoint<T>::Zero();
					for (int32 I = 0; I < (int32)(sizeof(T) / sizeof(typename T::FReal)); ++I)
					{
						Result[I] = ClampTangent(PrevPoint[I], PrevTime, Point[I], Time, NextPoint[I], NextTime);
					}
					return Result;
				}
			}
			return (1.f - Tension) * ((Point - PrevPoint) + (NextPoint - Point)) / FMath::Max(UE_KINDA_SMALL_NUMBER, NextTime - PrevTime);
		}
	}

	/** The tangent is level at a maximum or minimum. Elsewhere it is so flat that the curve stays between the values of the neighbours. */
	template<typename U> static U ClampTangent(U PrevValue, float PrevTime, U Value, float Time, U NextValue, float NextTime)
	{
		const U PrevToNext = NextValue - PrevValue, PrevToHere = Value - PrevValue, HereToNext = NextValue - Value;
		if (PrevToHere * HereToNext <= U(0))
		{
			return U(0);
		}
		const U Tangent = PrevToNext / FMath::Max(UE_KINDA_SMALL_NUMBER, NextTime - PrevTime);
		const U Before = U(3) * PrevToHere / FMath::Max(UE_KINDA_SMALL_NUMBER, Time - PrevTime);
		const U After = U(3) * HereToNext / FMath::Max(UE_KINDA_SMALL_NUMBER, NextTime - Time);
		return PrevToNext > U(0) ? FMath::Min(Tangent, FMath::Min(Before, After)) : FMath::Max(Tangent, FMath::Max(Before, After));
	}
};

using FInterpCurveFloat = FInterpCurve<float>;
using FInterpCurveVector = FInterpCurve<FVector>;
using FInterpCurveQuat = FInterpCurve<FQuat>;
