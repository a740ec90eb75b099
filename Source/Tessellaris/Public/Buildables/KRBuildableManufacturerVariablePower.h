#pragma once

#include "Buildables/KRBuildableManufacturer.h"
#include "KRBuildableManufacturerVariablePower.generated.h"

class UCurveFloat;

/** A manufacturer whose power consumption follows a curve over each cycle. The recipe scales and offsets the curve. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableManufacturerVariablePower : public AKRBuildableManufacturer
{
	GENERATED_BODY()

public:
	AKRBuildableManufacturerVariablePower( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void BeginPlay() override;
	void Factory_Tick( float dt ) override;
	float GetProducingPowerConsumptionBase() const override { return mCurrentVariablePowerConsumption; }

	/** Return the consumption at the curve's lowest and highest value, with the current recipe, potential and boost. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetMinPowerConsumption() const { return mCurrentMinPowerConsumption; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetMaxPowerConsumption() const { return mCurrentMaxPowerConsumption; }

	/** The range, in megawatts, that menus show before the building exists. The machine itself does not use it. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Power" )
	float mEstimatedMininumPowerConsumption = 0.f;
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Power" )
	float mEstimatedMaximumPowerConsumption = 0.f;

protected:
	void Factory_StartProducing() override;
	void Factory_TickProducing( float dt ) override;
	void Factory_ProductionCycleCompleted( float overProductionRate ) override;
	void OnRep_IsProducing() override;
	void OnRep_CurrentRecipe() override;
	void OnRep_CurrentPotential() override;
	void OnRep_CurrentProductionBoost() override;

	/** Applies the factor and the constant of the current recipe, if there is one. */
	float ApplyRecipePowerModifications( float value ) const;
	/** Works out the minimum and the maximum, and reports the maximum to the power info. */
	void UpdatePowerConsumptionLimits();
	/** Samples the curve at the current progress, and asks the power info for that much. Does nothing without a curve. */
	void UpdateVariablePowerConsumption();

	/** The base consumption over the progress of a cycle, from 0 to 1. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	TObjectPtr<UCurveFloat> mPowerConsumptionCurve;

private:
	float mCurrentVariablePowerConsumption = 0.f;
	float mCurrentMinPowerConsumption = 0.f;
	float mCurrentMaxPowerConsumption = 0.f;
};
