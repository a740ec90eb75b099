#pragma once

#include "Buildables/KRBuildable.h"
#include "Progression/KRResearchManager.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRBuildableResearchStation.generated.h"

class UKRSchematic;

/** The building at which players research. It produces nothing, and only shows the state of the research manager through its content events. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableResearchStation : public AKRBuildable, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	void GainedSignificance_Native() override;
	void LostSignificance_Native() override;
	float GetSignificanceRange() override { return mSignificanceRange; }

	UFUNCTION( BlueprintPure, Category = "Significance" )
	bool IsSignificant() const { return mIsSignificant; }

protected:
	UFUNCTION()
	void OnResearchStateChanged( EResearchState researchState ) { ResearchStateChanged( researchState ); }

	/** Called when the building begins play, and whenever the first research starts or the last one ends. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Research" )
	void ResearchStateChanged( EResearchState researchState );

	/** Called when a player has claimed the result of a research. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Research" )
	void OnResearchClaimed( TSubclassOf<UKRSchematic> schematic );

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	float mSignificanceRange = 18000.f;

private:
	bool mIsSignificant = false;
};
