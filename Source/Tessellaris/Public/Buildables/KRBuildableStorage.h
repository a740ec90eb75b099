#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildableStorage.generated.h"

/** A container that pulls items from its inputs into one inventory, from which its outputs hand them out again. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableStorage : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	AKRBuildableStorage( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void BeginPlay() override;

	UFUNCTION( BlueprintPure, Category = "Inventory" )
	UKRInventoryComponent* GetStorageInventory() const { return mStorageInventory; }

	/** How far above this container the next one stands when they are stacked. */
	UPROPERTY( EditDefaultsOnly, Category = "Storage" )
	float mStackingHeight = 0.f;

	/** The columns and rows of the inventory. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Storage" )
	int32 mInventorySizeX = 4;
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Storage" )
	int32 mInventorySizeY = 4;

protected:
	void Factory_CollectInput_Implementation() override;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mStorageInventory;

	/** Gathered in BeginPlay, on the server only. */
	TArray<UKRFactoryConnectionComponent*> mInputConnections;
};
