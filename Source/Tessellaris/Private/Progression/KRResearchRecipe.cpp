/*
 * Answers queries about a research recipe class from its default object and works out what
 * finishing the research rewards. An invalid class leads to a warning and a neutral result rather
 * than a failure. Rewards are held as soft references and are only looked up here, not loaded, so
 * they have to be in memory before GetResearcResults is called.
 */
#include "Progression/KRResearchRecipe.h"

#include "Misc/PackageName.h"
#include "Progression/KRSchematic.h"
#include "Resources/DescriptorAccess.h"
#include "Resources/KRItemDescriptor.h"
#include "Save/KRCustomVersions.h"
#include "UObject/Package.h"
#include "UObject/PrimaryAssetId.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResearchRecipe )

namespace
{
	/** Returns the default object of a research recipe class. For any other class, logs a warning in the name of the accessor and returns null. */
	const UKRResearchRecipe* FindResearchRecipeDefaults( TSubclassOf<UKRResearchRecipe> inClass, const TCHAR* accessor )
	{
		return FindDescriptor<UKRResearchRecipe, EMissingClass::Warns>( inClass, accessor );
	}

	/** Returns the referenced classes that are in memory and derive from T. */
	template<class T> TArray<TSubclassOf<T>> GetLoadedRewardClasses( const TArray<TSoftClassPtr<T>>& references )
	{
		TArray<TSubclassOf<T>> Classes;
		for( const TSoftClassPtr<T>& Reference : references )
		{
			// Get does not load anything. A reward that is not in memory is left out without a
			// warning.
			if( const TSubclassOf<T> Class = Reference.Get() )
			{
				Classes.Add( Class );
			}
		}
		return Classes;
	}
}

void UKRResearchRecipe::Serialize( FArchive& ar )
{
	Super::Serialize( ar );
	// Records the custom version in the archive, so that saved data carries it and loading code
	// can query it.
	ar.UsingCustomVersion( FTessellarisCustomVersion::GUID );
}

FPrimaryAssetId UKRResearchRecipe::GetPrimaryAssetId() const
{
	// The type is the name of this base class even for derived classes, so they all fall under one
	// asset type. The name is the last part of the package path: /Game/Research/Foo gives Foo.
	return FPrimaryAssetId( UKRResearchRecipe::StaticClass()->GetFName(), FPackageName::GetShortFName( GetOutermost()->GetFName() ) );
}

FText UKRResearchRecipe::GetDisplayName() const
{
	return mIngredients.IsEmpty() ? INVTEXT( "N/A" ) : UKRItemDescriptor::GetItemName( mIngredients[ 0 ].ItemClass );
}

FResearchRecipeReward UKRResearchRecipe::GetResearcResults( TSubclassOf<UKRResearchRecipe> inClass )
{
	FResearchRecipeReward Reward;
	const UKRResearchRecipe* const Recipe = FindResearchRecipeDefaults( inClass, TEXT( "KRResearchRecipe::GetResearcResults" ) );
	// A recipe that uses a drop package returns the same empty reward as an invalid class.
	if( !Recipe || Recipe->mRewardUsesDropPackage )
	{
		return Reward;
	}

	Reward.ResearchRecipes = Recipe->GetRewardedResearchRecipes();
	// The recipe must end up in its own reward exactly once if repeatable, and not at all
	// otherwise. Take an unlock list of A, self, B, self: when repeatable, the last self is kept
	// and the earlier one removed, giving A, B, self; when not, both go. If a repeatable recipe
	// does not list itself, it is appended after the loop.
	bool MustRewardItself = Recipe->mIsRepeatable;
	// Walking backwards keeps RemoveAt from shifting entries that are still to be visited.
	for( int32 Index = Reward.ResearchRecipes.Num() - 1; Index >= 0; --Index )
	{
		if( Reward.ResearchRecipes[ Index ] == inClass )
		{
			if( !MustRewardItself )
			{
				Reward.ResearchRecipes.RemoveAt( Index );
			}
			MustRewardItself = false;
		}
	}
	if( MustRewardItself )
	{
		Reward.ResearchRecipes.Add( inClass );
	}

	Reward.Products = Recipe->mProduct;
	Reward.Schematics = Recipe->GetRewardedSchematics();
	return Reward;
}

float UKRResearchRecipe::GetResearchTime( TSubclassOf<UKRResearchRecipe> inClass )
{
	const UKRResearchRecipe* const Recipe = FindResearchRecipeDefaults( inClass, TEXT( "KRResearchRecipe::GetResearchTime" ) );
	// A negative time marks an invalid class, which keeps it apart from a real duration of zero.
	return Recipe ? Recipe->mManufactoringDuration : -1.f;
}

bool UKRResearchRecipe::IsResearchRepeatable( TSubclassOf<UKRResearchRecipe> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRResearchRecipe::mIsRepeatable, false, TEXT( "KRResearchRecipe::IsResearchRepeatable" ) );
}

TArray<TSubclassOf<UKRItemDescriptor>> UKRResearchRecipe::GetResearchTriggerItems( TSubclassOf<UKRResearchRecipe> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRResearchRecipe::mTriggerItems, {}, TEXT( "KRResearchRecipe::GetResearchTriggerItems" ) );
}

bool UKRResearchRecipe::IsExcludedFromBuild( TSubclassOf<UKRResearchRecipe> inClass )
{
	FindResearchRecipeDefaults( inClass, TEXT( "KRResearchRecipe::IsExcludedFromBuild" ) ); // It warns of an invalid class.
	return false;
}

bool UKRResearchRecipe::IsValidResearchRecipeReward( const FResearchRecipeReward& reward )
{
	// One filled list is enough. The empty result of GetResearcResults for drop package recipes
	// therefore does not count as valid.
	return !reward.Products.IsEmpty() || !reward.ResearchRecipes.IsEmpty() || !reward.Schematics.IsEmpty();
}

TArray<TSubclassOf<UKRResearchRecipe>> UKRResearchRecipe::GetRewardedResearchRecipes() const { return GetLoadedRewardClasses( mUnlockedResearch ); }

TArray<TSubclassOf<UKRSchematic>> UKRResearchRecipe::GetRewardedSchematics() const
{
	// Besides being loaded, a schematic must be included in the build to be rewarded.
	return GetLoadedRewardClasses( mUnlockedSchematics ).FilterByPredicate( &UKRSchematic::IsIncludedInBuild );
}
