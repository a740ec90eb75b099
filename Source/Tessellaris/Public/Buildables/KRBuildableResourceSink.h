#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildableResourceSink.generated.h"

class AKRResourceSinkSubsystem;

/** Destroys the items of its input belts for points, and prints the coupons that the points earn. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableResourceSink : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	AKRBuildableResourceSink();

	void BeginPlay() override;
	void Destroyed() override;
	void Factory_Tick( float dt ) override;
	void Dismantle_Implementation() override;
	/** Leaves the printed coupons out: they go back to the world, not to the player. */
	void GetDismantleInventoryReturns( TArray<FInventoryStack>& out_returns ) const override;
	bool CanProduce_Implementation() const override { return mProducingTimer > 0.f; }

	/** Prints as many of the world's coupons as are asked for and fit into the coupon inventory, and returns how many. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Resource Sink" )
	int32 ClaimCoupons( int32 numCoupons );
	/** Hands the printed coupons back to the world. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Resource Sink" )
	void ReturnUnclaimedCoupons();
	UFUNCTION( BlueprintPure, Category = "Resource Sink" )
	UKRInventoryComponent* GetCouponInventory() const { return mCouponInventory; }

protected:
	/** Sinks what the inputs offer, in order. The first item that is refused ends the intake of all inputs for this tick. */
	void Factory_CollectInput_Implementation() override;

private:
	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mCouponInventory;

	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRFactoryConnectionComponent>> mFactoryInputConnections;

	UPROPERTY( Transient )
	TObjectPtr<AKRResourceSinkSubsystem> mResourceSinkSubsystem;

	UPROPERTY( Transient )
	TSubclassOf<UKRItemDescriptor> mCouponClass;

	/** The seconds for which the building counts as producing after it has sunk an item. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource Sink" )
	float mProcessingTime = 3.f;

	UPROPERTY( SaveGame )
	float mProducingTimer = 0.f;
};
