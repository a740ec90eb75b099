/*
 * Lets the batteries of a circuit group cover a power deficit or take in a surplus. TickBatteries
 * picks the direction from the sign of the balance, and the flow methods then move the energy and
 * sum up the group's store again. The depletion start and the warning timer last between ticks in
 * the circuits: they are read from the first one and written back to all.
 */
#include "Power/KRPowerCircuitGroup.h"

#include "Power/KRBatteryInfo.h"
#include "Power/KRCircuitSubsystem.h"
#include "Power/KRPowerCircuit.h"

static bool CanBatteryCharge( const UKRBatteryInfo& battery ) { return battery.mIsActive && battery.mPowerStoreCapacity > battery.mPowerStore; }

/** Returns the balance that the batteries have taken up in full, in place of the sum of their shares, which carries rounding errors. */
static float SnapBatteryPowerToBalance( float sumOfShares, float balance )
{
	// Both values have the same sign, so the ratio is near 1: a sum of 99.9 for a balance of 100
	// gives 0.999, within the tolerance. The balance must not be 0.
	const float powerDiff = sumOfShares / balance;
	ensure( FMath::IsNearlyZero( 1.0f - powerDiff, 0.01f ) );
	return balance;
}

float UKRPowerCircuitGroup::TickBatteries( float deltaTime, float balance, bool isAnyFuseTriggered )
{
	check( mCircuits.Num() > 0 );
	for( UKRBatteryInfo* Battery : mBatteries )
	{
		Battery->mPowerInput = 0.f;
	}
	float DepletionStart = mCircuits[ 0 ]->mPowerStoreAtBatteryDepletionStart;
	float TimeSinceLastWarning = mCircuits[ 0 ]->mTimeSinceLastWarning + deltaTime;

	FBatteryFlow Flow;
	const float Hours = deltaTime / SecondsPerHour;
	if( !isAnyFuseTriggered && balance < 0.f && mBatteryStore > 0.f )
	{
		// 0 means that no depletion is under way, so the store before this discharge becomes the
		// reference. A surplus sets it back to 0.
		if( DepletionStart == 0.f )
		{
			DepletionStart = mBatteryStore;
		}
		Flow = DischargeBatteries( -balance, Hours );
		CheckCriticalBatteryDepletion( DepletionStart, TimeSinceLastWarning );
	}
	else if( !isAnyFuseTriggered && balance > 0.f )
	{
		DepletionStart = 0.f;
		Flow = ChargeBatteries( balance, Hours );
	}

	for( UKRPowerCircuit* Circuit : mCircuits )
	{
		Circuit->mHasBatteries = mHasBatteries;
		Circuit->mBatterySumPowerStore = mBatteryStore;
		Circuit->mBatterySumPowerStoreCapacity = mBatteryCapacity;
		Circuit->mBatterySumPowerInput = Flow.Power;
		Circuit->mPowerStoreAtBatteryDepletionStart = DepletionStart;
		Circuit->mTimeSinceLastWarning = TimeSinceLastWarning;
		// Only the time for the current direction is written; the other one keeps its last value.
		if( Flow.Power != 0.f )
		{
			( Flow.Power > 0.f ? Circuit->mTimeToBatteriesFull : Circuit->mTimeToBatteriesEmpty ) = Flow.TimeLeft;
		}
	}
	return Flow.Power;
}

UKRPowerCircuitGroup::FBatteryFlow UKRPowerCircuitGroup::DischargeBatteries( float deficit, float hours )
{
	// Every battery gives the same fraction of its store, so that all run empty together.
	const float Needed = deficit * hours;
	const bool IsCovered = mBatteryStore >= Needed;
	// A store of 50 and a need of 10 give 0.2, so batteries holding 30 and 20 lose 6 and 4.
	const float Fraction = IsCovered ? Needed / mBatteryStore : 1.f;

	FBatteryFlow Flow;
	mBatteryStore = 0.f;
	for( UKRBatteryInfo* Battery : mBatteries )
	{
		if( !Battery->mIsActive )
		{
			continue;
		}
		const float Taken = Fraction * Battery->mPowerStore;
		const float Output = Taken / hours;
		Battery->AddEnergy( -Taken );
		Battery->mPowerInput = -Output;
		mBatteryStore += Battery->mPowerStore;
		// The first battery that gives power is enough for the time, as equal fractions make it
		// the same for each.
		if( Flow.Power == 0.f && Output > 0.f )
		{
			Flow.TimeLeft = Battery->mPowerStore / Output * SecondsPerHour;
		}
		Flow.Power -= Output;
	}
	if( IsCovered )
	{
		Flow.Power = SnapBatteryPowerToBalance( Flow.Power, -deficit );
	}
	return Flow;
}

UKRPowerCircuitGroup::FBatteryFlow UKRPowerCircuitGroup::ChargeBatteries( float surplus, float hours )
{
	// Every battery charges at the same rate, which the first one that is not full limits.
	int32 NumCharging = 0;
	float RateLimit = 0.f;
	for( const UKRBatteryInfo* Battery : mBatteries )
	{
		if( CanBatteryCharge( *Battery ) && NumCharging++ == 0 )
		{
			RateLimit = Battery->mPowerInputCapacity;
		}
	}
	FBatteryFlow Flow;
	// Returning before the store is set to 0 keeps the group's sum.
	if( NumCharging == 0 || RateLimit <= 0.f )
	{
		return Flow;
	}

	const float Share = surplus / NumCharging;
	// A surplus of 100 for 4 batteries is a share of 25; with a limit of 20 they take 80 in all.
	const float Rate = FMath::Min( Share, RateLimit );
	mBatteryStore = 0.f;
	for( UKRBatteryInfo* Battery : mBatteries )
	{
		if( CanBatteryCharge( *Battery ) )
		{
			Battery->mPowerInput = Rate;
			Battery->AddEnergy( Rate * hours );
			Flow.Power += Rate;
			Flow.TimeLeft = FMath::Max( Flow.TimeLeft, ( Battery->mPowerStoreCapacity - Battery->mPowerStore ) / Rate * SecondsPerHour );
		}
		if( Battery->mIsActive )
		{
			mBatteryStore += Battery->mPowerStore;
		}
	}
	if( RateLimit >= Share )
	{
		Flow.Power = SnapBatteryPowerToBalance( Flow.Power, surplus );
	}
	return Flow;
}

void UKRPowerCircuitGroup::CheckCriticalBatteryDepletion( float& depletionStart, float& timeSinceLastWarning ) const
{
	AKRCircuitSubsystem* const Subsystem = GetCircuitSubsystem();
	// A start of 80, a store of 50 and a capacity of 100 give 0.3. Up to the threshold the start
	// stays, so that small drops add up over the ticks.
	const float Depletion = ( depletionStart - mBatteryStore ) / mBatteryCapacity;
	if( !Subsystem || Depletion <= Subsystem->mCriticalBatteryDepletionPercent )
	{
		return;
	}
	if( timeSinceLastWarning / 60.f > Subsystem->mMinimumBatteryWarningInterval )
	{
		Subsystem->PowerCircuit_OnCriticalBatteryDepletion( Depletion );
		timeSinceLastWarning = 0.f;
	}
	// The next report needs another drop of the same size, even if this one was held back.
	depletionStart = mBatteryStore;
}
