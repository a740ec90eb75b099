/*
 * Runs the client's half of the chain updates: it asks the server for segments and items, and
 * keeps a local clock close to the server's. Tick sends the waiting chains in batches, one request
 * of each kind at a time, and segments that arrive lead to a request for items. Each replicated
 * server time sets a debt, the distance by which the local clock is behind, and
 * AdvanceClientFactoryTickTime pays it off in small steps. The clock stands at 0 until
 * StartClientClock sets it.
 */
#include "Conveyors/KRConveyorChainSubsystem.h"

#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRConveyorChainRemoteCallObject.h"
#include "Engine/NetConnection.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "KRGameState.h"
#include "KRLogCategories.h"

/** Moves the chains for the next request from the waiting ones to the pending ones. Returns all that are pending then. */
static UKRConveyorChainRemoteCallObject::FChainList TakeChainBatch( TSet<AKRConveyorChainActor*>& waiting, TSet<AKRConveyorChainActor*>& pending )
{
	TSet<AKRConveyorChainActor*> Rest;
	int32 NumTaken = 0;
	// The limit counts only the chains taken now; those still pending from an earlier request go
	// out again with them.
	for( AKRConveyorChainActor* const Chain : waiting )
	{
		( NumTaken++ < AKRConveyorChainSubsystem::MaxChainsPerRequest ? pending : Rest ).Add( Chain );
	}
	waiting = MoveTemp( Rest );

	UKRConveyorChainRemoteCallObject::FChainList Batch;
	Batch.Reserve( pending.Num() );
	for( AKRConveyorChainActor* const Chain : pending )
	{
		Batch.Add( Chain );
	}
	return Batch;
}

// ---------------------------------------------------------------------------------------------------------------------
// Requests

void AKRConveyorChainSubsystem::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	UKRConveyorChainRemoteCallObject* const RemoteCalls = HasAuthority()
		? nullptr
		: UKRRemoteCallObject::GetOfFirstPlayer<UKRConveyorChainRemoteCallObject>( GetWorld() );
	if( !RemoteCalls )
	{
		return;
	}

	if( !mChainsNeedingItemUpdate.IsEmpty() && !RemoteCalls->HasPendingItemRequest() )
	{
		RemoteCalls->RequestItems( TakeChainBatch( mChainsNeedingItemUpdate, mPendingItemUpdateRequest ) );
	}
	if( !mChainsNeedingSegmentUpdate.IsEmpty() && !RemoteCalls->HasPendingSegmentRequest() )
	{
		RemoteCalls->RequestSegments( TakeChainBatch( mChainsNeedingSegmentUpdate, mPendingSegmentUpdateRequest ) );
	}
}

void AKRConveyorChainSubsystem::NotifyChainReceiveSegmentUpdate( AKRConveyorChainActor* chain )
{
	mPendingSegmentUpdateRequest.Remove( chain );
	NotifyChainNeedsItemUpdate( chain );
}

// ---------------------------------------------------------------------------------------------------------------------
// The clock

void AKRConveyorChainSubsystem::OnRep_ServerFactoryTickTime( float oldValue )
{
	// The first value is the age of the server's world, not the length of a tick.
	if( oldValue != 0.f )
	{
		constexpr int32 MaxDeltas = 255;
		mServerFactoryTickDeltas.Insert( mServerFactoryTickTime - oldValue, 0 );
		mServerFactoryTickDeltas.SetNum( FMath::Min( mServerFactoryTickDeltas.Num(), MaxDeltas ) );

		float Sum = 0.f;
		for( const float Delta : mServerFactoryTickDeltas )
		{
			Sum += Delta;
		}
		mAverageServerTickDeltaTime = Sum / mServerFactoryTickDeltas.Num();
	}

	const APlayerController* const Controller = GetWorld()->GetFirstPlayerController();
	const UNetConnection* const Connection = Controller ? Controller->GetNetConnection() : nullptr;
	const double Lag = Connection ? Connection->AvgLag : 0.0;
	// Positive means that the client is behind. With the server at 100, a lag of 0.05 and the
	// client at 99.95, the debt is 0.1. The lag allows for the time the value spent on its way.
	mClientTickDebt = static_cast<float>( Lag + mServerFactoryTickTime - mClientFactoryTickTime );

	// Without this jump, all belts would run three times as fast after a long silence, for half as long as it has lasted.
	constexpr float MaxDebtToCatchUp = 5.f;
	if( mClientFactoryTickTime > 0.0 && mClientTickDebt > MaxDebtToCatchUp )
	{
		mClientFactoryTickTime += mClientTickDebt;
		mClientTickDebt = 0.f;
		for( AKRConveyorChainActor* const Chain : GetConveyorChains() )
		{
			NotifyChainNeedsItemUpdate( Chain );
		}
	}
}

void AKRConveyorChainSubsystem::StartClientClock( float serverTime )
{
	if( mClientFactoryTickTime <= 0.0 )
	{
		UE_LOG( LogConveyorChain, Log, TEXT( "Setting ClientTime: %f" ), serverTime );
		mClientFactoryTickTime = serverTime;
		mClientTickDebt = 0.f; // It was measured against a clock that stood at 0.
	}
}

// Returns the extra time for this step and takes it off the debt. When behind, the client adds up
// to twice deltaTime: a debt of 4 with a deltaTime of 0.02 gives 0.04 and leaves 3.96. When ahead,
// it gives back exactly deltaTime, so the clock stands still for the step. Debts below
// IgnoredClientDebt are left alone, or the clock would keep swinging around its target.
float AKRConveyorChainSubsystem::GetAndConsumeClientTimeDebt( float deltaTime )
{
	if( FMath::Abs( mClientTickDebt ) < IgnoredClientDebt )
	{
		return 0.f;
	}
	const float Used = mClientTickDebt > 0.f ? FMath::Min( 2.f * deltaTime, mClientTickDebt ) : -deltaTime;
	mClientTickDebt -= Used;
	return Used;
}

bool AKRConveyorChainSubsystem::IsUnusuallyLargeTickDelta() const
{
	constexpr double MaxSecondsAhead = 0.5;
	return mClientFactoryTickTime > mServerFactoryTickTime + MaxSecondsAhead;
}

TOptional<float> AKRConveyorChainSubsystem::AdvanceClientFactoryTickTime( float deltaTime )
{
	if( mClientFactoryTickTime == 0.0 || IsUnusuallyLargeTickDelta() )
	{
		return {};
	}
	const float Debt = GetAndConsumeClientTimeDebt( deltaTime );
	if( Debt < -GetAverageServerTickDeltaTime() )
	{
		return {};
	}
	mClientSubStepLength = deltaTime;
	mClientFactoryTickTime += deltaTime + Debt;
	return deltaTime + Debt;
}
