/*
 * Runs production in the factory tick and reports its changes to the game thread. On the server a
 * tick checks power, moves items, then starts, continues or stops production and measures
 * productivity. Clients skip all of that and work from the replicated states. Both sides compare
 * the state with what was last told and post broadcasts for the differences. Code that reaches
 * listeners or content events from here goes through KRGameThread, while the item and pipe hooks
 * are called directly in the tick.
 */
#include "Buildables/KRBuildableFactory.h"

#include "Buildables/KRFactoryReadouts.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildableSubsystem.h"
#include "KRGameThread.h"
#include "KRLogCategories.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Power/KRPowerInfoComponent.h"

void AKRBuildableFactory::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );

	if( HasAuthority() )
	{
		mTimeSinceStartStopProducing += dt;
		// Cleared before Factory_UpdateProductionState, which may set it, and read afterwards by
		// Factory_TickProductivity. Another order would count the work of the wrong tick.
		mProducedThisTick = false;
		SetHasPower( Factory_HasPower() );
		if( CanRun() && !mIsProductionPaused )
		{
			Factory_TransferItems( dt );
		}
		Factory_UpdateProductionState( dt );
		if( mProductivityMonitorEnabled )
		{
			Factory_TickProductivity( dt );
		}
	}
	else
	{
		mTimeSinceStartStopProducing = 0.f;
	}

	// Changes are compared once per round of sub-steps, so a state that flips and flips back in
	// between is not reported.
	if( AKRBuildableSubsystem::IsFirstSubStep() )
	{
		Factory_PostStateChanges();
	}
}

void AKRBuildableFactory::Factory_TransferItems( float dt )
{
	if( mCollectInputEnabled )
	{
		// Calling the implementation directly avoids the script dispatch when content has no
		// answer. It is still a virtual call, so native subclasses are reached either way.
		mHasScriptCollectInput ? Factory_CollectInput() : Factory_CollectInput_Implementation();
	}
	if( mPullPipeInputEnabled )
	{
		mHasScriptPullPipeInput ? Factory_PullPipeInput( dt ) : Factory_PullPipeInput_Implementation( dt );
	}
	if( mPushPipeOutputEnabled )
	{
		mHasScriptPushPipeOutput ? Factory_PushPipeOutput( dt ) : Factory_PushPipeOutput_Implementation( dt );
	}
}

void AKRBuildableFactory::Factory_UpdateProductionState( float dt )
{
	const bool HasWhatItNeeds = mHasScriptCanProduce ? CanProduce() : CanProduce_Implementation();
	const bool ShouldProduce = HasWhatItNeeds && CanRun();

	// Losing the ability to run stops production at once, but missing input stops it only after
	// the minimum time. With a minimum of 2 seconds and input that runs out after 0.5, the
	// building still counts as producing for another 1.5 seconds, without ticking production or
	// counting as productive. The minimum stopped time delays a restart in the same way.
	if( IsProducing() )
	{
		if( ShouldProduce )
		{
			mProducedThisTick = true;
			Factory_TickProducing( dt );
		}
		else if( !CanRun() || mTimeSinceStartStopProducing >= mMinimumProducingTime )
		{
			mTimeSinceStartStopProducing = 0.f;
			Factory_StopProducing();
		}
	}
	else if( ShouldProduce && mTimeSinceStartStopProducing >= mMinimumStoppedTime )
	{
		mTimeSinceStartStopProducing = 0.f;
		if( mCanEverMonitorProductivity )
		{
			// Has no effect if the monitor already runs, so an ordinary restart does not wipe the
			// measurements.
			SetProductivityMonitorEnabled( true );
		}
		Factory_StartProducing();
	}
}

void AKRBuildableFactory::Factory_PostStateChanges()
{
	// Each task reads the state when it runs, so listeners always end up with the latest value.
	if( const EProductionStatus Status = GetProductionIndicatorStatus(); Status != mCachedProductionIndicatorStatus )
	{
		// Stored when the task is posted and not when it runs, so the same status is not posted
		// again by the next tick.
		mCachedProductionIndicatorStatus = Status;
		KRGameThread::Post( this, []( AKRBuildableFactory& self ) { self.mOnProductionStatusChanged.Broadcast( self.mCachedProductionIndicatorStatus ); } );
	}
	if( mHasPower != mLastBroadcastHasPower )
	{
		KRGameThread::Post( this,
			[]( AKRBuildableFactory& self )
			{
				self.mOnHasPowerChanged.Broadcast( self.mHasPower );
				self.OnHasPowerChanged_Native( self.mHasPower );
				// Written by the task itself, so it names the state that listeners were really
				// told, even if the state changed after the post.
				self.mLastBroadcastHasPower = self.mHasPower;
			} );
	}
	if( mIsProducing != mLastBroadcastIsProducing )
	{
		KRGameThread::Post( this,
			[]( AKRBuildableFactory& self )
			{
				self.mOnHasProductionChanged.Broadcast( self.mIsProducing );
				self.OnIsProducingChanged_Native( self.mIsProducing );
				self.mLastBroadcastIsProducing = self.mIsProducing;
			} );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The hooks

bool AKRBuildableFactory::CanProduce_Implementation() const
{
	// A dismantled machine ticks until its effect ends, but its inventories are locked.
	return !mIsProductionPaused && !GetIsDismantled();
}

void AKRBuildableFactory::Factory_CollectInput_Implementation() {}

void AKRBuildableFactory::Factory_PullPipeInput_Implementation( float dt ) {}

void AKRBuildableFactory::Factory_PushPipeOutput_Implementation( float dt ) {}

void AKRBuildableFactory::Factory_StartProducing()
{
	// The pending clock speed is adopted before the consumption is calculated, because the
	// calculation reads the current one. A pending production boost is not adopted here; it waits
	// for a completed cycle.
	SetIsProducing( true );
	AdoptPendingPotential();
	RecalculateProducingPowerConsumption();
	if( mHasScriptStartProducing )
	{
		KRGameThread::Post( this, &AKRBuildableFactory::Factory_ReceiveStartProducing );
	}
}

void AKRBuildableFactory::Factory_TickProducing( float dt )
{
	if( mHasScriptTickProducing )
	{
		KRGameThread::Post( this, [ dt ]( AKRBuildableFactory& self ) { self.Factory_ReceiveTickProducing( dt ); } );
	}
}

void AKRBuildableFactory::Factory_StopProducing()
{
	SetIsProducing( false );
	if( mPowerInfo )
	{
		// Only the target falls to the idle draw; the maximum keeps the producing value.
		mPowerInfo->SetTargetConsumption( GetIdlePowerConsumption() );
	}
	if( mHasScriptStopProducing )
	{
		KRGameThread::Post( this, &AKRBuildableFactory::Factory_ReceiveStopProducing );
	}
}

void AKRBuildableFactory::Factory_ProductionCycleCompleted( float overProductionRate )
{
	// Both settings are taken over between cycles, so a cycle does not change its speed or boost
	// halfway. The consumption comes last because it depends on both.
	AdoptPendingPotential();
	if( !FMath::IsNearlyEqual( mCurrentProductionBoost, mPendingProductionBoost, UE_SMALL_NUMBER ) )
	{
		SetCurrentProductionBoost( mPendingProductionBoost );
	}
	RecalculateProducingPowerConsumption();
}

void AKRBuildableFactory::AdoptPendingPotential()
{
	// SetCurrentPotential tells listeners even about an unchanged value, so this test keeps cycles
	// without a new setting quiet.
	if( !FMath::IsNearlyEqual( mCurrentPotential, mPendingPotential, UE_SMALL_NUMBER ) )
	{
		SetCurrentPotential( mPendingPotential );
	}
}

bool AKRBuildableFactory::Factory_GrabOfferedItems( UKRFactoryConnectionComponent& input, TSubclassOf<UKRItemDescriptor> type,
	TFunctionRef<bool( const FInventoryItem& )> hasRoom, TFunctionRef<void( const FInventoryStack& )> store )
{
	// Peeks at what the source offers, then grabs item by item while there is room. The result
	// tells whether something suitable was offered, not whether it was taken: three items offered
	// with room for two stores two and returns true, and a full building returns true with nothing
	// stored. A null type accepts everything. mOfferedItems is a member used as scratch space, so
	// the callbacks must not call this function again on the same building.
	if( !input.IsConnected() || !input.Factory_PeekOutput( mOfferedItems, type ) )
	{
		mOfferedItems.Reset();
		return false;
	}
	bool IsOffering = false;
	for( const FInventoryItem& Offered : mOfferedItems )
	{
		if( type && !Offered.IsOf( type ) )
		{
			break; // Some sources offer their item whatever type is asked for.
		}
		IsOffering = true;
		FInventoryItem Grabbed;
		float OffsetBeyond = 0.f;
		// Room is checked before the grab, because a grabbed item has left its source and would be
		// lost if it could not be stored.
		if( !hasRoom( Offered ) || !input.Factory_GrabOutput( Grabbed, OffsetBeyond, Offered.ItemClass ) )
		{
			break;
		}
		store( FInventoryStack( Grabbed ) );
	}
	mOfferedItems.Reset();
	return IsOffering;
}

// ---------------------------------------------------------------------------------------------------------------------
// The state

void AKRBuildableFactory::SetHasPower( bool hasPower )
{
	if( mHasPower != hasPower )
	{
		mHasPower = hasPower;
		// Reached only on a real change, so an unchanged state costs no flush although this is
		// called every tick.
		PostFlushIfDormant();
		MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildableFactory, mHasPower, this );
	}
}

void AKRBuildableFactory::SetIsProducing( bool isProducing )
{
	if( mIsProducing != isProducing )
	{
		mIsProducing = isProducing;
		PostFlushIfDormant();
		MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildableFactory, mIsProducing, this );
	}
}

void AKRBuildableFactory::SetIsProductionPaused( bool isPaused )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogFactory, Warning, TEXT( "%s::SetIsProductionPaused, called with HasAutority() == false." ), *GetName() );
		return;
	}
	if( mIsProductionPaused == isPaused )
	{
		return;
	}

	mIsProductionPaused = isPaused;
	PostFlushIfDormant();
	MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildableFactory, mIsProductionPaused, this );
	if( mCanEverMonitorProductivity )
	{
		// Pausing turns the monitor off and its reading to 0. Resuming starts a new measurement at
		// the full reading, so paused time does not lower productivity.
		SetProductivityMonitorEnabled( !isPaused );
	}
	// Replication calls this on clients only, so the server calls it by hand to reach its own
	// listeners.
	OnRep_IsProductionPaused();
}

EProductionStatus AKRBuildableFactory::GetProductionIndicatorStatus() const
{
	if( IsProducing() )
	{
		return mIsOverclocked ? EProductionStatus::IS_PRODUCING_WITH_CRYSTAL : EProductionStatus::IS_PRODUCING;
	}
	// A powered building that only waits for input is on standby. No power or a missing
	// configuration is shown as an error.
	return mHasPower && IsConfigured() ? EProductionStatus::IS_STANDBY : EProductionStatus::IS_ERROR;
}

// ---------------------------------------------------------------------------------------------------------------------
// The productivity monitor

void AKRBuildableFactory::SetProductivityMonitorEnabled( bool enabled )
{
	if( mProductivityMonitorEnabled == enabled )
	{
		return;
	}
	mProductivityMonitorEnabled = enabled;
	// Equal durations make the last window count as fully productive, so a newly enabled monitor
	// starts at 255, which stands for 100%, and sinks only as idle time is measured.
	mLastProductivityMeasurementProduceDuration = mDefaultProductivityMeasurementDuration;
	mLastProductivityMeasurementDuration = mDefaultProductivityMeasurementDuration;
	mCurrentProductivityMeasurementProduceDuration = 0.f;
	mCurrentProductivityMeasurementDuration = 0.f;
	SetCurrentProductivity( enabled ? MAX_uint8 : 0 );
}

void AKRBuildableFactory::Factory_TickProductivity( float dt )
{
	const float Window = mDefaultProductivityMeasurementDuration;
	mCurrentProductivityMeasurementProduceDuration += mProducedThisTick ? dt : 0.f;
	mCurrentProductivityMeasurementDuration += dt;
	// The window closes on the first tick past its length, so it is usually a little longer than
	// planned. Its real duration is kept, and the share below is divided by that.
	if( mCurrentProductivityMeasurementDuration > Window )
	{
		mLastProductivityMeasurementProduceDuration = mCurrentProductivityMeasurementProduceDuration;
		mLastProductivityMeasurementDuration = mCurrentProductivityMeasurementDuration;
		mCurrentProductivityMeasurementProduceDuration = 0.f;
		mCurrentProductivityMeasurementDuration = 0.f;
	}

	// The last window stands in for the part of the running window that is still to come.
	const float LastShare = mLastProductivityMeasurementProduceDuration / mLastProductivityMeasurementDuration;
	// With a window of 100 seconds, a last share of 0.5 and 50 seconds elapsed, all of them
	// productive, the result is 50 / 100 + 0.5 * 0.5 = 0.75, stored as 191. Just after a window
	// closes, the reading equals the last share, so it does not jump.
	const float StillToCome = 1.f - mCurrentProductivityMeasurementDuration / Window;
	const float Productivity = mCurrentProductivityMeasurementProduceDuration / Window + StillToCome * LastShare;

	// A window of length 0 or a damaged save gives a value that is not a number; it reads 0.
	SetCurrentProductivity( Productivity > 0.f ? static_cast<uint8>( FMath::Min( Productivity, 1.f ) * MAX_uint8 ) : 0 );
}

void AKRBuildableFactory::SetCurrentProductivity( uint8 productivity )
{
	// The comparison uses the rounded byte, so changes smaller than a step of 1/255 are neither
	// replicated nor broadcast.
	if( mCurrentProductivity != productivity )
	{
		mCurrentProductivity = productivity;
		mPropertyReplicator.MarkPropertyDirty( FactoryReadout::CurrentProductivity );
		KRGameThread::Post( this, &AKRBuildableFactory::OnRep_CurrentProductivity );
	}
}
