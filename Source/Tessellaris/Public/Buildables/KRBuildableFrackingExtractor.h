#pragma once

#include "Buildables/KRBuildableResourceExtractor.h"
#include "Resources/KRFrackingSatelliteState.h"
#include "KRBuildableFrackingExtractor.generated.h"

class AKRBuildableFrackingActivator;
class AKRResourceNodeFrackingSatellite;

/** An extractor on a satellite of a fracking site. It counts as powered while the satellite is active, and runs at the potential of the site's activator. */
UCLASS()
class TESSELLARIS_API AKRBuildableFrackingExtractor : public AKRBuildableResourceExtractor
{
	GENERATED_BODY()

public:
	bool CanProduce_Implementation() const override;

	/** Makes the activator's pending potential this extractor's own. The satellite and its activator must exist. */
	void CalculatePendingPotential();

	/** Raises OnNodeStateChanged. The satellite calls this on the game thread of the server. */
	void OnNodeStateChanged_Native( EFrackingSatelliteState state ) { OnNodeStateChanged( state ); }

protected:
	bool Factory_HasPower() const override;
	void Factory_StartProducing() override;
	void Factory_ProductionCycleCompleted( float overProductionRate ) override;
	void OnExtractableResourceSet() override;
	void OnExtractableResourceReleased() override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Fracking" )
	void OnNodeStateChanged( EFrackingSatelliteState state );

	TWeakObjectPtr<AKRResourceNodeFrackingSatellite> mFrackingSatellite;

private:
	/** Returns the activator of the site; null if the satellite, its core or the activator is missing. */
	const AKRBuildableFrackingActivator* FindActivator() const;
};
