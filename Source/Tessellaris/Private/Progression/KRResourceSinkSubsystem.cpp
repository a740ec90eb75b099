/*
 * Turns sunk items into points on separate tracks, and points into coupons, one for each level
 * reached. AddPoints_ThreadSafe only queues an accepted item; Tick empties the queues, and
 * CalculateLevel then raises the levels and adds the coupons. The server does this work and
 * replicates totals, levels, coupons and history, while each machine builds the level thresholds
 * from data tables for itself. BeginPlay must build those thresholds before it fits the loaded
 * totals to the loaded levels. A timer closes one interval of the point history each minute.
 */
#include "Progression/KRResourceSinkSubsystem.h"

#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "EnumName.h"
#include "KRGameThread.h"
#include "KRTelemetryEvent.h"
#include "Net/UnrealNetwork.h"
#include "Progression/ClassLists.h"
#include "Progression/KRResourceSinkSettings.h"
#include "Progression/KRSchematicManager.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceSinkSubsystem )

AKRResourceSinkSubsystem::AKRResourceSinkSubsystem()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.TickInterval = 1.f;

	// At least one point is kept. With a size of 0, CalculateAccumulatedPointsPastInterval would
	// try to remove the first entry of an empty history.
	mNumHistoryPoints = FMath::Max( GetDefault<UKRResourceSinkSettings>()->mNumGlobalHistoryPoints, 1 );
	mTotalPoints.SetNumZeroed( NumTracks );
	mCurrentPointLevels.SetNumZeroed( NumTracks );
	mLastSeenPointLevel.SetNumZeroed( NumTracks );
	mGlobalPointHistoryValues.SetNum( NumTracks );
	for( FResourceSinkHistory& History : mGlobalPointHistoryValues )
	{
		// The history starts at full length with zeros, so the first real interval already pushes
		// out an old entry and the length stays constant.
		History.Values.SetNumZeroed( mNumHistoryPoints );
	}
}

AKRResourceSinkSubsystem* AKRResourceSinkSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mResourceSinkSubsystem ); }

AKRResourceSinkSubsystem* AKRResourceSinkSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mResourceSinkSubsystem );
}

void AKRResourceSinkSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRResourceSinkSubsystem, mTotalPoints );
	DOREPLIFETIME( AKRResourceSinkSubsystem, mNumResourceSinkCoupons );
	DOREPLIFETIME( AKRResourceSinkSubsystem, mCurrentPointLevels );
	DOREPLIFETIME( AKRResourceSinkSubsystem, mGlobalPointHistoryValues );
}

// ---------------------------------------------------------------------------------------------------------------------
// Starting, saving and loading

void AKRResourceSinkSubsystem::BeginPlay()
{
	Super::BeginPlay();

	// Clients need the thresholds too, because they work out the progress to the next coupon from
	// the replicated totals and levels.
	SetupRewardLevelData( EResourceSinkTrack::RST_Default, UKRResourceSinkSettings::GetRewardLevelsDataTable() );
	SetupRewardLevelData( EResourceSinkTrack::RST_Exploration, UKRResourceSinkSettings::GetExplorationRewardLevelsDataTable() );

	if( HasAuthority() )
	{
		constexpr float HistoryInterval = 60.f;
		GetWorldTimerManager().SetTimer(
			mAccumulatedPointsTimerHandle, this, &AKRResourceSinkSubsystem::CalculateAccumulatedPointsPastInterval, HistoryInterval, true );

		// The default track is read first. SetupPointData keeps the first entry for an item, so an
		// item listed in both tables earns its points on the default track.
		SetupPointData( EResourceSinkTrack::RST_Default, UKRResourceSinkSettings::GetPointsDataTable() );
		SetupPointData( EResourceSinkTrack::RST_Exploration, UKRResourceSinkSettings::GetExplorationPointsDataTable() );
		for( const EResourceSinkTrack Track : AllTracks )
		{
			UE_CLOG( mRequiredPointsPerLevel[ int32( Track ) ].IsEmpty(), LogResourceSink, Error,
				TEXT( "The sink track %s pays no coupons, because its table of reward levels is missing or empty" ), *GetEnumName( Track ) );
			// Runs after SetupRewardLevelData, since it compares the totals with the thresholds
			// built there.
			ClampTotalToLevel( Track );
		}
		InitCouponClass();

		for( const auto& Reward : GetDefault<UKRResourceSinkSettings>()->mCustomRewards )
		{
			// Items whose reward was already given stay out of the waiting set, so loading a game
			// does not offer their reward again.
			if( !mSunkenItemsWithCustomReward.Contains( Reward.Key ) )
			{
				mNotYetSunkenItemsWithCustomReward.Add( Reward.Key );
			}
		}
	}
	// Levels reached before play began do not count as news for HasTrackGivenCouponSinceLastCheck.
	mLastSeenPointLevel = mCurrentPointLevels;
}

// Unrolls the rows into running totals, so that entry N is the total at which level N is left
// behind. Rows of 100 points repeated twice and 250 points once give 100, 200 and 450. The last
// row's 250 remains as the step for levels past the end of the table. A missing table leaves the
// track without thresholds, which GetRequiredPointsForLevel reports as MAX_int64.
void AKRResourceSinkSubsystem::SetupRewardLevelData( EResourceSinkTrack track, const UDataTable* table )
{
	if( !table )
	{
		return;
	}
	TArray<FResourceSinkRewardLevelsData*> Rows;
	table->GetAllRows( TEXT( "SetupRewardLevelData" ), Rows );

	int64 Sum = 0;
	for( const FResourceSinkRewardLevelsData* const Row : Rows )
	{
		for( int32 Repeat = 0; Repeat < Row->NumRepeats; ++Repeat )
		{
			Sum += Row->RequiredPoints;
			mRequiredPointsPerLevel[ int32( track ) ].Add( Sum );
			mPointsPerLevelPastTable[ int32( track ) ] = Row->RequiredPoints;
		}
	}
}

void AKRResourceSinkSubsystem::SetupPointData( EResourceSinkTrack track, const UDataTable* table )
{
	if( !table )
	{
		return;
	}
	TArray<FResourceSinkPointsData*> Rows;
	table->GetAllRows( TEXT( "SetupPointData" ), Rows );

	for( const FResourceSinkPointsData* const Row : Rows )
	{
		// Both 0 and -1 mean that there is no override. With Points at 10, an override of 0 or -1
		// gives 10, and an override of 25 gives 25.
		const bool IsOverridden = Row->OverriddenResourceSinkPoints != 0 && Row->OverriddenResourceSinkPoints != -1;
		const int32 Points = IsOverridden ? Row->OverriddenResourceSinkPoints : Row->Points;
		if( Row->ItemClass && Points != 0 && !mCachedResourceSinkPoints.Contains( Row->ItemClass ) )
		{
			mCachedResourceSinkPoints.Add( Row->ItemClass, FResourceSinkValuePair32{ track, Points } );
		}
	}
}

// Brings a total that disagrees with its level, for example after the table has changed, back into
// the range of that level. With thresholds 100, 200 and 450, level 1 spans 100 to 200: a total of
// 40 becomes 100, and a total of 500 becomes 200. Without the upper bound, the next sunk item
// would pay a coupon for each threshold already passed.
void AKRResourceSinkSubsystem::ClampTotalToLevel( EResourceSinkTrack track )
{
	const int32 Level = GetCurrentPointLevel( track );
	int64& Total = mTotalPoints[ int32( track ) ];
	Total = FMath::Min( Total, GetRequiredPointsForLevel( track, Level ) );
	// A track without thresholds has MAX_int64 as its lower bound as well. Raising the total to
	// that value would keep the loop in CalculateLevel running without end.
	if( Level > 0 && GetRequiredPointsForLevel( track, Level - 1 ) != MAX_int64 )
	{
		Total = FMath::Max( Total, GetRequiredPointsForLevel( track, Level - 1 ) );
	}
}

void AKRResourceSinkSubsystem::InitCouponClass()
{
	mCouponClass = UKRResourceSinkSettings::GetCouponClass();
	UE_CLOG( !mCouponClass, LogResourceSink, Error, TEXT( "Couldn't load resource sink coupon class, so there are no coupons" ) );
}

// Counting the queued points also pays for the levels they reach, so the saved totals, levels and
// coupons agree with each other.
void AKRResourceSinkSubsystem::PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// The items behind the queued points are gone already.
	HandleQueuedPoints();
}

void AKRResourceSinkSubsystem::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// A damaged save may hold another number of tracks.
	mTotalPoints.SetNumZeroed( NumTracks );
	mCurrentPointLevels.SetNumZeroed( NumTracks );
	mGlobalPointHistoryValues.SetNum( NumTracks );
	KRClassLists::RemoveMissing( mItemsFailedToSink );
	// A class that could not be loaded leaves a null key in the set.
	mSunkenItemsWithCustomReward.Remove( nullptr );

	constexpr int32 FirstVersionWithTracks = 32;
	// Older saves hold one set of values without tracks, which moves to the default track. A save
	// of version 31 is converted, one of version 32 is not.
	if( saveVersion < FirstVersionWithTracks )
	{
		for( int32& Points : mGlobalPointHistory )
		{
			// A negative count, as an int32 gives when it runs over, becomes the largest value
			// instead.
			Points = Points < 0 ? MAX_int32 : Points;
		}
		constexpr int32 Track = int32( EResourceSinkTrack::RST_Default );
		mCurrentPointLevels[ Track ] = mCurrentPointLevel;
		mTotalPoints[ Track ] = mTotalResourceSinkPoints;
		mGlobalPointHistoryValues[ Track ].Values = mGlobalPointHistory;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Sinking

bool AKRResourceSinkSubsystem::AddPoints_ThreadSafe( TSubclassOf<UKRItemDescriptor> itemClass )
{
	if( !HasAuthority() )
	{
		return false;
	}
	const FResourceSinkValuePair32* const Points = mCachedResourceSinkPoints.Find( itemClass );
	// An item is refused when it has no entry in the point tables, is worth less than 1 point or
	// may not be discarded. Negative values do get into the cache, so the test for 1 is needed
	// here.
	if( !Points || Points->Value < 1 || !UKRItemDescriptor::CanBeDiscarded( itemClass ) )
	{
		if( !mItemsFailedToSink.Contains( itemClass ) )
		{
			// The same item can be queued several times before the next Tick, so
			// HandleQueuedFailedItems tests again before it announces it.
			mQueuedFailedItems.Enqueue( itemClass );
		}
		return false;
	}

	if( !mIsCouponEverSunk && itemClass == mCouponClass )
	{
		// Several coupons may be sunk before the posted call runs. TriggerCyberCoupon therefore
		// checks the flag again, and TriggerCustomReward does the same with its set.
		KRGameThread::Post( this, &AKRResourceSinkSubsystem::TriggerCyberCoupon );
	}
	if( mNotYetSunkenItemsWithCustomReward.Contains( itemClass ) )
	{
		KRGameThread::Post( this, [ itemClass ]( AKRResourceSinkSubsystem& self ) { self.TriggerCustomReward( itemClass ); } );
	}
	UE_LOG( LogResourceSink, VeryVerbose, TEXT( "Resource sink collected item %s worth %d points on track %s" ),
		*UKRItemDescriptor::GetItemName( itemClass ).ToString(), Points->Value, *GetEnumName( Points->TrackType ) );

	mQueuedPoints.Enqueue( *Points );
	mQueuedItemClasses.Enqueue( itemClass );
	return true;
}

void AKRResourceSinkSubsystem::Tick( float dt )
{
	Super::Tick( dt );
	// Points go first, so the totals normally include the items that are announced next. An item
	// queued between the two steps is announced one tick before its points count.
	HandleQueuedPoints();
	HandleQueuedItemClasses();
	HandleQueuedFailedItems();
}

void AKRResourceSinkSubsystem::HandleQueuedPoints()
{
	if( mQueuedPoints.IsEmpty() )
	{
		return;
	}
	for( FResourceSinkValuePair32 Points; mQueuedPoints.Dequeue( Points ); )
	{
		mTotalPoints[ int32( Points.TrackType ) ] += Points.Value;
		int32& Interval = mAccumulatedPointsThisInterval[ int32( Points.TrackType ) ];
		// Adds only what still fits, so the interval stops at MAX_int32 instead of wrapping. With
		// room for 5 more, an item worth 12 adds 5.
		Interval += FMath::Min( Points.Value, MAX_int32 - Interval );
	}
	// One pass after the whole queue is enough, because CalculateLevel can climb several levels at
	// once.
	CalculateLevel();
}

// Gathers the classes in a set, so 500 sunk items of one class reach the listeners as a single
// entry.
void AKRResourceSinkSubsystem::HandleQueuedItemClasses()
{
	TSet<TSubclassOf<UKRItemDescriptor>> Sunk;
	for( TSubclassOf<UKRItemDescriptor> Item; mQueuedItemClasses.Dequeue( Item ); )
	{
		Sunk.Add( Item );
	}
	if( !Sunk.IsEmpty() )
	{
		mOnItemsSunkDelegate.Broadcast( Sunk );
	}
}

void AKRResourceSinkSubsystem::HandleQueuedFailedItems()
{
	for( TSubclassOf<UKRItemDescriptor> Item; mQueuedFailedItems.Dequeue( Item ); )
	{
		// Without a game state the item is dropped unrecorded, so a later attempt to sink it can
		// still be announced. Once recorded, it is not announced again.
		if( AKRGameState::Get( GetWorld() ) && !mItemsFailedToSink.Contains( Item ) )
		{
			mOnItemFailedToSinkDelegate.Broadcast( Item );
			mItemsFailedToSink.Add( Item );
		}
	}
}

// Climbs as long as the total reaches the threshold of the current level. With thresholds 100, 200
// and 450, a total of 210 at level 0 gives level 2 and two coupons. A track without thresholds
// asks for MAX_int64 and so stays where it is.
void AKRResourceSinkSubsystem::CalculateLevel()
{
	for( const EResourceSinkTrack Track : AllTracks )
	{
		int32& Level = mCurrentPointLevels[ int32( Track ) ];
		while( GetNumTotalPoints( Track ) >= GetRequiredPointsForLevel( Track, Level ) )
		{
			// The level rises before the coupon is added, because the telemetry sent with the
			// coupon reads the number earned so far from the level.
			++Level;
			AddResourceSinkCoupons( 1, true, Track == EResourceSinkTrack::RST_Default ? ECouponSource::CS_DefaultTrack : ECouponSource::CS_ExplorationTrack );
			UE_LOG( LogResourceSink, Verbose, TEXT( "Unlocked new level(%d) for track %s, num coupons: %d, Accumulated points: %lld" ), Level,
				*GetEnumName( Track ), mNumResourceSinkCoupons, GetNumTotalPoints( Track ) );
		}
	}
}

void AKRResourceSinkSubsystem::CalculateAccumulatedPointsPastInterval()
{
	// Points still waiting in the queue belong to the interval that ends now.
	HandleQueuedPoints();
	for( int32 Track = 0; Track < NumTracks; ++Track )
	{
		TArray<int32>& History = mGlobalPointHistoryValues[ Track ].Values;
		// The oldest entry is at index 0. With a size of 3, the history 3, 5, 9 and a new count of
		// 7 become 5, 9, 7.
		if( History.Num() >= mNumHistoryPoints )
		{
			History.RemoveAt( 0 );
		}
		History.Add( mAccumulatedPointsThisInterval[ Track ] );
		mAccumulatedPointsThisInterval[ Track ] = 0;
	}
}

// True means that the schematic was handed to the manager, not that the manager granted it:
// GiveAccessToSchematic returns nothing and refuses, for example, a schematic that is already
// purchased.
bool AKRResourceSinkSubsystem::GrantReward( TSubclassOf<UKRSchematic> schematic )
{
	AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
	if( !Schematics || !schematic )
	{
		return false;
	}
	Schematics->GiveAccessToSchematic( schematic, nullptr );
	return true;
}

void AKRResourceSinkSubsystem::TriggerCyberCoupon()
{
	if( !mIsCouponEverSunk )
	{
		// The flag stays false when there is no manager or no schematic, so the next sunk coupon
		// tries again.
		mIsCouponEverSunk = GrantReward( GetDefault<UKRResourceSinkSettings>()->mCyberCouponSchematic );
	}
}

void AKRResourceSinkSubsystem::TriggerCustomReward( TSubclassOf<UKRItemDescriptor> item )
{
	// FindRef gives a null class for an item without a setting. GrantReward refuses that, and the
	// item keeps waiting in its set.
	if( mNotYetSunkenItemsWithCustomReward.Contains( item ) && GrantReward( GetDefault<UKRResourceSinkSettings>()->mCustomRewards.FindRef( item ) ) )
	{
		mSunkenItemsWithCustomReward.Add( item );
		mNotYetSunkenItemsWithCustomReward.Remove( item );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Points and coupons

bool AKRResourceSinkSubsystem::FindResourceSinkPointsForItem(
	TSubclassOf<UKRItemDescriptor> itemDescriptor, int32& out_numPoints, EResourceSinkTrack& out_itemTrack ) const
{
	// When the item is unknown, both outputs keep the values the caller gave them, so only the
	// return value tells whether they are usable.
	const FResourceSinkValuePair32* const Points = mCachedResourceSinkPoints.Find( itemDescriptor );
	if( Points )
	{
		out_numPoints = Points->Value;
		out_itemTrack = Points->TrackType;
	}
	return Points != nullptr;
}

int64 AKRResourceSinkSubsystem::GetRequiredPointsForLevel( EResourceSinkTrack track, int32 level ) const
{
	const TArray<int64>& Thresholds = mRequiredPointsPerLevel[ int32( track ) ];
	if( Thresholds.IsEmpty() )
	{
		return MAX_int64;
	}
	if( Thresholds.IsValidIndex( level ) )
	{
		return Thresholds[ level ];
	}
	const int64 Step = mPointsPerLevelPastTable[ int32( track ) ];
	// Past the table, each level costs the last row's points again. With thresholds 100, 200, 450
	// and a step of 250, level 3 needs 450 + (3 - 3 + 1) * 250 = 700 and level 4 needs 950. A step
	// of 0 gives MAX_int64, since a threshold that stood still would let CalculateLevel loop for
	// ever.
	return Step > 0 ? Thresholds.Last() + ( int64( level ) - Thresholds.Num() + 1 ) * Step : MAX_int64;
}

int64 AKRResourceSinkSubsystem::GetNumPointsToNextCoupon( EResourceSinkTrack track ) const
{
	return GetRequiredPointsForLevel( track, GetCurrentPointLevel( track ) ) - GetNumTotalPoints( track );
}

// Measures the share of the current level only. At level 1 between 100 and 200, a total of 130
// gives 30 / 100 = 0.3.
float AKRResourceSinkSubsystem::GetProgressionTowardsNextCoupon( EResourceSinkTrack track ) const
{
	const int32 Level = GetCurrentPointLevel( track );
	const double Start = Level >= 1 ? double( GetRequiredPointsForLevel( track, Level - 1 ) ) : 0.0;
	const double Span = double( GetRequiredPointsForLevel( track, Level ) ) - Start;
	const double Done = double( GetNumTotalPoints( track ) ) - Start;
	// A row that requires 0 points makes two neighbouring thresholds equal, and the division would
	// fail.
	if( FMath::IsNearlyZero( Span ) )
	{
		return Done >= Span ? 1.f : 0.f;
	}
	return float( Done / Span );
}

// Asking also resets the answer: a second call returns false until another level is reached. Two
// callers on one machine would therefore take the news from each other.
bool AKRResourceSinkSubsystem::HasTrackGivenCouponSinceLastCheck( EResourceSinkTrack track )
{
	const bool HasGiven = GetCurrentPointLevel( track ) > mLastSeenPointLevel[ int32( track ) ];
	mLastSeenPointLevel[ int32( track ) ] = GetCurrentPointLevel( track );
	return HasGiven;
}

// Each level pays exactly one coupon, so the level of a track is also the number of coupons it has
// given. Spending coupons does not lower it.
int32 AKRResourceSinkSubsystem::GetNumTotalCouponsFromSource( ECouponSource source ) const
{
	switch( source )
	{
	case ECouponSource::CS_DefaultTrack: return GetCurrentPointLevel( EResourceSinkTrack::RST_Default );
	case ECouponSource::CS_ExplorationTrack: return GetCurrentPointLevel( EResourceSinkTrack::RST_Exploration );
	default: return 0;
	}
}

void AKRResourceSinkSubsystem::AddResourceSinkCoupons( int32 numCoupons, bool sendTelemetryData, ECouponSource couponSource )
{
	if( !HasAuthority() )
	{
		return;
	}
	mNumResourceSinkCoupons += numCoupons;
	if( sendTelemetryData )
	{
		SubmitTelemetryEvent( GetWorld(), TEXT( "coupon_acquired" ),
			[ & ]( UDJSONObject& event )
			{
				event.AddIntegerField( TEXT( "num_coupons" ), numCoupons );
				event.AddIntegerField( TEXT( "total_coupons" ), GetNumTotalCouponsFromSource( couponSource ) );
				event.AddStringField( TEXT( "source" ), GetEnumName( couponSource ) );
			} );
	}
}

int32 AKRResourceSinkSubsystem::RemoveResourceSinkCoupons( int32 numCoupons )
{
	// Takes no more than there is: with 3 coupons left, a request for 5 takes 3. A negative
	// request, or a call without authority, takes 0, so callers must use the returned number.
	const int32 NumTaken = HasAuthority() ? FMath::Max( FMath::Min( mNumResourceSinkCoupons, numCoupons ), 0 ) : 0;
	mNumResourceSinkCoupons -= NumTaken;
	return NumTaken;
}

void AKRResourceSinkSubsystem::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	if( !debugDisplay.IsDisplayOn( TEXT( "ResourceSink" ) ) )
	{
		return;
	}
	constexpr float Indent = 16.f;
	FDisplayDebugManager& Display = canvas->DisplayDebugManager;
	Display.SetDrawColor( FColor::White );
	Display.DrawString( GetName() );
	Display.DrawString( FString::Printf( TEXT( "Coupons: %d" ), mNumResourceSinkCoupons ) );
	for( const EResourceSinkTrack Track : AllTracks )
	{
		Display.DrawString( FString::Printf( TEXT( "Points: %lld" ), GetNumTotalPoints( Track ) ), Indent );
		Display.DrawString( FString::Printf( TEXT( "Point level: %d" ), GetCurrentPointLevel( Track ) ), Indent );
		Display.DrawString( FString::Printf( TEXT( "Points to next coupon: %lld" ), GetNumPointsToNextCoupon( Track ) ), Indent );
		Display.DrawString( FString::Printf( TEXT( "Progression to next coupon: %f" ), GetProgressionTowardsNextCoupon( Track ) ), Indent );
		Display.DrawString( TEXT( "Point History:" ), Indent );
		const TArray<int32> History = GetGlobalPointHistory( Track );
		for( int32 Index = 0; Index < History.Num(); ++Index )
		{
			Display.DrawString( FString::Printf( TEXT( "Index: %d Points per minute: %d" ), Index, History[ Index ] ), Indent );
		}
	}
	// BeginPlay starts this timer only with authority, so clients do not show the line.
	if( const FTimerManager& Timers = GetWorldTimerManager(); Timers.IsTimerActive( mAccumulatedPointsTimerHandle ) )
	{
		Display.DrawString( FString::Printf( TEXT( "History timer left: %f" ), Timers.GetTimerRemaining( mAccumulatedPointsTimerHandle ) ) );
	}
	Display.DrawString( FString::Printf( TEXT( "History size: %d" ), mNumHistoryPoints ) );
}
