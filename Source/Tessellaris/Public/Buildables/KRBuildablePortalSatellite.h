#pragma once

#include "Buildables/KRBuildablePortalBase.h"
#include "KRBuildablePortalSatellite.generated.h"

/** The far end of a pair of portals. It runs only while its main portal does, and draws the same power while that heats up. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePortalSatellite : public AKRBuildablePortalBase
{
	GENERATED_BODY()

public:
	bool CanProduce_Implementation() const override { return Super::CanProduce_Implementation() && GetMainPortalSnapshot().mCachedIsProducing; }
	EKRPortalLinkCandidateState CanLinkToPortal( const AKRBuildablePortalBase* otherPortal ) const override;

	/** Returns the progress from 0 to 1; 0 without a main portal. Game thread only. */
	UFUNCTION( BlueprintPure, Category = "Portal" )
	virtual float GetMainPortalHeatUpProgress() const;

protected:
	void Factory_TickProducing( float dt ) override;
	void Factory_StopProducing() override;
	float GetProducingPowerConsumptionBase_ForPortal() const override;

private:
	/** Returns the partner's snapshot, or an empty one if the partner is no main portal. */
	FKRPortalCachedFactoryTickData GetMainPortalSnapshot() const;

	/** Makes the satellite update its draw once more after the heat-up has ended. */
	UPROPERTY( SaveGame )
	bool mWasHeatingUpLastTick = false;
};
