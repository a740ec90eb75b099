/*
 * Opens a test world and lets a test spawn probe buildings and run sub-steps one at a time,
 * without dividing a frame into steps.
 */
#pragma once

#include "Buildings.h"
#include "FactoryTypes.h"
#include "Ports.h"

/** A server world in which a test runs the factory's sub-steps by hand. */
class FFactoryFixture : public FBuildingFixture
{
public:
	static constexpr float SubStep = 0.05f;

	AKRBuildableSubsystem& Subsystem() const { return *AKRBuildableSubsystem::Get(World->Get()); }
	void RunSubStep() const { Subsystem().TickFactoryActors(SubStep); }
	void SetVariable(const TCHAR* Name, int32 Value) { SetConsoleVariable(Name, *FString::FromInt(Value)); }

	ATickProbe* SpawnProbe(const FVector& Location = FVector::ZeroVector, const TFunction<void(ATickProbe&)>& BeforeFinish = nullptr) const
	{
		return SpawnBuilding<ATickProbe>(*World, ATickProbe::StaticClass(), FTransform(Location), BeforeFinish);
	}

	/* A pointer, because a test that restarts or reopens its world must redirect it for the
	   helpers above. */
	FTestWorld* World = &Open();
};
