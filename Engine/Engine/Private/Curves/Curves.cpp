/*
 * Keeps curves as keys sorted by time and evaluates them. The bisection in Eval and the segment
 * walk in GetValueRange rely on that order, so AddKey inserts at the right place and SetKeys
 * sorts. Eval first folds a time outside the keys back into their span if the extrapolation is
 * cyclic; then it extends an end key or has EvalBetween compute the step, line or cubic between
 * two neighbours. The colour curve runs four such curves side by side.
 */
#include "Curves/CurveBase.h"
#include "Curves/CurveFloat.h"
#include "Curves/CurveLinearColor.h"
#include "Curves/RichCurve.h"

#include "Math/UnrealMathUtility.h"

// Walks back from the end past later keys, so a key goes behind those with the same time. With
// times 0, 1, 1, 2 a new key at 1 gets index 3.
int32 FRichCurve::AddKey(float InTime, float InValue)
{
	int32 Index = Keys.Num();
	while (Index > 0 && Keys[Index - 1].Time > InTime)
	{
		--Index;
	}
	Keys.Insert(FRichCurveKey(InTime, InValue), Index);
	return Index;
}

// The first key within the tolerance gets the new value but keeps its own time, so the order of
// the keys is not disturbed.
int32 FRichCurve::UpdateOrAddKey(float InTime, float InValue, float KeyTimeTolerance)
{
	for (int32 Index = 0; Index < Keys.Num(); ++Index)
	{
		if (FMath::Abs(Keys[Index].Time - InTime) <= KeyTimeTolerance)
		{
			Keys[Index].Value = InValue;
			return Index;
		}
	}
	return AddKey(InTime, InValue);
}

void FRichCurve::SetKeyInterpMode(int32 Index, ERichCurveInterpMode NewInterpMode)
{
	if (Keys.IsValidIndex(Index))
	{
		Keys[Index].InterpMode = NewInterpMode;
		// AutoSetTangents skips keys that are not cubic, so a key that has just become cubic needs
		// its tangents computed now.
		AutoSetTangents();
	}
}

void FRichCurve::SetKeys(const TArray<FRichCurveKey>& InKeys)
{
	Keys = InKeys;
	// The sort is stable because the order of keys that share a time matters: it decides which
	// values a jump at that time leads from and to.
	Keys.StableSort([](const FRichCurveKey& A, const FRichCurveKey& B) { return A.Time < B.Time; });
	AutoSetTangents();
}

// Looks at the key values and at the turning points inside cubic segments, where a curve can
// overshoot its keys. Extrapolation beyond the end keys is not considered.
void FRichCurve::GetValueRange(float& MinValue, float& MaxValue) const
{
	if (Keys.Num() == 0)
	{
		MinValue = MaxValue = 0.f;
		return;
	}
	MinValue = MaxValue = Keys[0].Value;
	const auto Include = [&](float Value)
	{
		MinValue = FMath::Min(MinValue, Value);
		MaxValue = FMath::Max(MaxValue, Value);
	};
	for (int32 Index = 1; Index < Keys.Num(); ++Index)
	{
		const FRichCurveKey& From = Keys[Index - 1];
		const FRichCurveKey& To = Keys[Index];
		Include(To.Value);
		const double Length = double(To.Time) - From.Time;
		if (From.InterpMode != RCIM_Cubic || Length <= 0.0)
		{
			continue;
		}
		// Find where the slope of the cubic between the two keys is zero.
		const double Leave = From.LeaveTangent * Length;
		const double Arrive = To.ArriveTangent * Length;
		const double Rise = double(To.Value) - From.Value;
		// With Alpha running from 0 to 1 over the segment, the slope is A * Alpha^2 + B * Alpha +
		// C. Leave 3, Arrive 3 and Rise 0 give A 18, B -18 and C 3, so the curve turns at about
		// 0.21 and 0.79.
		const double A = 3.0 * (Leave + Arrive - 2.0 * Rise);
		const double B = 2.0 * (3.0 * Rise - 2.0 * Leave - Arrive);
		const double C = Leave;
		const double Square = B * B - 4.0 * A * C;
		// Without a square term the formula below would divide by almost zero, so the linear
		// equation is solved instead. Leave 1, Arrive -1 and Rise 0 give A 0, B -2 and C 1: one
		// turn, at 0.5.
		if (FMath::Abs(A) < 1e-9)
		{
			if (FMath::Abs(B) > 1e-9 && -C / B > 0.0 && -C / B < 1.0)
			{
				Include(EvalBetween(From, To, float(From.Time - C / B * Length)));
			}
		}
		else if (Square >= 0.0)
		{
			for (const double Sign : { -1.0, 1.0 })
			{
				const double Alpha = (-B + Sign * FMath::Sqrt(Square)) / (2.0 * A);
				if (Alpha > 0.0 && Alpha < 1.0)
				{
					Include(EvalBetween(From, To, float(From.Time + Alpha * Length)));
				}
			}
		}
	}
}

// An inner key gets the slope between its two neighbours, reduced by Tension. Neighbours at (0, 0)
// and (4, 2) give 0.5 with a tension of 0. Keys whose tangents are not automatic stay as they are.
void FRichCurve::AutoSetTangents(float Tension)
{
	for (int32 Index = 0; Index < Keys.Num(); ++Index)
	{
		FRichCurveKey& Key = Keys[Index];
		if (Key.InterpMode != RCIM_Cubic || Key.TangentMode != RCTM_Auto)
		{
			continue;
		}
		float Slope = 0.f; // the first and the last key have a level tangent
		if (Index > 0 && Index < Keys.Num() - 1)
		{
			const float Length = Keys[Index + 1].Time - Keys[Index - 1].Time;
			Slope = Length > 1e-6f ? (1.f - Tension) * (Keys[Index + 1].Value - Keys[Index - 1].Value) / Length : 0.f;
		}
		Key.ArriveTangent = Key.LeaveTangent = Slope;
	}
}

// The mode of the earlier key alone decides the shape of the segment; the later key contributes
// its value and its arriving tangent.
float FRichCurve::EvalBetween(const FRichCurveKey& From, const FRichCurveKey& To, float InTime) const
{
	const float Length = To.Time - From.Time;
	if (Length <= 0.f || From.InterpMode == RCIM_Constant)
	{
		return From.Value;
	}
	const float Alpha = (InTime - From.Time) / Length;
	if (From.InterpMode == RCIM_Linear)
	{
		return FMath::Lerp(From.Value, To.Value, Alpha);
	}
	// Evaluate a Bezier curve whose inner control points lie a third of the way along the tangents.
	const float P0 = From.Value;
	// Tangents are value per unit of time, so Length turns them into a change of value over the
	// segment.
	const float P1 = From.Value + From.LeaveTangent * Length / 3.f;
	const float P2 = To.Value - To.ArriveTangent * Length / 3.f;
	const float P3 = To.Value;
	const float P01 = FMath::Lerp(P0, P1, Alpha);
	const float P12 = FMath::Lerp(P1, P2, Alpha);
	const float P23 = FMath::Lerp(P2, P3, Alpha);
	return FMath::Lerp(FMath::Lerp(P01, P12, Alpha), FMath::Lerp(P12, P23, Alpha), Alpha);
}

// Maps a time outside the keys into their span and gives the value to add to the result. It needs
// at least one key, which Eval checks first. For other extrapolations the time comes back
// unchanged.
float FRichCurve::Fold(float InTime, float& OutValueOffset) const
{
	const float Begin = Keys[0].Time;
	const float Length = Keys.Last().Time - Begin;
	const bool bBefore = InTime < Begin;
	const int32 Extrapolation = bBefore ? PreInfinityExtrap : PostInfinityExtrap;
	OutValueOffset = 0.f;
	if (Length <= 0.f || (Extrapolation != RCCE_Cycle && Extrapolation != RCCE_CycleWithOffset && Extrapolation != RCCE_Oscillate))
	{
		return InTime;
	}
	// Rounding down also works before the first key. For keys from 0 to 2, time 5 gives 2 cycles
	// and 1 within; time -0.5 gives -1 cycles and 1.5 within.
	const float Cycles = FMath::FloorToFloat((InTime - Begin) / Length);
	const float Within = InTime - Begin - Cycles * Length;
	if (Extrapolation == RCCE_CycleWithOffset)
	{
		OutValueOffset = Cycles * (Keys.Last().Value - Keys[0].Value);
	}
	// Odd cycles run backwards: for keys from 0 to 2, time 2.5 becomes 1.5. Abs is needed because
	// Fmod keeps the sign, so cycle -1 would not compare equal to 1.
	const bool bBackwards = Extrapolation == RCCE_Oscillate && FMath::Fmod(FMath::Abs(Cycles), 2.f) == 1.f;
	return Begin + (bBackwards ? Length - Within : Within);
}

float FRichCurve::Eval(float InTime, float InDefaultValue) const
{
	if (Keys.Num() == 0)
	{
		// MAX_flt marks a curve without a default of its own; only then does the caller's default
		// count.
		return DefaultValue == MAX_flt ? InDefaultValue : DefaultValue;
	}
	float Offset = 0.f;
	if (InTime < Keys[0].Time || InTime > Keys.Last().Time)
	{
		InTime = Fold(InTime, Offset);
	}

	// InTime is captured by reference, so this sees the folded time. A time that was folded
	// exactly onto an end key yields that key's value.
	const auto Extrapolate = [&](const FRichCurveKey& Key, int32 Extrapolation, float Slope)
	{ return Extrapolation == RCCE_Linear ? Key.Value + Slope * (InTime - Key.Time) : Key.Value; };
	const int32 Num = Keys.Num();
	const auto SlopeBetween = [&](int32 From, int32 To)
	{
		const float Length = Keys[To].Time - Keys[From].Time;
		return Length > 0.f ? (Keys[To].Value - Keys[From].Value) / Length : 0.f;
	};
	if (InTime <= Keys[0].Time)
	{
		const float Slope = Keys[0].InterpMode == RCIM_Cubic ? Keys[0].LeaveTangent : Num > 1 ? SlopeBetween(0, 1) : 0.f;
		return Extrapolate(Keys[0], PreInfinityExtrap, Slope) + Offset;
	}
	if (InTime >= Keys.Last().Time)
	{
		const float Slope = Keys.Last().InterpMode == RCIM_Cubic ? Keys.Last().ArriveTangent : Num > 1 ? SlopeBetween(Num - 2, Num - 1) : 0.f;
		return Extrapolate(Keys.Last(), PostInfinityExtrap, Slope) + Offset;
	}
	int32 Low = 0;
	int32 High = Num - 1;
	// Keeps Keys[Low].Time <= InTime < Keys[High].Time, which the two end cases above have
	// established. Among keys with the same time, Low thus ends on the last one.
	while (High - Low > 1)
	{
		const int32 Middle = (Low + High) / 2;
		(Keys[Middle].Time <= InTime ? Low : High) = Middle;
	}
	return EvalBetween(Keys[Low], Keys[High], InTime) + Offset;
}

// ---------------------------------------------------------------------------------------------------------------------

void UCurveFloat::PostLoad()
{
	Super::PostLoad();
	// Passing the loaded keys through SetKeys restores the order and the automatic tangents that
	// evaluation relies on.
	FloatCurve.SetKeys(FloatCurve.GetCopyOfKeys());
}

void UCurveLinearColor::PostLoad()
{
	Super::PostLoad();
	for (FRichCurve& Curve : FloatCurves)
	{
		Curve.SetKeys(Curve.GetCopyOfKeys());
	}
}

FLinearColor UCurveLinearColor::Evaluate(const FRichCurve (&Curves)[4], float InTime)
{
	// The fourth curve falls back to 1, so a colour without alpha keys is opaque unless that curve
	// has its own default.
	return FLinearColor(Curves[0].Eval(InTime), Curves[1].Eval(InTime), Curves[2].Eval(InTime), Curves[3].Eval(InTime, 1.f));
}

FLinearColor UCurveLinearColor::GetLinearColorValue(float InTime) const { return Evaluate(FloatCurves, InTime); }

void UCurveLinearColor::GetValueRange(float& MinValue, float& MaxValue) const
{
	FloatCurves[0].GetValueRange(MinValue, MaxValue);
	for (const FRichCurve& Curve : FloatCurves)
	{
		if (!Curve.IsEmpty())
		{
			float Min, Max;
			Curve.GetValueRange(Min, Max);
			MinValue = FMath::Min(MinValue, Min);
			MaxValue = FMath::Max(MaxValue, Max);
		}
	}
}
