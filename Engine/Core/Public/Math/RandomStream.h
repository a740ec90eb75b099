#pragma once

#include "Math/Vector.h"

class FName;

/** A repeatable sequence of random numbers: the same seed gives the same numbers on every machine. */
struct CORE_API FRandomStream
{
	FRandomStream() = default;
	FRandomStream(int32 InSeed)
		: InitialSeed(InSeed)
		, Seed((uint32)InSeed)
	{}
	FRandomStream(FName InName);

	void Initialize(int32 InSeed)
	{
		InitialSeed = InSeed;
		Seed = (uint32)InSeed;
	}
	void Initialize(FName InName);
	void Reset() const { Seed = (uint32)InitialSeed; }

	/** Uniform in [0, 1). */
	float GetFraction() const
	{
		MutateSeed();
		const uint32 Bits = 0x3F800000u | (Seed >> 9);
		float Result;
		std::memcpy(&Result, &Bits, sizeof(Result));
		return Result - 1.f;
	}
	float FRand() const { return GetFraction(); }
	uint32 GetUnsignedInt() const
	{
		MutateSeed();
		return Seed;
	}
	/** Uniform in [0, A). */
	int32 RandHelper(int32 A) const { return A > 0 ? FMath::Min(FMath::TruncToInt32(GetFraction() * (float)A), A - 1) : 0; }
	/** Uniform in [Min, Max], both ends included. */
	int32 RandRange(int32 Min, int32 Max) const { return Min + RandHelper((Max - Min) + 1); }
	float FRandRange(float Min, float Max) const { return Min + (Max - Min) * FRand(); }
	double FRandRange(double Min, double Max) const { return Min + (Max - Min) * FRand(); }
	float RandRange(float Min, float Max) const { return FRandRange(Min, Max); }
	FVector VRand() const { return GetUnitVector(); }
	FVector GetUnitVector() const;
	FVector VRandCone(const FVector& Direction, float ConeHalfAngleRad) const;
	FVector VRandCone(const FVector& Direction, float HorizontalConeHalfAngleRad, float VerticalConeHalfAngleRad) const;
	FVector RandPointInBox(const FBox& Box) const;

	FString ToString() const;
	bool Serialize(FArchive& Ar);
	friend FArchive& operator<<(FArchive& Ar, FRandomStream& Stream)
	{
		Stream.Serialize(Ar);
		return Ar;
	}
	bool operator==(const FRandomStream& Other) const { return InitialSeed == Other.InitialSeed && Seed == Other.Seed; }

	// Public for the description of the type.
	int32 InitialSeed = 0;
	mutable uint32 Seed = 0;

private:
	void MutateSeed() const { Seed = Seed * 196314165u + 907633515u; }
};
