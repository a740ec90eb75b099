#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRPowerShardDescriptor.generated.h"

/** Which value of a machine a shard boosts. */
UENUM( BlueprintType )
enum class EPowerShardType : uint8
{
	PST_None,
	PST_Overclock,
	PST_ProductionBoost,
};

/** Describes an item that boosts a machine. */
UCLASS( Abstract )
class TESSELLARIS_API UKRPowerShardDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Descriptor|Power Shard" )
	static EPowerShardType GetPowerShardType( TSubclassOf<UKRPowerShardDescriptor> inClass );
	/** Returns what one shard adds to the boosted value, as a fraction of the machine's default: 0.5 adds half. */
	UFUNCTION( BlueprintPure, Category = "Descriptor|Power Shard" )
	static float GetBoostValue( TSubclassOf<UKRPowerShardDescriptor> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Power Shard" )
	EPowerShardType mPowerShardType = EPowerShardType::PST_None;

	UPROPERTY( EditDefaultsOnly, Category = "Power Shard" )
	float mExtraPotential = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Power Shard" )
	float mExtraProductionBoost = 0.f;
};
