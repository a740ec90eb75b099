/*
 * Works out how much power a building draws and holds its clock speed and production boost. Both
 * settings exist twice: a pending value, clamped and set on the game thread, and a current value,
 * which the production code takes over from it at a start or a completed cycle. Consumption
 * follows the current values, so it has to be recalculated after they change. The setters also
 * mark the matching readout dirty, tell listeners and keep the two overclocking flags in step.
 */
#include "Buildables/KRBuildableFactory.h"

#include "Buildables/KRFactoryReadouts.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "KRGameThread.h"
#include "KRTelemetryEvent.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"

/** A smaller change of the production boost is not worth replicating. */
static constexpr float MinReplicatedBoostChange = 0.0001f;

void AKRBuildableFactory::InitializePower()
{
	if( !mPowerInfo )
	{
		return;
	}
	for( UKRPowerConnectionComponent* const Connection : TInlineComponentArray<UKRPowerConnectionComponent*>( this ) )
	{
		Connection->SetPowerInfo( mPowerInfo );
	}
	RecalculateProducingPowerConsumption();
	// The recalculation above set both the target and the maximum to the producing draw. An idle
	// building lowers only the target, so the maximum still tells what it would need when running.
	if( !IsProducing() )
	{
		mPowerInfo->SetTargetConsumption( GetIdlePowerConsumption() );
	}
}

bool AKRBuildableFactory::Factory_HasPower() const
{
	if( mPowerInfo && mPowerInfo->HasPower() && !mPowerInfo->IsFuseTriggered() )
	{
		return true;
	}
	const AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>();
	// Reached when there is no power info, no power, or a triggered fuse. A building without power
	// info can therefore only be powered through this cheat.
	return GameState && GameState->GetCheatNoPower();
}

float AKRBuildableFactory::GetProducingPowerConsumption() const
{
	// The boost is applied first and the clock speed to its result. A base of 4, a boost of 2 with
	// exponent 2 and a potential of 0.5 with exponent 1 give 4 * 4 * 0.5 = 8. The idle draw is the
	// lower limit, so a very slow building does not draw less than an idle one.
	const float Boosted = CalcProductionBoostPowerConsumption(
		GetProducingPowerConsumptionBase(), mCurrentProductionBoost, mProductionBoostPowerConsumptionExponent );
	return FMath::Max( GetIdlePowerConsumption(), CalcOverclockPowerConsumption( Boosted, mCurrentPotential, mPowerConsumptionExponent ) );
}

float AKRBuildableFactory::CalcProducingPowerConsumptionForPotential( float potential ) const
{
	// Answers for a potential that need not be set. It leaves out the production boost and the
	// idle minimum, so it can differ from GetProducingPowerConsumption at the same potential.
	return CalcOverclockPowerConsumption( GetProducingPowerConsumptionBase(), RoundPotential( potential ), mPowerConsumptionExponent );
}

float AKRBuildableFactory::CalcOverclockPowerConsumption( float powerConsumption, float potential, float exponent )
{
	return powerConsumption * FMath::Pow( potential, exponent );
}

float AKRBuildableFactory::CalcProductionBoostPowerConsumption( float powerConsumption, float boost, float exponent )
{
	return powerConsumption * FMath::Pow( boost, exponent );
}

void AKRBuildableFactory::RecalculateProducingPowerConsumption()
{
	if( mPowerInfo )
	{
		const float Consumption = GetProducingPowerConsumption();
		mPowerInfo->SetTargetConsumption( Consumption );
		mPowerInfo->SetMaximumTargetConsumption( Consumption );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Potential

float AKRBuildableFactory::GetCurrentMaxPotential() const
{
	return GetCurrentMaxPotentialForType( EPowerShardType::PST_Overclock, mMinPotential, mMaxPotential, 1.f );
}

void AKRBuildableFactory::SetPendingPotential( float newPendingPotential )
{
	check( IsInGameThread() );
	if( mIsDismantled )
	{
		return;
	}
	const float OldPotential = mPendingPotential;
	// The minimum is applied last and wins if the limits ever cross. With limits of 0.01 and 2.5,
	// a request of 3 becomes 2.5. Only the pending value changes; a running cycle keeps its speed
	// until AdoptPendingPotential.
	mPendingPotential = FMath::Max( FMath::Min( newPendingPotential, GetCurrentMaxPotential() ), GetCurrentMinPotential() );
	if( mPendingPotential != OldPotential )
	{
		mPropertyReplicator.MarkPropertyDirty( FactoryReadout::PendingPotential );
	}
	// Runs even if the value did not change, so a listener that showed the refused request hears
	// the accepted number.
	OnRep_PendingPotential();
	SubmitClockSpeedTelemetry();
}

void AKRBuildableFactory::SubmitClockSpeedTelemetry() const
{
	SubmitTelemetryEvent( GetWorld(), TEXT( "clock_speed" ),
		[ & ]( UDJSONObject& event )
		{
			event.AddNumberField( TEXT( "clock_pct" ), mPendingPotential );
			event.AddStringField( TEXT( "structure_id" ), GetClass()->GetName() );
			AddPlayDurationField( event, GetWorld() );
		} );
}

void AKRBuildableFactory::SetCurrentPotential( float newCurrentPotential )
{
	const float OldPotential = mCurrentPotential;
	mCurrentPotential = newCurrentPotential;
	// No clamping happens here; AdoptPendingPotential passes a value that SetPendingPotential has
	// already limited. The flag is updated before listeners are told, so they find both in
	// agreement.
	SetIsOverclocked( mCurrentPotential > 1.f );
	if( mCurrentPotential != OldPotential )
	{
		mPropertyReplicator.MarkPropertyDirty( FactoryReadout::CurrentPotential );
	}
	KRGameThread::RunOrPost( this, &AKRBuildableFactory::OnRep_CurrentPotential );
}

void AKRBuildableFactory::SetIsOverclocked( bool isOverclocked )
{
	if( mIsOverclocked != isOverclocked )
	{
		mIsOverclocked = isOverclocked;
		MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildableFactory, mIsOverclocked, this );
		// Posted, because this setter can be reached from the factory tick.
		KRGameThread::Post( this, &AActor::FlushNetDormancy );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Production boost

float AKRBuildableFactory::GetCurrentMaxProductionBoost() const
{
	return GetCurrentMaxPotentialForType( EPowerShardType::PST_ProductionBoost, mBaseProductionBoost, mBaseProductionBoost, mProductionShardBoostMultiplier );
}

void AKRBuildableFactory::SetPendingProductionBoost( float newPendingProductionBoost )
{
	check( IsInGameThread() );
	if( mIsDismantled )
	{
		return;
	}
	const float OldBoost = mPendingProductionBoost;
	mPendingProductionBoost = FMath::Max( FMath::Min( newPendingProductionBoost, GetCurrentMaxProductionBoost() ), mBaseProductionBoost );
	// The new value is stored in any case, and only its replication depends on the size of the
	// step. From 1 to 1.00005 nothing is marked, while 1 to 1.5 is sent.
	if( FMath::Abs( mPendingProductionBoost - OldBoost ) >= MinReplicatedBoostChange )
	{
		mPropertyReplicator.MarkPropertyDirty( FactoryReadout::PendingProductionBoost );
	}
	OnRep_PendingProductionBoost();
}

void AKRBuildableFactory::SetCurrentProductionBoost( float newProductionBoost )
{
	const float OldBoost = mCurrentProductionBoost;
	mCurrentProductionBoost = newProductionBoost;
	// Compared with the base boost and not with 1, since a building's base may be another value.
	SetIsAlienOverclocked( mCurrentProductionBoost > mBaseProductionBoost );
	if( FMath::Abs( mCurrentProductionBoost - OldBoost ) >= MinReplicatedBoostChange )
	{
		mPropertyReplicator.MarkPropertyDirty( FactoryReadout::CurrentProductionBoost );
	}
	KRGameThread::RunOrPost( this, &AKRBuildableFactory::OnRep_CurrentProductionBoost );
}

void AKRBuildableFactory::SetIsAlienOverclocked( bool isAlienOverclocked )
{
	if( mIsAlienOverclocked == isAlienOverclocked )
	{
		return;
	}
	mIsAlienOverclocked = isAlienOverclocked;
	MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildableFactory, mIsAlienOverclocked, this );
	// The effects spawn and remove components, which belongs on the game thread. Called there, the
	// update can run at once; from the factory tick it is posted.
	KRGameThread::RunOrPost( this,
		[]( AKRBuildableFactory& self )
		{
			self.OnRep_IsAlienOverclocked();
			self.FlushNetDormancy();
		} );
}
