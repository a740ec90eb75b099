/*
 * Provides a vector that keeps full double coordinates in memory and has its own network format.
 */
#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "UObject/ObjectMacros.h"
#include "NetSerialization.generated.h"

class UPackageMap;

/** A vector that is rounded to whole units for replication. */
USTRUCT(meta=(HasNativeMake="", HasNativeBreak=""))
struct ENGINE_API FVector_NetQuantize : public FVector
{
	GENERATED_USTRUCT_BODY()

	FVector_NetQuantize()
		: FVector(0.0)
	{}
	FVector_NetQuantize(double InX, double InY, double InZ)
		: FVector(InX, InY, InZ)
	{}
	FVector_NetQuantize(const FVector& InVec)
		: FVector(InVec)
	{}

	bool NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess);
};

template<> struct TStructOpsTypeTraits<FVector_NetQuantize> : public TStructOpsTypeTraitsBase2<FVector_NetQuantize>
{
	enum
	{
		/* Without this flag, Unreal would replicate the struct by its reflected properties and
		   never call NetSerialize. */
		WithNetSerializer = true
	};
};
