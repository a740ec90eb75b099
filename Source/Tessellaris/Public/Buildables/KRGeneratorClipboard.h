#pragma once

#include "Buildables/KRShardClipboard.h"
#include "KRGeneratorClipboard.generated.h"

class AKRBuildableGenerator;

/** The copied settings of a generator. */
UCLASS()
class TESSELLARIS_API UKRGeneratorClipboardSettings : public UKRShardClipboardSettings
{
	GENERATED_BODY()
};

/** Carries a player's paste onto a generator to the server. */
UCLASS()
class TESSELLARIS_API UKRGeneratorClipboardRCO : public UKRShardClipboardRCO
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Moves the shards and sets the values that they reach. A paste that AcceptPaste refuses changes nothing. */
	UFUNCTION( Server, Reliable )
	void Server_PasteSettings( AKRBuildableGenerator* generator, AKRCharacterPlayer* player, float overclock, float productionBoost,
		TSubclassOf<UKRPowerShardDescriptor> overclockingShard, TSubclassOf<UKRPowerShardDescriptor> productionBoostShard );

private:
	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRGeneratorClipboardRCO = false;
};
