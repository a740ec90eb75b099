/*
 * Lets a circuit switch be built over an existing one and carries the old switch's on state and
 * building tag over to the new one.
 */
#include "Hologram/KRPowerSwitchHologram.h"

#include "Buildables/KRBuildableCircuitSwitch.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPowerSwitchHologram )

AKRBuildableCircuitSwitch* AKRPowerSwitchHologram::AsUpgradeTarget( AActor* actor ) const
{
	return CanReplace( actor ) ? Cast<AKRBuildableCircuitSwitch>( actor ) : nullptr;
}

bool AKRPowerSwitchHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	return AsUpgradeTarget( hitResult.GetActor() ) || Super::IsValidHitResult( hitResult );
}

// An unsuitable actor clears any earlier target and returns false, leaving the transform as it
// was.
bool AKRPowerSwitchHologram::SetUpgradeTarget( AActor* actor )
{
	mUpgradeTarget = AsUpgradeTarget( actor );
	if( mUpgradeTarget )
	{
		SetActorTransform( mUpgradeTarget->GetActorTransform() );
	}
	return mUpgradeTarget != nullptr;
}

AActor* AKRPowerSwitchHologram::GetUpgradedActor() const { return mUpgradeTarget; }

void AKRPowerSwitchHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );

	AKRBuildableCircuitSwitch* const Switch = Cast<AKRBuildableCircuitSwitch>( inBuildable );
	if( !Switch || !mUpgradeTarget )
	{
		return;
	}
	Switch->SetSwitchOn( mUpgradeTarget->IsSwitchOn() );
	// The tag text is copied only if the old switch has a tag, so a new switch without one keeps
	// its defaults.
	if( IKRBuildingTagInterface::Execute_HasBuildingTag( mUpgradeTarget ) )
	{
		IKRBuildingTagInterface::Execute_SetHasBuildingTag( Switch, true );
		IKRBuildingTagInterface::Execute_SetBuildingTag( Switch, IKRBuildingTagInterface::Execute_GetBuildingTag( mUpgradeTarget ) );
	}
}
