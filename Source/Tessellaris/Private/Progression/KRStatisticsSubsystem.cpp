/*
 * Keeps running counts of what players craft, pick up, build and dismantle, keyed by item or actor
 * class and by player state. The recording methods change the maps first and broadcast afterwards,
 * so listeners find the new counts in place. When a followed player state is destroyed, its counts
 * move to the null key, and ReplacePlayerState can instead hand them to another player state. Sums
 * over all players therefore keep the counts of those who left.
 */
#include "Progression/KRStatisticsSubsystem.h"

#include "KRGameState.h"
#include "Player/KRPlayerState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRStatisticsSubsystem )

namespace
{
	FString NameCountedClass( const UClass* countedClass ) { return countedClass ? countedClass->GetName() : FString( TEXT( "Invalid class" ) ); }

	// Player states are tested with IsValid because the null key is a regular entry here: it
	// gathers the counts of destroyed player states and prints as "Invalid player state".
	void AppendCountsPerPlayer( const TCHAR* label, const TMap<TObjectPtr<AKRPlayerState>, int64>& counts, TArray<FString>& out_lines )
	{
		for( const auto& Entry : counts )
		{
			const FString Name = IsValid( Entry.Key ) ? Entry.Key->GetPlayerName() : FString( TEXT( "Invalid player state" ) );
			out_lines.Add( FString::Printf( TEXT( "\t%s%s: %lld" ), label, *Name, Entry.Value ) );
		}
	}

	// Both overloads have to stay above MoveCountsOfPlayer, since its call with int64 finds only
	// the overloads declared before the template.
	void AddCounts( int64& out_count, int64 added ) { out_count += added; }
	void AddCounts( FMappedItemAmount& out_counts, const FMappedItemAmount& added )
	{
		// Merges item by item: 3 of an item added to an existing 4 gives 7, and an item new to the
		// target starts from 0.
		for( const auto& Entry : added.ItemAmounts )
		{
			out_counts.ItemAmounts.FindOrAdd( Entry.Key ) += Entry.Value;
		}
	}

	// Moves the entry of one player to another and adds to whatever the target already has. If two
	// players with 3 and 4 are moved to null in turn, the null key ends at 7. A null source moves
	// nothing, so the counts gathered under null are not handed on to a later player.
	template<class T> void MoveCountsOfPlayer( TMap<TObjectPtr<AKRPlayerState>, T>& counts, AKRPlayerState* from, AKRPlayerState* to )
	{
		// The value is copied out before FindOrAdd runs, because adding a key may reallocate the
		// map and would invalidate a reference into it.
		if( T Moved{}; from && counts.RemoveAndCopyValue( from, Moved ) )
		{
			AddCounts( counts.FindOrAdd( to ), Moved );
		}
	}
}

AKRStatisticsSubsystem* AKRStatisticsSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mStatisticsSubsystem ); }

AKRStatisticsSubsystem* AKRStatisticsSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mStatisticsSubsystem );
}

void AKRStatisticsSubsystem::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// A class that the content lacks is loaded as a null key.
	mConsumablesConsumedCount.Remove( nullptr );
	mCreaturesKilledCount.Remove( nullptr );
	mActorsBuiltCount.Remove( nullptr );
	mItemsProduced.Remove( nullptr );
	// Only the item keys inside each entry are cleaned. The outer null key has to survive loading
	// because it holds the counts of players who left.
	for( auto* const CountsPerPlayer : { &mItemsManuallyCraftedCount, &mItemsPickedUp } )
	{
		for( auto& Entry : *CountsPerPlayer )
		{
			Entry.Value.ItemAmounts.Remove( nullptr );
		}
	}
}

// Only the maps keyed by player are touched. The totals in FActorBuiltData do not depend on who
// built, so they stay as they are. A new statistic per player needs its own line here, or its
// counts stay with the old player state.
void AKRStatisticsSubsystem::ReplacePlayerState( AKRPlayerState* previous, AKRPlayerState* replacement )
{
	MoveCountsOfPlayer( mItemsManuallyCraftedCount, previous, replacement );
	MoveCountsOfPlayer( mItemsPickedUp, previous, replacement );
	for( auto& Entry : mActorsBuiltCount )
	{
		MoveCountsOfPlayer( Entry.Value.BuiltPerPlayer, previous, replacement );
		MoveCountsOfPlayer( Entry.Value.DismantledPerPlayer, previous, replacement );
	}
}

// The player state must not be null. Following the same one twice is harmless because the binding
// is unique.
void AKRStatisticsSubsystem::FollowPlayerState( AKRPlayerState* playerState )
{
	playerState->OnDestroyed.AddUniqueDynamic( this, &AKRStatisticsSubsystem::OnPlayerStateDestroyed );
}

// A null replacement sends the counts to the null key, so the maps do not keep a destroyed player
// state as a key.
void AKRStatisticsSubsystem::OnPlayerStateDestroyed( AActor* playerState ) { ReplacePlayerState( Cast<AKRPlayerState>( playerState ), nullptr ); }

void AKRStatisticsSubsystem::Stat_ItemsManuallyCrafted( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState, int32 numCrafted )
{
	// A count without a player is dropped, as it would otherwise mix with those of departed
	// players under the null key.
	if( playerState )
	{
		mItemsManuallyCraftedCount.FindOrAdd( playerState ).ItemAmounts.FindOrAdd( item ) += numCrafted;
		mOnItemsManuallyCraftedDelegate.Broadcast( playerState, FItemAmount( item, numCrafted ) );
	}
}

int32 AKRStatisticsSubsystem::Stat_GetNumItemsManuallyCrafted( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState ) const
{
	const FMappedItemAmount* const Counts = mItemsManuallyCraftedCount.Find( playerState );
	return Counts ? Counts->ItemAmounts.FindRef( item ) : 0;
}

// Runs over every entry, the null key included, so items crafted by players who have left still
// count.
int32 AKRStatisticsSubsystem::Stat_GetNumItemsManuallyCrafted( TSubclassOf<UKRItemDescriptor> item ) const
{
	int32 Sum = 0;
	for( const auto& Entry : mItemsManuallyCraftedCount )
	{
		Sum += Entry.Value.ItemAmounts.FindRef( item );
	}
	return Sum;
}

void AKRStatisticsSubsystem::Stat_ItemsPickedUp( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState, int32 numPickedUp )
{
	if( playerState )
	{
		// The reference points into the map, so the broadcast below carries the total so far and
		// not the amount just added.
		int32& Total = mItemsPickedUp.FindOrAdd( playerState ).ItemAmounts.FindOrAdd( item );
		Total += numPickedUp;
		mOnItemsPickedUpDelegate.Broadcast( playerState, FItemAmount( item, Total ) );
	}
}

// Each stack is recorded and broadcast by itself. Two stacks of 3 and 4 of the same item, starting
// from 0, notify listeners with 3 and then 7.
void AKRStatisticsSubsystem::Stat_ItemsPickedUp( const TArray<FInventoryStack>& stacks, AKRPlayerState* playerState )
{
	for( const FInventoryStack& Stack : stacks )
	{
		Stat_ItemsPickedUp( Stack.Item.ItemClass, playerState, Stack.NumItems );
	}
}

int32 AKRStatisticsSubsystem::Stat_GetNumItemsPickedUp( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState ) const
{
	const FMappedItemAmount* const Counts = mItemsPickedUp.Find( playerState );
	return Counts ? Counts->ItemAmounts.FindRef( item ) : 0;
}

// Total only adds up what was built, while Current also falls on dismantling. Building 5,
// dismantling 2 and building 1 leaves Current at 4, CurrentMax at 5, Total at 6 and
// TotalDismantled at 2.
void AKRStatisticsSubsystem::Stat_ActorBuilt( TSubclassOf<AActor> actorClass, AKRPlayerState* playerState, int32 numBuilt )
{
	if( playerState )
	{
		FActorBuiltData& Data = mActorsBuiltCount.FindOrAdd( actorClass );
		Data.Current += numBuilt;
		// The peak has to be taken after Current has grown, or it would lag one call behind.
		Data.CurrentMax = FMath::Max( Data.CurrentMax, Data.Current );
		Data.Total += numBuilt;
		Data.BuiltPerPlayer.FindOrAdd( playerState ) += numBuilt;
		mOnActorBuiltDelegate.Broadcast( playerState, actorClass, Data );
	}
}

void AKRStatisticsSubsystem::Stat_ActorDismantled( TSubclassOf<AActor> actorClass, AKRPlayerState* playerState, int32 numDismantled )
{
	if( playerState )
	{
		// The entry belongs to the class and not to the player, so a player may dismantle what
		// somebody else built and is still credited here.
		FActorBuiltData& Data = mActorsBuiltCount.FindOrAdd( actorClass );
		Data.Current -= FMath::Max( numDismantled, 0 );
		Data.TotalDismantled += numDismantled;
		Data.DismantledPerPlayer.FindOrAdd( playerState ) += numDismantled;
		mOnActorDismantledDelegate.Broadcast( playerState, actorClass, Data );
	}
}

// Returns a shared empty record for a class that was never counted, so callers need no null check
// and the lookup adds no entry. Read the result at once, since a reference into the map may not
// outlive the next insertion.
const FActorBuiltData& AKRStatisticsSubsystem::GetBuiltData( TSubclassOf<AActor> actorClass ) const
{
	static const FActorBuiltData NothingBuilt;
	const FActorBuiltData* const Data = mActorsBuiltCount.Find( actorClass );
	return Data ? *Data : NothingBuilt;
}

int32 AKRStatisticsSubsystem::Stat_GetNumActorsBuilt_BuiltPerPlayer( TSubclassOf<AActor> actorClass, AKRPlayerState* playerState ) const
{
	return int32( GetBuiltData( actorClass ).BuiltPerPlayer.FindRef( playerState ) );
}

int32 AKRStatisticsSubsystem::Stat_GetNumActorsBuilt_DismantledPerPlayer( TSubclassOf<AActor> actorClass, AKRPlayerState* playerState ) const
{
	return int32( GetBuiltData( actorClass ).DismantledPerPlayer.FindRef( playerState ) );
}

// Sums what one player built over all actor classes. Dismantling does not lower the result,
// because it is counted in a separate map.
int64 AKRStatisticsSubsystem::GetNumBuilt( AKRPlayerState* playerState ) const
{
	int64 Num = 0;
	for( const TPair<TSubclassOf<AActor>, FActorBuiltData>& Class : mActorsBuiltCount )
	{
		Num += Class.Value.BuiltPerPlayer.FindRef( playerState );
	}
	return Num;
}

void AKRStatisticsSubsystem::GetStatisticsDebugData( TArray<FString>& out_lines ) const
{
	for( const auto& Entry : mConsumablesConsumedCount )
	{
		out_lines.Add( FString::Printf( TEXT( "Consumable consumed(%s): %d" ), *NameCountedClass( Entry.Key ), Entry.Value ) );
	}
	for( const auto& Entry : mCreaturesKilledCount )
	{
		out_lines.Add( FString::Printf( TEXT( "Creauture killed(%s): %d" ), *NameCountedClass( Entry.Key ), Entry.Value ) );
	}
	for( const auto& Entry : mActorsBuiltCount )
	{
		const FActorBuiltData& Data = Entry.Value;
		// The four numbers are, in order, standing now, highest standing at once, built in total
		// and dismantled in total.
		out_lines.Add( FString::Printf( TEXT( "Buildings built(%s): %lld %lld %lld %lld" ), *NameCountedClass( Entry.Key ), Data.Current, Data.CurrentMax,
			Data.Total, Data.TotalDismantled ) );
		AppendCountsPerPlayer( TEXT( "Player Built" ), Data.BuiltPerPlayer, out_lines );
		AppendCountsPerPlayer( TEXT( "Player Dismantled" ), Data.DismantledPerPlayer, out_lines );
	}
}
