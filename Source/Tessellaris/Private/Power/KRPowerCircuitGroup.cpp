#include "Power/KRPowerCircuitGroup.h"

#include "Buildables/KRBuildablePriorityPowerSwitch.h"
#include "Engine/Canvas.h"
#include "HAL/PlatformMisc.h"
#include "Power/KRBatteryInfo.h"
#include "Power/KRCircuitSubsystem.h"
#include "Power/KRPowerCircuit.h"
#include "Power/KRPowerInfoComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPowerCircuitGroup )

/** The load may exceed the supply by this factor before it counts as an overload. */
static constexpr float PowerOverloadTolerance = 1.001f;

/** A consumer has power if it gets more than this fraction of what it wants. */
static constexpr float SufficientPowerFraction = 0.99f;

void UKRPowerCircuitGroup::PushCircuit( UKRCircuit* circuit ) { mCircuits.Add( Cast<UKRPowerCircuit>( circuit ) ); }

void UKRPowerCircuitGroup::ResetCircuitGroup()
{
	// The next pre-tick gathers everything else anew.
	mCircuits.Empty();
	mPrioritySwitches.Empty();
	mLastSuppliedPower = 0.f;
}

void UKRPowerCircuitGroup::VisitCircuitBridge( AKRBuildableCircuitBridge* circuitBridge ) { circuitBridge->AcceptCircuitGroup( this ); }

void UKRPowerCircuitGroup::RegisterPrioritySwitch( AKRBuildablePriorityPowerSwitch* prioritySwitch ) { mPrioritySwitches.Add( prioritySwitch ); }

// ---------------------------------------------------------------------------------------------------------------------
// The pre-tick

bool UKRPowerCircuitGroup::PreTickCircuitGroup( float deltaTime )
{
	if( !mCircuits.IsEmpty() && mCircuits[ 0 ]->IsNoPowerCheatOn() )
	{
		ApplyNoPowerCheat();
		return false;
	}

	const float UnboostedCapacity = mBaseProduction + mDynamicProductionCapacity;
	mBoostProductionCapacity = UnboostedCapacity * mBoostFactor;
	mProductionCapacity = UnboostedCapacity * ( 1.f + mBoostFactor );
	for( UKRPowerCircuit* Circuit : mCircuits )
	{
		Circuit->mPowerProductionCapacity = mProductionCapacity;
		Circuit->mMaximumPowerConsumption = mMaximumConsumption;
		Circuit->mProductionBoostFactor = mBoostFactor;
	}

	if( mIsAnyFuseTriggered || mProductionCapacity <= UE_SMALL_NUMBER || deltaTime <= 0.f )
	{
		return false;
	}
	// The batteries could give this much if they emptied completely in this frame.
	const float BatteryPower = mBatteryStore / ( deltaTime / SecondsPerHour );
	return mConsumption > ( mProductionCapacity + BatteryPower ) * PowerOverloadTolerance && TryTurnOffPrioritySwitch();
}

/** Starts to load the infos, which lie scattered in memory, so that the pass that follows does not wait for them one by one. */
static void PrefetchPowerInfos( const TArray<TObjectPtr<UKRPowerInfoComponent>>& infos )
{
	constexpr int32 CacheLineSize = 64;
	constexpr int32 InfoSize = sizeof( UKRPowerInfoComponent );
	for( const UKRPowerInfoComponent* Info : infos )
	{
		// The object's flags lie at its start, and the figures at its end.
		FPlatformMisc::Prefetch( Info );
		FPlatformMisc::Prefetch( Info, InfoSize - CacheLineSize );
		FPlatformMisc::Prefetch( Info, InfoSize - 1 );
	}
}

void UKRPowerCircuitGroup::SumUpCircuits()
{
	mConsumption = mMaximumConsumption = mBoostFactor = 0.f;
	mBaseProduction = mDynamicProductionCapacity = mBoostProductionCapacity = mProductionCapacity = 0.f;
	mBatteries.Reset();
	mHasBatteries = mIsDynamicProductionDrawn = false;
	mBatteryStore = mBatteryCapacity = 0.f;
	mIsFuseTriggered = true;
	mIsAnyFuseTriggered = false;
	float RegenerativeProduction = 0.f;

	for( const UKRPowerCircuit* Circuit : mCircuits )
	{
		PrefetchPowerInfos( Circuit->mPowerInfos );
		for( const UKRPowerInfoComponent* Info : Circuit->mPowerInfos )
		{
			if( !IsValid( Info ) )
			{
				continue;
			}
			mConsumption += Info->GetTargetConsumption();
			mMaximumConsumption += Info->GetMaximumTargetConsumption();
			mBoostFactor += Info->GetProductionBoostFactor();
			( Info->IsProductionRegenerative() ? RegenerativeProduction : mBaseProduction ) += Info->GetBaseProduction();
			( Info->IsFullBlast() ? mBaseProduction : mDynamicProductionCapacity ) += Info->GetDynamicProductionCapacity();
			if( UKRBatteryInfo* const Battery = Info->GetBatteryInfo() )
			{
				mBatteries.Add( Battery );
			}
		}
		mIsFuseTriggered &= Circuit->mIsFuseTriggered;
		mIsAnyFuseTriggered |= Circuit->mIsFuseTriggered;
	}

	for( const UKRBatteryInfo* Battery : mBatteries )
	{
		if( Battery->mIsActive )
		{
			mHasBatteries = true;
			mIsDynamicProductionDrawn |= Battery->mDrawsDynamicProduction;
			mBatteryStore += Battery->mPowerStore;
			mBatteryCapacity += Battery->mPowerStoreCapacity;
		}
	}

	// Engines that brake cannot feed a grid that has no other supply. They would only blow its fuse.
	if( mBaseProduction > 0.f || mDynamicProductionCapacity > 0.f || mBatteryStore > 0.f )
	{
		mBaseProduction += RegenerativeProduction;
	}
}

void UKRPowerCircuitGroup::ApplyNoPowerCheat()
{
	if( mIsAnyFuseTriggered )
	{
		ResetFuses( nullptr );
		mIsFuseTriggered = mIsAnyFuseTriggered = false;
	}
	mBaseProduction = FMath::Max( mConsumption, mBaseProduction );
}

bool UKRPowerCircuitGroup::TryTurnOffPrioritySwitch()
{
	int32 HighestPriority = 0;
	for( const TWeakObjectPtr<AKRBuildablePriorityPowerSwitch>& Switch : mPrioritySwitches )
	{
		check( Switch.IsValid() );
		if( Switch->IsSwitchOn() )
		{
			HighestPriority = FMath::Max( HighestPriority, Switch->GetPriority() );
		}
	}
	if( HighestPriority == 0 )
	{
		return false;
	}

	for( const TWeakObjectPtr<AKRBuildablePriorityPowerSwitch>& Switch : mPrioritySwitches )
	{
		if( Switch.IsValid() && Switch->GetPriority() == HighestPriority )
		{
			Switch->SetSwitchOn( false );
		}
	}
	OnPrioritySwitchesTurnedOff( HighestPriority );
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// The tick

void UKRPowerCircuitGroup::TickCircuitGroup( float deltaTime )
{
	if( deltaTime <= 0.f )
	{
		return;
	}
	for( UKRPowerCircuit* Circuit : mCircuits )
	{
		Circuit->TickCircuit( deltaTime );
	}
	TickPowerCircuitGroup( deltaTime );
}

void UKRPowerCircuitGroup::TickPowerCircuitGroup( float deltaTime )
{
	check( mCircuits.Num() > 0 );

	FProduction Production = CalculateProduction();
	const float Balance = Production.Total - mConsumption;
	const float BatteryInput = TickBatteries( deltaTime, Balance, mIsAnyFuseTriggered );

	// Batteries that take up the whole balance leave exactly the consumption. Subtracting would round a small load on a large grid into an overload.
	float Supplied = BatteryInput == Balance ? mConsumption : Production.Total - BatteryInput;
	if( !mIsFuseTriggered && ShouldTriggerFuse( Production.Total, Supplied ) )
	{
		TriggerFuses();
	}
	if( mIsFuseTriggered )
	{
		// What the batteries gave in the frame in which the fuse blows has been delivered.
		Production = FProduction();
		Supplied = BatteryInput;
	}

	const bool HasPower = FMath::Abs( Supplied ) > UE_SMALL_NUMBER;
	if( !HasPower )
	{
		mConsumption = 0.f;
	}
	PublishResults( Production, HasPower );
	mLastSuppliedPower = Supplied;
}

UKRPowerCircuitGroup::FProduction UKRPowerCircuitGroup::CalculateProduction() const
{
	FProduction Production;
	Production.Boost = mBaseProduction * mBoostFactor;
	Production.Total = mBaseProduction + Production.Boost;

	// Dynamic producers only cover a deficit, unless a battery draws all that they can give.
	const float Deficit = mConsumption - Production.Total;
	const float Capacity = mDynamicProductionCapacity * ( 1.f + mBoostFactor );
	const float Used = mIsDynamicProductionDrawn ? Capacity : FMath::Min( Deficit, Capacity );
	if( Used > 0.f )
	{
		const float Unboosted = Used / ( 1.f + mBoostFactor );
		Production.DemandFactor = Unboosted / mDynamicProductionCapacity;
		Production.Boost += Used - Unboosted;
		// A covered deficit must leave a balance of exactly 0, or the rounding error would flow into or out of the batteries.
		Production.Total = Used == Deficit ? mConsumption : Production.Total + Used;
	}
	return Production;
}

bool UKRPowerCircuitGroup::ShouldTriggerFuse( float produced, float supplied ) const
{
	// A grid that has no supply and had none before is not overloaded. It is just without power.
	const bool IsOverloaded = mConsumption > PowerOverloadTolerance * supplied && ( supplied < mLastSuppliedPower || produced > 0.f );
	return mIsAnyFuseTriggered || IsOverloaded;
}

void UKRPowerCircuitGroup::PublishResults( const FProduction& production, bool hasPower )
{
	const float FullBlastDemandFactor = mIsFuseTriggered ? 0.f : 1.f;
	const float BoostPerFactor = mBoostFactor > 0.f ? production.Boost / mBoostFactor : 0.f;
	for( UKRPowerCircuit* Circuit : mCircuits )
	{
		PrefetchPowerInfos( Circuit->mPowerInfos );
		for( UKRPowerInfoComponent* Info : Circuit->mPowerInfos )
		{
			if( !IsValid( Info ) )
			{
				continue;
			}
			const float Wanted = Info->GetTargetConsumption();
			const float Received = hasPower ? Wanted : 0.f;
			Info->UpdateSimulationData( Info->IsFullBlast() ? FullBlastDemandFactor : production.DemandFactor, Received, mIsFuseTriggered,
				Received > SufficientPowerFraction * Wanted, Info->GetProductionBoostFactor() * BoostPerFactor );
		}

		Circuit->SetHasPower( hasPower );
		Circuit->mPowerConsumed = mConsumption;
		Circuit->mPowerProduced = production.Total;
		Circuit->mBoostProduced = production.Boost;
		Circuit->mIsFuseTriggered = mIsFuseTriggered;
		Circuit->UpdateStatsGeneral();
		Circuit->UpdateStatsGraph();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Fuses and events

void UKRPowerCircuitGroup::TriggerFuses()
{
	mIsFuseTriggered = mIsAnyFuseTriggered = true;
	for( UKRPowerCircuit* Circuit : mCircuits )
	{
		Circuit->TriggerFuse();
	}
	OnFuseSet();
}

void UKRPowerCircuitGroup::ResetFuses( AKRPlayerController* instigator )
{
	for( UKRPowerCircuit* Circuit : mCircuits )
	{
		Circuit->mIsFuseTriggered = false;
	}
	OnFuseReset( instigator );
}

AKRCircuitSubsystem* UKRPowerCircuitGroup::GetCircuitSubsystem() const { return Cast<AKRCircuitSubsystem>( GetOuter() ); }

void UKRPowerCircuitGroup::OnFuseSet() const
{
	if( AKRCircuitSubsystem* const Subsystem = GetCircuitSubsystem() )
	{
		Subsystem->PowerCircuit_OnFuseSet( mCircuits );
	}
}

void UKRPowerCircuitGroup::OnFuseReset( AKRPlayerController* instigator ) const
{
	if( AKRCircuitSubsystem* const Subsystem = GetCircuitSubsystem() )
	{
		Subsystem->PowerCircuit_OnFuseReset( mCircuits, instigator );
	}
}

void UKRPowerCircuitGroup::OnPrioritySwitchesTurnedOff( int32 priority ) const
{
	if( AKRCircuitSubsystem* const Subsystem = GetCircuitSubsystem() )
	{
		Subsystem->PowerCircuit_OnPrioritySwitchesTurnedOff( priority );
	}
}

void UKRPowerCircuitGroup::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos, float indent )
{
	TArray<FString> CircuitIDs;
	for( const UKRPowerCircuit* Circuit : mCircuits )
	{
		CircuitIDs.Add( FString::FromInt( Circuit->GetCircuitID() ) );
	}
	TArray<FString> SwitchNames;
	for( const TWeakObjectPtr<AKRBuildablePriorityPowerSwitch>& WeakSwitch : mPrioritySwitches )
	{
		if( const AKRBuildablePriorityPowerSwitch* const Switch = WeakSwitch.Get() )
		{
			const FString Name = IKRBuildingTagInterface::Execute_HasBuildingTag( Switch ) ? IKRBuildingTagInterface::Execute_GetBuildingTag( Switch )
																						   : Switch->GetName();
			SwitchNames.Add( FString::Printf( TEXT( "'%s'" ), *Name ) );
		}
	}
	canvas->DisplayDebugManager.DrawString( FString::Printf( TEXT( "Circuits: %s" ), *FString::Join( CircuitIDs, TEXT( ", " ) ) ), indent );
	canvas->DisplayDebugManager.DrawString( FString::Printf( TEXT( "Switches: %s" ), *FString::Join( SwitchNames, TEXT( ", " ) ) ), indent );
}
