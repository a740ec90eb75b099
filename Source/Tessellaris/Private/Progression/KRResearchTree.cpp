/*
 * Gives read access to the data of a research tree class through its default object and derives
 * the tree's status from the research manager. The getters share one pattern: an invalid class
 * causes a warning and yields a placeholder or an empty value. SetNodes writes to that same
 * default object, so its change shows in every later read of the class.
 */
#include "Progression/KRResearchTree.h"

#include "Misc/PackageName.h"
#include "Progression/KRAvailabilityDependency.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRSchematic.h"
#include "Resources/DescriptorAccess.h"
#include "UObject/Package.h"
#include "UObject/PrimaryAssetId.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResearchTree )

FPrimaryAssetId UKRResearchTree::GetPrimaryAssetId() const
{
	// Derived tree classes all report this base class as their asset type and differ only in the
	// package name.
	return FPrimaryAssetId( UKRResearchTree::StaticClass()->GetFName(), FPackageName::GetShortFName( GetOutermost()->GetFName() ) );
}

FText UKRResearchTree::GetPreUnlockDisplayName( TSubclassOf<UKRResearchTree> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>(
		inClass, &UKRResearchTree::mPreUnlockDisplayName, INVTEXT( "N/A" ), TEXT( "KRResearchTree::GetPreUnlockDisplayName" ) );
}

FText UKRResearchTree::GetDisplayName( TSubclassOf<UKRResearchTree> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRResearchTree::mDisplayName, INVTEXT( "N/A" ), TEXT( "KRResearchTree::GetDisplayName" ) );
}

FText UKRResearchTree::GetPreUnlockDescription( TSubclassOf<UKRResearchTree> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>(
		inClass, &UKRResearchTree::mPreUnlockDescription, INVTEXT( "N/A" ), TEXT( "KRResearchTree::GetPreUnlockDescription" ) );
}

FText UKRResearchTree::GetPostUnlockDescription( TSubclassOf<UKRResearchTree> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>(
		inClass, &UKRResearchTree::mPostUnlockDescription, INVTEXT( "N/A" ), TEXT( "KRResearchTree::GetPostUnlockDescription" ) );
}

FSlateBrush UKRResearchTree::GetResearchTreeIcon( TSubclassOf<UKRResearchTree> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRResearchTree::mResearchTreeIcon, FSlateBrush(), TEXT( "KRResearchTree::GetResearchTreeIcon" ) );
}

// The array is a copy but the dependency objects are shared with the tree. An empty result can
// mean either no dependencies or an invalid class, so a caller that treats empty as met has to
// check the class itself.
TArray<UKRAvailabilityDependency*> UKRResearchTree::GetUnlockDependencies( TSubclassOf<UKRResearchTree> inClass )
{
	return TArray<UKRAvailabilityDependency*>(
		ReadDescriptor<EMissingClass::Warns>( inClass, &UKRResearchTree::mUnlockDependencies, {}, TEXT( "KRResearchTree::GetUnlockDependencies" ) ) );
}

TArray<UKRResearchTreeNode*> UKRResearchTree::GetNodes( TSubclassOf<UKRResearchTree> inClass )
{
	// Callers get their own array, so adding or removing entries leaves the tree unchanged;
	// changing a node does not.
	return TArray<UKRResearchTreeNode*>( ReadDescriptor<EMissingClass::Warns>( inClass, &UKRResearchTree::mNodes, {}, TEXT( "KRResearchTree::GetNodes" ) ) );
}

TArray<EEvents> UKRResearchTree::GetRelevantEvents( TSubclassOf<UKRResearchTree> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRResearchTree::mRelevantEvents, {}, TEXT( "KRResearchTree::GetRelevantEvents" ) );
}

EResearchTreeStatus UKRResearchTree::GetResearchTreeStatus( TSubclassOf<UKRResearchTree> inClass, UObject* worldContext )
{
	const AKRResearchManager* const Manager = AKRResearchManager::Get( worldContext );
	// Without a manager nothing is known about progress, so the tree is reported as locked.
	if( !inClass || !Manager )
	{
		return EResearchTreeStatus::ERTS_Locked;
	}
	// The states are tested from the furthest one back. A tree with all its nodes purchased would
	// also pass as started if it is unlocked, so finished has to be tested first. This test does
	// not look at whether the tree is unlocked. Null means that no schematic is counted as done in
	// advance.
	if( AKRResearchManager::IsTreeFullyResearched( worldContext, inClass, nullptr ) )
	{
		return EResearchTreeStatus::ERTS_FinishedAllResearch;
	}
	if( Manager->IsResesearchTreeStarted( inClass ) )
	{
		return EResearchTreeStatus::ERTS_StartedResearch;
	}
	return Manager->IsResesearchTreeUnlocked( inClass ) ? EResearchTreeStatus::ERTS_Unlocked : EResearchTreeStatus::ERTS_Locked;
}

// Replaces the nodes of the whole class, not of one instance. Passing in the result of GetNodes
// works, because that is a copy which survives the emptying of mNodes.
void UKRResearchTree::SetNodes( TSubclassOf<UKRResearchTree> inClass, const TArray<UKRResearchTreeNode*>& nodes )
{
	if( !FindDescriptor<UKRResearchTree, EMissingClass::Warns>( inClass, TEXT( "KRResearchTree::SetNodes" ) ) )
	{
		return;
	}
	UKRResearchTree* const Tree = GetMutableDefault<UKRResearchTree>( inClass );
	Tree->mNodes.Empty();
	for( UKRResearchTreeNode* const Node : nodes )
	{
		if( Node )
		{
			// The passed node serves as the template, so the tree gets its own object with the
			// same class and property values, with the tree as its outer. Later changes to the
			// original's own properties do not reach the copy. Null entries are skipped, so the
			// tree can end up with fewer nodes than were passed.
			Tree->mNodes.Add( NewObject<UKRResearchTreeNode>( Tree, Node->GetClass(), NAME_None, RF_NoFlags, Node ) );
		}
	}
}
