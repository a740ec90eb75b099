#pragma once

#include "Factory/KRBuildableSubsystem.h"
#include "KRFactoryTickOptions.h"

/**
 * Divides the conveyor runs among the tasks of the conveyor pass. Each task ticks one list. A run stays in its list until it changes, so that building
 * a belt does not visit all the others. The runs that one building feeds share a list, in which they tick in the order of the building's ports.
 */
class FConveyorWorkerLists
{
public:
	const TArray<TArray<FConveyorTickGroup*>>& GetLists() const { return mLists; }

	/** Takes a run out of its list. Call this before its source changes, and when it has gained or lost conveyors. */
	void OnRunChanged( FConveyorTickGroup& run );
	/** Forgets a run that is about to be deleted. */
	void RemoveRun( FConveyorTickGroup& run );
	/** Forgets a building that no run names as its source any more. */
	void RemoveSource( const AKRBuildable* source ) { mListOfSource.Remove( source ); }

	/** Puts the runs that have changed since the last call into lists, or all runs if the options have changed. */
	void Update( const TArray<TUniquePtr<FConveyorTickGroup>>& allRuns, const FFactoryTickOptions& options );

private:
	void AddToList( FConveyorTickGroup& run );
	int32 ChooseList();

	TArray<TArray<FConveyorTickGroup*>> mLists;
	/** The number of conveyors in each list. */
	TArray<int32> mLoads;
	/** The list for the runs of each building that feeds, or has fed, several. */
	TMap<const AKRBuildable*, int32> mListOfSource;
	/** The runs that are in no list. */
	TSet<FConveyorTickGroup*> mChangedRuns;

	/** The options by which the lists were filled. */
	FFactoryTickOptions mOptions;
	/** The list that is next in turn if the load is not balanced. */
	int32 mNextList = 0;
};
