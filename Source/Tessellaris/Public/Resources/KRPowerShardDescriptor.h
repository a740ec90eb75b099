#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRPowerShardDescriptor.generated.h"

/** What a shard raises in a machine. */
UENUM( BlueprintType )
enum class EPowerShardType : uint8
{
	PST_None,
	PST_Overclock,
	PST_ProductionBoost,
};

/** Describes an item that makes a machine do more. */
UCLASS( Abstract )
class TESSELLARIS_API UKRPowerShardDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Descriptor|Power Shard" )
	static EPowerShardType GetPowerShardType( TSubclassOf<UKRPowerShardDescriptor> inClass );
	/** What one shard adds to the value that it raises: 0.5 is half of the machine's default. */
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
