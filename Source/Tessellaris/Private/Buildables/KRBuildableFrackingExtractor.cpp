/*
 * Runs the building on a fracking satellite, which takes both its power and its potential from the
 * activator on the core. The way there leads from the satellite to its core and on to the
 * activator, and any link may be absent. The potential is copied when production starts and after
 * each cycle.
 */
#include "Buildables/KRBuildableFrackingExtractor.h"

#include "Buildables/KRBuildableFrackingActivator.h"
#include "Buildables/KRFactoryReadouts.h"
#include "Resources/KRResourceNodeFrackingCore.h"
#include "Resources/KRResourceNodeFrackingSatellite.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableFrackingExtractor )

void AKRBuildableFrackingExtractor::OnExtractableResourceSet()
{
	Super::OnExtractableResourceSet();
	mFrackingSatellite = Cast<AKRResourceNodeFrackingSatellite>( mExtractableResource.Get() );
	if( mFrackingSatellite.IsValid() )
	{
		mFrackingSatellite->SetExtractor( this );
	}
}

void AKRBuildableFrackingExtractor::OnExtractableResourceReleased()
{
	Super::OnExtractableResourceReleased();
	mFrackingSatellite.Reset();
}

const AKRBuildableFrackingActivator* AKRBuildableFrackingExtractor::FindActivator() const
{
	const AKRResourceNodeFrackingSatellite* const Satellite = mFrackingSatellite.Get();
	const AKRResourceNodeFrackingCore* const Core = Satellite ? Satellite->GetCore() : nullptr;
	return Core ? Core->GetActivator() : nullptr;
}

// An active satellite stands in for a power connection, so the extractor stops when the activator
// switches the satellites off.
bool AKRBuildableFrackingExtractor::Factory_HasPower() const
{
	const AKRResourceNodeFrackingSatellite* const Satellite = mFrackingSatellite.Get();
	return Satellite && Satellite->IsActive();
}

// Asking for an activator here is what lets CalculatePendingPotential rely on finding one.
bool AKRBuildableFrackingExtractor::CanProduce_Implementation() const { return mHasPower && FindActivator() && Super::CanProduce_Implementation(); }

void AKRBuildableFrackingExtractor::CalculatePendingPotential()
{
	// The activator may be ticking on another worker, but its pending potential is written only on the game thread.
	const AKRBuildableFrackingActivator* const Activator = FindActivator();
	check( Activator );
	// The value is copied and not computed, so an exact comparison is enough. As the member is
	// written directly, it has to be marked for replication here.
	if( mPendingPotential != Activator->GetPendingPotential() )
	{
		mPendingPotential = Activator->GetPendingPotential();
		mPropertyReplicator.MarkPropertyDirty( FactoryReadout::PendingPotential );
	}
}

void AKRBuildableFrackingExtractor::Factory_StartProducing()
{
	CalculatePendingPotential();
	Super::Factory_StartProducing();
}

void AKRBuildableFrackingExtractor::Factory_ProductionCycleCompleted( float overProductionRate )
{
	// Runs before the base class closes the cycle, so that it already sees the new value. If the
	// activator goes from 1.0 to 1.5 in mid-cycle, the extractor keeps 1.0 until this point.
	CalculatePendingPotential();
	Super::Factory_ProductionCycleCompleted( overProductionRate );
}
