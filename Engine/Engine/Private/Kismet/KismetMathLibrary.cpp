/*
 * Blends between two values along an easing curve. EaseAlpha bends the alpha and Ease interpolates
 * with the result. The exponential and circular curves are written only for easing in, and the
 * templates derive the other directions from them.
 */
#include "Kismet/KismetMathLibrary.h"

#include "Math/UnrealMathUtility.h"

namespace
{
	// With 4 steps, an alpha of 0.3 gives floor(1.2) / 3, a third. The last step begins at 0.75
	// and already gives 1. A single step stays at 0, which also avoids a division by zero.
	double StepAlpha(double Alpha, int32 Steps) { return Steps <= 1 || Alpha <= 0 ? 0 : Alpha >= 1 ? 1 : FMath::FloorToDouble(Alpha * Steps) / (Steps - 1); }

	// The power alone would give about 0.001 at 0, so the curve would not start exactly at A.
	double ExpoIn(double Alpha) { return Alpha == 0 ? 0 : FMath::Pow(2., 10 * (Alpha - 1)); }
	// Max keeps the root real when alpha lies beyond 1.
	double CircularIn(double Alpha) { return 1 - FMath::Sqrt(FMath::Max(1 - Alpha * Alpha, 0.)); }

	/** Eases out. That is the same as easing in, but seen from the end. */
	template<double (*In)(double)> double Out(double Alpha) { return 1 - In(1 - Alpha); }

	// Each half runs a whole curve at half height. For ExpoIn, 0.25 gives 0.03125 * 0.5, about
	// 0.016, and 0.75 gives the mirrored 0.984.
	template<double (*In)(double)> double InOut(double Alpha) { return Alpha < 0.5 ? In(Alpha * 2) * 0.5 : Out<In>(Alpha * 2 - 1) * 0.5 + 0.5; }

	double EaseAlpha(double Alpha, EEasingFunc::Type EasingFunc, double BlendExp, int32 Steps)
	{
		switch (EasingFunc)
		{
		case EEasingFunc::Step: return StepAlpha(Alpha, Steps);
		case EEasingFunc::SinusoidalIn: return FMath::InterpSinIn(0., 1., float(Alpha));
		case EEasingFunc::SinusoidalOut: return FMath::InterpSinOut(0., 1., float(Alpha));
		case EEasingFunc::SinusoidalInOut: return FMath::InterpSinInOut(0., 1., float(Alpha));
		case EEasingFunc::EaseIn: return FMath::InterpEaseIn(0., 1., float(Alpha), float(BlendExp));
		case EEasingFunc::EaseOut: return FMath::InterpEaseOut(0., 1., float(Alpha), float(BlendExp));
		case EEasingFunc::EaseInOut: return FMath::InterpEaseInOut(0., 1., float(Alpha), float(BlendExp));
		case EEasingFunc::ExpoIn: return ExpoIn(Alpha);
		case EEasingFunc::ExpoOut: return Out<ExpoIn>(Alpha);
		case EEasingFunc::ExpoInOut: return InOut<ExpoIn>(Alpha);
		case EEasingFunc::CircularIn: return CircularIn(Alpha);
		case EEasingFunc::CircularOut: return Out<CircularIn>(Alpha);
		case EEasingFunc::CircularInOut: return InOut<CircularIn>(Alpha);
		// Linear, and not clamped: an alpha of 1.5 goes past B.
		default: return Alpha;
		}
	}
}

double UKismetMathLibrary::Ease(double A, double B, double Alpha, TEnumAsByte<EEasingFunc::Type> EasingFunc, double BlendExp, int32 Steps)
{
	return FMath::Lerp(A, B, EaseAlpha(Alpha, EasingFunc, BlendExp, Steps));
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(KismetMathLibrary)
