#pragma once

#include "Inventory/InventoryStack.h"
#include "KRSubsystem.h"
#include "Misc/DateTime.h"
#include "Save/KRSaveInterface.h"
#include "Templates/SubclassOf.h"
#include "World/KRSeasonalEvent.h"
#include "KREventSubsystem.generated.h"

class AKRBuildable;
class AKRBuildableCalendar;
class AKRCharacterPlayer;
class AKRGiftRainSpawner;
class AKRPlayerState;
class UKRCalendarRewards;
class UKRUnlock;

/** A day that comes back every year. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSimpleDate
{
	GENERATED_BODY()

	/** The number of years after the current one. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Date" )
	int32 mYearOffset = 0;

	/** The month, from 1 to 12. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Date" )
	int32 mMonth = 0;

	/** The day, from 1 to 31. A day that the month lacks stands for its last one. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Date" )
	int32 mDay = 0;
};

/** When a seasonal event runs: from the start date on, up to the end of the day before the end date. */
USTRUCT()
struct TESSELLARIS_API FKREventData
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, Category = "Events" )
	FSimpleDate mStartDate;

	/** A window that crosses the new year has a year offset of 1 here. */
	UPROPERTY( EditDefaultsOnly, Category = "Events" )
	FSimpleDate mEndDate;
};

/** The state of a calendar, which outlives the building. */
USTRUCT()
struct TESSELLARIS_API FCalendarData
{
	GENERATED_BODY()

	/** The contents of all slots, in their order. */
	UPROPERTY( SaveGame )
	TArray<FInventoryStack> InventoryStacks;

	/** The numbers of the opened days, from 1 on, in the order in which they were opened. */
	UPROPERTY( SaveGame )
	TArray<int32> OpenedSlotsInCalendar;

	/** Maps a slot, from 0 on, to the random reward that it holds. */
	UPROPERTY( SaveGame )
	TMap<int32, int32> InventoryIndexToRandomRewardIndexMapping;
};

/** Players, as the value of a map. */
USTRUCT()
struct TESSELLARIS_API FPlayerStateSetWrapper
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	TSet<TObjectPtr<AKRPlayerState>> PlayerStates;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams( FCalendarSlotUnlocked, int32, slot, bool, randomUnlock, UKRUnlock*, unlock );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams( FCalendarOpenEvent, AKRCharacterPlayer*, player, AKRBuildableCalendar*, calendar, bool, firstTimeOpening );

/**
 * Knows which seasonal events run, and keeps the state of their calendar.
 *
 * The server decides by its local date once for each loaded world, when the first caller asks. A world that runs past the end of an event keeps it.
 */
UCLASS()
class TESSELLARIS_API AKREventSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static AKREventSubsystem* Get( UWorld* world );
	static AKREventSubsystem* Get( const UObject* worldContext );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKREventSubsystem* GetEventSubsystem( UObject* worldContext );

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// IKRSaveInterface
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// --- Events ---

	/** Returns the running events, or only EV_None. On a client, the list is empty until it has arrived. */
	UFUNCTION( BlueprintPure, Category = "Events" )
	const TArray<EEvents>& GetCurrentEvents() const;

	UFUNCTION( BlueprintPure, Category = "Events" )
	bool IsEventActive( EEvents event ) const { return GetCurrentEvents().Contains( event ); }

	/** Returns whether content that belongs to these events is in season: it belongs to none, or one of them runs in the context's world. */
	static bool IsInSeason( const UObject* worldContext, const TArray<EEvents>& relevantEvents );

	/**
	 * Returns whether the date lies in the window of this year, or in that of last year if the window ends in the year after its start.
	 * The year comes from the clock, and not from the date. A window with a month outside 1 to 12 never contains a date.
	 */
	bool ShouldRunEvent( const FSimpleDate& startDate, const FSimpleDate& endDate, const FDateTime& date ) const;

	/** Returns the windows of all events. */
	const TMap<EEvents, FKREventData>& GetEvents() const { return mEvents; }

	/** Gets the date that the command line sets in place of today's. Only the winter event's date can be overridden. */
	static bool GetOverridenEventDateTime( EEvents event, FDateTime& out_dateTime );

	/** Called for each running event when play begins, on the server and on every client. Spawns the event's gift rain on the server. */
	virtual void OnBeginEvent_Native( EEvents event );
	UFUNCTION( BlueprintImplementableEvent, Category = "Events" )
	void OnBeginEvent( EEvents event );

	/** Returns the calendar of the first running event that has one, or null. */
	TSubclassOf<AKRBuildableCalendar> GetCalendarClassForCurrentEvent() const;
	/** Returns the HUB's mini-game of the first running event that has one, else that of EV_None, or null. */
	TSubclassOf<AKRBuildable> GetHubMiniGameClassForCurrentEvent() const;

	// --- Gifts ---

	/** Returns the event's spawner, or null. Server only. */
	UFUNCTION( BlueprintPure, Category = "Events" )
	AKRGiftRainSpawner* GetGiftRainSpawnerForEvent( EEvents event ) const { return mActiveGiftRainSpawners.FindRef( event ); }

	/** Picks one of the running events, and returns its spawner; null if that event has none. */
	UFUNCTION( BlueprintPure, Category = "Events" )
	AKRGiftRainSpawner* GetRandomActiveGiftRainSpawner() const;

	// --- The calendar ---

	UFUNCTION( BlueprintPure, Category = "Events" )
	TSubclassOf<UKRCalendarRewards> GetCalendarRewardsClass() const { return mCalendarRewardsClass; }

	/** Returns whether a day of the calendar, counted from 1, may be opened by the server's date. Only the winter event has a calendar. */
	UFUNCTION( BlueprintPure, Category = "Events" )
	bool CanOpenCalendarSlot( EEvents event, int32 dayNumber ) const;

	/** These replace the stored state of a calendar. */
	void StoreCalendarData( TSubclassOf<UKRCalendarRewards> rewardsClass, const FCalendarData& data );
	void StoreCurrentCalendarData( const FCalendarData& data ) { StoreCalendarData( mCalendarRewardsClass, data ); }

	/** These return the stored state of a calendar, or null. The pointer is valid until a state is stored. */
	const FCalendarData* GetStoredCalendarData( TSubclassOf<UKRCalendarRewards> rewardsClass ) const;
	FCalendarData* GetStoredCalendarData( TSubclassOf<UKRCalendarRewards> rewardsClass );
	const FCalendarData* GetStoredCurrentCalendarData() const { return GetStoredCalendarData( mCalendarRewardsClass ); }
	FCalendarData* GetStoredCurrentCalendarData() { return GetStoredCalendarData( mCalendarRewardsClass ); }

	/** Records that the player has used the calendar, and broadcasts it. Does nothing on a client. */
	void OnPlayerOpenedCalendar( AKRCharacterPlayer* player, AKRBuildableCalendar* calendar );

	/**
	 * These return the players who have used a calendar. Null stands for all those whose player state is gone. The reference is valid until another
	 * calendar is asked for.
	 */
	const TSet<TObjectPtr<AKRPlayerState>>& GetPlayersThatHaveSeenCalendar( TSubclassOf<UKRCalendarRewards> rewardsClass );
	const TSet<TObjectPtr<AKRPlayerState>>& GetPlayersThatHaveSeenCurrentCalendar() { return GetPlayersThatHaveSeenCalendar( mCalendarRewardsClass ); }

	/** Broadcast by the calendar on the server. The slot is the number of the day, from 1 on. */
	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FCalendarSlotUnlocked mOnCalendarSlotUnlocked;

	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FCalendarOpenEvent mOnCalendarOpenedByPlayer;

private:
	/** Fills the list of running events if it is empty. Server only. */
	void CacheCurrentEvents() const;
	/** Appends the events that run by the date or by the command line. */
	void FindRunningEvents() const;

	/** Finds the start of the day in a year. Returns false for a month that does not exist. */
	bool FindStartOfDay( const FSimpleDate& date, int32 year, FDateTime& out_startOfDay ) const;

	/** Keeps the lists of the players who have used a calendar up to date when a copy replaces the player state, and when the player state is destroyed. */
	void FollowPlayerState( AKRPlayerState* playerState );
	void ReplacePlayerState( AKRPlayerState* previous, AKRPlayerState* replacement );
	UFUNCTION()
	void OnPlayerStateDestroyed( AActor* playerState );

	/** The running events, in the order in which they were found. */
	UPROPERTY( Replicated )
	mutable TArray<EEvents> mCurrentEvents;

	UPROPERTY( EditDefaultsOnly, Category = "Events" )
	TMap<EEvents, FKREventData> mEvents;

	/** The rewards of the calendar. The calendar's state is stored under this class. */
	UPROPERTY( EditDefaultsOnly, Category = "Events" )
	TSubclassOf<UKRCalendarRewards> mCalendarRewardsClass;

	UPROPERTY( EditDefaultsOnly, Category = "Events" )
	TMap<EEvents, TSubclassOf<AKRGiftRainSpawner>> mEventGiftSpawnerClasses;

	UPROPERTY( EditDefaultsOnly, Category = "Events" )
	TMap<EEvents, TSubclassOf<AKRBuildableCalendar>> mBuildableCalendarClass;

	UPROPERTY( EditDefaultsOnly, Category = "Events" )
	TMap<EEvents, TSubclassOf<AKRBuildable>> mHubMiniGameClass;

	/** The calendars of older saves, which are only kept. */
	UPROPERTY( SaveGame )
	TMap<EEvents, FCalendarData> mStoredCalendarData;

	UPROPERTY( SaveGame )
	TMap<TSubclassOf<UKRCalendarRewards>, FCalendarData> mCalendarData;

	UPROPERTY( SaveGame )
	TMap<TSubclassOf<UKRCalendarRewards>, FPlayerStateSetWrapper> mCalendarsOpenedByPlayers;

	UPROPERTY( Transient )
	TMap<EEvents, TObjectPtr<AKRGiftRainSpawner>> mActiveGiftRainSpawners;

	/** Whether a window with a month that does not exist has been logged. */
	mutable bool mHasLoggedInvalidMonth = false;
};
