#pragma once

#include "Buildables/KRBuildableManufacturer.h"
#include "KRBuildableAutomatedWorkBench.generated.h"

/** A manufacturer that takes its ingredients from any of its input slots. It needs room only for its first product, and produces even while paused. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableAutomatedWorkBench : public AKRBuildableManufacturer
{
	GENERATED_BODY()

public:
	bool CanProduce_Implementation() const override;

	/** Sets the factor by which every recipe is faster. It must be above 0. */
	UFUNCTION( BlueprintCallable, Category = "Production" )
	void SetManufacturingSpeed( float speed ) { mManufacturingSpeed = speed; }

protected:
	void CreateInventories() override { CreateInventoriesWithInputSlots( mInputInventorySize ); }
	void SetUpInventoryFilters() override;
	void Factory_ConsumeIngredients() override;

	UPROPERTY( EditDefaultsOnly, Category = "Inventory" )
	int32 mInputInventorySize = 4;
};
