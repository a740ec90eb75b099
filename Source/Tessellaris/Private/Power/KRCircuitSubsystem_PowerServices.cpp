/*
 * Keeps the list of priority power switch infos and watches each circuit for a while after a fuse
 * reset. The list is changed, and groups are switched, only with authority. A reset stores its
 * instigator under the circuit's ID and starts a timer. If the fuse blows first, the entry and its
 * timer are dropped; otherwise the callback looks the circuit up again and dispatches the success
 * event.
 */
#include "Power/KRCircuitSubsystem.h"

#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "KRGameplayEventTags.h"
#include "Player/KRPlayerController.h"
#include "Power/KRPowerCircuit.h"
#include "Power/KRPriorityPowerSwitchInfo.h"
#include "TimerManager.h"

// ---------------------------------------------------------------------------------------------------------------------
// Priority power switches

void AKRCircuitSubsystem::PowerCircuit_RegisterPriorityPowerSwitchInfo( AKRPriorityPowerSwitchInfo* info )
{
	if( HasAuthority() )
	{
		mPriorityPowerSwitchInfos.Add( info );
	}
	// The broadcast stands outside the authority check, so a call on a client still informs local
	// listeners, although the list there is not changed.
	mOnPowerPrioritySwitchAddedDelegate.Broadcast( info );
}

void AKRCircuitSubsystem::PowerCircuit_UnregisterPriorityPowerSwitchInfo( AKRPriorityPowerSwitchInfo* info )
{
	if( HasAuthority() )
	{
		info->OnRemoved();
		mPriorityPowerSwitchInfos.Remove( info );
	}
}

TArray<AKRPriorityPowerSwitchInfo*> AKRCircuitSubsystem::PowerCircuit_GetPriorityPowerSwitchInfos() const
{
	TArray<AKRPriorityPowerSwitchInfo*> Infos;
	for( AKRPriorityPowerSwitchInfo* Info : mPriorityPowerSwitchInfos )
	{
		if( IsValid( Info ) )
		{
			Infos.Add( Info );
		}
	}
	return Infos;
}

void AKRCircuitSubsystem::PowerCircuit_SortPriorityPowerSwitchInfos( TArray<AKRPriorityPowerSwitchInfo*>& infos ) const
{
	// TArray sorts pointers by what they point at, so the array must hold no null entry. The sort
	// is not stable: names that differ only in case may come out in either order.
	infos.Sort( []( const AKRPriorityPowerSwitchInfo& left, const AKRPriorityPowerSwitchInfo& right )
		{ return left.GetSwitchName().Compare( right.GetSwitchName(), ESearchCase::IgnoreCase ) < 0; } );
}

void AKRCircuitSubsystem::PowerCircuit_SetPrioritySwitchGroupOn( int32 priority, bool on )
{
	if( !HasAuthority() || priority < 0 )
	{
		return;
	}
	for( AKRPriorityPowerSwitchInfo* Info : PowerCircuit_GetPriorityPowerSwitchInfos() )
	{
		if( Info->GetPriority() == priority )
		{
			Info->SetSwitchOn( on );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The watch after a fuse reset

void AKRCircuitSubsystem::PowerCircuit_OnFuseReset_Implementation( const TArray<UKRPowerCircuit*>& circuits, AKRPlayerController* fuseResetInstigator )
{
	for( const UKRPowerCircuit* Circuit : circuits )
	{
		if( !IsValid( Circuit ) )
		{
			continue;
		}
		FPowerCircuitFuseStabilityData& Watch = mPowerCircuitStabilityData.FindOrAdd( Circuit->GetCircuitID() );
		// The delegate below copies Watch when it is created, so the instigator and the ID must be
		// set first. The callback relies on these two and not on the copied timer handle, which
		// SetTimer has yet to update.
		Watch.FuseResetInstigator = fuseResetInstigator;
		Watch.CircuitID = Circuit->GetCircuitID();

		// Setting the timer replaces the one of an earlier reset.
		const FTimerDelegate OnStable = FTimerDelegate::CreateUObject( this, &AKRCircuitSubsystem::StableCircuitCallback, Watch );
		GetWorldTimerManager().SetTimer( Watch.StabilityTimerHandle, OnStable, mPowerCircuitStabilityTimeRequirement, false );
	}
}

void AKRCircuitSubsystem::PowerCircuit_OnFuseSet_Implementation( const TArray<UKRPowerCircuit*>& circuits )
{
	for( const UKRPowerCircuit* Circuit : circuits )
	{
		if( IsValid( Circuit ) )
		{
			RemovePowerCircuitStabilityData( Circuit->GetCircuitID() );
		}
	}
}

void AKRCircuitSubsystem::StableCircuitCallback( FPowerCircuitFuseStabilityData stabilityData )
{
	AKRPlayerController* const Player = stabilityData.FuseResetInstigator.Get();
	if( !Player )
	{
		return;
	}
	// The circuit may have gone during the wait, so it is looked up by ID and the event is skipped
	// if nothing is found.
	if( IsValid( Cast<UKRPowerCircuit>( FindCircuit( stabilityData.CircuitID ) ) ) )
	{
		OnPowerCircuitStable( Player );
	}
	mPowerCircuitStabilityData.Remove( stabilityData.CircuitID );
}

void AKRCircuitSubsystem::OnPowerCircuitStable( AKRPlayerController* fuseResetInstigator ) const
{
	KRGameplayEventTags::Dispatch( GetWorld(), KRGameplayEventTags::FuseSuccessfullyReset, fuseResetInstigator, 1 );
}

void AKRCircuitSubsystem::RemovePowerCircuitStabilityData( int32 circuitID )
{
	if( FPowerCircuitFuseStabilityData* const Watch = mPowerCircuitStabilityData.Find( circuitID ) )
	{
		// Watch points into the map, so its timer must be cleared before Remove destroys the entry
		// and the handle in it.
		GetWorldTimerManager().ClearTimer( Watch->StabilityTimerHandle );
		mPowerCircuitStabilityData.Remove( circuitID );
	}
}

void AKRCircuitSubsystem::ClearAllTimers()
{
	for( auto& Entry : mPowerCircuitStabilityData )
	{
		GetWorldTimerManager().ClearTimer( Entry.Value.StabilityTimerHandle );
	}
}
