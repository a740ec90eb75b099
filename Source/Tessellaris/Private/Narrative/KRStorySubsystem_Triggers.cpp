/*
 * Turns events in the game into offers of story messages. SetupDelegates binds most of the
 * handlers to the subsystems that announce the events, while the remaining ones expect a direct
 * call. A handler logs the event and calls PlayTriggered with a trigger type and a test.
 * PlayTriggered gathers the messages in mAllMessages whose trigger has that type and passes the
 * test, and hands them to TryPlayMessages, which checks conditions and chooses the recipients. The
 * instigating player state, or null, travels along and affects with whom a message is shared.
 */
#include "Narrative/KRStorySubsystem.h"

#include "Buildables/KRBuildableCalendar.h"
#include "Buildables/KRRestroom.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRDependencyTypes.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Progression/KRUnlock.h"
#include "World/KREventSubsystem.h"

namespace
{
	// For events that carry nothing to compare. PlayTriggered has already narrowed the triggers
	// down to one type, and taking the base class lets the function serve any of them.
	bool FitsAlways( const UKRAvailabilityDependency& trigger ) { return true; }

	/** Returns the count of the first key that is the class or one of its bases, or null. */
	template<class T> const int32* FindCountOfClass( const TMap<TSubclassOf<T>, int32>& counts, const UClass* inClass )
	{
		// If both a class and one of its bases are listed, the entry that the map yields first
		// decides, not the closer relative. The result points into the map and is valid only while
		// the map stays unchanged.
		for( const auto& [ Key, Count ] : counts )
		{
			// IsChildOf is also true for the class itself. Empty keys and a null class match
			// nothing.
			if( Key && inClass && inClass->IsChildOf( Key ) )
			{
				return &Count;
			}
		}
		return nullptr;
	}

	/** Returns whether the statistic that the trigger asks for has reached the trigger's count for the class. */
	bool IsBuiltCountReached( const UKRActorsBuiltDependency& trigger, AKRPlayerState* playerState, const UClass* actorClass, const FActorBuiltData& data )
	{
		const int32* const Required = FindCountOfClass( trigger.mActorsBuiltCount, actorClass );
		if( !Required )
		{
			return false;
		}
		// Both flags are false for a trigger that counts everything ever built, which makes that
		// the default in the choices below.
		const bool CountsDismantled = trigger.mType == EActorBuiltDependencyType::ABT_DismantledTotal;
		const bool CountsStanding = trigger.mType == EActorBuiltDependencyType::ABT_Built;
		if( trigger.mIsPlayerSpecific )
		{
			UE_CLOG( CountsStanding, LogNarrative, Error,
				TEXT(
					"AKRStorySubsystem::OnBuildingBuilt: UKRActorsBuiltDependency with mPlayerSpecific=true and mType=Built is not supported, will use BuiltTotal instead." ) );
			// Null when nothing is recorded for this player, which counts as not reached, even for
			// a required count of zero.
			const int64* const Count = ( CountsDismantled ? data.DismantledPerPlayer : data.BuiltPerPlayer ).Find( playerState );
			return Count && *Count >= *Required;
		}
		// With 10 required, 12 built in all and 8 still standing, a trigger for the total is
		// reached and one for standing buildings is not. The test stays true beyond the required
		// count, so a message can be offered again with each further building. MayHear then holds
		// back the ones already played, unless they can be repeated.
		return ( CountsDismantled ? data.TotalDismantled : CountsStanding ? data.Current : data.Total ) >= *Required;
	}
}

// BeginPlay calls this with authority only, so the handlers bound here do not run on a client.
void AKRStorySubsystem::SetupDelegates()
{
	UKRWhenReady::Call( this,
		[ this ]( UKRWhenReady::FAllSubsystems )
		{
			// Each subsystem is looked up once. If one is not found at this moment, its events
			// stay unbound and offer no messages. A completed tutorial needs no binding.
			if( AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( GetWorld() ); Tutorial && !Tutorial->GetIsTutorialCompleted() )
			{
				// Dynamic delegates find their handler by name through reflection, so the handlers
				// bound this way have to remain a UFUNCTION.
				Tutorial->mOnOnboardingStepUpdated.AddUniqueDynamic( this, &AKRStorySubsystem::OnOnboardingStepUpdated );
			}
			if( AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() ) )
			{
				Schematics->PurchasedSchematicsInstigatorDelegate.AddUniqueDynamic( this, &AKRStorySubsystem::OnSchematicsPurchased );
			}
			if( AKRGamePhaseManager* const Phases = AKRGamePhaseManager::Get( GetWorld() ) )
			{
				Phases->mOnCurrentGamePhaseUpdated.AddUniqueDynamic( this, &AKRStorySubsystem::OnGamePhaseChanged );
				Phases->mOnGameCompleted.AddUniqueDynamic( this, &AKRStorySubsystem::OnGameCompleted );
			}
			if( AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( GetWorld() ) )
			{
				// Unlike AddUniqueDynamic, AddUObject does not look for an existing binding.
				// Running this setup twice would call these handlers twice for each event.
				Statistics->mOnItemsPickedUpDelegate.AddUObject( this, &AKRStorySubsystem::OnItemPickuped );
				Statistics->mOnItemsManuallyCraftedDelegate.AddUObject( this, &AKRStorySubsystem::OnItemManuallyCrafted );
				Statistics->mOnActorBuiltDelegate.AddUObject( this, &AKRStorySubsystem::OnBuildingBuilt );
				Statistics->mOnActorDismantledDelegate.AddUObject( this, &AKRStorySubsystem::OnBuildingDismantled );
			}
			if( AKRResourceSinkSubsystem* const Sink = AKRResourceSinkSubsystem::Get( GetWorld() ) )
			{
				Sink->mOnItemFailedToSinkDelegate.AddUObject( this, &AKRStorySubsystem::OnFirstItemSinkFailure );
				Sink->mOnItemsSunkDelegate.AddUObject( this, &AKRStorySubsystem::OnItemsSunk );
			}
			if( AKREventSubsystem* const Events = AKREventSubsystem::Get( GetWorld() ) )
			{
				Events->mOnCalendarSlotUnlocked.AddUniqueDynamic( this, &AKRStorySubsystem::OnCalendarSlotUnlocked );
				Events->mOnCalendarOpenedByPlayer.AddUniqueDynamic( this, &AKRStorySubsystem::OnCalendarOpenedByPlayer );
			}
		} );
}

// Offers all messages whose trigger is of the given type and passes the test. The body is in this
// source file, so the handlers that use it have to be here as well.
template<class TriggerType, class PredicateType> void AKRStorySubsystem::PlayTriggered( AKRPlayerState* instigatingPlayerState, PredicateType fits )
{
	TArray<UKRMessage*> Candidates;
	for( UKRMessage* const Message : mAllMessages )
	{
		// The cast fails for a message without a trigger and accepts classes derived from
		// TriggerType. The test therefore always receives a valid trigger.
		if( const TriggerType* const Trigger = Cast<TriggerType>( Message->mTrigger ); Trigger && fits( *Trigger ) )
		{
			Candidates.Add( Message );
		}
	}
	// An empty list is fine and leads to nothing but log lines.
	TryPlayMessages( Candidates, instigatingPlayerState );
}

// ---------------------------------------------------------------------------------------------------------------------
// Progress

void AKRStorySubsystem::OnOnboardingStepUpdated( UKROnboardingStep* newOnboardingStep )
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnOnboardingStepUpdated() Triggered - %s" ), *GetFullNameSafe( newOnboardingStep ) );
	// A step has no single instigator, so null is passed. The test for a null step keeps it from
	// being equal to the step of a trigger that has none set.
	PlayTriggered<UKRCurrentOnboardingStepDependency>(
		nullptr, [ = ]( const auto& trigger ) { return newOnboardingStep && trigger.GetOnboardingStep() == newOnboardingStep; } );
}

void AKRStorySubsystem::OnSchematicsPurchased( const TArray<TSubclassOf<UKRSchematic>>& newSchematics, AKRCharacterPlayer* purchaseInstigator )
{
	const auto GetSchematicName = []( TSubclassOf<UKRSchematic> schematic ) { return GetFullNameSafe( schematic.Get() ); };
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnSchematicsPurchased() Triggered - %s, %s" ), *GetFullNameSafe( purchaseInstigator ),
		*FString::JoinBy( newSchematics, TEXT( ", " ), GetSchematicName ) );

	// Taken once, so that all schematics of one purchase carry the same time, and the history is
	// later judged against exactly that time.
	const double Now = GetWorld()->GetTimeSeconds();
	for( const TSubclassOf<UKRSchematic> Schematic : newSchematics )
	{
		// Has to happen before the last call below, which reads the history and is meant to see
		// this purchase in it. Each schematic adds its own entry: three of one type bought
		// together leave three equal times.
		mSchematicPurchaseTimes.FindOrAdd( UKRSchematic::GetType( Schematic ) ).Add( Now );
	}

	// Null when no character stands behind the purchase. The messages are then offered without an
	// instigator.
	AKRPlayerState* const Buyer = purchaseInstigator ? purchaseInstigator->GetPlayerState<AKRPlayerState>() : nullptr;
	const auto IsNew = [ & ]( TSubclassOf<UKRSchematic> schematic ) { return newSchematics.Contains( schematic ); };
	// The first test ties the offer to this purchase. With AreDependenciesMet alone, a trigger
	// whose schematics were bought long ago could fit again at each later purchase.
	PlayTriggered<UKRSchematicPurchasedDependency>(
		Buyer, [ & ]( const auto& trigger ) { return trigger.mSchematics.ContainsByPredicate( IsNew ) && trigger.AreDependenciesMet( GetWorld() ); } );
	// The three kinds of trigger are offered in separate calls, so priority orders the messages
	// within one kind and not across all three.
	PlayTriggered<UKRSchematicTypeDependency>( Buyer, [ & ]( const auto& trigger ) { return trigger.DoesSchematicsMatchDependency( newSchematics ); } );
	PlayTriggered<UKRSchematicSpammedDependency>(
		Buyer, [ & ]( const auto& trigger ) { return trigger.DoesPurchaseHistoryMatchDependency( Now, mSchematicPurchaseTimes ); } );
}

void AKRStorySubsystem::OnGamePhaseChanged( UKRGamePhase* currentGamePhase )
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnGamePhaseChanged() Triggered - %s" ), *GetFullNameSafe( currentGamePhase ) );
	// Compares the phase value and not the asset. A null phase fits no trigger.
	PlayTriggered<UKRGamePhaseReachedDependency>(
		nullptr, [ = ]( const auto& trigger ) { return currentGamePhase && trigger.GetGamePhase() == currentGamePhase->mGamePhase; } );
}

void AKRStorySubsystem::OnGameCompleted()
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnGameCompleted() Triggered" ) );
	PlayTriggered<UKRGameCompletedDependency>( nullptr, FitsAlways );
}

void AKRStorySubsystem::OnSpaceElevatorShipmentLockedIn( AKRPlayerState* playerState, const UKRGamePhase* phase )
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnSpaceElevatorShipmentLockedIn() Triggered - %s, %s" ), *GetFullNameSafe( playerState ),
		*GetFullNameSafe( phase ) );
	// The same comparison as in OnGamePhaseChanged, but here a player acted, so he is passed on as
	// the instigator.
	PlayTriggered<UKRLockSpaceElevatorShipmentDependency>(
		playerState, [ = ]( const auto& trigger ) { return phase && trigger.GetGamePhase() == phase->mGamePhase; } );
}

void AKRStorySubsystem::OnSpaceElevatorFullyBuilt()
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnSpaceElevatorFullyBuilt() Triggered" ) );
	// SetupDelegates does not bind this handler, so nothing there limits it to the server. Without
	// the test a client would offer the messages and apply their unlocks itself.
	if( HasAuthority() )
	{
		PlayTriggered<UKRSpaceElevatorFullyBuiltDependency>( nullptr, FitsAlways );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Items and buildings

void AKRStorySubsystem::OnItemPickuped( AKRPlayerState* playerState, const FItemAmount& itemAmount )
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnItemPickuped() Triggered - %s, %s, %i" ), *GetFullNameSafe( playerState ),
		*GetFullNameSafe( itemAmount.ItemClass.Get() ), itemAmount.Amount );
	// How the amount is compared is up to the trigger. The player who picked the items up is the
	// instigator.
	PlayTriggered<UKRItemPickedUpDependency>( playerState, [ & ]( const auto& trigger ) { return trigger.DoesItemAmountMatchDependency( itemAmount ); } );
}

void AKRStorySubsystem::OnItemManuallyCrafted( AKRPlayerState* playerState, const FItemAmount& itemAmount )
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnItemManuallyCrafted() Triggered - %s, %s, %i" ), *GetFullNameSafe( playerState ),
		*GetFullNameSafe( itemAmount.ItemClass.Get() ), itemAmount.Amount );
	PlayTriggered<UKRItemsManuallyCraftedDependency>( playerState,
		[ & ]( const auto& trigger )
		{
			// Finds the count for the crafted class or one of its bases, so a trigger can name a
			// whole family of items.
			const int32* const Count = FindCountOfClass( trigger.mItemsManuallyCraftedCount, itemAmount.ItemClass );
			// The amount has to equal the count: for a count of 5, an amount of 5 fits and 6 does
			// not.
			return Count && *Count == itemAmount.Amount;
		} );
}

void AKRStorySubsystem::OnBuildingBuilt( AKRPlayerState* playerState, TSubclassOf<AActor> actorClass, const FActorBuiltData& builtData )
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnBuildingBuilt() Triggered - %s, %s" ), *GetFullNameSafe( playerState ),
		*GetFullNameSafe( actorClass.Get() ) );
	// Triggers for building and for dismantling share one class and differ in mType. The test of
	// the type leaves the dismantling ones to OnBuildingDismantled. Without it, a building put up
	// could set off a message about dismantling.
	PlayTriggered<UKRActorsBuiltDependency>( playerState, [ & ]( const auto& trigger )
		{ return trigger.mType != EActorBuiltDependencyType::ABT_DismantledTotal && IsBuiltCountReached( trigger, playerState, actorClass, builtData ); } );
}

void AKRStorySubsystem::OnBuildingDismantled( AKRPlayerState* playerState, TSubclassOf<AActor> actorClass, const FActorBuiltData& builtData )
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnBuildingDismantled() Triggered - %s, %s" ), *GetFullNameSafe( playerState ),
		*GetFullNameSafe( actorClass.Get() ) );
	// The counterpart of OnBuildingBuilt: both pass the same kind of data to IsBuiltCountReached,
	// and mType selects the number that is compared.
	PlayTriggered<UKRActorsBuiltDependency>( playerState, [ & ]( const auto& trigger )
		{ return trigger.mType == EActorBuiltDependencyType::ABT_DismantledTotal && IsBuiltCountReached( trigger, playerState, actorClass, builtData ); } );
}

void AKRStorySubsystem::OnFirstItemSinkFailure( TSubclassOf<UKRItemDescriptor> itemClass )
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnFirstItemSinkFailure() Triggered - %s" ), *GetFullNameSafe( itemClass.Get() ) );
	// The event names no player, so there is no instigator. The null test keeps an empty class
	// from matching an empty entry in the trigger's list.
	PlayTriggered<UKRItemFailedToSinkDependency>(
		nullptr, [ = ]( const auto& trigger ) { return itemClass && trigger.GetItemsFailedToSink().Contains( itemClass ); } );
}

void AKRStorySubsystem::OnItemsSunk( const TSet<TSubclassOf<UKRItemDescriptor>>& itemClasses )
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnItemsSunk() Triggered" ) );
	// One sunk class is enough for a trigger that lists several. Empty entries in the trigger's
	// list are passed over.
	const auto WasSunk = [ & ]( TSubclassOf<UKRItemDescriptor> itemClass ) { return itemClass && itemClasses.Contains( itemClass ); };
	PlayTriggered<UKRItemSinkDependency>( nullptr, [ & ]( const auto& trigger ) { return trigger.mItemClasses.ContainsByPredicate( WasSunk ); } );
}

void AKRStorySubsystem::OnToiletFlushed( AKRCharacterPlayer* byCharacter, AKRRestroom* toilet )
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnToiletFlushed() Triggered - %s, %s" ), *GetFullNameSafe( byCharacter ),
		*GetFullNameSafe( toilet ) );
	// The contents are read during this call, so it has to come before the flush empties the bowl.
	// Otherwise a trigger that names an item would find nothing.
	const UKRInventoryComponent* const Bowl = toilet ? toilet->GetStorageInventory() : nullptr;
	// A trigger without an item class fits any flush, even when no toilet was passed. One with a
	// class needs at least one such item in the bowl.
	PlayTriggered<UKRToiletFlushDependency>( byCharacter ? byCharacter->GetControllingPlayerState() : nullptr,
		[ = ]( const auto& trigger ) { return !trigger.mFlushedItemClass || ( Bowl && Bowl->GetNumItems( trigger.mFlushedItemClass ) > 0 ); } );
}

// ---------------------------------------------------------------------------------------------------------------------
// Seasonal events and arriving players

void AKRStorySubsystem::OnCalendarSlotUnlocked( int32 slot, bool isRandomUnlock, UKRUnlock* unlock )
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnCalendarSlotUnlocked() Triggered - Slot: %i, Is Random Unlock: %s, Unlock: %s" ), slot,
		*LexToString( isRandomUnlock ), *GetFullNameSafe( unlock ) );
	// The slot and the unlock serve the log only. Whether a trigger fits is asked of the trigger
	// itself, against the state at this moment.
	PlayTriggered<UKRCalendarSlotUnlockedDependency>( nullptr, [ this ]( const auto& trigger ) { return trigger.AreDependenciesMet( this ); } );
}

void AKRStorySubsystem::OnCalendarOpenedByPlayer( AKRCharacterPlayer* byCharacter, AKRBuildableCalendar* calendar, bool firstTime )
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnCalendarOpenedByPlayer() Triggered - Player: %s, Calendar Buildable: %s, First Time: %s" ),
		*GetFullNameSafe( byCharacter ), *GetFullNameSafe( calendar ), *LexToString( firstTime ) );
	// The first opening fits every trigger of this type, a later one only those that are not
	// limited to the first time. No instigator is passed, so messages shared by proximity go to
	// all players.
	PlayTriggered<UKRCalendarOpenedDependency>( nullptr, [ = ]( const auto& trigger ) { return firstTime || !trigger.mFirstTimeOnly; } );
}

void AKRStorySubsystem::OnPlayerFinishedSpawning( AKRCharacterPlayer* character )
{
	UE_LOG( LogNarrative, VeryVerbose, TEXT( "AKRStorySubsystem::OnPlayerFinishedSpawning() Triggered - %s" ), *GetFullNameSafe( character ) );
	// Null for a character that is missing or that no player controls. The messages below are then
	// offered without an instigator, and the awaited message is not sent.
	AKRPlayerState* const State = character ? character->GetControllingPlayerState() : nullptr;
	PlayTriggered<UKREventDisabledDependency>( State, [ this ]( const auto& trigger ) { return trigger.AreDependenciesMet( this ); } );

	// The step offers its message only once. If every player had left or was still loading then, the tutorial would wait for ever.
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( GetWorld() );
	// Each link may be missing, and a null at any point leaves RemoteCalls null, which skips the
	// delivery.
	const AKRPlayerController* const Player = State ? State->GetOwningController() : nullptr;
	auto* const RemoteCalls = Player ? Player->GetRemoteCallObjectOfClass<UKRStorySubsystemRemoteCallObject>() : nullptr;
	if( UKRMessage* const Awaited = Tutorial ? Tutorial->GetAwaitedMessage() : nullptr; Awaited && RemoteCalls )
	{
		// Sent straight to this one player, past TryPlayMessages. The conditions and the record of
		// played messages are not consulted, the unlocks are not applied again, and the other
		// players get nothing.
		RemoteCalls->Client_ForwardMessagesToGameUI( { Awaited } );
	}
}
