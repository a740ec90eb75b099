#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildableCheatItemSpawner.generated.h"

/** Hands out one item without end, for creative play and for testing belts. All outputs share one rate limit, which a peek ignores. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableCheatItemSpawner : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	void BeginPlay() override;
	void Factory_Tick( float dt ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	bool Factory_PeekOutput_Implementation(
		const UKRFactoryConnectionComponent* connection, TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const override;
	bool Factory_GrabOutput_Implementation(
		UKRFactoryConnectionComponent* connection, FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type ) override;

	UFUNCTION( BlueprintPure, Category = "Creative" )
	TSubclassOf<UKRItemDescriptor> GetItemDescriptor() const { return mItemDescriptor; }
	/** Another item resets the total and the measured rate. */
	UFUNCTION( BlueprintCallable, Category = "Creative" )
	void SetItemDescriptor( TSubclassOf<UKRItemDescriptor> itemDescriptor );
	UFUNCTION( BlueprintPure, Category = "Creative" )
	float GetItemRateLimit() const { return mItemRateLimit; }
	/** Another limit resets the total and the measured rate. */
	UFUNCTION( BlueprintCallable, Category = "Creative" )
	void SetItemRateLimit( float newItemRateLimit );

	UFUNCTION( BlueprintPure, Category = "Creative" )
	float GetCurrentItemRate() const { return mCurrentItemRate; }
	UFUNCTION( BlueprintPure, Category = "Creative" )
	int32 GetTotalItemsSpawned() const { return mTotalItemsSpawned; }

private:
	/** Returns whether the spawner has an item that passes the filter. */
	bool Offers( TSubclassOf<UKRItemDescriptor> type ) const;
	void ResetStatistics();

	/** The seconds over which the rate is measured. */
	UPROPERTY( EditDefaultsOnly, Category = "Creative" )
	float mItemRatePeriod = 60.f;

	/** In items per minute; 0 or less means no limit. */
	UPROPERTY( SaveGame, Replicated )
	float mItemRateLimit = 0.f;

	UPROPERTY( SaveGame, Replicated )
	TSubclassOf<UKRItemDescriptor> mItemDescriptor;

	UPROPERTY( SaveGame )
	int32 mTotalItemsSpawned = 0;

	/** The items per second over the last complete period. */
	UPROPERTY( SaveGame )
	float mCurrentItemRate = 0.f;

	/** The items of the current period. */
	UPROPERTY( SaveGame )
	int32 mItemsSpawned = 0;

	UPROPERTY( SaveGame )
	float mCurrentPeriodTime = 0.f;

	UPROPERTY( SaveGame )
	float mTimeSinceLastItemSpawn = 0.f;
};
