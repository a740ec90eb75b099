/*
 * Measures segments and rebuilds what is derived from the points of a spline. UpdateSpline works
 * in a fixed order: the loop key comes first because automatic tangents depend on it, then the
 * tangents, and then the table, whose lengths come from GetSegmentLength and depend on both. The
 * table maps distance to input key and is only as current as the last rebuild.
 */
#include "Components/SplineComponent.h"

float FSplineCurves::GetSegmentLength(const int32 Index, const float Param, bool bClosedLoop, const FVector& Scale3D) const
{
	const int32 NumPoints = Position.Points.Num();
	const int32 LastPoint = NumPoints - 1;
	// In a closed loop the last point starts a segment too. Param is not limited above, so callers
	// keep it at 1 or less.
	if (Index < 0 || (bClosedLoop ? Index > LastPoint : Index >= LastPoint) || Param <= 0.f)
	{
		return 0.f;
	}
	const FInterpCurvePoint<FVector>& Start = Position.Points[Index];
	const FInterpCurvePoint<FVector>& End = Position.Points[Index == LastPoint ? 0 : Index + 1];
	const double Span = Index == LastPoint ? Position.LoopKeyOffset : End.InVal - Start.InVal;
	const FVector P0 = Start.OutVal, P1 = End.OutVal;

	if (Start.InterpMode == CIM_Linear)
	{
		return static_cast<float>(((P1 - P0) * Scale3D).Size() * Param);
	}
	if (Start.InterpMode == CIM_Constant)
	{
		return 0.f; // a constant segment has no length, because the curve jumps at its end
	}

	// Integrates the speed along the cubic by the Gauss-Legendre rule with five points. A segment that
	// bends much is cut into two halves, which keeps the sum precise where the speed changes much.
	static constexpr double Abscissas[] = { 0.0, -0.538469310105683, 0.538469310105683, -0.906179845938664, 0.906179845938664 };
	static constexpr double Weights[] = { 0.568888888888889, 0.478628670499366, 0.478628670499366, 0.236926885056189, 0.236926885056189 };
	// The stored tangents are per unit of key, while the cubic runs from 0 to 1 over the segment.
	const FVector T0 = Start.LeaveTangent * Span, T1 = End.ArriveTangent * Span;
	// These are the coefficients of the derivative, A * Alpha^2 + B * Alpha + C. If the ends are
	// 100 apart and both tangents are 100 in that direction, A and B vanish and the speed is 100
	// throughout.
	const FVector A = ((P0 - P1) * 2.0 + T0 + T1) * 3.0, B = (P1 - P0) * 6.0 - T0 * 4.0 - T1 * 2.0, C = T0;
	double Length = 0;
	constexpr int32 NumParts = 2;
	// Half the width of one part. For Param 1 it is 0.25, so the parts are centered at 0.25 and
	// 0.75.
	const double Half = Param * 0.5 / NumParts;
	for (int32 Part = 0; Part < NumParts; ++Part)
	{
		for (int32 I = 0; I < 5; ++I)
		{
			const double Alpha = Half * (2 * Part + 1 + Abscissas[I]);
			Length += (((A * Alpha + B) * Alpha + C) * Scale3D).Size() * Weights[I];
		}
	}
	return static_cast<float>(Length * Half);
}

void FSplineCurves::UpdateSpline(
	bool bClosedLoop, bool bStationaryEndpoints, int32 ReparamStepsPerSegment, bool bLoopPositionOverride, float LoopPosition, const FVector& Scale3D)
{
	const int32 NumPoints = Position.Points.Num();
	// At least one step, because the steps are a divisor below.
	const int32 Steps = FMath::Max(ReparamStepsPerSegment, 1);
	if (bClosedLoop && NumPoints > 0)
	{
		const float LastKey = Position.Points.Last().InVal;
		const float LoopKey = bLoopPositionOverride ? LoopPosition : LastKey + 1.f;
		Position.SetLoopKey(LoopKey);
		Rotation.SetLoopKey(LoopKey);
		Scale.SetLoopKey(LoopKey);
	}
	else
	{
		Position.ClearLoopKey();
		Rotation.ClearLoopKey();
		Scale.ClearLoopKey();
	}
	Position.AutoSetTangents(0.f, bStationaryEndpoints);
	Rotation.AutoSetTangents(0.f, bStationaryEndpoints);
	Scale.AutoSetTangents(0.f, bStationaryEndpoints);

	// Taken from the curve and not from the argument, as a closed spline without points has no
	// loop.
	const bool bLooped = Position.bIsLooped;
	const int32 NumSegments = bLooped ? NumPoints : FMath::Max(0, NumPoints - 1);
	ReparamTable.Points.Reset(NumSegments * Steps + 1);
	float Length = 0.f;
	for (int32 Segment = 0; Segment < NumSegments; ++Segment)
	{
		const float Key = Position.Points[Segment].InVal;
		const float Span = Segment == NumPoints - 1 ? Position.LoopKeyOffset : Position.Points[Segment + 1].InVal - Key;
		for (int32 Step = 0; Step < Steps; ++Step)
		{
			const float Param = static_cast<float>(Step) / Steps;
			// Each segment writes its start and inner steps but not its end, which is the start of
			// the next one or the entry after the loop. One segment with 10 steps gives 11 entries
			// in all.
			ReparamTable.Points.Emplace(Length + GetSegmentLength(Segment, Param, bLooped, Scale3D), Key + Param * Span);
		}
		Length += GetSegmentLength(Segment, 1.f, bLooped, Scale3D);
	}
	const float EndKey = NumPoints == 0 ? 0.f : Position.Points.Last().InVal + (bLooped ? Position.LoopKeyOffset : 0.f);
	ReparamTable.Points.Emplace(Length, EndKey);
}

bool FSplineCurves::Serialize(FArchive& Ar)
{
	// Loading and saving share this line, so the order of the curves is part of the data format.
	Ar << Position << Rotation << Scale << ReparamTable;
	return true;
}
