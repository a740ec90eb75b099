#pragma once

#include "Tests/KRBuildableSpawnStrategy_Factory.h"
#include "KRBuildableSpawnStrategy_Manufacturer.generated.h"

/** Gives a manufacturer its recipe, and lets the test manager keep it supplied. */
UCLASS()
class TESSELLARIS_API UKRBuildableSpawnStrategy_Manufacturer : public UKRBuildableSpawnStrategy_Factory
{
	GENERATED_BODY()

public:
	void PostSpawnBuildable( AKRBuildable* buildable ) override;

	/** What the machine makes; null leaves it as it is. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	TSubclassOf<UKRRecipe> mRecipe;

	/** Whether the inputs are kept full of the recipe's ingredients. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	bool mAutoSaturateInputs = true;

	/** Whether the outputs are kept empty. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	bool mAutoConsumeOutputs = false;
};
