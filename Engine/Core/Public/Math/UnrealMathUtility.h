/*
 * Gives the math layer its scalar toolbox: constants as macros, and a struct of static functions
 * that need no object. Most operations come as a float and a double overload that keep the
 * precision of their arguments, while constrained templates catch mixed types and forward them as
 * double. Larger functions are built from smaller ones: the logarithms of whole numbers rest on
 * the count of leading zeros, clamping on Min and Max, and the easing curves on Lerp with a
 * reshaped alpha. The inline random functions for float, double and int32 ranges all draw on Rand,
 * so they share that one source.
 */
#pragma once

#include "Math/CMath.h"
#include "Math/MathFwd.h"
#include "Math/NumericLimits.h"

#include <cstring>
#include <type_traits>

// The f suffix matters: these constants are floats, and a double expression that uses one keeps
// just float precision. Code that works in double should take the UE_DOUBLE_ constants.
#define UE_PI (3.1415926535897932f)
#define UE_SMALL_NUMBER (1.e-8f)
#define UE_KINDA_SMALL_NUMBER (1.e-4f)
// Just below the largest finite float, so it can stand for a huge value without being infinity.
#define UE_BIG_NUMBER (3.4e+38f)
#define UE_DOUBLE_PI (3.141592653589793238462643383279502884197169399)
#define UE_DOUBLE_SMALL_NUMBER (1.e-8)
#define UE_DOUBLE_KINDA_SMALL_NUMBER (1.e-4)
// Has the magnitude of the float constant, far below the limit of a double, so a cast to float
// still gives a finite number.
#define UE_DOUBLE_BIG_NUMBER (3.4e+38)
#define UE_HALF_PI (1.57079632679f)
#define UE_TWO_PI (6.28318530717f)
#define UE_DOUBLE_HALF_PI (1.57079632679489661923)
#define UE_DOUBLE_TWO_PI (6.28318530717958647692)
#define UE_SQRT_2 (1.4142135623730950488016887242097f)
#define UE_SQRT_3 (1.7320508075688772935274463415059f)
#define UE_THRESH_NORMALS_ARE_SAME (0.00002f)
#define UE_THRESH_VECTOR_NORMALIZED (0.01f)
#define UE_THRESH_QUAT_NORMALIZED (0.01f)

#ifndef PI
// Defined just when no earlier header has defined PI, because a second definition with other text
// would clash.
#define PI UE_PI
#endif
#define SMALL_NUMBER UE_SMALL_NUMBER
#define KINDA_SMALL_NUMBER UE_KINDA_SMALL_NUMBER

/** Mathematical functions. If float and double arguments are mixed, the result is a double. */
struct CORE_API FMath
{
	// True for two different floating-point types, in either order. Without the overloads that
	// this enables, a call with one float and one double would be ambiguous: each of the two plain
	// overloads fits one argument better.
	template<typename A, typename B> static constexpr bool bMixedFloats = std::is_floating_point_v<A> && std::is_floating_point_v<B> && !std::is_same_v<A, B>;

	// True when exactly one of the types is floating-point and the other is integral, in either
	// order. Used where such a pair should be computed in double.
	template<typename A, typename B>
	static constexpr bool bFloatAndInt = (std::is_floating_point_v<A> && std::is_integral_v<B>) || (std::is_integral_v<A> && std::is_floating_point_v<B>);

	// Rounding to whole numbers. Halves are rounded up.

	static constexpr int32 TruncToInt32(float F) { return (int32)F; }
	// The cast drops the fraction towards 0, so -1.7 gives -1. The language leaves the result
	// undefined if the value does not fit the whole-number type or is NaN, so callers must keep
	// within range. The same holds for the casts in the floor, ceiling and rounding functions
	// below.
	static constexpr int32 TruncToInt32(double F) { return (int32)F; }
	static constexpr int32 TruncToInt(float F) { return (int32)F; }
	// Without a width in the name, the argument decides the result: a float gives int32 and a
	// double gives int64. Changing the type of an argument therefore also changes the type of the
	// result.
	static constexpr int64 TruncToInt(double F) { return (int64)F; }
	static float TruncToFloat(float F) { return std::trunc(F); }
	static double TruncToDouble(double F) { return std::trunc(F); }

	// Floor goes down also for negative numbers: -1.5 gives -2, where truncation gives -1.
	static int32 FloorToInt32(float F) { return (int32)std::floor(F); }
	static int32 FloorToInt32(double F) { return (int32)std::floor(F); }
	static int64 FloorToInt64(double F) { return (int64)std::floor(F); }
	static int32 FloorToInt(float F) { return (int32)std::floor(F); }
	static int64 FloorToInt(double F) { return (int64)std::floor(F); }
	static float FloorToFloat(float F) { return std::floor(F); }
	static double FloorToFloat(double F) { return std::floor(F); }
	static double FloorToDouble(double F) { return std::floor(F); }

	static int32 CeilToInt32(float F) { return (int32)std::ceil(F); }
	static int32 CeilToInt32(double F) { return (int32)std::ceil(F); }
	static int32 CeilToInt(float F) { return (int32)std::ceil(F); }
	static int64 CeilToInt(double F) { return (int64)std::ceil(F); }
	static float CeilToFloat(float F) { return std::ceil(F); }
	static double CeilToFloat(double F) { return std::ceil(F); }
	static double CeilToDouble(double F) { return std::ceil(F); }

	// Adding a half and taking the floor sends halves upwards on both sides of 0: 2.5 gives 3 and
	// -2.5 gives -2. std::round would give -3 for the latter.
	static int32 RoundToInt32(float F) { return FloorToInt32(F + 0.5f); }
	static int32 RoundToInt32(double F) { return FloorToInt32(F + 0.5); }
	static int32 RoundToInt(float F) { return FloorToInt32(F + 0.5f); }
	static int64 RoundToInt(double F) { return FloorToInt64(F + 0.5); }
	static float RoundToFloat(float F) { return std::floor(F + 0.5f); }
	static double RoundToFloat(double F) { return std::floor(F + 0.5); }
	static double RoundToDouble(double F) { return std::floor(F + 0.5); }

	// Measured from the floor, so the result is not negative for negative input: -1.25 gives -1.25
	// - (-2) = 0.75.
	static float Frac(float F) { return F - std::floor(F); }
	static double Frac(double F) { return F - std::floor(F); }

	/** Returns the remainder, with the sign of X. Returns 0 if the divisor is nearly 0. */
	static float Fmod(float X, float Y) { return std::fabs(Y) <= 1.e-8f ? 0.f : std::fmod(X, Y); }
	// The guard avoids the NaN that std::fmod returns for a divisor of 0. The sign follows X:
	// Fmod(-7, 3) is -1, not 2.
	static double Fmod(double X, double Y) { return std::fabs(Y) <= 1.e-8 ? 0. : std::fmod(X, Y); }
	template<typename A, typename B>
		requires bMixedFloats<A, B>
	static double Fmod(A X, B Y)
	{
		// After the casts both types are equal, so the constraint no longer holds and the plain
		// double overload is chosen. The other mixed overloads that call their own name end their
		// forwarding in the same way.
		return Fmod((double)X, (double)Y);
	}

	// Powers, logarithms and trigonometry

	static float Exp(float V) { return std::exp(V); }
	static double Exp(double V) { return std::exp(V); }
	static float Loge(float V) { return std::log(V); }
	static double Loge(double V) { return std::log(V); }
	// Change of base: LogX(2, 8) is ln 8 / ln 2, about 3. A base of 1 would divide by 0, as its
	// logarithm is 0.
	static float LogX(float Base, float V) { return std::log(V) / std::log(Base); }
	static double LogX(double Base, double V) { return std::log(V) / std::log(Base); }
	static float Pow(float A, float B) { return std::pow(A, B); }
	static double Pow(double A, double B) { return std::pow(A, B); }
	// Also takes two integers, and still returns a double: Pow(2, 10) is 1024.0. A caller that
	// wants a whole number has to convert it.
	template<typename A, typename B>
		requires(bMixedFloats<A, B> || bFloatAndInt<A, B> || (std::is_integral_v<A> && std::is_integral_v<B>))
	static double Pow(A X, B Y)
	{
		return std::pow((double)X, (double)Y);
	}
	static float Sqrt(float V) { return std::sqrt(V); }
	static double Sqrt(double V) { return std::sqrt(V); }

	static float Sin(float V) { return std::sin(V); }
	static double Sin(double V) { return std::sin(V); }
	// The input is held to -1 to 1 first, because rounding can push a computed sine to something
	// like 1.0000001, for which std::asin returns NaN. A NaN input fails both comparisons and is
	// treated as 1. Acos does the same.
	static float Asin(float V) { return std::asin(V < -1.f ? -1.f : V < 1.f ? V : 1.f); }
	static double Asin(double V) { return std::asin(V < -1. ? -1. : V < 1. ? V : 1.); }
	static float Cos(float V) { return std::cos(V); }
	static double Cos(double V) { return std::cos(V); }
	static float Acos(float V) { return std::acos(V < -1.f ? -1.f : V < 1.f ? V : 1.f); }
	static double Acos(double V) { return std::acos(V < -1. ? -1. : V < 1. ? V : 1.); }
	static float Tan(float V) { return std::tan(V); }
	static double Tan(double V) { return std::tan(V); }
	// Takes Y before X. The signs of both choose the quadrant, so the result covers the full
	// circle from -pi to pi: Atan2(1, -1) is three quarters of pi.
	static float Atan2(float Y, float X) { return std::atan2(Y, X); }
	static double Atan2(double Y, double X) { return std::atan2(Y, X); }
	template<typename A, typename B>
		requires bMixedFloats<A, B>
	static double Atan2(A Y, B X)
	{
		return std::atan2((double)Y, (double)X);
	}
	// T is deduced from the output pointers alone, since type_identity_t keeps V out of the
	// deduction. A double angle can thus be passed with float outputs and is converted to float
	// first. Both pointers are written without a check, so neither may be null.
	template<typename T> static void SinCos(T* OutSin, T* OutCos, std::type_identity_t<T> V)
	{
		*OutSin = std::sin(V);
		*OutCos = std::cos(V);
	}
	static void SinCos(double* OutSin, double* OutCos, double V)
	{
		*OutSin = std::sin(V);
		*OutCos = std::cos(V);
	}

	static constexpr float RadiansToDegrees(float V) { return V * (180.f / UE_PI); }
	static constexpr double RadiansToDegrees(double V) { return V * (180. / UE_DOUBLE_PI); }
	static constexpr float DegreesToRadians(float V) { return V * (UE_PI / 180.f); }
	static constexpr double DegreesToRadians(double V) { return V * (UE_DOUBLE_PI / 180.); }

	/** Limits an angle in degrees to the range from Min to Max. An angle outside moves to the nearer end. */
	static float ClampAngle(float AngleDegrees, float MinAngleDegrees, float MaxAngleDegrees);
	static double ClampAngle(double AngleDegrees, double MinAngleDegrees, double MaxAngleDegrees);
	static float UnwindDegrees(float A);
	static double UnwindDegrees(double A);
	static double GetRangePct(double MinValue, double MaxValue, double Value);
	static float GetRangePct(float MinValue, float MaxValue, float Value);
	// The type of the range sets the precision: FVector2D goes with double and FVector2f with
	// float. The same pairing holds for the range functions below.
	static double GetRangePct(const FVector2D& Range, double Value);
	static float GetRangePct(const FVector2f& Range, float Value);
	static double GetRangeValue(const FVector2D& Range, double Pct);
	static float GetRangeValue(const FVector2f& Range, float Pct);
	static double GetMappedRangeValueClamped(const FVector2D& InputRange, const FVector2D& OutputRange, double Value);
	static float GetMappedRangeValueClamped(const FVector2f& InputRange, const FVector2f& OutputRange, float Value);

	// Bits

	static constexpr uint32 CountLeadingZeros(uint32 V) { return V ? (uint32)__builtin_clz(V) : 32; }
	// The builtin is undefined for 0, hence the separate answer of 64, the full width. The 32-bit
	// count of leading zeros handles 0 in the same way.
	static constexpr uint64 CountTrailingZeros64(uint64 V) { return V ? (uint64)__builtin_ctzll(V) : 64; }
	static constexpr int32 CountBits(uint64 V) { return __builtin_popcountll(V); }
	// The position of the highest set bit: 10 is binary 1010 with 28 leading zeros, so the result
	// is 31 - 28 = 3. An input of 0 has no logarithm and gives 0, the same as an input of 1.
	static constexpr uint32 FloorLog2(uint32 V) { return V ? 31 - CountLeadingZeros(V) : 0; }
	// Subtracting 1 first keeps exact powers of two from being rounded up: 8 gives FloorLog2(7) +
	// 1 = 3, and 9 gives FloorLog2(8) + 1 = 4. Inputs 0 and 1 are answered early, because 0 - 1
	// would wrap around to the largest uint32.
	static constexpr uint32 CeilLogTwo(uint32 V) { return V <= 1 ? 0 : FloorLog2(V - 1) + 1; }

	// Comparison

	template<typename T> static constexpr T Abs(const T A) { return A < T(0) ? -A : std::is_floating_point_v<T> ? A + T(0) : A; }
	// A NaN fails both comparisons and gives 0.
	template<typename T> static constexpr T Sign(const T A) { return A > T(0) ? T(1) : A < T(0) ? T(-1) : T(0); }
	// If either argument is NaN the comparison fails and B is returned, so the order of the
	// arguments matters then. Min behaves the same way.
	template<typename T> static constexpr T Max(const T A, const T B) { return B <= A ? A : B; }
	template<typename T> static constexpr T Min(const T A, const T B) { return A <= B ? A : B; }
	template<typename A, typename B>
		requires bMixedFloats<A, B>
	static constexpr double Max(const A X, const B Y)
	{
		// The casts make both types equal, which lets the single-type template be deduced. Min
		// does likewise.
		return Max((double)X, (double)Y);
	}
	template<typename A, typename B>
		requires bMixedFloats<A, B>
	static constexpr double Min(const A X, const B Y)
	{
		return Min((double)X, (double)Y);
	}
	template<typename T> static constexpr T Max3(const T A, const T B, const T C) { return Max(Max(A, B), C); }
	template<typename T> static constexpr T Min3(const T A, const T B, const T C) { return Min(Min(A, B), C); }
	// The lower limit is applied last, so it wins if the limits are crossed: Clamp(5, 10, 0) gives
	// 10. A NaN X becomes MaxValue, because Min returns its second argument in that case.
	template<typename T> static constexpr T Clamp(const T X, const T MinValue, const T MaxValue) { return Max(Min(X, MaxValue), MinValue); }
	/** If the types of the arguments differ, the result has the wider one. Mixing signed and unsigned types does not compile. */
	template<typename A, typename B, typename C, typename T = std::common_type_t<A, B, C>>
		requires(std::is_arithmetic_v<A> && !(std::is_same_v<A, B> && std::is_same_v<A, C>)
			&& (std::is_floating_point_v<T>
				|| (std::is_signed_v<A> == std::is_signed_v<T> && std::is_signed_v<B> == std::is_signed_v<T> && std::is_signed_v<C> == std::is_signed_v<T>)
				|| (sizeof(A) < 4 && std::is_signed_v<T>)))
	static constexpr T Clamp(const A X, const B MinValue, const C MaxValue)
	{
		// All three are converted before anything is compared, so a limit is not cut down to the
		// type of X. An unsigned X of under 4 bytes may go with signed limits, since an int can
		// hold its values: a uint8 of 200 with int limits 0 and 150 gives the int 150.
		return Max(Min((T)X, (T)MaxValue), (T)MinValue);
	}
	/** Wraps a value around into a range that includes both ends. */
	template<typename T> static constexpr T Wrap(const T X, const T MinValue, const T MaxValue)
	{
		const T Size = MaxValue - MinValue;
		// A range without width leaves one possible answer. Without this exit the loops below
		// would add or subtract 0 forever.
		if (Size == T(0))
		{
			return MaxValue;
		}
		T End = X;
		// Moves by one whole range per pass: in 0 to 360, -30 becomes 330. MinValue must not be
		// above MaxValue, or the step would lead away from the range. The running time grows with
		// the distance of X from the range, so this suits values that are few ranges away.
		while (End < MinValue)
		{
			End += Size;
		}
		// The comparison is strict, so a value equal to MaxValue stays: in 0 to 360, 370 becomes
		// 10, but 360 stays 360 and 720 stops at 360.
		while (End > MaxValue)
		{
			End -= Size;
		}
		return End;
	}

	// The tolerance is absolute and inclusive, so a tolerance of 0 tests for equality. Floats near
	// 1 lie further apart than the default of 1e-8, so there the default accepts just equal
	// values; pass a larger one for computed results. A NaN argument gives false.
	static bool IsNearlyEqual(float A, float B, float Tolerance = UE_SMALL_NUMBER) { return std::fabs(A - B) <= Tolerance; }
	static bool IsNearlyEqual(double A, double B, double Tolerance = UE_DOUBLE_SMALL_NUMBER) { return std::fabs(A - B) <= Tolerance; }
	// Compares as doubles, which exposes the rounding of a float: 0.3f and 0.3 differ by about
	// 1.2e-8 and fail the default tolerance.
	template<typename A, typename B, typename C = double>
		requires(bMixedFloats<A, B> || bFloatAndInt<A, B>)
	static bool IsNearlyEqual(A X, B Y, C Tolerance = UE_DOUBLE_SMALL_NUMBER)
	{
		return std::fabs((double)X - (double)Y) <= (double)Tolerance;
	}
	static bool IsNearlyZero(float V, float Tolerance = UE_SMALL_NUMBER) { return std::fabs(V) <= Tolerance; }
	static bool IsNearlyZero(double V, double Tolerance = UE_DOUBLE_SMALL_NUMBER) { return std::fabs(V) <= Tolerance; }
	static bool IsNaN(float V) { return std::isnan(V); }
	static bool IsNaN(double V) { return std::isnan(V); }
	static bool IsFinite(float V) { return std::isfinite(V); }
	static bool IsFinite(double V) { return std::isfinite(V); }

	template<typename T> static constexpr T Square(const T A) { return A * A; }
	template<typename T> static constexpr T Cube(const T A) { return A * A * A; }
	// Meant for integers, with a dividend of at least 0 and a divisor above 0: 9 by 4 is (9 + 3) /
	// 4 = 3, and 8 by 4 is 11 / 4 = 2. The sum before the division must fit the type.
	template<typename T> static constexpr T DivideAndRoundUp(T Dividend, T Divisor) { return (Dividend + Divisor - 1) / Divisor; }
	template<typename T>
		requires std::is_floating_point_v<T>
	static T GridSnap(T Location, std::type_identity_t<T> Grid)
	{
		// Snaps to the nearest multiple, with halves going up: on a grid of 5, 7 gives floor(9.5 /
		// 5) * 5 = 5 and 7.5 gives 10. A grid of 0 means no snapping and also avoids a division by
		// 0.
		return Grid == T(0) ? Location : std::floor((Location + Grid / T(2)) / Grid) * Grid;
	}

	// Interpolation

	template<typename T, typename U>
		requires(!std::is_arithmetic_v<T>)
	static T Lerp(const T& A, const T& B, const U& Alpha)
	{
		// For vectors and similar types, which need +, - and a product with Alpha on the right.
		// Alpha is not limited, so values outside 0 to 1 go beyond the end points.
		return (T)(A + (B - A) * Alpha);
	}
	template<typename T, typename U>
		requires(std::is_arithmetic_v<T>)
	static constexpr T Lerp(const T A, const T B, const U Alpha)
	{
		// The cast back to T truncates for integers: from 0 to 10 with an alpha of 0.25f, 2.5
		// becomes 2.
		return (T)(A + Alpha * (B - A));
	}
	template<typename A, typename B, typename U>
		requires bMixedFloats<A, B>
	static constexpr double Lerp(const A X, const B Y, const U Alpha)
	{
		return Lerp((double)X, (double)Y, (double)Alpha);
	}
	// The overloads for TQuat and TRotator are more specialised than the general template, so they
	// are chosen over its component formula.
	template<typename T, typename U> static UE::Math::TQuat<T> Lerp(const UE::Math::TQuat<T>& A, const UE::Math::TQuat<T>& B, const U& Alpha);
	template<typename T, typename U> static UE::Math::TRotator<T> Lerp(const UE::Math::TRotator<T>& A, const UE::Math::TRotator<T>& B, const U& Alpha);
	// Hermite curve through P0 and P1 with the tangents T0 and T1. At A = 0 the four weights are
	// 1, 0, 0, 0 and at A = 1 just P1 keeps a weight, so the ends are met exactly. Halfway, the
	// points weigh 0.5 each and the tangents 0.125 and -0.125.
	template<typename T, typename U> static T CubicInterp(const T& P0, const T& T0, const T& P1, const T& T1, const U& A)
	{
		const U A2 = A * A;
		const U A3 = A2 * A;
		return (T)((((2 * A3) - (3 * A2) + 1) * P0) + ((A3 - (2 * A2) + A) * T0) + ((A3 - A2) * T1) + (((-2 * A3) + (3 * A2)) * P1));
	}
	template<typename T, typename U>
	static UE::Math::TQuat<T> CubicInterp(
		const UE::Math::TQuat<T>& P0, const UE::Math::TQuat<T>& T0, const UE::Math::TQuat<T>& P1, const UE::Math::TQuat<T>& T1, const U& A);
	// The derivative by A of the curve above, gathered into a quadratic. It gives T0 at A = 0; at
	// A = 1 the point terms cancel and T1 is left. The coefficients must be kept in step with
	// CubicInterp. T needs a product with a float on its left.
	template<typename T, typename U> static T CubicInterpDerivative(const T& P0, const T& T0, const T& P1, const T& T1, const U& A)
	{
		const T a = 6.f * P0 + 3.f * T0 + 3.f * T1 - 6.f * P1;
		const T b = -6.f * P0 - 4.f * T0 - 2.f * T1 + 6.f * P1;
		const T c = T0;
		return (a * (A * A)) + (b * A) + c;
	}
	// Alpha should be from 0 to 1, since a power of a negative base is NaN for a fractional
	// exponent. With an exponent of 2, an alpha of 0.5 gives a share of 0.25 here and of 0.75 in
	// InterpEaseOut.
	template<typename T> static T InterpEaseIn(const T& A, const T& B, float Alpha, float Exponent) { return Lerp(A, B, Pow(Alpha, Exponent)); }
	template<typename T> static T InterpEaseOut(const T& A, const T& B, float Alpha, float Exponent) { return Lerp(A, B, 1.f - Pow(1.f - Alpha, Exponent)); }
	template<typename T> static T InterpEaseInOut(const T& A, const T& B, float Alpha, float Exponent)
	{
		// Each half is an ease curve scaled to half size, and both reach 0.5 in the middle, so
		// there is no jump. With an exponent of 2, alpha 0.25 gives 0.5 * 0.25 = 0.125 and alpha
		// 0.75 gives 0.875.
		return Lerp(A, B, Alpha < 0.5f ? 0.5f * Pow(2.f * Alpha, Exponent) : 1.f - 0.5f * Pow(2.f * (1.f - Alpha), Exponent));
	}
	template<typename T> static T InterpSinIn(const T& A, const T& B, float Alpha) { return Lerp(A, B, 1.f - Cos(Alpha * UE_HALF_PI)); }
	template<typename T> static T InterpSinOut(const T& A, const T& B, float Alpha) { return Lerp(A, B, Sin(Alpha * UE_HALF_PI)); }
	template<typename T> static T InterpSinInOut(const T& A, const T& B, float Alpha)
	{
		// Doubling alpha lets each half run through a full quarter wave. Both halves give 0.5 in
		// the middle; alpha 0.25 gives 0.5 * (1 - cos 45°), about 0.146.
		return Lerp(A, B, Alpha < 0.5f ? 0.5f * (1.f - Cos(2.f * Alpha * UE_HALF_PI)) : 0.5f + 0.5f * Sin((2.f * Alpha - 1.f) * UE_HALF_PI));
	}

	/** Moves a value towards a target, faster if it is farther away. With a speed of 0 or less, returns the target. */
	static float FInterpTo(float Current, float Target, float DeltaTime, float InterpSpeed);
	static double FInterpTo(double Current, double Target, double DeltaTime, double InterpSpeed);
	// Picked when the four arguments are not all float or all double, and then works in double. A
	// single double or integer among floats thus makes the result a double.
	template<typename A, typename B, typename C, typename D> static auto FInterpTo(A Current, B Target, C DeltaTime, D InterpSpeed)
	{
		return FInterpTo((double)Current, (double)Target, (double)DeltaTime, (double)InterpSpeed);
	}
	/** Moves a value towards a target at a constant speed. */
	static float FInterpConstantTo(float Current, float Target, float DeltaTime, float InterpSpeed);
	static double FInterpConstantTo(double Current, double Target, double DeltaTime, double InterpSpeed);
	template<typename A, typename B, typename C, typename D> static auto FInterpConstantTo(A Current, B Target, C DeltaTime, D InterpSpeed)
	{
		return FInterpConstantTo((double)Current, (double)Target, (double)DeltaTime, (double)InterpSpeed);
	}
	static FVector VInterpTo(const FVector& Current, const FVector& Target, float DeltaTime, float InterpSpeed);
	static FRotator RInterpTo(const FRotator& Current, const FRotator& Target, float DeltaTime, float InterpSpeed);

	// The random numbers of the process. Only the game thread may use these functions.

	/** Returns a random whole number of at least 31 bits. */
	static int32 Rand();
	static void RandInit(int32 Seed);
	/** Returns a random number from 0 to 1, including both. */
	static float FRand() { return (float)(Rand() & 0x00ffffff) / (float)0x00ffffff; }
	/** Returns a random number of at least 0 and below A. */
	static int32 RandHelper(int32 A) { return A > 0 ? Min(TruncToInt32(FRand() * (float)A), A - 1) : 0; }
	static int64 RandHelper64(int64 A);
	/** Returns a random number from MinValue to MaxValue, including both. */
	static int32 RandRange(int32 MinValue, int32 MaxValue) { return MinValue + RandHelper((MaxValue - MinValue) + 1); }
	// The int64 range goes through RandHelper64 rather than RandHelper, whose argument is an
	// int32.
	static int64 RandRange(int64 MinValue, int64 MaxValue) { return MinValue + RandHelper64((MaxValue - MinValue) + 1); }
	// Whole-number arguments select the integer overloads, so RandRange(0, 1) gives 0 or 1, while
	// RandRange(0.f, 1.f) gives fractions too.
	static float RandRange(float MinValue, float MaxValue) { return FRandRange(MinValue, MaxValue); }
	static double RandRange(double MinValue, double MaxValue) { return FRandRange(MinValue, MaxValue); }
	template<typename A, typename B>
		requires bMixedFloats<A, B>
	static double RandRange(A MinValue, B MaxValue)
	{
		return FRandRange((double)MinValue, (double)MaxValue);
	}
	static float FRandRange(float MinValue, float MaxValue) { return MinValue + (MaxValue - MinValue) * FRand(); }
	// The fraction still comes from FRand, which keeps 24 bits of Rand, so the double form has no
	// finer steps than the float form. The upper end can come up, because FRand can return 1.
	static double FRandRange(double MinValue, double MaxValue) { return MinValue + (MaxValue - MinValue) * FRand(); }
	template<typename A, typename B>
		requires(bMixedFloats<A, B> || bFloatAndInt<A, B>)
	static double FRandRange(A MinValue, B MaxValue)
	{
		return FRandRange((double)MinValue, (double)MaxValue);
	}
	/** Sets the seed of a second generator, for sequences that can be repeated. Its numbers are at least 0 and below 1. */
	static void SRandInit(int32 Seed);
	/** Returns a random unit vector. All directions are equally likely. */
	static FVector VRand();
	static FVector VRandCone(const FVector& Direction, float ConeHalfAngleRad);
	static FVector VRandCone(const FVector& Direction, float HorizontalConeHalfAngleRad, float VerticalConeHalfAngleRad);
	static FVector RandPointInBox(const FBox& Box);

	// Geometry

	static FVector LinePlaneIntersection(const FVector& Point1, const FVector& Point2, const FVector& PlaneOrigin, const FVector& PlaneNormal);
	static FVector LinePlaneIntersection(const FVector& Point1, const FVector& Point2, const FPlane& Plane);
	static bool SegmentPlaneIntersection(const FVector& StartPoint, const FVector& EndPoint, const FPlane& Plane, FVector& OutIntersectionPoint);
	static bool SegmentIntersection2D(
		const FVector& SegmentStartA, const FVector& SegmentEndA, const FVector& SegmentStartB, const FVector& SegmentEndB, FVector& OutIntersectionPoint);
	static bool LineBoxIntersection(const FBox& Box, const FVector& Start, const FVector& End, const FVector& Direction);
	static bool LineBoxIntersection(const FBox& Box, const FVector& Start, const FVector& End, const FVector& Direction, const FVector& OneOverDirection);
	/** Moves a box along a segment until it hits another box. The hit location is the centre of the moved box, and the time is the share of the segment. */
	static bool LineExtentBoxIntersection(
		const FBox& Box, const FVector& Start, const FVector& End, const FVector& Extent, FVector& HitLocation, FVector& HitNormal, float& HitTime);
	static FVector ClosestPointOnInfiniteLine(const FVector& LineStart, const FVector& LineEnd, const FVector& Point);
	static FVector ClosestPointOnSegment(const FVector& Point, const FVector& StartPoint, const FVector& EndPoint);
	static double PointDistToLine(const FVector& Point, const FVector& Direction, const FVector& Origin);
	static double PointDistToLine(const FVector& Point, const FVector& Direction, const FVector& Origin, FVector& OutClosestPoint);
	static double PointDistToSegment(const FVector& Point, const FVector& StartPoint, const FVector& EndPoint);
	static double PointDistToSegmentSquared(const FVector& Point, const FVector& StartPoint, const FVector& EndPoint);

	/** Returns smooth noise from -1 to 1, which is always the same for the same argument. */
	static float PerlinNoise1D(float Value);
};

/** The name that the real engine gives to the functions that depend on the platform. */
using FGenericPlatformMath = FMath;
