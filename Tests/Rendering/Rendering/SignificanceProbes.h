#pragma once

#include "Buildables/KRBuildablePipeBase.h"
#include "Components/SceneComponent.h"
#include "Materials/MaterialInterface.h"
#include "Rendering/KRSignificanceInterface.h"

#include <vector>

#include "SignificanceProbes.generated.h"

/** Records the events that it gets: G and L for significance, g and l for net significance. */
UCLASS()
class USignificanceProbe : public USceneComponent, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	void GainedSignificance_Implementation() override { Record("G"); }
	void LostSignificance_Implementation() override { Record("L"); }
	void GainedNetSignificance_Implementation() override { Record("g"); }
	void LostNetSignificance_Implementation() override { Record("l"); }
	void UpdateSignificanceTickRate_Implementation(float NewTickRate, bool bTickEnabled) override { TickRates.emplace_back(NewTickRate, bTickEnabled); }
	void SetupForSignificance() override { Record("S"); }
	float GetSignificanceRange() override { return Range; }
	bool DoesReduceTick() const override { return NumLevels > 0; }
	int32 NumTickLevels() const override { return NumLevels; }

	float Range = 0.f;
	int32 NumLevels = 0;
	std::string Events;
	std::vector<std::pair<float, bool>> TickRates;
	TFunction<void()> OnEvent;

private:
	void Record(const char* Event)
	{
		Events += Event;
		if (OnEvent)
		{
			OnEvent();
		}
	}
};

/** A material that can be created, which the abstract base class cannot. */
UCLASS()
class UFootprintMaterial : public UMaterialInterface
{
	GENERATED_BODY()
};

/** A pipe that can be spawned, which the abstract base class cannot. */
UCLASS()
class ABatchPipe : public AKRBuildablePipeBase
{
	GENERATED_BODY()

public:
	/** The probe has no shape, and the test registers it by itself. */
	virtual void BeginPlay() override { AKRBuildable::BeginPlay(); }
	virtual float GetSignificanceRange() override { return 0.f; }
};
