#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Progression/KRSchematic.h"
#include "KRBuildableResourceSinkShop.generated.h"

class AKRResourceSinkSubsystem;

/** Sells schematics for coupons. The items that a purchase gives wait in the shop inventory until a player takes them. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableResourceSinkShop : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	AKRBuildableResourceSinkShop();

	void BeginPlay() override;

	/** Buys all the schematics with the coupons of a player's inventory, or returns false and changes nothing. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Resource Sink" )
	bool PurchaseResourceSinkSchematics( UKRInventoryComponent* playerInventory, const TArray<TSubclassOf<UKRSchematic>>& schematics );
	UFUNCTION( BlueprintPure, Category = "Resource Sink" )
	bool CanInventoryFitPlannedPurchase( const TArray<TSubclassOf<UKRSchematic>>& schematics ) const;
	UFUNCTION( BlueprintPure, Category = "Resource Sink" )
	UKRInventoryComponent* GetShopInventory() const { return mShopInventory; }

private:
	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mShopInventory;

	UPROPERTY( EditDefaultsOnly, Category = "Resource Sink" )
	int32 mShopInventoryDefaultSize = 30;

	UPROPERTY( Transient )
	TObjectPtr<AKRResourceSinkSubsystem> mResourceSinkSubsystem;
};
