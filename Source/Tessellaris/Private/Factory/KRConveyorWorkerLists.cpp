/*
 * Hands conveyor runs out to lists and afterwards moves just those that changed. A run that
 * changes leaves its list at once and waits in mChangedRuns; the next Update gives it a list
 * again, so the lists are complete only after Update. New options, or a change while conveyors are
 * not grouped, discard the lists and deal out the runs afresh. mLoads follows insertions and
 * removals, so that finding the emptiest list needs no recount.
 */
#include "KRConveyorWorkerLists.h"

#include "Algo/BinarySearch.h"
#include "Algo/MinElement.h"

void FConveyorWorkerLists::OnRunChanged( FConveyorTickGroup& run )
{
	if( run.WorkerList != INDEX_NONE )
	{
		verify( mLists[ run.WorkerList ].RemoveSingle( &run ) == 1 );
		// The count noted on insertion is subtracted, because run.Conveyors may have grown or
		// shrunk since: a run listed with 10 conveyors that now has 12 still takes off 10.
		mLoads[ run.WorkerList ] -= run.NumConveyorsInList;
		run.WorkerList = INDEX_NONE;
	}
	mChangedRuns.Add( &run );
}

void FConveyorWorkerLists::RemoveRun( FConveyorTickGroup& run )
{
	OnRunChanged( run );
	mChangedRuns.Remove( &run );
}

void FConveyorWorkerLists::Update( const TArray<TUniquePtr<FConveyorTickGroup>>& allRuns, const FFactoryTickOptions& options )
{
	const bool HasNewRules = mLists.IsEmpty() || options.NumGroups != mOptions.NumGroups || options.GroupsConveyors != mOptions.GroupsConveyors
		|| options.BalancesConveyorLoad != mOptions.BalancesConveyorLoad;
	mOptions = options;
	// Without grouping there are as many lists as runs, so a new run calls for another list.
	if( HasNewRules || ( !options.GroupsConveyors && !mChangedRuns.IsEmpty() ) )
	{
		const int32 NumLists = options.GroupsConveyors ? options.NumGroups : allRuns.Num();
		mLists.Empty();
		mLists.SetNum( NumLists );
		mLoads.Init( 0, NumLists );
		mListOfSource.Empty();
		mNextList = 0;
		for( const TUniquePtr<FConveyorTickGroup>& Run : allRuns )
		{
			AddToList( *Run );
		}
	}
	else
	{
		for( FConveyorTickGroup* const Run : mChangedRuns )
		{
			AddToList( *Run );
		}
	}
	mChangedRuns.Reset();
}

int32 FConveyorWorkerLists::ChooseList()
{
	if( mOptions.GroupsConveyors && mOptions.BalancesConveyorLoad )
	{
		// MinElement returns the first of equals: loads of 5, 3 and 3 give list 1.
		return static_cast<int32>( Algo::MinElement( mLoads ) - mLoads.GetData() );
	}
	const int32 List = mNextList;
	mNextList = ( List + 1 ) % mLists.Num();
	return List;
}

void FConveyorWorkerLists::AddToList( FConveyorTickGroup& run )
{
	const int32* const ListOfSource = run.SharedBuildable ? mListOfSource.Find( run.SharedBuildable ) : nullptr;
	run.WorkerList = ListOfSource ? *ListOfSource : ChooseList();
	run.NumConveyorsInList = run.Conveyors.Num();
	mLoads[ run.WorkerList ] += run.NumConveyorsInList;
	if( run.SharedBuildable )
	{
		mListOfSource.Add( run.SharedBuildable, run.WorkerList );
	}

	// When a source is short of items, the first run to ask gets the next one. Neither a load nor building work elsewhere may change which run that is.
	const auto TicksBefore = []( const FConveyorTickGroup* a, const FConveyorTickGroup* b )
	{ return a->SharedBuildable != b->SharedBuildable ? a->SharedBuildable < b->SharedBuildable : a->SharedPort < b->SharedPort; };
	TArray<FConveyorTickGroup*>& List = mLists[ run.WorkerList ];
	List.Insert( &run, Algo::UpperBound( List, &run, TicksBefore ) );
}
