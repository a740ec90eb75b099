/*
 * Decides which seasonal events run and provides what they bring: gift rain, calendars and
 * mini-games. With authority the list of events is worked out on first request, from the system
 * date, the switches that disable events and the command line, and is then kept and replicated;
 * clients only read it. BeginPlay starts each listed event. The subsystem also stores calendar
 * data by rewards class and remembers which players have opened a calendar, following each player
 * state so that a replacement takes over its entry.
 */
#include "World/KREventSubsystem.h"

#include "Buildables/KRBuildableCalendar.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Misc/CommandLine.h"
#include "Misc/DateTime.h"
#include "Misc/Parse.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRUnlock.h"
#include "Settings/KRGameUserSettings.h"
#include "World/KRCalendarRewards.h"
#include "World/KREventDeveloperSettings.h"
#include "World/KRGiftRainSpawner.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREventDeveloperSettings )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KREventSubsystem )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSeasonalEvent )

AKREventSubsystem* AKREventSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mEventSubsystem ); }

AKREventSubsystem* AKREventSubsystem::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mEventSubsystem ); }

AKREventSubsystem* AKREventSubsystem::GetEventSubsystem( UObject* worldContext ) { return Get( worldContext ); }

void AKREventSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKREventSubsystem, mCurrentEvents );
}

void AKREventSubsystem::BeginPlay()
{
	Super::BeginPlay();
	// A copy, so that the loop is not disturbed if a handler leads to a change of the list.
	const TArray<EEvents> Events = GetCurrentEvents();
	for( const EEvents Event : Events )
	{
		OnBeginEvent_Native( Event );
	}
}

void AKREventSubsystem::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// Delegate bindings do not survive a save, so each remembered player state has to be followed
	// again. The sets can hold null, which ReplacePlayerState puts in the place of a destroyed
	// state.
	for( auto& Entry : mCalendarsOpenedByPlayers )
	{
		for( AKRPlayerState* const PlayerState : Entry.Value.PlayerStates )
		{
			if( PlayerState )
			{
				FollowPlayerState( PlayerState );
			}
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Which events run

bool AKREventSubsystem::IsInSeason( const UObject* worldContext, const TArray<EEvents>& relevantEvents )
{
	const AKREventSubsystem* const Events = relevantEvents.IsEmpty() ? nullptr : Get( worldContext );
	const auto IsRelevant = [ & ]( EEvents event ) { return relevantEvents.Contains( event ); };
	// An empty list means that there is no restriction, which holds even without a subsystem.
	// Otherwise one running event from the list is enough.
	return relevantEvents.IsEmpty() || ( Events && Events->GetCurrentEvents().ContainsByPredicate( IsRelevant ) );
}

const TArray<EEvents>& AKREventSubsystem::GetCurrentEvents() const
{
	// The first call with authority fills the list, so other code should come through here and not
	// read the member too early.
	CacheCurrentEvents();
	return mCurrentEvents;
}

void AKREventSubsystem::CacheCurrentEvents() const
{
	// A list that is not empty has been worked out already and stays as it is, even if a date
	// passes during the session. Clients wait for replication.
	if( !HasAuthority() || !mCurrentEvents.IsEmpty() )
	{
		return;
	}
	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	const TPair<bool, const TCHAR*> Switches[] = {
		{ Settings && Settings->GetBoolOptionValue( TEXT( "KR.DisableSeasonalEvents" ) ), TEXT( "option" ) },
		{ GetDefault<UKREventDeveloperSettings>()->mDisableEvents, TEXT( "developer settings" ) },
		{ FParse::Param( FCommandLine::Get(), TEXT( "DisableSeasonalEvents" ) ), TEXT( "launch option" ) },
	};
	bool IsDisabled = false;
	for( const TPair<bool, const TCHAR*>& Switch : Switches )
	{
		// No early exit, so that the log names each switch that disables the events.
		IsDisabled |= Switch.Key;
		UE_CLOG( Switch.Key, LogSeasonalEvents, Log, TEXT( "AKREventSubsystem::GetCurrentEvents: Seasonal events is disabled by %s" ), Switch.Value );
	}
	if( !IsDisabled )
	{
		FindRunningEvents();
	}
	if( mCurrentEvents.IsEmpty() )
	{
		// The entry marks the result as known. With an empty list, every call would check the
		// dates and write to the log again.
		mCurrentEvents.Add( EEvents::EV_None );
		UE_LOG( LogSeasonalEvents, Log, TEXT( "AKREventSubsystem::GetCurrentEvents: No active seasonal events" ) );
	}
}

void AKREventSubsystem::FindRunningEvents() const
{
	const FDateTime Now = FDateTime::Now();
	for( const TPair<EEvents, FKREventData>& Event : mEvents )
	{
		if( ShouldRunEvent( Event.Value.mStartDate, Event.Value.mEndDate, Now ) )
		{
			mCurrentEvents.AddUnique( Event.Key );
			UE_LOG( LogSeasonalEvents, Log, TEXT( "AKREventSubsystem::GetCurrentEvents: Seasonal event %s is active by the system datetime %s" ),
				*StaticEnum<EEvents>()->GetNameStringByValue( static_cast<int64>( Event.Key ) ), *Now.ToString() );
		}
	}
	FDateTime Overridden;
	if( GetOverridenEventDateTime( EEvents::EV_Christmas, Overridden ) )
	{
		// The command line adds Christmas whatever the date is. AddUnique keeps it single if the
		// date has already brought it.
		mCurrentEvents.AddUnique( EEvents::EV_Christmas );
		UE_LOG( LogSeasonalEvents, Log,
			TEXT( "AKREventSubsystem::GetCurrentEvents: Seasonal event Christmas is active with command line argument. OverriddenDate: %s" ),
			*Overridden.ToString() );
	}
}

bool AKREventSubsystem::FindStartOfDay( const FSimpleDate& date, int32 year, FDateTime& out_startOfDay ) const
{
	if( date.mMonth < 1 || date.mMonth > 12 )
	{
		// Logged once, because otherwise each check of the dates would repeat the warning.
		UE_CLOG( !mHasLoggedInvalidMonth, LogSeasonalEvents, Warning, TEXT( "The window of a seasonal event has the month %i. The event never runs." ),
			date.mMonth );
		mHasLoggedInvalidMonth = true;
		return false;
	}
	// The sum is made in 64 bits so that it cannot overflow, and is held within the years that
	// FDateTime accepts.
	const int32 Year = static_cast<int32>( FMath::Clamp<int64>( int64( year ) + date.mYearOffset, 1, 9999 ) );
	// The day is fitted to the month, as FDateTime rejects impossible dates: 31 February becomes
	// the 28th, or the 29th in a leap year.
	out_startOfDay = FDateTime( Year, date.mMonth, FMath::Clamp( date.mDay, 1, FDateTime::DaysInMonth( Year, date.mMonth ) ) );
	return true;
}

bool AKREventSubsystem::ShouldRunEvent( const FSimpleDate& startDate, const FSimpleDate& endDate, const FDateTime& date ) const
{
	const int32 Year = FDateTime::Now().GetYear();
	const auto IsInWindowOf = [ & ]( int32 year )
	{
		FDateTime Start, End;
		// Both limits are the midnight at which their day begins, so the end date itself is no
		// longer part of the event: with an end of 27 December, the 26th is the last day.
		return FindStartOfDay( startDate, year, Start ) && FindStartOfDay( endDate, year, End ) && date > Start && date < End;
	};
	// A window that reaches into another year may have begun last year. For 1 December to 6
	// January with an offset of 1, 3 January 2025 is outside the window that starts in 2025 but
	// inside the one that starts in 2024.
	return IsInWindowOf( Year ) || ( endDate.mYearOffset != 0 && IsInWindowOf( Year - 1 ) );
}

bool AKREventSubsystem::GetOverridenEventDateTime( EEvents event, FDateTime& out_dateTime )
{
	FString Day;
	if( event != EEvents::EV_Christmas || !FParse::Value( FCommandLine::Get(), TEXT( "Christmas=" ), Day ) )
	{
		return false;
	}
	const FDateTime Now = FDateTime::Now();
	// Only the day comes from the command line, held between 1 and 31. Christmas=40 gives the
	// 31st, and text that is not a number counts as 0 and gives the 1st.
	out_dateTime = FDateTime( 2020, 12, FMath::Clamp( FCString::Atoi( *Day ), 1, 31 ), Now.GetHour(), Now.GetMinute(), Now.GetSecond(), Now.GetMillisecond() );
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// What the events bring

void AKREventSubsystem::OnBeginEvent_Native( EEvents event )
{
	// Without authority, or if the event has no spawner class, this is null and only the event
	// notification below takes place.
	if( const TSubclassOf<AKRGiftRainSpawner> SpawnerClass = HasAuthority() ? mEventGiftSpawnerClasses.FindRef( event ) : nullptr )
	{
		FActorSpawnParameters Parameters;
		Parameters.Owner = this;
		// The spawner is placed at the origin, and something that happens to be there must not
		// prevent it from spawning.
		Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
		mActiveGiftRainSpawners.Add( event, GetWorld()->SpawnActor<AKRGiftRainSpawner>( SpawnerClass, FTransform::Identity, Parameters ) );
	}
	OnBeginEvent( event );
}

TSubclassOf<AKRBuildableCalendar> AKREventSubsystem::GetCalendarClassForCurrentEvent() const
{
	// The first running event that has a calendar wins, so the order of the list matters if
	// several events overlap.
	const EEvents* const Event = GetCurrentEvents().FindByPredicate( [ this ]( EEvents event ) { return mBuildableCalendarClass.Contains( event ); } );
	return Event ? mBuildableCalendarClass.FindRef( *Event ) : nullptr;
}

TSubclassOf<AKRBuildable> AKREventSubsystem::GetHubMiniGameClassForCurrentEvent() const
{
	const EEvents* const Event = GetCurrentEvents().FindByPredicate( [ this ]( EEvents event ) { return mHubMiniGameClass.Contains( event ); } );
	// Unlike the calendar, the mini-game falls back to the entry for EV_None, which serves the
	// time outside events.
	return mHubMiniGameClass.FindRef( Event ? *Event : EEvents::EV_None );
}

AKRGiftRainSpawner* AKREventSubsystem::GetRandomActiveGiftRainSpawner() const
{
	// The event is drawn first and its spawner looked up afterwards, so an event without a spawner
	// is as likely to be drawn as the others.
	return mCurrentEvents.IsEmpty() ? nullptr : GetGiftRainSpawnerForEvent( mCurrentEvents[ FMath::RandHelper( mCurrentEvents.Num() ) ] );
}

// ---------------------------------------------------------------------------------------------------------------------
// The calendar

bool AKREventSubsystem::CanOpenCalendarSlot( EEvents event, int32 dayNumber ) const
{
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	if( event != EEvents::EV_Christmas || !IsEventActive( event ) || !GameState )
	{
		return false;
	}
	const FDateTime Today = GameState->GetServerLocalDateTime();
	// The event may already run on 30 November, but no slot opens before December.
	if( Today.GetMonth() == 11 && Today.GetDay() == 30 )
	{
		return false;
	}
	// In December a slot opens on its day and stays open: on the 5th, slots 1 to 5 can be opened.
	// After the turn of the year all of them can, so 3 January does not close slot 24.
	return Today.GetMonth() != 12 || Today.GetDay() >= dayNumber;
}

void AKREventSubsystem::StoreCalendarData( TSubclassOf<UKRCalendarRewards> rewardsClass, const FCalendarData& data )
{
	// Data already stored for the same class is replaced.
	mCalendarData.Add( rewardsClass, data );
}

const FCalendarData* AKREventSubsystem::GetStoredCalendarData( TSubclassOf<UKRCalendarRewards> rewardsClass ) const
{
	// Points into the map, or is null if nothing is stored. Do not keep the pointer, as adding
	// another class may move the entries.
	return mCalendarData.Find( rewardsClass );
}

FCalendarData* AKREventSubsystem::GetStoredCalendarData( TSubclassOf<UKRCalendarRewards> rewardsClass ) { return mCalendarData.Find( rewardsClass ); }

const TSet<TObjectPtr<AKRPlayerState>>& AKREventSubsystem::GetPlayersThatHaveSeenCalendar( TSubclassOf<UKRCalendarRewards> rewardsClass )
{
	// Adds an empty set for an unknown class, so that there is always something to refer to. The
	// reference should not be kept while other classes may be added.
	return mCalendarsOpenedByPlayers.FindOrAdd( rewardsClass ).PlayerStates;
}

void AKREventSubsystem::OnPlayerOpenedCalendar( AKRCharacterPlayer* player, AKRBuildableCalendar* calendar )
{
	AKRPlayerState* const PlayerState = HasAuthority() && IsValid( player ) && IsValid( calendar ) ? player->GetPlayerState<AKRPlayerState>() : nullptr;
	if( !PlayerState )
	{
		return;
	}
	TSet<TObjectPtr<AKRPlayerState>>& Players = mCalendarsOpenedByPlayers.FindOrAdd( mCalendarRewardsClass ).PlayerStates;
	// Has to be read before the player is added, or no opening would ever count as the first.
	const bool IsFirstTime = !Players.Contains( PlayerState );
	if( IsFirstTime )
	{
		Players.Add( PlayerState );
		FollowPlayerState( PlayerState );
	}
	// Sent at each opening. Listeners tell the first one by the flag.
	mOnCalendarOpenedByPlayer.Broadcast( player, calendar, IsFirstTime );
}

void AKREventSubsystem::FollowPlayerState( AKRPlayerState* playerState )
{
	// A lambda cannot be added uniquely, so an earlier binding is removed first. Following the
	// same state twice thus leaves one binding.
	playerState->mOnReplaced.RemoveAll( this );
	playerState->mOnReplaced.AddWeakLambda( this,
		[ this, playerState ]( AKRPlayerState* replacement )
		{
			// The entry moves to the replacement before that is followed in turn. When the
			// previous state is destroyed later, it is no longer in any set and nothing more
			// happens.
			ReplacePlayerState( playerState, replacement );
			FollowPlayerState( replacement );
		} );
	playerState->OnDestroyed.AddUniqueDynamic( this, &AKREventSubsystem::OnPlayerStateDestroyed );
}

void AKREventSubsystem::OnPlayerStateDestroyed( AActor* playerState ) { ReplacePlayerState( Cast<AKRPlayerState>( playerState ), nullptr ); }

void AKREventSubsystem::ReplacePlayerState( AKRPlayerState* previous, AKRPlayerState* replacement )
{
	for( auto& Entry : mCalendarsOpenedByPlayers )
	{
		// Only sets that held the previous state receive the replacement, so nobody is recorded
		// for a calendar they have not opened.
		if( Entry.Value.PlayerStates.Remove( previous ) > 0 )
		{
			Entry.Value.PlayerStates.Add( replacement );
		}
	}
}
