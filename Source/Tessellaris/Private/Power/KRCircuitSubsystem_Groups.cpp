/*
 * Sorts circuits into groups that are simulated together: circuits joined by active, connected
 * bridges share a group, and each other circuit gets a slot of its own. Bridge changes merely set
 * a dirty flag. PreTickCircuitGroups then rebuilds the groups, sums up their circuits and lets
 * them prepare the tick, and it starts over if a group asks for that. The subsystem's tick
 * simulates the groups afterwards, so it works on a settled grouping.
 */
#include "Power/KRCircuitSubsystem.h"

#include "Async/ParallelFor.h"
#include "Buildables/KRBuildableCircuitBridge.h"
#include "KRLogCategories.h"
#include "Power/KRCircuit.h"
#include "Power/KRCircuitGroup.h"

#include <utility>

namespace
{
	/** Hands out provisional group indices and records which of them turn out to mean the same group. */
	class FCircuitGroupIndices
	{
	public:
		int32 Add() { return mParents.Add( mParents.Num() ); }

		/** Makes two indices one group. The smaller one survives. */
		void Join( int32 first, int32 second )
		{
			const int32 FirstRoot = FindRoot( first );
			const int32 SecondRoot = FindRoot( second );
			mParents[ FMath::Max( FirstRoot, SecondRoot ) ] = FMath::Min( FirstRoot, SecondRoot );
		}

		/** Fills out_finalIndices with the final index for each provisional one, and returns the number of groups. */
		int32 Compact( TArray<int32>& out_finalIndices ) const
		{
			int32 NumGroups = 0;
			// With parents [0, 0, 2, 1], indices 0 and 2 are roots and become groups 0 and 1,
			// while 1 and 3 follow their parents into group 0. The result is [0, 0, 1, 0] and two
			// groups.
			for( int32 Index = 0; Index < mParents.Num(); ++Index )
			{
				// A parent is never larger than its child, so it already has its final index.
				const int32 FinalIndex = mParents[ Index ] == Index ? NumGroups++ : out_finalIndices[ mParents[ Index ] ];
				out_finalIndices.Add( FinalIndex );
			}
			return NumGroups;
		}

	private:
		int32 FindRoot( int32 index )
		{
			while( mParents[ index ] != index )
			{
				mParents[ index ] = mParents[ mParents[ index ] ];
				index = mParents[ index ];
			}
			return index;
		}

		TArray<int32> mParents;
	};
}

void AKRCircuitSubsystem::AddCircuitBridge( TWeakObjectPtr<AKRBuildableCircuitBridge> circuitBridge )
{
	if( HasAuthority() )
	{
		mCircuitBridges.Add( circuitBridge );
		mCircuitGroupsDirty = true;
	}
}

void AKRCircuitSubsystem::RemoveCircuitBridge( TWeakObjectPtr<AKRBuildableCircuitBridge> circuitBridge )
{
	if( HasAuthority() )
	{
		mCircuitBridges.Remove( circuitBridge );
		mCircuitGroupsDirty = true;
	}
}

void AKRCircuitSubsystem::SetCircuitBridgesModified()
{
	if( HasAuthority() )
	{
		mCircuitGroupsDirty = true;
	}
}

void AKRCircuitSubsystem::NotifyCircuitBridges( void ( AKRBuildableCircuitBridge::*notify )() )
{
	// The loop runs over a copy, because a bridge's listeners may build or destroy bridges.
	for( const TWeakObjectPtr<AKRBuildableCircuitBridge>& WeakBridge : mCircuitBridges.Array() )
	{
		if( AKRBuildableCircuitBridge* const Bridge = WeakBridge.Get() )
		{
			( Bridge->*notify )();
		}
	}
}

void AKRCircuitSubsystem::PreTickCircuitGroups( float deltaTime )
{
	int32 NumPasses = 0;
	do
	{
		++NumPasses;
		if( mCircuitGroupsDirty )
		{
			// Cleared first, because listeners to OnCircuitGroupCreated may set it again, which
			// leads to another pass.
			mCircuitGroupsDirty = false;
			RebuildCircuitGroups();
			mCircuitGroupsRebuilt = true;
		}
		constexpr int32 GroupsPerBatch = 16;
		// Groups may run on several threads here, so SumUpCircuits must not write to anything that
		// groups share.
		ParallelFor(
			TEXT( "SumUpCircuits" ), mCircuitGroups.Num(), GroupsPerBatch,
			[ this ]( int32 index )
			{
				if( UKRCircuitGroup* const Group = mCircuitGroups[ index ] )
				{
					Group->SumUpCircuits();
				}
			},
			EParallelForFlags::Unbalanced );
		for( UKRCircuitGroup* Group : mCircuitGroups )
		{
			if( Group && Group->PreTickCircuitGroup( deltaTime ) )
			{
				// The remaining groups are skipped, since the next pass rebuilds the groups and
				// asks again. The loop ends once a pass leaves the flag unset.
				mCircuitGroupsDirty = true;
				break;
			}
		}
	} while( mCircuitGroupsDirty );

	UE_CLOG( NumPasses > 1, LogCircuit, Log, TEXT( "Tick, circuit groups rebuilt in %i iterations." ), NumPasses );
}

void AKRCircuitSubsystem::RebuildCircuitGroups()
{
	// Filled in the iteration order of mCircuits, so the map must stay unchanged until the loop
	// that reads it is done. The indices are saved now because AssignBridgedGroupIndices clears
	// them.
	TArray<int32> FormerIndices;
	for( const auto& Entry : mCircuits )
	{
		FormerIndices.Add( Entry.Value->mCircuitGroupIndex );
	}
	const int32 NumBridgedGroups = AssignBridgedGroupIndices();

	for( UKRCircuitGroup* Group : mCircuitGroups )
	{
		if( Group )
		{
			Group->ResetCircuitGroup();
		}
	}
	TArray<TObjectPtr<UKRCircuitGroup>> FormerGroups = MoveTemp( mCircuitGroups );
	mCircuitGroups.Init( nullptr, NumBridgedGroups );

	int32 NumVisited = 0;
	for( const auto& Entry : mCircuits )
	{
		UKRCircuit* const Circuit = Entry.Value;
		const int32 FormerIndex = FormerIndices[ NumVisited++ ];
		if( Circuit->mCircuitGroupIndex == INDEX_NONE )
		{
			Circuit->mCircuitGroupIndex = mCircuitGroups.Add( nullptr );
		}
		TObjectPtr<UKRCircuitGroup>& Group = mCircuitGroups[ Circuit->mCircuitGroupIndex ];
		// The first circuit of a former group inherits its object, and the exchange empties the
		// slot. If X and Y shared group 0 and are now apart, the one visited first keeps the
		// object and the other gets a new one.
		if( !Group && FormerGroups.IsValidIndex( FormerIndex ) )
		{
			// Otherwise each new wire would create as many objects as there are circuits.
			Group = std::exchange( FormerGroups[ FormerIndex ], nullptr );
		}
		if( !Group )
		{
			Group = Circuit->CreateCircuitGroup( this );
		}
		// The slot stays empty for a kind of circuit that has nothing to simulate.
		if( Group )
		{
			Group->PushCircuit( Circuit );
		}
	}

	NotifyCircuitBridges( &AKRBuildableCircuitBridge::OnCircuitGroupCreated );
}

// Numbers the groups that bridges form and leaves INDEX_NONE in the other circuits. Bridges A-B,
// C-D and B-C, visited in that order, first give A to D the indices 0 to 3. The last bridge joins
// both pairs, so all four end up in group 0 and the count is 1.
int32 AKRCircuitSubsystem::AssignBridgedGroupIndices()
{
	for( const auto& Entry : mCircuits )
	{
		Entry.Value->mCircuitGroupIndex = INDEX_NONE;
	}

	FCircuitGroupIndices Indices;
	for( const TWeakObjectPtr<AKRBuildableCircuitBridge>& WeakBridge : mCircuitBridges )
	{
		const AKRBuildableCircuitBridge* const Bridge = WeakBridge.Get();
		if( !Bridge || !Bridge->IsBridgeActive() || !Bridge->IsBridgeConnected() )
		{
			continue;
		}
		UKRCircuit* const Sides[] = { FindCircuit( Bridge->GetCircuitID0() ), FindCircuit( Bridge->GetCircuitID1() ) };
		for( UKRCircuit* Side : Sides )
		{
			// A bridge that reports itself connected must have a registered circuit on both sides.
			check( Side );
			if( Side->mCircuitGroupIndex == INDEX_NONE )
			{
				Side->mCircuitGroupIndex = Indices.Add();
			}
		}
		Indices.Join( Sides[ 0 ]->mCircuitGroupIndex, Sides[ 1 ]->mCircuitGroupIndex );
	}

	TArray<int32> FinalIndices;
	const int32 NumGroups = Indices.Compact( FinalIndices );
	for( const auto& Entry : mCircuits )
	{
		int32& GroupIndex = Entry.Value->mCircuitGroupIndex;
		if( GroupIndex != INDEX_NONE )
		{
			GroupIndex = FinalIndices[ GroupIndex ];
		}
	}
	return NumGroups;
}
