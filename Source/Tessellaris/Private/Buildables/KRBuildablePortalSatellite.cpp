/*
 * Restricts links to AKRBuildablePortal and makes the power draw follow that partner while it
 * heats up. For this, the partner's locked snapshot is polled in each producing tick, and the
 * consumption target is renewed when it may have changed.
 */
#include "Buildables/KRBuildablePortalSatellite.h"

#include "Buildables/KRBuildablePortal.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePortalSatellite )

EKRPortalLinkCandidateState AKRBuildablePortalSatellite::CanLinkToPortal( const AKRBuildablePortalBase* otherPortal ) const
{
	// This portal itself is let through, so that Super can answer ThisPortal.
	const bool IsWrongKind = otherPortal != this && !Cast<AKRBuildablePortal>( otherPortal );
	return IsWrongKind ? EKRPortalLinkCandidateState::NotMasterPortal : Super::CanLinkToPortal( otherPortal );
}

float AKRBuildablePortalSatellite::GetMainPortalHeatUpProgress() const
{
	const AKRBuildablePortal* const Main = Cast<AKRBuildablePortal>( mLinkedPortal );
	return Main ? Main->GetCurrentHeatUpProgress() : 0.f;
}

FKRPortalCachedFactoryTickData AKRBuildablePortalSatellite::GetMainPortalSnapshot() const
{
	const AKRBuildablePortal* const Main = Cast<AKRBuildablePortal>( mLinkedPortal );
	return Main ? Main->GetCachedFactoryTickData_ThreadSafe() : FKRPortalCachedFactoryTickData();
}

float AKRBuildablePortalSatellite::GetProducingPowerConsumptionBase_ForPortal() const
{
	const FKRPortalCachedFactoryTickData Main = GetMainPortalSnapshot();
	// Matches the main portal's draw during its heat-up and falls back to the own value otherwise.
	return Main.mCachedIsProducing && !Main.mCachedHeatUpComplete ? Main.mCachedPowerConsumption : mPowerConsumption;
}

void AKRBuildablePortalSatellite::Factory_TickProducing( float dt )
{
	Super::Factory_TickProducing( dt );
	const FKRPortalCachedFactoryTickData Main = GetMainPortalSnapshot();
	// The remembered flag gives one more update after the heat-up completes. Without it the target
	// would stay at the heat-up value.
	if( Main.mCachedIsProducing && ( !Main.mCachedHeatUpComplete || mWasHeatingUpLastTick ) )
	{
		Factory_UpdatePowerConsumption();
		mWasHeatingUpLastTick = !Main.mCachedHeatUpComplete;
	}
}

void AKRBuildablePortalSatellite::Factory_StopProducing()
{
	Super::Factory_StopProducing();
	mWasHeatingUpLastTick = false;
}
