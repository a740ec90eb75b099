/*
 * Pulls items out of the building's connections and lets them vanish, while counting them. On the
 * server, BeginPlay gathers the ports, Factory_CollectInput_Implementation takes at most one item
 * from each port per call, and Factory_Tick turns the count of the past period into a rate.
 * Clients keep an empty port list and receive the two readouts through the conditional replicator,
 * which is why each change marks its property dirty by name.
 */
#include "Buildables/KRBuildableCheatItemSink.h"

#include "Conveyors/KRFactoryConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableCheatItemSink )

/** The names of the properties that replicate only to the players who interact. */
namespace ItemSinkReadout
{
	static const FName TotalItemsSunk( TEXT( "mTotalItemsSunk" ) );
	static const FName CurrentItemRate( TEXT( "mCurrentItemRate" ) );
}

void AKRBuildableCheatItemSink::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), ItemSinkReadout::TotalItemsSunk );
	outProps.Emplace( StaticClass(), ItemSinkReadout::CurrentItemRate );
}

void AKRBuildableCheatItemSink::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		for( UKRFactoryConnectionComponent* const Port : GetConnectionComponents() )
		{
			mInputConnections.Add( Port );
		}
	}
}

void AKRBuildableCheatItemSink::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	if( !HasAuthority() )
	{
		return;
	}
	mCurrentPeriodTime += dt;
	// The second test keeps a period of zero from leading to a division by zero on a step of no
	// time.
	if( mCurrentPeriodTime >= mItemRatePeriod && mCurrentPeriodTime > 0.f )
	{
		// Divides by the time that really passed, not by mItemRatePeriod: 21 items in 10.5 seconds
		// give 2 per second.
		mCurrentItemRate = mItemsRemoved / mCurrentPeriodTime;
		mItemsRemoved = 0;
		mCurrentPeriodTime = 0.f;
		mPropertyReplicator.MarkPropertyDirty( ItemSinkReadout::CurrentItemRate );
	}
}

void AKRBuildableCheatItemSink::Factory_CollectInput_Implementation()
{
	Super::Factory_CollectInput_Implementation();
	for( UKRFactoryConnectionComponent* const Input : mInputConnections )
	{
		FInventoryItem Item;
		float OffsetBeyond = 0.f;
		if( Input->Factory_GrabOutput( Item, OffsetBeyond ) )
		{
			++mTotalItemsSunk;
			++mItemsRemoved;
			mPropertyReplicator.MarkPropertyDirty( ItemSinkReadout::TotalItemsSunk );
		}
	}
}
