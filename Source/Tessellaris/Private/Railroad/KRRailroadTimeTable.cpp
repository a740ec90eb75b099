/*
 * Keeps an ordered list of train stops and the index of the current one, and replicates both to
 * the clients. Edits that would exceed mMaxNumStops or use a bad index are refused and logged,
 * leaving the list as it was. An empty list goes with index 0, so the index alone does not prove
 * that there is a stop behind it.
 */
#include "Railroad/KRRailroadTimeTable.h"

#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadTimeTable )

AKRRailroadTimeTable::AKRRailroadTimeTable()
{
	bReplicates = true;
	bAlwaysRelevant = true;
}

void AKRRailroadTimeTable::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRRailroadTimeTable, mStops );
	DOREPLIFETIME( AKRRailroadTimeTable, mCurrentStop );
}

void AKRRailroadTimeTable::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// Old saves hold -1 for a time table that was never used.
	if( !mStops.IsValidIndex( mCurrentStop ) )
	{
		mCurrentStop = 0;
	}
}

bool AKRRailroadTimeTable::AddStop( int32 index, const FTimeTableStop& stop )
{
	if( mStops.Num() >= mMaxNumStops )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "%s::AddStop failed, limit of %i stops reached." ), *GetName(), mMaxNumStops );
		return false;
	}
	if( index < 0 || index > mStops.Num() )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "%s::AddStop failed, invalid index." ), *GetName() );
		return false;
	}
	// The copy matters when stop refers to an element of mStops itself, because the insertion may
	// move the array's memory. An index equal to the count appends.
	mStops.Insert( FTimeTableStop( stop ), index );
	return true;
}

void AKRRailroadTimeTable::RemoveStop( int32 index )
{
	if( !mStops.IsValidIndex( index ) )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "%s::RemoveStop failed, invalid index." ), *GetName() );
		return;
	}
	mStops.RemoveAt( index );
}

bool AKRRailroadTimeTable::SetStops( const TArray<FTimeTableStop>& stops )
{
	if( !HasAuthority() )
	{
		return false;
	}
	if( stops.Num() > mMaxNumStops )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "%s::SetStops failed, limit of %i stops reached, new list contains %i stops." ), *GetName(), mMaxNumStops,
			stops.Num() );
		return false;
	}
	mStops = stops;
	// Index 4 becomes 2 in a new list of three stops, and 0 in an empty one.
	mCurrentStop = FMath::Clamp( mCurrentStop, 0, FMath::Max( mStops.Num() - 1, 0 ) );
	return true;
}

bool AKRRailroadTimeTable::IsValidStop( int32 index ) const { return mStops.IsValidIndex( index ) && IsValid( mStops[ index ].Station ); }

void AKRRailroadTimeTable::SetCurrentStop( int32 index )
{
	if( !mStops.IsEmpty() && !mStops.IsValidIndex( index ) )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "%s::SetCurrentStop, tried to set and invalid current stop, index %i in list of %i." ), *GetName(), index,
			mStops.Num() );
	}
	mCurrentStop = FMath::Clamp( index, 0, FMath::Max( mStops.Num() - 1, 0 ) );
}

void AKRRailroadTimeTable::IncrementCurrentStop() { mCurrentStop = mStops.IsEmpty() ? 0 : ( mCurrentStop + 1 ) % mStops.Num(); }

void AKRRailroadTimeTable::PurgeInvalidStops()
{
	// Runs backwards so that a removal does not shift entries still to be tested. With stops A,
	// bad, C and index 2, removing entry 1 lowers the index to 1, which is still C.
	for( int32 Index = mStops.Num() - 1; Index >= 0; --Index )
	{
		if( !IsValidStop( Index ) )
		{
			mStops.RemoveAt( Index );
			mCurrentStop -= Index < mCurrentStop ? 1 : 0;
		}
	}
	// If the current stop itself was removed, its successor has taken its index. There is none
	// behind the last stop, so the round starts again at 0.
	mCurrentStop = mStops.IsValidIndex( mCurrentStop ) ? mCurrentStop : 0;
}
