#pragma once

#include "KRSubsystem.h"
#include "Misc/DateTime.h"
#include "KREventSubsystem.generated.h"

class AKRBuildable;
class AKRBuildableCalendar;
class AKRCharacterPlayer;
class UKRUnlock;

/** The seasonal events. */
UENUM( BlueprintType )
enum class EEvents : uint8
{
	EV_None,
	EV_Christmas,
	EV_Birthday,
	EV_QVTBirthday,
	EV_FirstOfApril,
	EV_MAX,
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams( FCalendarSlotUnlocked, int32, slot, bool, randomUnlock, UKRUnlock*, unlock );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams( FCalendarOpenEvent, AKRCharacterPlayer*, player, AKRBuildableCalendar*, calendar, bool, firstTimeOpening );

/** Knows which seasonal events run. */
UCLASS()
class TESSELLARIS_API AKREventSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKREventSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKREventSubsystem* Get( const UObject* worldContext );

	/** Gets the date that the command line sets in place of today's. Only the winter event's date can be overridden. */
	static bool GetOverridenEventDateTime( EEvents event, FDateTime& out_dateTime );

	/** Returns whether content that belongs to these events is in season: it belongs to none, or one of them runs in the context's world. */
	static bool IsInSeason( const UObject* worldContext, const TArray<EEvents>& relevantEvents );
	UFUNCTION( BlueprintPure, Category = "Events" )
	TArray<EEvents> GetCurrentEvents() const { return mCurrentEvents; }

	/** Returns the calendar of the first running event that has one, or null. */
	TSubclassOf<AKRBuildableCalendar> GetCalendarClassForCurrentEvent() const;
	/** Returns the HUB's mini-game of the first running event that has one, else that of EV_None, or null. */
	TSubclassOf<AKRBuildable> GetHubMiniGameClassForCurrentEvent() const;

	// TODO(World): the calendar broadcasts these two.
	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FCalendarSlotUnlocked mOnCalendarSlotUnlocked;

	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FCalendarOpenEvent mOnCalendarOpenedByPlayer;

private:
	UPROPERTY( EditDefaultsOnly, Category = "Events" )
	TMap<EEvents, TSubclassOf<AKRBuildableCalendar>> mBuildableCalendarClass;

	UPROPERTY( EditDefaultsOnly, Category = "Events" )
	TMap<EEvents, TSubclassOf<AKRBuildable>> mHubMiniGameClass;

	// TODO(World): working out from the date which events run, and replicating them. Until then, none does.
	UPROPERTY()
	TArray<EEvents> mCurrentEvents;
};
