#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRPowerSwitchHologram.generated.h"

class AKRBuildableCircuitSwitch;

/** The preview of a power switch. Aimed at a switch of another class, it replaces that switch and keeps its position and its tag. */
UCLASS()
class TESSELLARIS_API AKRPowerSwitchHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	AKRPowerSwitchHologram() { mUseGradualFoundationRotations = true; }

	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	bool TryUpgrade( const FHitResult& hitResult ) override { return SetUpgradeTarget( hitResult.GetActor() ); }
	AActor* GetUpgradedActor() const override;

protected:
	bool TakeUpgradeTargetFromMessage( AActor* target ) override { return SetUpgradeTarget( target ) || !target; }
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

private:
	/** Returns the actor if it is a switch that this hologram can replace, else null. */
	AKRBuildableCircuitSwitch* AsUpgradeTarget( AActor* actor ) const;
	/** Takes the actor's place if the hologram can replace it. Returns false, and has no target, if it cannot. */
	bool SetUpgradeTarget( AActor* actor );

	UPROPERTY()
	TObjectPtr<AKRBuildableCircuitSwitch> mUpgradeTarget;
};
