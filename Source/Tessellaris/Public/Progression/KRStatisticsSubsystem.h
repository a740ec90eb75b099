#pragma once

#include "Creature/KRCreature.h"
#include "Inventory/InventoryStack.h"
#include "Inventory/ItemAmount.h"
#include "KRSubsystem.h"
#include "Resources/KRConsumableDescriptor.h"
#include "Save/KRSaveInterface.h"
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

/** How many buildings of one class the players have built and dismantled. */
USTRUCT()
struct TESSELLARIS_API FActorBuiltData
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	TMap<TObjectPtr<AKRPlayerState>, int64> BuiltPerPlayer;

	UPROPERTY( SaveGame )
	TMap<TObjectPtr<AKRPlayerState>, int64> DismantledPerPlayer;

	/** Built less dismantled. It is negative if players dismantle what they did not build. */
	UPROPERTY( SaveGame )
	int64 Current = 0;

	UPROPERTY( SaveGame )
	int64 CurrentMax = 0;

	UPROPERTY( SaveGame )
	int64 Total = 0;

	UPROPERTY( SaveGame )
	int64 TotalDismantled = 0;
};

DECLARE_MULTICAST_DELEGATE_TwoParams( FKROnItemsCounted, AKRPlayerState*, const FItemAmount& );
DECLARE_MULTICAST_DELEGATE_ThreeParams( FKROnActorsCounted, AKRPlayerState*, TSubclassOf<AActor>, const FActorBuiltData& );

/** Counts what the players have done. It exists on the server only, and is for the game thread. A count for a null player state is ignored. */
UCLASS()
class TESSELLARIS_API AKRStatisticsSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static AKRStatisticsSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRStatisticsSubsystem* Get( const UObject* worldContext );

	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	UFUNCTION( BlueprintCallable, Category = "Statistics" )
	void Stat_ConsumableConsumed( TSubclassOf<UKRConsumableDescriptor> consumable, int32 numConsumed = 1 )
	{
		mConsumablesConsumedCount.FindOrAdd( consumable ) += numConsumed;
	}
	void Stat_CreatureKilled( TSubclassOf<AKRCreature> creature, int32 numKilled = 1 ) { mCreaturesKilledCount.FindOrAdd( creature ) += numKilled; }
	void Stat_ItemsManuallyCrafted( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState, int32 numCrafted );
	void Stat_ItemsPickedUp( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState, int32 numPickedUp );
	void Stat_ItemsPickedUp( const TArray<FInventoryStack>& stacks, AKRPlayerState* playerState );
	void Stat_ActorBuilt( TSubclassOf<AActor> actorClass, AKRPlayerState* playerState, int32 numBuilt = 1 );
	void Stat_ActorDismantled( TSubclassOf<AActor> actorClass, AKRPlayerState* playerState, int32 numDismantled = 1 );
	/** Does nothing: what machines produce is not counted. */
	void UpdateProducedItems( const TArray<FItemAmount>& producedItems ) {}

	int32 Stat_GetNumConsumableConsumed( TSubclassOf<UKRConsumableDescriptor> consumable ) const { return mConsumablesConsumedCount.FindRef( consumable ); }
	int32 Stat_GetNumCreatureKilled( TSubclassOf<AKRCreature> creature ) const { return mCreaturesKilledCount.FindRef( creature ); }
	int32 Stat_GetNumItemsManuallyCrafted( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState ) const;
	/** Returns the sum over all players. */
	int32 Stat_GetNumItemsManuallyCrafted( TSubclassOf<UKRItemDescriptor> item ) const;
	int32 Stat_GetNumItemsPickedUp( TSubclassOf<UKRItemDescriptor> item, AKRPlayerState* playerState ) const;

	// These return the low 32 bits of their counters.
	int32 Stat_GetNumActorsBuilt_Current( TSubclassOf<AActor> actorClass ) const { return int32( GetBuiltData( actorClass ).Current ); }
	int32 Stat_GetNumActorsBuilt_CurrentMax( TSubclassOf<AActor> actorClass ) const { return int32( GetBuiltData( actorClass ).CurrentMax ); }
	int32 Stat_GetNumActorsBuilt_Total( TSubclassOf<AActor> actorClass ) const { return int32( GetBuiltData( actorClass ).Total ); }
	int32 Stat_GetNumActorsBuilt_TotalDismantled( TSubclassOf<AActor> actorClass ) const { return int32( GetBuiltData( actorClass ).TotalDismantled ); }
	int32 Stat_GetNumActorsBuilt_BuiltPerPlayer( TSubclassOf<AActor> actorClass, AKRPlayerState* playerState ) const;
	int32 Stat_GetNumActorsBuilt_DismantledPerPlayer( TSubclassOf<AActor> actorClass, AKRPlayerState* playerState ) const;
	/** Returns how many buildings and vehicles of all classes the player has built. */
	int64 GetNumBuilt( AKRPlayerState* playerState ) const;

	/** Moves all counts of a leaving player to the state that takes the place of his own. */
	void ReplacePlayerState( AKRPlayerState* previous, AKRPlayerState* replacement );
	/** Keeps the counts of a player when his state is destroyed. From then on, they belong to no player. */
	void FollowPlayerState( AKRPlayerState* playerState );

	/** Appends lines for the debug overlay. */
	void GetStatisticsDebugData( TArray<FString>& out_lines ) const;

	/** Carries the player's new total of the item. */
	FKROnItemsCounted mOnItemsPickedUpDelegate;
	/** Carries the number that was just crafted. */
	FKROnItemsCounted mOnItemsManuallyCraftedDelegate;
	FKROnActorsCounted mOnActorBuiltDelegate;
	FKROnActorsCounted mOnActorDismantledDelegate;

private:
	UFUNCTION()
	void OnPlayerStateDestroyed( AActor* playerState );

	/** Returns the counts of the class, which are 0 if it was never built. */
	const FActorBuiltData& GetBuiltData( TSubclassOf<AActor> actorClass ) const;

	UPROPERTY( SaveGame )
	TMap<TSubclassOf<UKRConsumableDescriptor>, int32> mConsumablesConsumedCount;

	UPROPERTY( SaveGame )
	TMap<TSubclassOf<AKRCreature>, int32> mCreaturesKilledCount;

	UPROPERTY( SaveGame )
	TMap<TObjectPtr<AKRPlayerState>, FMappedItemAmount> mItemsManuallyCraftedCount;

	UPROPERTY( SaveGame )
	TMap<TSubclassOf<AActor>, FActorBuiltData> mActorsBuiltCount;

	/** Only carried in saves. */
	UPROPERTY( SaveGame )
	TMap<TSubclassOf<UKRItemDescriptor>, uint64> mItemsProduced;

	UPROPERTY( SaveGame )
	TMap<TObjectPtr<AKRPlayerState>, FMappedItemAmount> mItemsPickedUp;
};
