#include "Engine/EngineTypes.h"
#include "Engine/NetSerialization.h"
#include "Serialization/Archive.h"

bool FRepMovement::operator==(const FRepMovement& Other) const
{
	return LinearVelocity == Other.LinearVelocity && AngularVelocity == Other.AngularVelocity && Location == Other.Location && Rotation == Other.Rotation
		&& bSimulatedPhysicSleep == Other.bSimulatedPhysicSleep && bRepPhysics == Other.bRepPhysics;
}

bool FRepMovement::NetSerialize(FArchive& Ar, UPackageMap* Map, bool& bOutSuccess)
{
	uint8 Flags = uint8(bSimulatedPhysicSleep | (bRepPhysics << 1));
	Ar << Flags;
	bSimulatedPhysicSleep = Flags & 1;
	bRepPhysics = (Flags >> 1) & 1;

	bOutSuccess = true;
	// With whole units, bodies that touch would overlap on a client, and a player who is wedged in between would jump out again and again. For sixteenths,
	// each coordinate takes one more byte at most.
	constexpr double StepsPerUnit = 16.0;
	FVector_NetQuantize QuantizedLocation(Location * StepsPerUnit), QuantizedVelocity(LinearVelocity);
	bool bRead = true;
	QuantizedLocation.NetSerialize(Ar, Map, bRead);
	bOutSuccess &= bRead;
	uint8 Angles[3] = { FRotator::CompressAxisToByte(Rotation.Pitch), FRotator::CompressAxisToByte(Rotation.Yaw), FRotator::CompressAxisToByte(Rotation.Roll) };
	Ar << Angles[0] << Angles[1] << Angles[2];
	QuantizedVelocity.NetSerialize(Ar, Map, bRead);
	bOutSuccess &= bRead;
	if (bRepPhysics)
	{
		FVector_NetQuantize QuantizedSpin(AngularVelocity);
		QuantizedSpin.NetSerialize(Ar, Map, bRead);
		bOutSuccess &= bRead;
		AngularVelocity = QuantizedSpin;
	}
	if (Ar.IsLoading())
	{
		Location = QuantizedLocation / StepsPerUnit;
		LinearVelocity = QuantizedVelocity;
		Rotation = FRotator(
			FRotator::DecompressAxisFromByte(Angles[0]), FRotator::DecompressAxisFromByte(Angles[1]), FRotator::DecompressAxisFromByte(Angles[2]));
	}
	return true;
}
