#pragma once

#include "Resources/KRResourceNodeFrackingCore.h"
#include "Resources/KRResourceNodeFrackingSatellite.h"
#include "ExtractionKinds.generated.h"

/** Records what an activator broadcasts. */
UCLASS()
class UActivatorListener : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnCount(int32 Count) { Counts.Add(Count); }
	UFUNCTION()
	void OnPotential(float Potential) { Potentials.Add(Potential); }

	TArray<int32> Counts;
	TArray<float> Potentials;
};

/** A satellite that can be given its core outside a map, and that keeps a record of its changes of state. */
UCLASS()
class ARecordingSatellite : public AKRResourceNodeFrackingSatellite
{
	GENERATED_BODY()

public:
	struct FStateChange
	{
		EFrackingSatelliteState State;
		bool bIsFirst;

		bool operator==(const FStateChange&) const = default;
	};

	void SetCore(AKRResourceNodeFrackingCore* Core) { mCore = Core; }
	bool WantsHighlight() const { return mDoSpawnParticle; }

	/** The content body of OnStateChanged. */
	UFUNCTION()
	static void RecordChange(ARecordingSatellite* Satellite, EFrackingSatelliteState State, bool bIsFirst) { Satellite->Changes.Add({ State, bIsFirst }); }

	TArray<FStateChange> Changes;
};
