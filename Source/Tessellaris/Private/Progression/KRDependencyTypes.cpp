/*
 * Decides whether conditions on the state of the game hold, such as counts, purchases, phases,
 * seasonal events or messages played. Most types look up a manager through the context and test
 * their own list against it, with the helpers here doing the counting and the choice between all
 * and any. A missing manager does not give the same answer everywhere: statistics then hold, most
 * list checks return their own flag, and some checks fail. The last types judge data that the
 * caller hands in, such as a player state or a purchase history.
 */
#include "Progression/KRDependencyTypes.h"

#include "Algo/AllOf.h"
#include "Algo/AnyOf.h"
#include "Algo/Count.h"
#include "Engine/Engine.h"
#include "KRGameMode.h"
#include "KRGameState.h"
#include "Misc/Paths.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Progression/KRUnlockTypes.h"
#include "Settings/KRGameUserSettings.h"
#include "UI/KRGameUI.h"
#include "World/KRCalendarRewards.h"
#include "World/KREventSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDependencyTypes )

namespace
{
	/** Returns whether all entries hold or, without requireAll, whether any does. An empty list so answers with requireAll itself. */
	template<class ListType, class TestType> bool DoEntriesHold( const ListType& entries, bool requireAll, TestType holds )
	{
		return requireAll ? Algo::AllOf( entries, holds ) : Algo::AnyOf( entries, holds );
	}

	/** Returns whether the statistic reaches the required count of every class; true without a statistics subsystem. */
	template<class T>
	bool AreCountsReached(
		const UObject* context, const TMap<TSubclassOf<T>, int32>& required, int32 ( AKRStatisticsSubsystem::*statistic )( TSubclassOf<T> ) const )
	{
		const AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( context );
		// All counts must be reached: with 5 and 10 required, 5 and 9 are not enough. A null
		// statistic counts as 0.
		return !Statistics
			|| Algo::AllOf( required, [ & ]( const auto& entry ) { return ( statistic ? ( Statistics->*statistic )( entry.Key ) : 0 ) >= entry.Value; } );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Statistics

bool UKRActorsBuiltDependency::AreDependenciesMet( UObject* context ) const
{
	switch( mType )
	{
	case EActorBuiltDependencyType::ABT_Built:
		return AreCountsReached( context, mActorsBuiltCount, &AKRStatisticsSubsystem::Stat_GetNumActorsBuilt_CurrentMax );
	case EActorBuiltDependencyType::ABT_BuiltTotal:
		return AreCountsReached( context, mActorsBuiltCount, &AKRStatisticsSubsystem::Stat_GetNumActorsBuilt_Total );
	case EActorBuiltDependencyType::ABT_DismantledTotal:
		return AreCountsReached( context, mActorsBuiltCount, &AKRStatisticsSubsystem::Stat_GetNumActorsBuilt_TotalDismantled );
	// An unknown type counts as 0 for each class. T has to be named, as nullptr gives nothing to
	// deduce it from.
	default: return AreCountsReached<AActor>( context, mActorsBuiltCount, nullptr );
	}
}

bool UKRConsumablesConsumedDependency::AreDependenciesMet( UObject* context ) const
{
	return AreCountsReached( context, mConsumablesConsumedCount, &AKRStatisticsSubsystem::Stat_GetNumConsumableConsumed );
}

bool UKRCreaturesKilledDependency::AreDependenciesMet( UObject* context ) const
{
	return AreCountsReached( context, mCreaturesKilledCount, &AKRStatisticsSubsystem::Stat_GetNumCreatureKilled );
}

bool UKRItemsManuallyCraftedDependency::AreDependenciesMet( UObject* context ) const
{
	return AreCountsReached<UKRItemDescriptor>( context, mItemsManuallyCraftedCount, &AKRStatisticsSubsystem::Stat_GetNumItemsManuallyCrafted );
}

bool UKRItemPickedUpDependency::AreDependenciesMet( UObject* context ) const
{
	const AKRGameState* const GameState = AKRGameState::Get( context );
	// Only the class matters here, not the amount stored with it. The lambda does not check
	// GameState, so it may run only behind the test in the next line.
	const auto WasPickedUp = [ GameState ]( const auto& entry ) { return GameState->IsItemEverPickedUp( entry.Key ); };
	return GameState ? DoEntriesHold( mItems, mRequireAllItemsToBePickedUp, WasPickedUp ) : mRequireAllItemsToBePickedUp;
}

// Here the amount matters: with 5 required, 5 matches and 4 does not. An item that is not listed
// does not match.
bool UKRItemPickedUpDependency::DoesItemAmountMatchDependency( const FItemAmount& itemAmount ) const
{
	const int32* const Required = mItems.Find( itemAmount.ItemClass );
	return Required && itemAmount.Amount >= *Required;
}

void UKRItemPickedUpDependency::GetItems( TArray<TSubclassOf<UKRItemDescriptor>>& out_items ) const
{
	for( const auto& Entry : mItems )
	{
		out_items.Add( Entry.Key );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Progress

bool UKRGamePhaseReachedDependency::AreDependenciesMet( UObject* context ) const
{
	const AKRGamePhaseManager* const Phases = AKRGamePhaseManager::Get( context );
	// Until a phase is known the answer is false, even for the earliest one.
	if( !Phases || !Phases->GetCurrentGamePhase() )
	{
		return false;
	}
	// GetAuthGameMode returns null on clients, so an unfinished tutorial holds back the result
	// only on the server.
	const AKRGameMode* const GameMode = Phases->GetWorld()->GetAuthGameMode<AKRGameMode>();
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( context );
	if( GameMode && Tutorial && !Tutorial->GetIsTutorialCompleted() && !GameMode->ShouldSkipOnboarding() )
	{
		return false;
	}
	return mOnlyAllowInSelectedPhase ? Phases->GetGamePhase() == mGamePhase : Phases->GetGamePhase() >= mGamePhase;
}

bool UKRRecipeUnlockedDependency::AreDependenciesMet( UObject* context ) const
{
	const AKRRecipeManager* const Manager = AKRRecipeManager::Get( context );
	const auto IsAvailable = [ Manager ]( TSubclassOf<UKRRecipe> recipe ) { return Manager->IsRecipeAvailable( recipe ); };
	return Manager ? DoEntriesHold( mRecipes, mRequireAllRecipesToBeUnlocked, IsAvailable ) : mRequireAllRecipesToBeUnlocked;
}

bool UKRSchematicPurchasedDependency::AreDependenciesMet( UObject* context ) const
{
	const AKRSchematicManager* const Manager = AKRSchematicManager::Get( context );
	// A schematic that allows repeat purchases counts as purchased even before the first one.
	const auto IsPurchased = [ Manager ]( TSubclassOf<UKRSchematic> schematic )
	{ return UKRSchematic::IsRepeatPurchasesAllowed( schematic ) || Manager->IsSchematicPurchased( schematic ); };
	return Manager ? DoEntriesHold( mSchematics, mRequireAllSchematicsToBePurchased, IsPurchased ) : mRequireAllSchematicsToBePurchased;
}

bool UKRSchematicNotPurchasedDependency::AreDependenciesMet( UObject* context ) const
{
	const AKRSchematicManager* const Manager = AKRSchematicManager::Get( context );
	const auto IsNotPurchased = [ Manager ]( TSubclassOf<UKRSchematic> schematic ) { return !Manager->IsSchematicPurchased( schematic ); };
	// Without a manager this is false whatever the flag says, unlike the purchased check above.
	// With the flag, no listed schematic may be purchased; without it, one that is not purchased
	// is enough.
	return Manager && DoEntriesHold( mSchematics, mRequireAllSchematicsToBePurchased, IsNotPurchased );
}

bool UKRResearchTreeProgressionDependency::AreDependenciesMet( UObject* context ) const
{
	// An entry without a tree answers with the value that cannot decide the result.
	const auto HasStatus = [ & ]( const auto& entry )
	{ return entry.Key ? UKRResearchTree::GetResearchTreeStatus( entry.Key, context ) == entry.Value : mRequireAllTreesToBeMatched; };
	// The manager only has to exist; each status is looked up through the context and must be
	// equal, not just as far advanced.
	return AKRResearchManager::Get( context ) ? DoEntriesHold( mResearchTrees, mRequireAllTreesToBeMatched, HasStatus ) : mRequireAllTreesToBeMatched;
}

// Draws anew on each call, so repeated checks can differ. A chance of 0.25 holds about one time in
// four, and 1 holds at every draw.
bool UKRRandomChanceDependency::AreDependenciesMet( UObject* context ) const { return mRandomChance >= FMath::FRand(); }

// ---------------------------------------------------------------------------------------------------------------------
// Seasonal events

bool UKRCalendarOpenedDependency::AreDependenciesMet( UObject* context ) const
{
	AKREventSubsystem* const Events = AKREventSubsystem::Get( context );
	return Events && !Events->GetPlayersThatHaveSeenCurrentCalendar().IsEmpty();
}

// Works in stages: the named slot must be open, some open day must fit the unlock type, and open
// slots must give the wanted items, if there are any. Without stored calendar data the result is
// true.
bool UKRCalendarSlotUnlockedDependency::AreDependenciesMet( UObject* context ) const
{
	const AKREventSubsystem* const Events = AKREventSubsystem::Get( context );
	const FCalendarData* const Data = Events ? Events->GetStoredCurrentCalendarData() : nullptr;
	if( !Data )
	{
		return true;
	}
	const TArray<int32>& OpenedDays = Data->OpenedSlotsInCalendar;
	const TMap<int32, int32>& RandomRewards = Data->InventoryIndexToRandomRewardIndexMapping;
	// Days count from 1 and slots from 0, so day 5 belongs to slot 4. The random type accepts only
	// days whose slot has a random reward.
	const auto IsRelevantDay = [ & ]( int32 day ) { return mUnlockType != EUnlockDependencyType::Random || RandomRewards.Contains( day - 1 ); };
	// A negative mSlot names no particular slot. If no day is open, the second test fails for
	// every unlock type.
	if( ( mSlot >= 0 && !OpenedDays.Contains( mSlot + 1 ) ) || !Algo::AnyOf( OpenedDays, IsRelevantDay ) )
	{
		return false;
	}

	const auto IsWanted = [ this ]( const FItemAmount& items ) { return items.ItemClass && mUnlockedItemClasses.Contains( items.ItemClass ); };
	if( !Algo::AnyOf( mUnlockedItemClasses, []( const TSubclassOf<UKRItemDescriptor>& itemClass ) { return itemClass != nullptr; } ) )
	{
		return true;
	}
	const TSubclassOf<UKRCalendarRewards> Rewards = Events->GetCalendarRewardsClass();
	const TArray<UKRUnlock*> SlotUnlocks = UKRCalendarRewards::GetSlotUnlocks( Rewards );
	int32 NumMatching = 0, NumOpened = 0;
	for( int32 Slot = 0; Slot < SlotUnlocks.Num(); ++Slot )
	{
		const int32* const RandomReward = RandomRewards.Find( Slot );
		// A fixed unlock goes first; a random reward is used only for a slot without one, and a
		// slot with neither is passed over.
		const UKRUnlock* const Unlock = SlotUnlocks[ Slot ] ? SlotUnlocks[ Slot ]
			: RandomReward                                  ? UKRCalendarRewards::GetRandomUnlock( Rewards, *RandomReward )
															: nullptr;
		const UKRUnlockGiveItem* const GiveItem = Cast<UKRUnlockGiveItem>( Unlock );
		if( GiveItem && Algo::AnyOf( GiveItem->mItemsToGive, IsWanted ) )
		{
			++NumMatching;
			NumOpened += OpenedDays.Contains( Slot + 1 );
		}
	}
	// If slots 2, 5 and 9 give a wanted item and days 3 and 6 are open, NumMatching is 3 and
	// NumOpened is 2: enough for Any, but not otherwise. If no slot gives one, the result is
	// false.
	return NumOpened > 0 && ( mUnlockedItemClassesRequirement == EItemUnlockRequirement::Any || NumOpened == NumMatching );
}

// Holds while the option against seasonal events is on and the present date suits at least one
// listed event. Without authority, as on clients, it is false.
bool UKREventDisabledDependency::AreDependenciesMet( UObject* context ) const
{
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	const AKREventSubsystem* const Events = AKREventSubsystem::Get( context );
	if( !Settings || !Settings->GetBoolOptionValue( TEXT( "KR.DisableSeasonalEvents" ) ) || !Events || !Events->HasAuthority() )
	{
		return false;
	}
	const auto WouldRun = [ Events ]( EEvents event )
	{
		const FKREventData* const Window = Events->GetEvents().Find( event );
		return Window && Events->ShouldRunEvent( Window->mStartDate, Window->mEndDate, FDateTime::Now() );
	};
	return Algo::AnyOf( mEvents, WouldRun );
}

// ---------------------------------------------------------------------------------------------------------------------
// Messages and their triggers

bool UKRCurrentOnboardingStepDependency::AreDependenciesMet( UObject* context ) const
{
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( context );
	const UKROnboardingStep* const Current = Tutorial ? Tutorial->GetCurrentOnboardingStep() : nullptr;
	// Steps are compared by priority, so later ones hold too: if the wanted step has 20, a current
	// one with 30 is enough.
	return Current && mOnboardingStep && Current->mPriority >= mOnboardingStep->mPriority;
}

bool UKRSameDirNotPlayedDependency::AreLocalDependenciesMet( UObject* context ) const
{
	const UWorld* const World = context ? context->GetWorld() : nullptr;
	const UKRMessage* const Owner = Cast<UKRMessage>( GetOuter() );
	const UKRGameUI* const GameUI = UKRGameUI::GetOfLocalPlayer( World );
	if( !Owner || !GameUI )
	{
		return true;
	}
	// The folder is the path up to the last slash, so messages in a subfolder do not count as
	// being in the same one.
	const FString Folder = FPaths::GetPath( Owner->GetPathName() );
	for( const auto& [ Message, TimeShown ] : GameUI->GetPlayedMessages() )
	{
		// With an interval of 10, a message shown 4 seconds ago blocks, and one shown 10 seconds
		// ago no longer does. The owning message counts too, as it lies in the same folder.
		if( mTimeInterval > World->GetTimeSeconds() - TimeShown && Folder.Equals( FPaths::GetPath( GetPathNameSafe( Message ) ), ESearchCase::CaseSensitive ) )
		{
			return false;
		}
	}
	return true;
}

bool UKRMessagePlayedDependency::ArePlayerSpecificDependenciesMet( const AKRPlayerState* playerState ) const
{
	// Without a player state no message counts as played, and the opposite check below takes each
	// as not played.
	const auto WasPlayed = [ playerState ]( const UKRMessage* message ) { return playerState && playerState->HasMessageBeenPlayed( message ); };
	return DoEntriesHold( mMessages, mRequireAllMessagesToBePlayed, WasPlayed );
}

bool UKRMessageNotPlayedDependency::ArePlayerSpecificDependenciesMet( const AKRPlayerState* playerState ) const
{
	const auto WasNotPlayed = [ playerState ]( const UKRMessage* message ) { return !playerState || !playerState->HasMessageBeenPlayed( message ); };
	return DoEntriesHold( mMessages, mRequireAllMessagesToBePlayed, WasNotPlayed );
}

bool UKRSchematicSpammedDependency::DoesPurchaseHistoryMatchDependency( double now, const TMap<ESchematicType, TArray<double>>& history ) const
{
	const TArray<double>* const Times = history.Find( mSchematicType );
	// With an interval of 10 and now at 100, a purchase at 90 counts and one at 89 does not. Both
	// times must come from the same clock. A type absent from the history fails even if the
	// required count is 0.
	return Times && int32( Algo::CountIf( *Times, [ & ]( double time ) { return mTimeInterval >= now - time; } ) ) >= mRequiredPurchaseCount;
}

// Looks only at schematics of the wanted type and fails if there are none. With neither flag set
// it asks for variety, with no category repeated; otherwise the flagged kinds must match the
// wanted ones.
bool UKRSchematicTypeDependency::DoesSchematicsMatchDependency( const TArray<TSubclassOf<UKRSchematic>>& schematics ) const
{
	TArray<TSubclassOf<UKRSchematicCategory>> Categories;
	TArray<TSubclassOf<UKRSchematicCategory>> SubCategories;
	for( const TSubclassOf<UKRSchematic> Schematic : schematics )
	{
		if( UKRSchematic::GetType( Schematic ) == mSchematicType )
		{
			Categories.Add( UKRSchematic::GetSchematicCategory( Schematic ) );
			UKRSchematic::GetSubCategories( Schematic, SubCategories );
		}
	}
	if( Categories.IsEmpty() )
	{
		return false;
	}
	const TSet<TSubclassOf<UKRSchematicCategory>> DistinctCategories( Categories );
	const TSet<TSubclassOf<UKRSchematicCategory>> DistinctSubCategories( SubCategories );
	if( !mShouldCategoryMatch && !mShouldSubCategoriesMatch )
	{
		// A set drops duplicates, so equal sizes mean that nothing repeats: categories A, B and A
		// give 2 against 3 and fail.
		return DistinctCategories.Num() == Categories.Num() && DistinctSubCategories.Num() == SubCategories.Num();
	}
	// A single distinct category means that all the schematics share it, so looking at the first
	// is enough.
	const bool CategoryMatches = DistinctCategories.Num() == 1 && Categories[ 0 ] == mSchematicCategory;
	// One wanted subcategory among those found is enough; an empty list of wanted ones gives
	// false.
	const bool SubCategoryMatches = Algo::AnyOf(
		mSchematicSubcategories, [ & ]( TSubclassOf<UKRSchematicCategory> wanted ) { return DistinctSubCategories.Contains( wanted ); } );
	return ( !mShouldCategoryMatch || CategoryMatches ) && ( !mShouldSubCategoriesMatch || SubCategoryMatches );
}
