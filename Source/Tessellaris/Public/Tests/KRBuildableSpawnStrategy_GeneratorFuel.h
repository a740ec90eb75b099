#pragma once

#include "Tests/KRBuildableSpawnStrategy_Factory.h"
#include "KRBuildableSpawnStrategy_GeneratorFuel.generated.h"

class UKRItemDescriptor;

/** Lets the test manager take the power of a generator, and keep it supplied. */
UCLASS()
class TESSELLARIS_API UKRBuildableSpawnStrategy_GeneratorFuel : public UKRBuildableSpawnStrategy_Factory
{
	GENERATED_BODY()

public:
	void PostSpawnBuildable( AKRBuildable* buildable ) override;

	/** The fuel that is refilled; null for none. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	TSubclassOf<UKRItemDescriptor> mAutoSaturatedFuel;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	bool mAutoSaturateSupplementalResource = true;

	/** Whether the waste is removed. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	bool mAutoConsumeOutputs = true;

protected:
	/** Returns the power sink of the test manager; null if the world has none. */
	UKRPowerConnectionComponent* GetAutoSupplyPowerConnection( const AKRBuildable* buildable ) const override;
};
