#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildableCheatItemSink.generated.h"

/** Destroys and counts every item that reaches it, for creative play and for testing belts. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableCheatItemSink : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	void BeginPlay() override;
	void Factory_Tick( float dt ) override;

	UFUNCTION( BlueprintPure, Category = "Creative" )
	float GetItemSinkRate() const { return mCurrentItemRate; }
	UFUNCTION( BlueprintPure, Category = "Creative" )
	int32 GetTotalItemsSunk() const { return mTotalItemsSunk; }

protected:
	void Factory_CollectInput_Implementation() override;

private:
	/** The seconds over which the rate is measured. */
	UPROPERTY( EditDefaultsOnly, Category = "Creative" )
	float mItemRatePeriod = 60.f;

	UPROPERTY( SaveGame )
	int32 mTotalItemsSunk = 0;

	/** The items per second over the last complete period. */
	UPROPERTY( SaveGame )
	float mCurrentItemRate = 0.f;

	/** The items of the current period. */
	UPROPERTY( SaveGame )
	int32 mItemsRemoved = 0;

	UPROPERTY( SaveGame )
	float mCurrentPeriodTime = 0.f;

	/** Empty on clients. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRFactoryConnectionComponent>> mInputConnections;
};
