/*
 * Gives a building a single inventory component that is marked for saving and that Blueprints
 * reach through a getter.
 */
#pragma once

#include "Buildables/KRBuildable.h"
#include "KRRestroom.generated.h"

class UKRInventoryComponent;

/** A decorative building that stores one item. */
UCLASS( Abstract )
class TESSELLARIS_API AKRRestroom : public AKRBuildable
{
	GENERATED_BODY()

public:
	AKRRestroom( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void BeginPlay() override;

	/* The component comes back mutable, so a caller can change what is stored. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	UKRInventoryComponent* GetStorageInventory() const { return mStorageInventory; }

private:
	/* Being a property also keeps the component from garbage collection. */
	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mStorageInventory;
};
