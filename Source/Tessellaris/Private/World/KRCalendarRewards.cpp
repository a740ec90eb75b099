/*
 * Reads three lists of unlocks from the default object of a calendar class, so a caller needs the
 * class and no instance. Each list can be fetched whole or one entry at a time. A null class gives
 * an empty list and a warning, or a null entry without a warning.
 */
#include "World/KRCalendarRewards.h"

#include "KRLogCategories.h"
#include "Progression/KRUnlock.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCalendarRewards )

namespace
{
	// Gives null for an index outside the list: with two unlocks, both 2 and -1 give null. Null
	// can also mean that the entry itself is empty.
	UKRUnlock* GetUnlockOfDay( const TArray<TObjectPtr<UKRUnlock>>& unlocks, int32 index )
	{
		return unlocks.IsValidIndex( index ) ? unlocks[ index ].Get() : nullptr;
	}
}

TArray<UKRUnlock*> UKRCalendarRewards::GetSlotUnlocks( TSubclassOf<UKRCalendarRewards> inClass )
{
	UE_CLOG( !inClass, LogGame, Warning, TEXT( "KRCalendarRewards::GetSlotUnlocks: class was nullptr." ) );
	// The returned array is a copy, so changing it leaves the class defaults alone, but the
	// unlocks it points to are shared.
	return inClass ? TArray<UKRUnlock*>( GetDefault<UKRCalendarRewards>( inClass )->mSlotUnlocks ) : TArray<UKRUnlock*>();
}

TArray<UKRUnlock*> UKRCalendarRewards::GetSecondarySlotUnlocks( TSubclassOf<UKRCalendarRewards> inClass )
{
	UE_CLOG( !inClass, LogGame, Warning, TEXT( "KRCalendarRewards::GetSecondarySlotUnlocks: class was nullptr." ) );
	return inClass ? TArray<UKRUnlock*>( GetDefault<UKRCalendarRewards>( inClass )->mSecondarySlotUnlocks ) : TArray<UKRUnlock*>();
}

TArray<UKRUnlock*> UKRCalendarRewards::GetRandomUnlocks( TSubclassOf<UKRCalendarRewards> inClass )
{
	UE_CLOG( !inClass, LogGame, Warning, TEXT( "KRCalendarRewards::GetRandomUnlocks: class was nullptr." ) );
	return inClass ? TArray<UKRUnlock*>( GetDefault<UKRCalendarRewards>( inClass )->mRandomUnlocks ) : TArray<UKRUnlock*>();
}

UKRUnlock* UKRCalendarRewards::GetSlotUnlock( TSubclassOf<UKRCalendarRewards> inClass, int32 index )
{
	return inClass ? GetUnlockOfDay( GetDefault<UKRCalendarRewards>( inClass )->mSlotUnlocks, index ) : nullptr;
}

UKRUnlock* UKRCalendarRewards::GetSecondarySlotUnlock( TSubclassOf<UKRCalendarRewards> inClass, int32 index )
{
	return inClass ? GetUnlockOfDay( GetDefault<UKRCalendarRewards>( inClass )->mSecondarySlotUnlocks, index ) : nullptr;
}

UKRUnlock* UKRCalendarRewards::GetRandomUnlock( TSubclassOf<UKRCalendarRewards> inClass, int32 index )
{
	return inClass ? GetUnlockOfDay( GetDefault<UKRCalendarRewards>( inClass )->mRandomUnlocks, index ) : nullptr;
}
