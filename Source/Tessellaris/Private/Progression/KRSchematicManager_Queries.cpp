/*
 * Answers questions about schematics from the lists the manager holds, without changing them. Most
 * queries filter mAllSchematics by type, tier, dependencies or state, and some of them build on
 * one another. The menu query groups the visible schematics into sorted categories, and the tier
 * query combines game phase, tutorial and purchases into one state. Two functions read registry
 * tags instead of classes, and the last ones look up or list recipes and write the lists to the
 * log.
 */
#include "Progression/KRSchematicManager.h"

#include "Algo/Copy.h"
#include "AssetRegistry/AssetData.h"
#include "Engine/World.h"
#include "KRSubsystemClasses.h"
#include "Progression/ClassLists.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Progression/KRUnlockTypes.h"
#include "Resources/KRBuildDescriptor.h"

namespace
{
	// Tutorial and milestone schematics count alike here. The tier queries below rest on this
	// test, so a further type added to it changes what locks, fills and completes a tier.
	bool IsHubSchematic( TSubclassOf<UKRSchematic> schematic )
	{
		const ESchematicType Type = UKRSchematic::GetType( schematic );
		return Type == ESchematicType::EST_Tutorial || Type == ESchematicType::EST_Milestone;
	}

	/** Returns the entry whose key member is the category, appending one if there is none. */
	template<class EntryType>
	EntryType& FindOrAddMenuEntry( TArray<EntryType>& entries, TSubclassOf<UKRSchematicCategory> EntryType::* key, TSubclassOf<UKRSchematicCategory> category )
	{
		// The key is a pointer to member, so one search serves both the category and the
		// subcategory entries. The returned reference lasts only until the same array grows or is
		// sorted.
		if( EntryType* const Found = entries.FindByPredicate( [ & ]( const EntryType& entry ) { return entry.*key == category; } ) )
		{
			return *Found;
		}
		EntryType& Added = entries.AddDefaulted_GetRef();
		Added.*key = category;
		return Added;
	}

	template<class EntryType> void SortMenuEntries( TArray<EntryType>& entries, TSubclassOf<UKRSchematicCategory> EntryType::* key )
	{
		// Lower priorities come first. The sort is not stable, so entries of equal priority may
		// come out in either order.
		entries.Sort(
			[ key ]( const EntryType& a, const EntryType& b ) { return UKRCategory::GetMenuPriority( a.*key ) < UKRCategory::GetMenuPriority( b.*key ); } );
	}

	/** Returns whether a product of the recipe builds exactly this class. Warns of a recipe or a product that is missing. */
	bool DoesRecipeBuildClass( TSubclassOf<UKRRecipe> recipe, const UClass* builtClass, TSubclassOf<UKRSchematic> schematic )
	{
		// The caller passes on what the unlock holds, so a null entry has to be caught before its
		// default object is read.
		if( !recipe )
		{
			UE_LOG( LogGame, Warning, TEXT( "FixupSave_FindBuiltByRecipe: Skipping null recipe in schematic '%s'." ),
				*UKRSchematic::GetSchematicDisplayName( schematic ).ToString() );
			return false;
		}
		// The loop does not return at the first match, so that every null product of the recipe is
		// still reported.
		bool Builds = false;
		for( const FItemAmount& Product : recipe.GetDefaultObject()->GetProducts() )
		{
			UE_CLOG( !Product.ItemClass, LogGame, Warning,
				TEXT( "FixupSave_FindBuiltByRecipe: Skipping recipe '%s' in schematic '%s', it contains a null product." ),
				*UKRRecipe::GetRecipeName( recipe ).ToString(), *UKRSchematic::GetSchematicDisplayName( schematic ).ToString() );
			// An item that is not a build descriptor turns into null in this conversion. A recipe
			// for an ordinary part therefore never matches, whatever actor is asked about.
			const TSubclassOf<UKRBuildDescriptor> Descriptor = Product.ItemClass.Get();
			Builds |= Descriptor && UKRBuildDescriptor::GetBuildClass( Descriptor ) == builtClass;
		}
		return Builds;
	}
}

void AKRSchematicManager::GetAllSchematicsOfType( ESchematicType type, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const
{
	// CopyIf appends, so what the caller already has in the array stays there and a second call
	// with the same array gives duplicates. The queries that assign a filtered array replace the
	// content instead.
	Algo::CopyIf( mAllSchematics, out_schematics, [ type ]( TSubclassOf<UKRSchematic> schematic ) { return UKRSchematic::GetType( schematic ) == type; } );
}

void AKRSchematicManager::GetAllSchematicsOfTypeFilteredOnDependency( ESchematicType type, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const
{
	// The type is compared first, so dependencies are evaluated only for schematics of the wanted
	// type. Like the plain query, this one appends.
	Algo::CopyIf( mAllSchematics, out_schematics, [ & ]( TSubclassOf<UKRSchematic> schematic )
		{ return UKRSchematic::GetType( schematic ) == type && UKRSchematic::AreSchematicDependenciesMet( schematic, GetWorld() ); } );
}

void AKRSchematicManager::GetAllVisibleSchematicsOfType( ESchematicType type, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const
{
	// Only the hidden state is left out. A schematic that is locked but not hidden is still
	// returned.
	Algo::CopyIf( mAllSchematics, out_schematics, [ & ]( TSubclassOf<UKRSchematic> schematic )
		{ return UKRSchematic::GetType( schematic ) == type && UKRSchematic::GetSchematicState( schematic, GetWorld() ) != ESchematicState::ESS_Hidden; } );
}

void AKRSchematicManager::GetPurchasedSchematicsOfTypes( const TArray<ESchematicType>& types, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const
{
	// Starts from the purchased list, so nothing has to be asked about the purchase itself. An
	// empty list of types matches nothing.
	Algo::CopyIf(
		mPurchasedSchematics, out_schematics, [ & ]( TSubclassOf<UKRSchematic> schematic ) { return types.Contains( UKRSchematic::GetType( schematic ) ); } );
}

void AKRSchematicManager::GetAvailableSchematicsOfTypes( const TArray<ESchematicType>& types, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const
{
	// Replaces the caller's array, unlike the queries above that append to it.
	out_schematics = mAllSchematics.FilterByPredicate(
		[ & ]( TSubclassOf<UKRSchematic> schematic )
		{
			// All three conditions must hold, and purchase is not among them, so bought schematics
			// can be in the result.
			return types.Contains( UKRSchematic::GetType( schematic ) ) && CanGiveAccessToSchematic( schematic )
				&& UKRSchematic::AreSchematicDependenciesMet( schematic, GetWorld() );
		} );
}

void AKRSchematicManager::GetAvailableNonPurchasedSchematicsOfTypes(
	const TArray<ESchematicType>& types, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const
{
	GetAvailableSchematicsOfTypes( types, out_schematics );
	// This may strip the whole array only because the call above has replaced its content. If that
	// call appended, purchased entries the caller had put there would be lost too.
	out_schematics.RemoveAll( [ this ]( TSubclassOf<UKRSchematic> schematic ) { return IsSchematicPurchased( schematic ); } );
}

void AKRSchematicManager::GetHubSchematicsForTier( int32 tier, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const
{
	// The tier must match exactly. Asking for tier 3 does not bring those of tiers 1 and 2.
	out_schematics = mAllSchematics.FilterByPredicate(
		[ tier ]( TSubclassOf<UKRSchematic> schematic ) { return IsHubSchematic( schematic ) && UKRSchematic::GetTechTier( schematic ) == tier; } );
}

// Builds two levels, category and subcategory, with the schematics at the lower one. Entries
// already in the output are reused and sorted along with the new ones.
void AKRSchematicManager::GetVisibleSchematicCategoryData( ESchematicType schematicType, TArray<FSchematicCategoryData>& out_categoryData ) const
{
	TArray<TSubclassOf<UKRSchematic>> Visible;
	GetAllVisibleSchematicsOfType( schematicType, Visible );
	for( const TSubclassOf<UKRSchematic> Schematic : Visible )
	{
		const TSubclassOf<UKRSchematicCategory> Category = UKRSchematic::GetSchematicCategory( Schematic );
		// Without a category there is no entry to hang the schematic on, so it does not show up in
		// the menu data.
		if( !Category )
		{
			continue;
		}
		// The reference stays valid through the inner loop, because that loop only grows the
		// entry's own subcategory array and not out_categoryData.
		FSchematicCategoryData& Entry = FindOrAddMenuEntry( out_categoryData, &FSchematicCategoryData::SchematicCategory, Category );
		TArray<TSubclassOf<UKRSchematicCategory>> SubCategories;
		UKRSchematic::GetSubCategories( Schematic, SubCategories );
		for( const TSubclassOf<UKRSchematicCategory> SubCategory : SubCategories )
		{
			// A schematic with two subcategories is listed under both. AddUnique keeps it from
			// appearing twice under one of them if the subcategory is named twice.
			FindOrAddMenuEntry( Entry.SchematicSubCategoryData, &FSchematicSubCategoryData::SchematicSubCategory, SubCategory )
				.Schematics.AddUnique( Schematic );
		}
	}

	// Sorting moves entries in memory, so it waits until the loop above holds no more references
	// to them.
	SortMenuEntries( out_categoryData, &FSchematicCategoryData::SchematicCategory );
	for( FSchematicCategoryData& Entry : out_categoryData )
	{
		SortMenuEntries( Entry.SchematicSubCategoryData, &FSchematicSubCategoryData::SchematicSubCategory );
		for( FSchematicSubCategoryData& SubEntry : Entry.SchematicSubCategoryData )
		{
			UKRSchematic::SortByMenuPriority( SubEntry.Schematics );
		}
	}
}

// Checks for a lock first and looks at purchases only for an open tier.
ETechTierState AKRSchematicManager::GetTechTierState( int32 tier ) const
{
	const AKRGamePhaseManager* const Phases = AKRGamePhaseManager::Get( GetWorld() );
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( GetWorld() );
	if( !Phases || !Tutorial || tier < 0 )
	{
		return ETechTierState::ETTS_Locked;
	}
	const UKRGamePhase* const Phase = Phases->GetCurrentGamePhase();
	// Tier 0 skips this test and is open from the start. Higher tiers need the finished tutorial
	// and a phase that reaches them: with mLastTierOfPhase at 4, tier 4 passes and tier 5 is
	// locked.
	if( tier > 0 && !( Tutorial->GetIsTutorialCompleted() && Phase && tier <= Phase->mLastTierOfPhase ) )
	{
		return ETechTierState::ETTS_Locked;
	}
	const auto IsStillToBuy = [ & ]( TSubclassOf<UKRSchematic> schematic )
	{ return IsHubSchematic( schematic ) && UKRSchematic::GetTechTier( schematic ) == tier && !IsSchematicPurchased( schematic ); };
	// One unbought hub schematic is enough to make the tier available. A tier that has none at all
	// counts as fully purchased, since nothing in it is left to buy.
	return mAllSchematics.ContainsByPredicate( IsStillToBuy ) ? ETechTierState::ETTS_Available : ETechTierState::ETTS_FullyPurchased;
}

// Takes the maximum over all hub schematics without asking whether their tier is unlocked.
// GetTechTierState tells that. With no hub schematic the result is 0.
int32 AKRSchematicManager::GetHighestAvailableTechTier() const
{
	int32 Highest = 0;
	for( const TSubclassOf<UKRSchematic> Schematic : mAllSchematics.FilterByPredicate( &IsHubSchematic ) )
	{
		Highest = FMath::Max( Highest, UKRSchematic::GetTechTier( Schematic ) );
	}
	return Highest;
}

int32 AKRSchematicManager::GetDefaultMaxAllowedTechTier()
{
	// The value comes from the default object of the configured class, so no manager has to exist
	// in a world. The load blocks if the class is not in memory yet.
	const TSubclassOf<AKRSchematicManager> Class = UKRSubsystemClasses::Get().mSchematicManagerClass.LoadSynchronous();
	checkf( Class, TEXT( "No default schematics manager class specified in the game state" ) );
	return Class.GetDefaultObject()->mMaxAllowedTechTier;
}

EIncludeInBuilds AKRSchematicManager::GetIncludedInBuild( const FAssetData& assetData )
{
	FString Value;
	// The tag comes from the asset registry, so the schematic itself need not be loaded. It holds
	// the name of the enum value, which reflection turns back into the value.
	assetData.GetTagValue( TEXT( "mIncludeInBuilds" ), Value );
	return static_cast<EIncludeInBuilds>( StaticEnum<EIncludeInBuilds>()->GetValueByNameString( Value ) );
}

int32 AKRSchematicManager::GetTechTier( const FAssetData& assetData )
{
	FString Value;
	// A missing tag and a text that is not a number both give 0, so the result does not tell them
	// apart from a real tier 0.
	return assetData.GetTagValue( TEXT( "mTechTier" ), Value ) ? FCString::Atoi( *Value ) : 0;
}

// Goes from the schematics through their recipe unlocks to the recipes and their products. The
// actor must not be null, as its class is read for each recipe.
TSubclassOf<UKRRecipe> AKRSchematicManager::FixupSave_FindBuiltByRecipe( const AActor* actor ) const
{
	TSubclassOf<UKRRecipe> Found;
	for( const TSubclassOf<UKRSchematic> Schematic : mAllSchematics )
	{
		for( const UKRUnlockRecipe* const Unlock : UKRSchematic::GetUnlocksOfClass<UKRUnlockRecipe>( Schematic ) )
		{
			for( const TSubclassOf<UKRRecipe> Recipe : Unlock->mRecipes )
			{
				if( DoesRecipeBuildClass( Recipe, actor->GetClass(), Schematic ) )
				{
					// The search goes on after a match, so the last one wins. If two schematics
					// hold recipes for the class, the recipe of the later one in mAllSchematics is
					// returned.
					Found = Recipe;
				}
			}
		}
	}
	return Found;
}

TArray<TSubclassOf<UKRRecipe>> AKRSchematicManager::Debug_GetAllRecipes() const
{
	TArray<TSubclassOf<UKRRecipe>> Recipes;
	for( const TSubclassOf<UKRSchematic> Schematic : mAllSchematics )
	{
		for( const UKRUnlockRecipe* const Unlock : UKRSchematic::GetUnlocksOfClass<UKRUnlockRecipe>( Schematic ) )
		{
			for( const TSubclassOf<UKRRecipe> Recipe : Unlock->mRecipes )
			{
				// A recipe unlocked by several schematics is listed once. Null recipes are not
				// filtered out here, so the result can hold one null entry.
				Recipes.AddUnique( Recipe );
			}
		}
	}
	return Recipes;
}

void AKRSchematicManager::Debug_DumpStateToLog() const
{
	UE_LOG( LogGame, Log, TEXT( "========================== Schematics Manager Dump ==========================" ) );
	UE_LOG( LogGame, Log, TEXT( "%s" ), *GetPathNameSafe( mActiveSchematic.Get() ) );
	// The sections carry no titles in the log. They are told apart by this order alone: all,
	// available, purchased.
	for( const TArray<TSubclassOf<UKRSchematic>>* const List : { &mAllSchematics, &mAvailableSchematics, &mPurchasedSchematics } )
	{
		UE_LOG( LogGame, Log, TEXT( "-----------------------------------------------------------------------------" ) );
		KRClassLists::LogPathNames( *List );
	}
	UE_LOG( LogGame, Log, TEXT( "=============================================================================" ) );
}
