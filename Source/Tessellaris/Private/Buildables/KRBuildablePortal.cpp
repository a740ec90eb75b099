/*
 * Runs the fuelled end of a portal pair: it burns fuel in timed cycles, heats up before the pair
 * opens, and closes the pair when production stops. The Factory_ methods change the state, and
 * what touches the actor or the network is posted to the main thread, where the heat-up handler
 * checks the state again because it may have changed by then. A production cycle time of 0 means
 * that no cycle is running. After a stop or a lack of fuel, mTrippedProductionStop selects another
 * amount of fuel for the next start.
 */
#include "Buildables/KRBuildablePortal.h"

#include "Buildables/KRBuildablePortalSatellite.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameThread.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePortal )

namespace PortalProperty
{
	// These names serve both to register the properties and to mark them dirty. They spell out the
	// members, so a renamed member needs its text changed as well.
	const FName CurrentProductionProgress( TEXT( "mCurrentProductionProgress" ) );
	const FName CurrentProductionCycleTime( TEXT( "mCurrentProductionCycleTime" ) );
}

AKRBuildablePortal::AKRBuildablePortal()
{
	mFuelInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "FuelInventory" ) );
	mFuelInventory->SetDefaultSize( 1 );
}

void AKRBuildablePortal::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePortal, mHeatUpComplete );
	DOREPLIFETIME( AKRBuildablePortal, mCurrentHeatUpProgress );
}

void AKRBuildablePortal::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), PortalProperty::CurrentProductionProgress );
	outProps.Emplace( StaticClass(), PortalProperty::CurrentProductionCycleTime );
}

void AKRBuildablePortal::PostInitProperties()
{
	Super::PostInitProperties();
	// Templates are skipped, since a binding made on one could be copied into the objects created
	// from it.
	if( !HasAnyFlags( RF_ClassDefaultObject | RF_ArchetypeObject ) )
	{
		mFuelInventory->OnSlotUpdatedDelegate.AddDynamic( this, &AKRBuildablePortal::OnFuelInventorySlotUpdated );
		mFuelInventory->SetReplicationRelevancyOwner( this );
	}
}

void AKRBuildablePortal::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		return;
	}

	// The slot is limited to the fuel item and given its size on the server only. Clients also
	// keep an empty list of inputs, as they return above.
	mFuelInventory->SetAllowedItemOnIndex( 0, mFuelItemClass );
	mFuelInventory->AddArbitrarySlotSize( 0, mFuelSlotSize );
	Factory_UpdateCachedHasFuelForProduction();

	mCachedInputConnections.Reset();
	for( UKRFactoryConnectionComponent* const Connection : GetConnectionComponents() )
	{
		if( Connection->GetDirection() == EFactoryConnectionDirection::FCD_INPUT )
		{
			mCachedInputConnections.Add( Connection );
		}
	}

	// A save can fall between the factory tick that ends the heat-up, or stops the portal, and the task that opens or closes the pair.
	if( !mHeatUpComplete )
	{
		ResetPortalTraversable();
	}
	else if( mLinkedPortal && mLinkedPortal->GetCachedFactoryTickData_ThreadSafe().mCachedHasPower )
	{
		MakePortalTraversable();
	}
}

// --- The link ---

EKRPortalLinkCandidateState AKRBuildablePortal::CanLinkToPortal( const AKRBuildablePortalBase* otherPortal ) const
{
	// This portal itself is let through so that the base class can give its own answer to a link
	// with itself. A null portal fails the cast and counts as the wrong kind.
	const bool IsWrongKind = otherPortal != this && !Cast<AKRBuildablePortalSatellite>( otherPortal );
	return IsWrongKind ? EKRPortalLinkCandidateState::NotSatellitePortal : Super::CanLinkToPortal( otherPortal );
}

void AKRBuildablePortal::OnLinkedPortalDisconnected()
{
	Super::OnLinkedPortalDisconnected();
	// Factory_Tick counts this down to 0, and CanProduce refuses to run until it gets there.
	mLinkedPortalDisconnectCooldownTimeLeft = mPortalDisconnectedCooldownTime;
}

void AKRBuildablePortal::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	mLinkedPortalDisconnectCooldownTimeLeft = FMath::Max( mLinkedPortalDisconnectCooldownTimeLeft - dt, 0.f );
}

void AKRBuildablePortal::FillCachedFactoryTickData( FKRPortalCachedFactoryTickData& out_data ) const
{
	Super::FillCachedFactoryTickData( out_data );
	// The copy lets readers on other threads see one consistent set of values instead of members
	// that are changing.
	out_data.mCachedHeatUpComplete = mHeatUpComplete;
	out_data.mCachedCurrentHeatUpProgress = mCurrentHeatUpProgress;
}

// --- Fuel ---

void AKRBuildablePortal::Factory_CollectInput_Implementation()
{
	Super::Factory_CollectInput_Implementation();
	for( UKRFactoryConnectionComponent* const Input : mCachedInputConnections )
	{
		if( Input->IsConnected() )
		{
			Factory_GrabOfferedItems(
				*Input, mFuelItemClass, [ this ]( const FInventoryItem& item ) { return mFuelInventory->HasEnoughSpaceForItem( item ); },
				[ this ]( const FInventoryStack& stack ) { mFuelInventory->AddStack( stack ); } );
		}
	}
}

void AKRBuildablePortal::Factory_UpdateCachedHasFuelForProduction()
{
	// With amounts of 5 after a trip and 1 otherwise, a portal holding 3 items may start at first
	// but not after it has run dry. Clients always store false.
	const int32 Needed = mTrippedProductionStop ? mMinFuelToStartProducingAfterAbruptStop : mMinFuelToStartProducing;
	mCachedHasEnoughFuelForProduce = HasAuthority() && mFuelInventory && mFuelInventory->HasItems( mFuelItemClass, Needed );
}

bool AKRBuildablePortal::Factory_TryConsumeFuel()
{
	if( !mFuelInventory || !mFuelInventory->HasItems( mFuelItemClass, 1 ) )
	{
		return false;
	}
	mFuelInventory->Remove( mFuelItemClass, 1 );
	return true;
}

// --- Production ---

bool AKRBuildablePortal::CanProduce_Implementation() const
{
	return mLinkedPortal && Super::CanProduce_Implementation() && mLinkedPortal->GetCachedFactoryTickData_ThreadSafe().mCachedHasPower
		&& ( mCurrentProductionCycleTime != 0.f || mCachedHasEnoughFuelForProduce ) && mLinkedPortalDisconnectCooldownTimeLeft <= 0.f;
}

void AKRBuildablePortal::Factory_StartProducing()
{
	Super::Factory_StartProducing();
	// Cleared before the cycle starts, since Factory_StartProductionCycle sets it again if there
	// is no fuel.
	mTrippedProductionStop = false;
	if( !Factory_StartProductionCycle( 0.f ) )
	{
		UE_LOG( LogFactory, Warning, TEXT( "Portal %s attempt to Start Producing while not having enough fuel for a single production cycle" ), *GetName() );
	}
}

bool AKRBuildablePortal::Factory_StartProductionCycle( float carriedProgress )
{
	if( Factory_TryConsumeFuel() )
	{
		// One item pays for one cycle. A curve value of 2 and a potential of 1.5 give 60 / 2 / 1.5
		// = 20 seconds. The carried progress is a share of a cycle, not a time, so it stays valid
		// when the new cycle has another length.
		SetProductionCycle( 60.f / EvaluateAtHeatUpTime( mHeatUpFuelConsumptionCurve ) / mCurrentPotential, carriedProgress );
		return true;
	}
	SetProductionCycle( 0.f, 0.f );
	// The flag has to be set before the cached value is updated, because it decides which amount
	// of fuel is compared.
	mTrippedProductionStop = true;
	Factory_UpdateCachedHasFuelForProduction();
	return false;
}

void AKRBuildablePortal::SetProductionCycle( float cycleTime, float progress )
{
	// The cycle time is marked for replication only when it changes, but the progress on every
	// call.
	if( mCurrentProductionCycleTime != cycleTime )
	{
		mCurrentProductionCycleTime = cycleTime;
		mPropertyReplicator.MarkPropertyDirty( PortalProperty::CurrentProductionCycleTime );
	}
	mCurrentProductionProgress = progress;
	mPropertyReplicator.MarkPropertyDirty( PortalProperty::CurrentProductionProgress );
}

void AKRBuildablePortal::Factory_TickProducing( float dt )
{
	Super::Factory_TickProducing( dt );
	if( !mHeatUpComplete )
	{
		Factory_TickHeatUp( dt );
	}
	if( mCurrentProductionCycleTime > 0.f )
	{
		SetProductionCycle( mCurrentProductionCycleTime, mCurrentProductionProgress + dt / mCurrentProductionCycleTime );
	}
	// A long tick can finish several cycles. With a cycle of 2 seconds, a progress of 0.9 and a
	// tick of 3 seconds, the progress is 2.4; two cycles complete, each followed by a new item of
	// fuel, and 0.4 is left. If the fuel runs out, both values become 0 and the loop ends.
	while( mCurrentProductionProgress >= 1.f && mCurrentProductionCycleTime > 0.f )
	{
		Factory_ProductionCycleCompleted( mCurrentProductionProgress - 1.f );
	}
}

void AKRBuildablePortal::Factory_ProductionCycleCompleted( float overProductionRate )
{
	Super::Factory_ProductionCycleCompleted( overProductionRate );
	Factory_StartProductionCycle( overProductionRate );
}

void AKRBuildablePortal::Factory_StopProducing()
{
	Super::Factory_StopProducing();
	mHeatUpComplete = false;
	mCurrentHeatUpProgress = 0.f;
	mTrippedProductionStop = true;
	// This gives up the rest of the cycle already paid for, so CanProduce asks for fuel again
	// before the next start. The heat is lost as well, and the next run warms up from 0.
	SetProductionCycle( 0.f, 0.f );
	KRGameThread::Post( this, &AKRBuildablePortal::StopProducing_MainThread );
}

void AKRBuildablePortal::StopProducing_MainThread()
{
	ResetPortalTraversable();
	ForceNetUpdate();
}

// --- Heating up ---

void AKRBuildablePortal::Factory_TickHeatUp( float dt )
{
	// The potential shortens the heat-up: 60 seconds at a potential of 2 take 30.
	mCurrentHeatUpProgress += dt * mCurrentPotential / mHeatUpCycleTime;
	if( mCurrentHeatUpProgress >= 1.f )
	{
		mCurrentHeatUpProgress = 1.f;
		// Factory_TickProducing calls this method only while the flag is false, so the task is
		// posted once for each heat-up.
		mHeatUpComplete = true;
		KRGameThread::Post( this, &AKRBuildablePortal::HeatUpCycleCompleted_MainThread );
	}
	// Updated on every step because the demand follows the heat-up curve, and also on the last
	// one, where it changes over to the normal consumption.
	Factory_UpdatePowerConsumption();
}

void AKRBuildablePortal::HeatUpCycleCompleted_MainThread()
{
	// The portal may have stopped again, or lost its partner, since the task was posted.
	if( mLinkedPortal && mLinkedPortal->HasPower() && mHeatUpComplete )
	{
		MakePortalTraversable();
	}
	// Replication calls this on clients only, so the server has to call it by hand to tell its own
	// listeners.
	OnRep_HeatUpComplete();
	ForceNetUpdate();
}

void AKRBuildablePortal::OnRep_HeatUpComplete()
{
	ReceiveHeatUpComplete();
	// Listeners at both ends get the state of this portal, and a missing partner is skipped.
	for( AKRBuildablePortalBase* const End : std::initializer_list<AKRBuildablePortalBase*>{ this, mLinkedPortal } )
	{
		if( End )
		{
			End->mOnHeatUpStateChanged.Broadcast( mHeatUpComplete );
			End->ReceiveHeatUpComplete();
		}
	}
}

float AKRBuildablePortal::GetProducingPowerConsumptionBase_ForPortal() const
{
	return mHeatUpComplete ? mPowerConsumption : EvaluateAtHeatUpTime( mHeatUpPowerConsumptionCurve );
}

float AKRBuildablePortal::GetMaximumPowerConsumption() const
{
	float Lowest = 0.f, Highest = 0.f;
	mHeatUpPowerConsumptionCurve.GetRichCurveConst()->GetValueRange( Lowest, Highest );
	// Warming up can take more power than running: with 500 from the base class and a curve that
	// peaks at 800, the maximum is 800.
	return FMath::Max( Super::GetMaximumPowerConsumption(), Highest );
}
