/*
 * Implements angle clamping, range mapping, interpolation, random points and directions, and
 * one-dimensional gradient noise. Static templates hold much of the logic, and the float and
 * double overloads forward to them, so both precisions follow the same steps. The direction
 * helpers take their source of random fractions as a parameter: FMath passes FRand, and
 * FRandomStream passes its own GetFraction. The noise reads a table built at compile time.
 */
#include "Math/UnrealMath.h"

#include <atomic>
#include <cstdlib>

// ---- Angles and ranges

template<typename T> static T ClampAngleImpl(T Angle, T MinAngle, T MaxAngle)
{
	// ClampAxis makes the span positive, which lets a range cross the wrap point. From 170 to -170
	// the raw span of -340 becomes 20, so MaxDelta is 10 and Center is 180.
	const T MaxDelta = UE::Math::TRotator<T>::ClampAxis(MaxAngle - MinAngle) * T(0.5); // half of the allowed range
	const T Center = UE::Math::TRotator<T>::ClampAxis(MinAngle + MaxDelta);
	// Measures the shorter way round from the center. In the range above, an Angle of 150 lies 30
	// below the center and comes out as 170.
	const T Delta = UE::Math::TRotator<T>::NormalizeAxis(Angle - Center);
	if (Delta > MaxDelta)
	{
		return UE::Math::TRotator<T>::NormalizeAxis(Center + MaxDelta);
	}
	if (Delta < -MaxDelta)
	{
		return UE::Math::TRotator<T>::NormalizeAxis(Center - MaxDelta);
	}
	return UE::Math::TRotator<T>::NormalizeAxis(Angle);
}

float FMath::ClampAngle(float Angle, float MinAngle, float MaxAngle) { return ClampAngleImpl(Angle, MinAngle, MaxAngle); }
double FMath::ClampAngle(double Angle, double MinAngle, double MaxAngle) { return ClampAngleImpl(Angle, MinAngle, MaxAngle); }

/** Brings an angle into the range from -Half to Half. An angle in that range stays as it is, also one of exactly half a turn. */
template<typename T> static T Unwind(T A, T Half)
{
	if (A >= -Half && A <= Half)
	{
		return A;
	}
	const T Rest = std::remainder(A, Half * 2);
	// A quotient halfway between two whole numbers rounds to the even one, so 540 leaves -180.
	// Copying the sign of the input turns that into 180.
	return std::fabs(Rest) == Half ? std::copysign(Half, A) : Rest;
}

float FMath::UnwindDegrees(float A) { return Unwind(A, 180.f); }
double FMath::UnwindDegrees(double A) { return Unwind(A, 180.); }

template<typename T> static T GetRangePctImpl(T MinValue, T MaxValue, T Value)
{
	const T Divisor = MaxValue - MinValue;
	// An empty range cannot be divided by, so the result becomes a step at MaxValue.
	if (FMath::IsNearlyZero(Divisor))
	{
		return Value >= MaxValue ? T(1) : T(0);
	}
	return (Value - MinValue) / Divisor;
}

double FMath::GetRangePct(double MinValue, double MaxValue, double Value) { return GetRangePctImpl(MinValue, MaxValue, Value); }
float FMath::GetRangePct(float MinValue, float MaxValue, float Value) { return GetRangePctImpl(MinValue, MaxValue, Value); }
double FMath::GetRangePct(const FVector2D& Range, double Value) { return GetRangePctImpl(Range.X, Range.Y, Value); }
float FMath::GetRangePct(const FVector2f& Range, float Value) { return GetRangePctImpl(Range.X, Range.Y, Value); }
double FMath::GetRangeValue(const FVector2D& Range, double Pct) { return Lerp(Range.X, Range.Y, Pct); }
float FMath::GetRangeValue(const FVector2f& Range, float Pct) { return Lerp(Range.X, Range.Y, Pct); }
double FMath::GetMappedRangeValueClamped(const FVector2D& In, const FVector2D& Out, double Value)
{
	// Clamping the fraction and not the result lets Out run downward. With In 10 to 20, Out 100 to
	// 0 and Value 25, the fraction 1.5 becomes 1 and the result is 0.
	return GetRangeValue(Out, Clamp(GetRangePct(In, Value), 0., 1.));
}
float FMath::GetMappedRangeValueClamped(const FVector2f& In, const FVector2f& Out, float Value)
{
	return GetRangeValue(Out, Clamp(GetRangePct(In, Value), 0.f, 1.f));
}

// ---- Interpolation

template<typename T> static T FInterpToImpl(T Current, T Target, T DeltaTime, T Speed)
{
	const T Dist = Target - Current;
	// A speed of zero or less means no smoothing. The distance test ends an approach that would
	// otherwise only creep closer.
	if (Speed <= 0 || Dist * Dist < T(UE_SMALL_NUMBER))
	{
		return Target;
	}
	// Covers a share of the remaining distance: from 0 to 10 with DeltaTime 0.1 and Speed 2, the
	// first step reaches 2 and the next 3.6. The limit of 1 prevents overshooting after a long
	// frame.
	return Current + Dist * FMath::Clamp(DeltaTime * Speed, T(0), T(1));
}

template<typename T> static T FInterpConstantToImpl(T Current, T Target, T DeltaTime, T Speed)
{
	const T Dist = Target - Current;
	if (Dist * Dist < T(UE_SMALL_NUMBER))
	{
		return Target;
	}
	// The step does not depend on the distance, so the motion is even. A Speed of zero stays in
	// place here, while FInterpToImpl jumps to the target.
	const T Step = Speed * DeltaTime;
	return Current + FMath::Clamp(Dist, -Step, Step);
}

float FMath::FInterpTo(float Current, float Target, float DeltaTime, float Speed) { return FInterpToImpl(Current, Target, DeltaTime, Speed); }
double FMath::FInterpTo(double Current, double Target, double DeltaTime, double Speed) { return FInterpToImpl(Current, Target, DeltaTime, Speed); }
float FMath::FInterpConstantTo(float Current, float Target, float DeltaTime, float Speed) { return FInterpConstantToImpl(Current, Target, DeltaTime, Speed); }
double FMath::FInterpConstantTo(double Current, double Target, double DeltaTime, double Speed)
{
	return FInterpConstantToImpl(Current, Target, DeltaTime, Speed);
}

template<typename V> static V VectorInterpTo(const V& Current, const V& Target, float DeltaTime, float Speed)
{
	const V Dist = Target - Current;
	if (Speed <= 0.f || Dist.SizeSquared() < UE_KINDA_SMALL_NUMBER)
	{
		return Target;
	}
	return Current + Dist * FMath::Clamp(DeltaTime * Speed, 0.f, 1.f);
}

FVector FMath::VInterpTo(const FVector& Current, const FVector& Target, float DeltaTime, float Speed)
{
	return VectorInterpTo(Current, Target, DeltaTime, Speed);
}

FRotator FMath::RInterpTo(const FRotator& Current, const FRotator& Target, float DeltaTime, float Speed)
{
	// Comes before the test of Speed, so a frame without elapsed time keeps the rotation even when
	// Speed asks for a jump.
	if (DeltaTime == 0.f || Current == Target)
	{
		return Current;
	}
	// Normalizing picks the short way round on each axis: from yaw 170 to -170 it turns by 20, not
	// by -340.
	const FRotator Delta = (Target - Current).GetNormalized();
	if (Speed <= 0.f || Delta.IsNearlyZero())
	{
		return Target;
	}
	return (Current + Delta * Clamp(DeltaTime * Speed, 0.f, 1.f)).GetNormalized();
}

// ---- Random numbers

int32 FMath::Rand() { return std::rand(); }
void FMath::RandInit(int32 Seed) { std::srand((unsigned)Seed); }

int64 FMath::RandHelper64(int64 A)
{
	// Combines three random numbers, because one has too few bits for such a range.
	if (A <= 0)
	{
		return 0;
	}
	const uint64 Bits = (uint64(uint32(Rand())) << 42) ^ (uint64(uint32(Rand())) << 21) ^ uint64(uint32(Rand()));
	return (int64)(Bits % (uint64)A);
}

static std::atomic<uint32> GSRandSeed{ 0 };

void FMath::SRandInit(int32 Seed) { GSRandSeed = (uint32)Seed; }

/** Draws points in a cube until one lies inside of the unit sphere. Its direction is then evenly distributed. */
template<typename FractionType> static FVector DrawUnitVector(FractionType Fraction)
{
	for (;;)
	{
		// Declarators are evaluated from left to right, which fixes the draw each axis gets. As
		// arguments of one call their order would be open, and a seeded stream could differ
		// between compilers.
		const double X = Fraction() * 2.0 - 1.0, Y = Fraction() * 2.0 - 1.0, Z = Fraction() * 2.0 - 1.0;
		const FVector V(X, Y, Z);
		const double Length = V.SizeSquared();
		// Points outside the sphere would favor the corners of the cube, and points near its
		// center would be scaled up from very small values.
		if (Length <= 1.0 && Length >= UE_DOUBLE_KINDA_SMALL_NUMBER)
		{
			return V * (1.0 / std::sqrt(Length));
		}
	}
}

template<typename FractionType> static FVector DrawInCone(FractionType Fraction, const FVector& Dir, float HorizontalHalfAngle, float VerticalHalfAngle)
{
	if (HorizontalHalfAngle <= 0.f || VerticalHalfAngle <= 0.f)
	{
		return Dir.GetSafeNormal();
	}
	const double U = Fraction(), V = Fraction();
	const double Theta = UE_DOUBLE_TWO_PI * U;
	// The arccosine of an even value from -1 to 1 is the polar angle of an evenly distributed
	// direction.
	double Phi = std::acos(2.0 * V - 1.0);

	// The cone may be elliptic. Its half angle in this direction is the radius of the ellipse.
	const double H = HorizontalHalfAngle, W = VerticalHalfAngle;
	const double Limit = H == W
		? H
		: std::atan2(std::sin(H) * std::sin(W), std::sqrt(FMath::Square(std::sin(W) * std::cos(Theta)) + FMath::Square(std::sin(H) * std::sin(Theta))));
	// Folds the angle into the limit instead of drawing again: a Phi of 1.2 with a limit of 0.5
	// becomes 0.2.
	Phi = std::fmod(Phi, Limit);

	const FMatrix Directions = FRotationMatrix::Make(Dir.Rotation());
	const FVector Z = Directions.GetScaledAxis(EAxis::X), Y = Directions.GetScaledAxis(EAxis::Y);
	// The tilt by Phi must come first, because spinning the axis around itself would change
	// nothing.
	return Z.RotateAngleAxisRad(Phi, Y).RotateAngleAxisRad(Theta, Z).GetSafeNormal();
}

FVector FMath::VRand()
{
	return DrawUnitVector([] { return FRand(); });
}
FVector FMath::VRandCone(const FVector& Dir, float HalfAngle)
{
	return DrawInCone([] { return FRand(); }, Dir, HalfAngle, HalfAngle);
}
FVector FMath::VRandCone(const FVector& Dir, float Horizontal, float Vertical)
{
	return DrawInCone([] { return FRand(); }, Dir, Horizontal, Vertical);
}

FVector FMath::RandPointInBox(const FBox& Box)
{
	const double X = FRandRange(Box.Min.X, Box.Max.X), Y = FRandRange(Box.Min.Y, Box.Max.Y), Z = FRandRange(Box.Min.Z, Box.Max.Z);
	return FVector(X, Y, Z);
}

FVector FRandomStream::GetUnitVector() const
{
	return DrawUnitVector([this] { return GetFraction(); });
}
FVector FRandomStream::VRandCone(const FVector& Dir, float HalfAngle) const
{
	return DrawInCone([this] { return GetFraction(); }, Dir, HalfAngle, HalfAngle);
}
FVector FRandomStream::VRandCone(const FVector& Dir, float Horizontal, float Vertical) const
{
	return DrawInCone([this] { return GetFraction(); }, Dir, Horizontal, Vertical);
}

FVector FRandomStream::RandPointInBox(const FBox& Box) const
{
	const double X = FRandRange(Box.Min.X, Box.Max.X), Y = FRandRange(Box.Min.Y, Box.Max.Y), Z = FRandRange(Box.Min.Z, Box.Max.Z);
	return FVector(X, Y, Z);
}

// ---- Noise

/** Holds 0 to 255 in a fixed random order, so that the noise is the same on every machine. */
struct FNoisePermutation
{
	uint8 Values[512];

	constexpr FNoisePermutation()
		: Values()
	{
		for (int32 I = 0; I < 256; ++I)
		{
			Values[I] = (uint8)I;
		}
		uint32 Seed = 0x2545F491u;
		for (int32 I = 255; I > 0; --I)
		{
			// Each entry swaps with one at or below it, so every value stays in the table exactly
			// once. The shift drops the low bits of the generator, which repeat after short
			// periods.
			Seed = Seed * 1664525u + 1013904223u;
			const int32 J = (int32)((Seed >> 8) % (uint32)(I + 1));
			const uint8 Swap = Values[I];
			Values[I] = Values[J];
			Values[J] = Swap;
		}
		for (int32 I = 0; I < 256; ++I)
		{
			// The second copy lets the noise read the entry after 255 without wrapping the index.
			Values[256 + I] = Values[I];
		}
	}
};

static constexpr FNoisePermutation GNoise;

// Has zero slope at 0 and 1, so neighboring cells join smoothly.
static float NoiseFade(float T) { return T * T * T * (T * (T * 6.f - 15.f) + 10.f); }

float FMath::PerlinNoise1D(float Value)
{
	const float Floor = std::floor(Value);
	// The mask repeats the noise every 256 units and also handles negative cells: for -0.25 the
	// cell is 255 and X is 0.75.
	const int32 Xi = (int32)Floor & 255;
	const float X = Value - Floor;
	// The lowest bit picks the sign and the low three bits the steepness, so a hash of 5 gives -T
	// * 6 / 8.
	const auto Gradient = [](uint8 Hash, float T) { return (Hash & 1 ? -T : T) * float((Hash & 7) + 1) / 8.f; };
	return 2.f * Lerp(Gradient(GNoise.Values[Xi], X), Gradient(GNoise.Values[Xi + 1], X - 1.f), NoiseFade(X));
}
