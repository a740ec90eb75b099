#pragma once

#include "KRSubsystem.h"
#include "Resources/KRItemDescriptor.h"
#include "KRStatisticsSubsystem.generated.h"

class AKRPlayerState;

/** A count for each item class. */
USTRUCT()
struct TESSELLARIS_API FMappedItemAmount
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	TMap<TSubclassOf<UKRItemDescriptor>, int32> ItemAmounts;
};

/** Counts what the players have done. On the server only. */
UCLASS()
class TESSELLARIS_API AKRStatisticsSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRStatisticsSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRStatisticsSubsystem* Get( const UObject* worldContext );

	// Nothing is counted for a null player.
	void Stat_ItemsManuallyCrafted( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState, int32 numCrafted );
	void Stat_ItemsPickedUp( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState, int32 numPickedUp );

	int32 Stat_GetNumItemsManuallyCrafted( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState ) const;
	int32 Stat_GetNumItemsPickedUp( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState ) const;

private:
	// TODO(Progression): the other statistics, the events, and saving the subsystem.
	UPROPERTY( SaveGame )
	TMap<TObjectPtr<AKRPlayerState>, FMappedItemAmount> mItemsManuallyCraftedCount;

	UPROPERTY( SaveGame )
	TMap<TObjectPtr<AKRPlayerState>, FMappedItemAmount> mItemsPickedUp;
};
