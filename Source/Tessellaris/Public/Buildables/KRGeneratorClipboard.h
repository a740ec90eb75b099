#pragma once

#include "Buildables/KRFactoryClipboard.h"
#include "KRRemoteCallObject.h"
#include "KRGeneratorClipboard.generated.h"

class AKRBuildableGenerator;
class UKRPowerShardDescriptor;

/** The copied settings of a generator. */
UCLASS()
class TESSELLARIS_API UKRGeneratorClipboardSettings : public UKRFactoryClipboardSettings
{
	GENERATED_BODY()

public:
	/** The pending values of the copied machine. */
	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	float mTargetPotential = 0.f;
	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	float mTargetProductionBoost = 0.f;

	/** What the last paste could reach with the shards at hand. */
	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	float mReachablePotential = 0.f;
	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	float mReachableProductionBoost = 0.f;

	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	TSubclassOf<UKRPowerShardDescriptor> mOverclockingShardDescriptor;
	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	TSubclassOf<UKRPowerShardDescriptor> mProductionBoostShardDescriptor;
};

/** Carries a player's paste onto a generator to the server. */
UCLASS()
class TESSELLARIS_API UKRGeneratorClipboardRCO : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Moves the shards and sets the values that they reach. A paste that FindReasonToRefusePaste objects to is logged and changes nothing. */
	UFUNCTION( Server, Reliable )
	void Server_PasteSettings( AKRBuildableGenerator* generator, AKRCharacterPlayer* player, float overclock, float productionBoost,
		TSubclassOf<UKRPowerShardDescriptor> overclockingShard, TSubclassOf<UKRPowerShardDescriptor> productionBoostShard );

private:
	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRGeneratorClipboardRCO = false;
};
