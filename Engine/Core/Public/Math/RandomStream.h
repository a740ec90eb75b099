#pragma once

#include "Math/Vector.h"

class FName;

/** A sequence of random numbers that depends only on its seed, on every machine. */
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

	/** Returns a random number of at least 0 and below 1. */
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
	/** Returns a random number of at least 0 and below A. */
	int32 RandHelper(int32 A) const { return A > 0 ? FMath::Min(FMath::TruncToInt32(GetFraction() * (float)A), A - 1) : 0; }
	/** Returns a random number from Min to Max, including both. */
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

	// Is public only so that the reflection can describe the struct.
	int32 InitialSeed = 0;
	mutable uint32 Seed = 0;

private:
	void MutateSeed() const { Seed = Seed * 196314165u + 907633515u; }
};
