#pragma once

#include "Tests/KRBuildableSpawnStrategy.h"
#include "KRBuildableSpawnStrategy_Factory.generated.h"

class AKRBuildableFactory;
class UKRPowerConnectionComponent;
class UKRPowerShardDescriptor;

/** Sets the clock speed of a factory building, pauses it, and supplies it with power from the test manager. */
UCLASS()
class TESSELLARIS_API UKRBuildableSpawnStrategy_Factory : public UKRBuildableSpawnStrategy
{
	GENERATED_BODY()

public:
	bool IsCompatibleWith( AKRBuildable* buildable ) const override;
	void PostSpawnBuildable( AKRBuildable* buildable ) override;

	/** The overclocking shard that the building gets as many of as mPotentialOverride needs. Without one, the clock speed stays as it is. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	TSubclassOf<UKRPowerShardDescriptor> mPotentialPowerShardClass;

	/** The clock speed, with 1 for 100 %. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	float mPotentialOverride = 1.f;

	/** Whether the building is joined to the connection that GetAutoSupplyPowerConnection returns. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	bool mAutoSupplyPower = true;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Test" )
	bool mPauseProduction = false;

protected:
	/** Returns the power source of the test manager; null if the world has none. */
	virtual UKRPowerConnectionComponent* GetAutoSupplyPowerConnection( const AKRBuildable* buildable ) const;

private:
	void SetPotential( AKRBuildableFactory& factory ) const;
};
