/*
 * Lets the power demand of a machine follow a curve over its production cycle instead of staying
 * constant. The progress picks a value from the curve, the recipe scales and shifts it, and the
 * result becomes the current demand. The limits pass both ends of the curve's value range through
 * the same recipe step and then through boost and overclocking. They must be recalculated whenever
 * recipe, potential or boost changes, and the demand whenever progress moves.
 */
#include "Buildables/KRBuildableManufacturerVariablePower.h"

#include "Curves/CurveFloat.h"
#include "Power/KRPowerInfoComponent.h"
#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableManufacturerVariablePower )

/** The base consumption never falls below this, so the machine always runs on power. */
static constexpr float LowestVariablePowerConsumption = 0.1f;

AKRBuildableManufacturerVariablePower::AKRBuildableManufacturerVariablePower( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mPowerConsumption = LowestVariablePowerConsumption;
}

void AKRBuildableManufacturerVariablePower::BeginPlay()
{
	Super::BeginPlay();
	UpdatePowerConsumptionLimits();
	// A machine that is already in mid-cycle gets no call to Factory_StartProducing, so its demand
	// is set here.
	if( IsProducing() )
	{
		UpdateVariablePowerConsumption();
	}
}

void AKRBuildableManufacturerVariablePower::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	// With authority, Factory_TickProducing keeps the value fresh; a client works it out here from
	// its own progress.
	if( !HasAuthority() && IsProducing() )
	{
		UpdateVariablePowerConsumption();
	}
}

void AKRBuildableManufacturerVariablePower::Factory_StartProducing()
{
	Super::Factory_StartProducing();
	UpdatePowerConsumptionLimits(); // The base class has just reported the momentary consumption as the maximum.
	UpdateVariablePowerConsumption();
}

void AKRBuildableManufacturerVariablePower::Factory_TickProducing( float dt )
{
	Super::Factory_TickProducing( dt );
	UpdateVariablePowerConsumption();
}

void AKRBuildableManufacturerVariablePower::Factory_ProductionCycleCompleted( float overProductionRate )
{
	Super::Factory_ProductionCycleCompleted( overProductionRate );
	UpdatePowerConsumptionLimits(); // The base class has just reported the momentary consumption as the maximum.
}

void AKRBuildableManufacturerVariablePower::OnRep_IsProducing()
{
	if( IsProducing() )
	{
		UpdateVariablePowerConsumption();
	}
}

void AKRBuildableManufacturerVariablePower::OnRep_CurrentRecipe()
{
	// The limits come first, so the base class already finds the new ones when it handles the
	// recipe.
	UpdatePowerConsumptionLimits();
	Super::OnRep_CurrentRecipe();
}

void AKRBuildableManufacturerVariablePower::OnRep_CurrentPotential()
{
	Super::OnRep_CurrentPotential();
	UpdatePowerConsumptionLimits();
}

void AKRBuildableManufacturerVariablePower::OnRep_CurrentProductionBoost()
{
	Super::OnRep_CurrentProductionBoost();
	UpdatePowerConsumptionLimits();
}

float AKRBuildableManufacturerVariablePower::ApplyRecipePowerModifications( float value ) const
{
	const UKRRecipe* const Recipe = mCurrentRecipe.GetDefaultObject();
	// The factor applies before the constant: 100 with a factor of 2 and a constant of 50 gives
	// 250. Without a recipe the value passes unchanged.
	return Recipe ? value * Recipe->GetPowerConsumptionFactor() + Recipe->GetPowerConsumptionConstant() : value;
}

void AKRBuildableManufacturerVariablePower::UpdatePowerConsumptionLimits()
{
	float Lowest = 0.f;
	float Highest = 0.f;
	if( mPowerConsumptionCurve )
	{
		// Without a curve both ends stay at zero, and only the recipe's constant can lift the
		// limits.
		mPowerConsumptionCurve->GetValueRange( Lowest, Highest );
	}
	const auto ToConsumption = [ this ]( float curveValue )
	{
		// Boost is applied before overclocking, to both ends alike. With the same factor and
		// constant, a curve from 100 to 400 enters this step as 250 and 850.
		const float Boosted = CalcProductionBoostPowerConsumption(
			ApplyRecipePowerModifications( curveValue ), mCurrentProductionBoost, mProductionBoostPowerConsumptionExponent );
		return CalcOverclockPowerConsumption( Boosted, mCurrentPotential, mPowerConsumptionExponent );
	};
	mCurrentMinPowerConsumption = ToConsumption( Lowest );
	mCurrentMaxPowerConsumption = ToConsumption( Highest );
	if( mPowerInfo )
	{
		mPowerInfo->SetMaximumTargetConsumption( mCurrentMaxPowerConsumption );
	}
}

void AKRBuildableManufacturerVariablePower::UpdateVariablePowerConsumption()
{
	// Without a curve the last demand stays as it was.
	if( !mPowerConsumptionCurve )
	{
		return;
	}
	const float Value = ApplyRecipePowerModifications( mPowerConsumptionCurve->GetFloatValue( GetProductionProgress() ) );
	// The floor applies after the recipe, so a factor and constant of zero still give 0.1.
	mCurrentVariablePowerConsumption = FMath::Max( Value, LowestVariablePowerConsumption );
	if( mPowerInfo )
	{
		mPowerInfo->SetTargetConsumption( GetProducingPowerConsumption() );
	}
}
