#include "Math/UnrealMath.h"

#include <atomic>
#include <cstdlib>

// ---- Angles and ranges

template<typename T> static T ClampAngleImpl(T Angle, T MinAngle, T MaxAngle)
{
	const T MaxDelta = UE::Math::TRotator<T>::ClampAxis(MaxAngle - MinAngle) * T(0.5); // half the allowed arc
	const T Center = UE::Math::TRotator<T>::ClampAxis(MinAngle + MaxDelta);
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

/** Into [-Half, Half]; an angle within stays as it is, and half a turn keeps its sign. */
template<typename T> static T Unwind(T A, T Half)
{
	if (A >= -Half && A <= Half)
	{
		return A;
	}
	const T Rest = std::remainder(A, Half * 2);
	return std::fabs(Rest) == Half ? std::copysign(Half, A) : Rest;
}

float FMath::UnwindRadians(float A) { return Unwind(A, UE_PI); }
double FMath::UnwindRadians(double A) { return Unwind(A, UE_DOUBLE_PI); }
float FMath::UnwindDegrees(float A) { return Unwind(A, 180.f); }
double FMath::UnwindDegrees(double A) { return Unwind(A, 180.); }

template<typename T> static T GetRangePctImpl(T MinValue, T MaxValue, T Value)
{
	const T Divisor = MaxValue - MinValue;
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
	return GetRangeValue(Out, Clamp(GetRangePct(In, Value), 0., 1.));
}
float FMath::GetMappedRangeValueClamped(const FVector2f& In, const FVector2f& Out, float Value)
{
	return GetRangeValue(Out, Clamp(GetRangePct(In, Value), 0.f, 1.f));
}
double FMath::GetMappedRangeValueUnclamped(const FVector2D& In, const FVector2D& Out, double Value) { return GetRangeValue(Out, GetRangePct(In, Value)); }
float FMath::GetMappedRangeValueUnclamped(const FVector2f& In, const FVector2f& Out, float Value) { return GetRangeValue(Out, GetRangePct(In, Value)); }

int32 FMath::GreatestCommonDivisor(int32 A, int32 B)
{
	while (B != 0)
	{
		const int32 Rest = A % B;
		A = B;
		B = Rest;
	}
	return A;
}

int32 FMath::LeastCommonMultiplier(int32 A, int32 B)
{
	const int32 Divisor = GreatestCommonDivisor(A, B);
	return Divisor == 0 ? 0 : (A / Divisor) * B;
}

// ---- Interpolation

template<typename T> static T SmoothStepImpl(T A, T B, T X)
{
	if (X < A)
	{
		return 0;
	}
	if (X >= B)
	{
		return 1;
	}
	const T F = (X - A) / (B - A);
	return F * F * (T(3) - T(2) * F);
}

float FMath::SmoothStep(float A, float B, float X) { return SmoothStepImpl(A, B, X); }
double FMath::SmoothStep(double A, double B, double X) { return SmoothStepImpl(A, B, X); }

template<typename T> static T FInterpToImpl(T Current, T Target, T DeltaTime, T Speed)
{
	const T Dist = Target - Current;
	if (Speed <= 0 || Dist * Dist < T(UE_SMALL_NUMBER))
	{
		return Target;
	}
	return Current + Dist * FMath::Clamp(DeltaTime * Speed, T(0), T(1));
}

template<typename T> static T FInterpConstantToImpl(T Current, T Target, T DeltaTime, T Speed)
{
	const T Dist = Target - Current;
	if (Dist * Dist < T(UE_SMALL_NUMBER))
	{
		return Target;
	}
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

template<typename V> static V VectorInterpConstantTo(const V& Current, const V& Target, float DeltaTime, float Speed)
{
	const V Delta = Target - Current;
	const double Length = Delta.Size();
	const double MaxStep = Speed * DeltaTime;
	return Length > MaxStep ? (MaxStep > 0 ? Current + Delta * (MaxStep / Length) : Current) : Target;
}

FVector FMath::VInterpTo(const FVector& Current, const FVector& Target, float DeltaTime, float Speed)
{
	return VectorInterpTo(Current, Target, DeltaTime, Speed);
}
FVector FMath::VInterpConstantTo(const FVector& Current, const FVector& Target, float DeltaTime, float Speed)
{
	return VectorInterpConstantTo(Current, Target, DeltaTime, Speed);
}
FVector2D FMath::Vector2DInterpTo(const FVector2D& Current, const FVector2D& Target, float DeltaTime, float Speed)
{
	return VectorInterpTo(Current, Target, DeltaTime, Speed);
}
FVector2D FMath::Vector2DInterpConstantTo(const FVector2D& Current, const FVector2D& Target, float DeltaTime, float Speed)
{
	return VectorInterpConstantTo(Current, Target, DeltaTime, Speed);
}

FVector FMath::VInterpNormalRotationTo(const FVector& Current, const FVector& Target, float DeltaTime, float RotationSpeedDegrees)
{
	const FQuat Delta = FQuat::FindBetween(Current, Target);
	const double Angle = Delta.GetAngle();
	const double MaxAngle = DegreesToRadians(RotationSpeedDegrees) * DeltaTime;
	return Angle > MaxAngle ? FQuat(Delta.GetRotationAxis(), MaxAngle).RotateVector(Current) : Target;
}

FRotator FMath::RInterpTo(const FRotator& Current, const FRotator& Target, float DeltaTime, float Speed)
{
	if (DeltaTime == 0.f || Current == Target)
	{
		return Current;
	}
	const FRotator Delta = (Target - Current).GetNormalized();
	if (Speed <= 0.f || Delta.IsNearlyZero())
	{
		return Target;
	}
	return (Current + Delta * Clamp(DeltaTime * Speed, 0.f, 1.f)).GetNormalized();
}

FRotator FMath::RInterpConstantTo(const FRotator& Current, const FRotator& Target, float DeltaTime, float Speed)
{
	if (DeltaTime == 0.f || Current == Target)
	{
		return Current;
	}
	if (Speed <= 0.f)
	{
		return Target;
	}
	const double Step = Speed * DeltaTime;
	const FRotator Delta = (Target - Current).GetNormalized();
	return (Current + FRotator(Clamp(Delta.Pitch, -Step, Step), Clamp(Delta.Yaw, -Step, Step), Clamp(Delta.Roll, -Step, Step))).GetNormalized();
}

FQuat FMath::QInterpTo(const FQuat& Current, const FQuat& Target, float DeltaTime, float Speed)
{
	if (Speed <= 0.f || Current.Equals(Target))
	{
		return Target;
	}
	return FQuat::Slerp(Current, Target, Clamp(Speed * DeltaTime, 0.f, 1.f));
}

FQuat FMath::QInterpConstantTo(const FQuat& Current, const FQuat& Target, float DeltaTime, float Speed)
{
	if (Speed <= 0.f || Current.Equals(Target))
	{
		return Target;
	}
	const double Distance = Max(UE_DOUBLE_SMALL_NUMBER, Target.AngularDistance(Current));
	return FQuat::Slerp(Current, Target, Clamp(Speed * DeltaTime / Distance, 0., 1.));
}

FLinearColor FMath::CInterpTo(const FLinearColor& Current, const FLinearColor& Target, float DeltaTime, float Speed)
{
	if (Speed <= 0.f || FLinearColor::Dist(Target, Current) < UE_KINDA_SMALL_NUMBER)
	{
		return Target;
	}
	return Current + (Target - Current) * Clamp(DeltaTime * Speed, 0.f, 1.f);
}

float FMath::MakePulsatingValue(double CurrentTime, float PulsesPerSecond, float Phase)
{
	return 0.5f + 0.5f * (float)Sin(((0.25 + Phase) * UE_DOUBLE_TWO_PI) + (CurrentTime * UE_DOUBLE_TWO_PI) * PulsesPerSecond);
}

// ---- Random numbers

int32 FMath::Rand() { return std::rand(); }
void FMath::RandInit(int32 Seed) { std::srand((unsigned)Seed); }

int64 FMath::RandHelper64(int64 A)
{
	// Three draws: one has too few bits for a range of this size.
	if (A <= 0)
	{
		return 0;
	}
	const uint64 Bits = (uint64(uint32(Rand())) << 42) ^ (uint64(uint32(Rand())) << 21) ^ uint64(uint32(Rand()));
	return (int64)(Bits % (uint64)A);
}

static std::atomic<uint32> GSRandSeed{ 0 };

void FMath::SRandInit(int32 Seed) { GSRandSeed = (uint32)Seed; }
int32 FMath::GetRandSeed() { return (int32)GSRandSeed.load(); }

float FMath::SRand()
{
	const uint32 Seed = GSRandSeed * 196314165u + 907633515u;
	GSRandSeed = Seed;
	const uint32 Bits = 0x3F800000u | (Seed >> 9);
	float Result;
	std::memcpy(&Result, &Bits, sizeof(Result));
	return Result - 1.f;
}

/** Points of the cube are drawn until one lies in the ball: that is uniform on the sphere. */
template<typename FractionType> static FVector DrawUnitVector(FractionType Fraction)
{
	for (;;)
	{
		const double X = Fraction() * 2.0 - 1.0, Y = Fraction() * 2.0 - 1.0, Z = Fraction() * 2.0 - 1.0;
		const FVector V(X, Y, Z);
		const double Length = V.SizeSquared();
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
	double Phi = std::acos(2.0 * V - 1.0);

	// The cone's own half angle in this direction: the radius of an ellipse.
	const double H = HorizontalHalfAngle, W = VerticalHalfAngle;
	const double Limit = H == W
		? H
		: std::atan2(std::sin(H) * std::sin(W), std::sqrt(FMath::Square(std::sin(W) * std::cos(Theta)) + FMath::Square(std::sin(H) * std::sin(Theta))));
	Phi = std::fmod(Phi, Limit);

	const FMatrix Directions = FRotationMatrix::Make(Dir.Rotation());
	const FVector Z = Directions.GetScaledAxis(EAxis::X), Y = Directions.GetScaledAxis(EAxis::Y);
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

FVector2D FMath::RandPointInCircle(float CircleRadius)
{
	for (;;)
	{
		const double X = FRandRange(-1.0, 1.0), Y = FRandRange(-1.0, 1.0);
		if (X * X + Y * Y <= 1.0)
		{
			return FVector2D(X, Y) * CircleRadius;
		}
	}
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

/** A fixed shuffle of 0 to 255, made once from a small generator: the noise is the same on every machine. */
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
			Seed = Seed * 1664525u + 1013904223u;
			const int32 J = (int32)((Seed >> 8) % (uint32)(I + 1));
			const uint8 Swap = Values[I];
			Values[I] = Values[J];
			Values[J] = Swap;
		}
		for (int32 I = 0; I < 256; ++I)
		{
			Values[256 + I] = Values[I];
		}
	}
};

static constexpr FNoisePermutation GNoise;

static float NoiseFade(float T) { return T * T * T * (T * (T * 6.f - 15.f) + 10.f); }

static float NoiseGradient(uint8 Hash, float X, float Y, float Z)
{
	const int32 H = Hash & 15;
	const float U = H < 8 ? X : Y, V = H < 4 ? Y : H == 12 || H == 14 ? X : Z;
	return (H & 1 ? -U : U) + (H & 2 ? -V : V);
}

float FMath::PerlinNoise1D(float Value)
{
	const float Floor = std::floor(Value);
	const int32 Xi = (int32)Floor & 255;
	const float X = Value - Floor;
	const auto Gradient = [](uint8 Hash, float T) { return (Hash & 1 ? -T : T) * float((Hash & 7) + 1) / 8.f; };
	return 2.f * Lerp(Gradient(GNoise.Values[Xi], X), Gradient(GNoise.Values[Xi + 1], X - 1.f), NoiseFade(X));
}

float FMath::PerlinNoise2D(const FVector2D& Location) { return PerlinNoise3D(FVector(Location, 0.0)); }

float FMath::PerlinNoise3D(const FVector& Location)
{
	const double Fx = std::floor(Location.X), Fy = std::floor(Location.Y), Fz = std::floor(Location.Z);
	const int32 Xi = (int32)((int64)Fx & 255), Yi = (int32)((int64)Fy & 255), Zi = (int32)((int64)Fz & 255);
	const float X = (float)(Location.X - Fx), Y = (float)(Location.Y - Fy), Z = (float)(Location.Z - Fz);
	const uint8* P = GNoise.Values;
	const int32 A = P[Xi] + Yi, AA = P[A & 255] + Zi, AB = P[(A + 1) & 255] + Zi;
	const int32 B = P[Xi + 1] + Yi, BA = P[B & 255] + Zi, BB = P[(B + 1) & 255] + Zi;
	const float U = NoiseFade(X), V = NoiseFade(Y), W = NoiseFade(Z);
	return Clamp(Lerp(Lerp(Lerp(NoiseGradient(P[AA], X, Y, Z), NoiseGradient(P[BA], X - 1, Y, Z), U),
						  Lerp(NoiseGradient(P[AB], X, Y - 1, Z), NoiseGradient(P[BB], X - 1, Y - 1, Z), U), V),
					 Lerp(Lerp(NoiseGradient(P[AA + 1], X, Y, Z - 1), NoiseGradient(P[BA + 1], X - 1, Y, Z - 1), U),
						 Lerp(NoiseGradient(P[AB + 1], X, Y - 1, Z - 1), NoiseGradient(P[BB + 1], X - 1, Y - 1, Z - 1), U), V),
					 W),
		-1.f, 1.f);
}
