#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "World/KRSeasonalEvent.h"
#include "KRBuildableFactorySimpleProducer.generated.h"

/** A source that offers one item on its outputs, and the next one a fixed time after that was taken. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableFactorySimpleProducer : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	void Factory_Tick( float dt ) override;

	/** Offer the item whatever type is asked for. */
	bool Factory_PeekOutput_Implementation(
		const UKRFactoryConnectionComponent* connection, TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const override;
	bool Factory_GrabOutput_Implementation(
		UKRFactoryConnectionComponent* connection, FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type ) override;

	UPROPERTY( EditDefaultsOnly, Category = "Production" )
	TSubclassOf<UKRItemDescriptor> mItemType;

	/** The seconds between two items. */
	UPROPERTY( EditDefaultsOnly, Category = "Production" )
	float mTimeToProduceItem = 0.f;

	/** If set, the producer works only if this seasonal event runs when it begins play. */
	UPROPERTY( EditDefaultsOnly, Category = "Production" )
	EEvents mEventType = EEvents::EV_None;

private:
	bool HasItemReady() const { return mIsEventActive && mTimeSinceLastItem > mTimeToProduceItem && IsValid( mItemType.Get() ); }

	float mTimeSinceLastItem = 0.f;
	bool mIsEventActive = true;
};
