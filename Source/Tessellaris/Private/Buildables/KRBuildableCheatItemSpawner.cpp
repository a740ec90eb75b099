/*
 * Hands out an endless supply of one chosen item type to whatever grabs from its ports, optionally
 * slowed by a rate limit. BeginPlay makes the ports forward peeks and grabs to the building, so
 * the two output methods answer for all of them. Factory_Tick advances the timer that the rate
 * limit reads and computes the measured rate. Changing the item or the limit restarts the
 * displayed statistics.
 */
#include "Buildables/KRBuildableCheatItemSpawner.h"

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableCheatItemSpawner )

/** The names of the properties that replicate only to the players who interact. */
namespace ItemSpawnerReadout
{
	static const FName TotalItemsSpawned( TEXT( "mTotalItemsSpawned" ) );
	static const FName CurrentItemRate( TEXT( "mCurrentItemRate" ) );
}

void AKRBuildableCheatItemSpawner::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableCheatItemSpawner, mItemDescriptor );
	DOREPLIFETIME( AKRBuildableCheatItemSpawner, mItemRateLimit );
}

void AKRBuildableCheatItemSpawner::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), ItemSpawnerReadout::TotalItemsSpawned );
	outProps.Emplace( StaticClass(), ItemSpawnerReadout::CurrentItemRate );
}

void AKRBuildableCheatItemSpawner::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		for( UKRFactoryConnectionComponent* const Port : GetConnectionComponents() )
		{
			// Without forwarding, a neighbour's request would not reach the peek and grab methods
			// below.
			Port->SetForwardPeekAndGrabToBuildable( true );
		}
	}
}

void AKRBuildableCheatItemSpawner::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	if( !HasAuthority() )
	{
		return;
	}
	// Factory_GrabOutput_Implementation compares this timer with the rate limit and sets it back
	// to zero after each item.
	mTimeSinceLastItemSpawn += dt;
	mCurrentPeriodTime += dt;
	if( mCurrentPeriodTime >= mItemRatePeriod && mCurrentPeriodTime > 0.f )
	{
		mCurrentItemRate = mItemsSpawned / mCurrentPeriodTime;
		mItemsSpawned = 0;
		mCurrentPeriodTime = 0.f;
		mPropertyReplicator.MarkPropertyDirty( ItemSpawnerReadout::CurrentItemRate );
	}
}

bool AKRBuildableCheatItemSpawner::Offers( TSubclassOf<UKRItemDescriptor> type ) const
{
	// With no item chosen nothing is offered. A null type means that the caller accepts anything,
	// otherwise the type must be exactly the chosen one.
	return mItemDescriptor.Get() && ( !type.Get() || type == mItemDescriptor );
}

bool AKRBuildableCheatItemSpawner::Factory_PeekOutput_Implementation(
	const UKRFactoryConnectionComponent* connection, TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const
{
	// Peeking does not look at the rate limit, so an item seen here can still be refused by a grab
	// in the same moment.
	if( !Offers( type ) )
	{
		return false;
	}
	out_items.Emplace( mItemDescriptor );
	return true;
}

bool AKRBuildableCheatItemSpawner::Factory_GrabOutput_Implementation(
	UKRFactoryConnectionComponent* connection, FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type )
{
	// The limit counts items per minute: 120 gives 60 / 120 = 0.5 seconds between two items. Zero
	// or less means no limit, and the first test also keeps the division from seeing zero. The
	// timer belongs to the building, so all ports share one limit.
	const bool IsTooSoon = mItemRateLimit > 0.f && 60.f / mItemRateLimit > mTimeSinceLastItemSpawn;
	if( IsTooSoon || !Offers( type ) )
	{
		return false;
	}
	out_item = FInventoryItem( mItemDescriptor );
	++mTotalItemsSpawned;
	++mItemsSpawned;
	mTimeSinceLastItemSpawn = 0.f;
	mPropertyReplicator.MarkPropertyDirty( ItemSpawnerReadout::TotalItemsSpawned );
	return true;
}

void AKRBuildableCheatItemSpawner::SetItemDescriptor( TSubclassOf<UKRItemDescriptor> itemDescriptor )
{
	if( itemDescriptor.Get() != mItemDescriptor.Get() )
	{
		mItemDescriptor = itemDescriptor;
		ResetStatistics();
	}
}

void AKRBuildableCheatItemSpawner::SetItemRateLimit( float newItemRateLimit )
{
	// The tolerance keeps a value that differs by mere rounding from wiping the statistics.
	if( FMath::Abs( newItemRateLimit - mItemRateLimit ) > UE_SMALL_NUMBER )
	{
		mItemRateLimit = newItemRateLimit;
		ResetStatistics();
	}
}

void AKRBuildableCheatItemSpawner::ResetStatistics()
{
	mTotalItemsSpawned = 0;
	mCurrentItemRate = 0.f;
	mPropertyReplicator.MarkPropertyDirty( ItemSpawnerReadout::TotalItemsSpawned );
	mPropertyReplicator.MarkPropertyDirty( ItemSpawnerReadout::CurrentItemRate );
	// Sends the cleared readouts soon, instead of at the next regular update.
	ForceNetUpdate();
}
