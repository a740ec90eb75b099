/*
 * Decides which research trees are in season, unlocks them once their dependencies are met and
 * reports when they are finished. PopulateResearchTreeList fills mAvailableResearchTrees, which
 * the bulk unlocks and the final all-trees check walk, so it has to run before them. Whether a
 * tree is started or finished is not stored but worked out from purchased schematics and, for
 * started, ongoing research as well.
 */
#include "Progression/KRResearchManager.h"

#include "Algo/AllOf.h"
#include "Algo/AnyOf.h"
#include "Debug/KRCheatManager.h"
#include "KRGameplayEventTags.h"
#include "LoadAssets.h"
#include "Progression/KRAvailabilityDependency.h"
#include "Progression/KRResearchTree.h"
#include "Progression/KRSchematicManager.h"
#include "Resources/DescriptorAccess.h"
#include "World/KREventSubsystem.h"

namespace
{
	TSubclassOf<UKRSchematic> GetSchematicOfNode( const UKRResearchTreeNode* node ) { return node ? node->GetNodeSchematic() : nullptr; }
}

void AKRResearchManager::PopulateResearchTreeList()
{
	// The list is rebuilt from nothing, so a repeated call also drops trees whose season has
	// ended. Unlocked trees are kept in a separate list and are not touched.
	mAvailableResearchTrees.Reset();
	for( const TSubclassOf<UKRResearchTree> Tree : LoadPrimaryAssetClasses<UKRResearchTree>( TEXT( "research tree" ) ) )
	{
		if( CanAddToAvailableResearchTrees( Tree ) )
		{
			mAvailableResearchTrees.AddUnique( Tree );
		}
	}
	OnAvailableResearchTreesPopulated.Broadcast( mAvailableResearchTrees );
}

bool AKRResearchManager::CanAddToAvailableResearchTrees( TSubclassOf<UKRResearchTree> researchTree ) const
{
	return AKREventSubsystem::IsInSeason( this, UKRResearchTree::GetRelevantEvents( researchTree ) );
}

bool AKRResearchManager::AreResearchTreeUnlockDependeciesMet( TSubclassOf<UKRResearchTree> researchTree )
{
	// An empty slot in the dependency list counts as met.
	const auto IsMet = [ this ]( const UKRAvailabilityDependency* dependency ) { return !dependency || dependency->AreDependenciesMet( this ); };
	// The class check has to come first. For an invalid class GetUnlockDependencies returns an
	// empty list, and AllOf is true for an empty list, so the tree would pass as unlockable. A
	// valid tree without dependencies passes for that same reason.
	return FindDescriptor<UKRResearchTree, EMissingClass::Warns>( researchTree, TEXT( "KRResearchManager::AreResearchTreeUnlockDependeciesMet" ) )
		&& Algo::AllOf( UKRResearchTree::GetUnlockDependencies( researchTree ), IsMet );
}

void AKRResearchManager::UnlockResearchTree( TSubclassOf<UKRResearchTree> researchTree )
{
	if( !HasAuthority() || !researchTree || IsResesearchTreeUnlocked( researchTree ) )
	{
		return;
	}
	mUnlockedResearchTrees.Add( researchTree );
	// Before activation a tree is added silently, so listeners must read the unlocked list for
	// anything unlocked earlier.
	if( mIsActivated )
	{
		ResearchTreeUnlockedDelegate.Broadcast( researchTree );
	}
}

// Unlocks without looking at dependencies. The guard puts GCheatNoMessages back to its previous
// value on return.
void AKRResearchManager::UnlockAllResearchTrees()
{
	const TGuardValue<bool> NoMessages( GCheatNoMessages, true );
	for( const TSubclassOf<UKRResearchTree> Tree : mAvailableResearchTrees )
	{
		UnlockResearchTree( Tree );
	}
}

// Makes a single pass. A dependency that is met only by a later unlock in the same pass is noticed
// on the next call.
void AKRResearchManager::UpdateUnlockedResearchTrees()
{
	for( const TSubclassOf<UKRResearchTree> Tree : mAvailableResearchTrees )
	{
		if( !IsResesearchTreeUnlocked( Tree ) && AreResearchTreeUnlockDependeciesMet( Tree ) )
		{
			UnlockResearchTree( Tree );
		}
	}
}

bool AKRResearchManager::IsResesearchTreeStarted( TSubclassOf<UKRResearchTree> researchTree ) const
{
	const AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
	if( !Schematics || !IsResesearchTreeUnlocked( researchTree ) )
	{
		return false;
	}
	const auto IsFromTree = [ researchTree ]( const FResearchTime& research ) { return research.ResearchData.InitiatingResearchTree == researchTree; };
	const auto IsPurchased = [ Schematics ]( const UKRResearchTreeNode* node ) { return Schematics->IsSchematicPurchased( GetSchematicOfNode( node ) ); };
	// Either sign is enough: research from this tree under way, or at least one node already
	// purchased.
	return Algo::AnyOf( mOngoingResearch, IsFromTree ) || Algo::AnyOf( UKRResearchTree::GetNodes( researchTree ), IsPurchased );
}

bool AKRResearchManager::IsTreeFullyResearched( UObject* worldContext, TSubclassOf<UKRResearchTree> researchTree, TSubclassOf<UKRSchematic> schematicToIgnore )
{
	const AKRSchematicManager* const Schematics = AKRSchematicManager::Get( worldContext );
	const auto IsDone = [ & ]( const UKRResearchTreeNode* node )
	{
		const TSubclassOf<UKRSchematic> Schematic = GetSchematicOfNode( node );
		// With a null schematicToIgnore, a node that has no schematic matches it and counts as
		// done.
		return Schematic.Get() == schematicToIgnore.Get() || Schematics->IsSchematicPurchased( Schematic );
	};
	// Schematics is tested before AllOf runs because IsDone dereferences it. A tree without nodes
	// counts as finished.
	return Schematics && Get( worldContext ) && Algo::AllOf( UKRResearchTree::GetNodes( researchTree ), IsDone );
}

void AKRResearchManager::ReportFinishedTrees( const FResearchData& completed )
{
	// The completed schematic counts as done although it is not claimed yet.
	const auto IsFinished = [ & ]( TSubclassOf<UKRResearchTree> tree ) { return IsTreeFullyResearched( this, tree, completed.Schematic ); };
	const auto IsEventTree = []( TSubclassOf<UKRResearchTree> tree ) { return tree.GetDefaultObject()->IsEventTree(); };

	const TSubclassOf<UKRResearchTree> Tree = completed.InitiatingResearchTree;
	// The null test must stay ahead of IsEventTree, which dereferences the default object. Event
	// trees and hard drive research do not trigger a report.
	if( !Tree || IsEventTree( Tree ) || UKRSchematic::GetType( completed.Schematic ) == ESchematicType::EST_HardDrive || !IsFinished( Tree ) )
	{
		return;
	}
	KRGameplayEventTags::DispatchForAllPlayers( GetWorld(), KRGameplayEventTags::FinishedResearchTree, 1 );

	// Event trees do not hold this back: of three available trees with one event tree, the other
	// two must be finished.
	if( Algo::AllOf( mAvailableResearchTrees, [ & ]( TSubclassOf<UKRResearchTree> tree ) { return IsEventTree( tree ) || IsFinished( tree ); } ) )
	{
		KRGameplayEventTags::DispatchForAllPlayers( GetWorld(), KRGameplayEventTags::FinishedAllResearchTrees, 1 );
	}
}
