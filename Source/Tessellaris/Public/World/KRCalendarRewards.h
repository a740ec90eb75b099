#pragma once

#include "Inventory/ItemAmount.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRCalendarRewards.generated.h"

class UKRUnlock;

/** What the days of a calendar give. It is used through its class; a day's index in the lists is its number minus one. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRCalendarRewards : public UObject
{
	GENERATED_BODY()

public:
	/** These return the lists of a class. Without a class, they log a warning and return an empty list. */
	UFUNCTION( BlueprintPure, Category = "Calendar" )
	static TArray<UKRUnlock*> GetSlotUnlocks( TSubclassOf<UKRCalendarRewards> inClass );
	UFUNCTION( BlueprintPure, Category = "Calendar" )
	static TArray<UKRUnlock*> GetSecondarySlotUnlocks( TSubclassOf<UKRCalendarRewards> inClass );
	UFUNCTION( BlueprintPure, Category = "Calendar" )
	static TArray<UKRUnlock*> GetRandomUnlocks( TSubclassOf<UKRCalendarRewards> inClass );

	/** These return one entry of a list; null without a class or outside the list. */
	UFUNCTION( BlueprintPure, Category = "Calendar" )
	static UKRUnlock* GetSlotUnlock( TSubclassOf<UKRCalendarRewards> inClass, int32 index );
	UFUNCTION( BlueprintPure, Category = "Calendar" )
	static UKRUnlock* GetSecondarySlotUnlock( TSubclassOf<UKRCalendarRewards> inClass, int32 index );
	UFUNCTION( BlueprintPure, Category = "Calendar" )
	static UKRUnlock* GetRandomUnlock( TSubclassOf<UKRCalendarRewards> inClass, int32 index );

private:
	/** The reward of each day. A day without one gets one of the random rewards. */
	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Calendar" )
	TArray<TObjectPtr<UKRUnlock>> mSlotUnlocks;

	/** A second reward of each day. It is granted again whenever a calendar in which the day is open begins play. */
	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Calendar" )
	TArray<TObjectPtr<UKRUnlock>> mSecondarySlotUnlocks;

	/** The rewards for days without one of their own. Each goes to at most one day. */
	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Calendar" )
	TArray<TObjectPtr<UKRUnlock>> mRandomUnlocks;

	// Nothing reads these two.
	UPROPERTY( EditDefaultsOnly, Category = "Calendar" )
	TArray<FItemAmount> mSlotRewards;

	UPROPERTY( EditDefaultsOnly, Category = "Calendar" )
	TArray<FItemAmount> mRandomRewards;
};
