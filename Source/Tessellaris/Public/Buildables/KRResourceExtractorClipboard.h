#pragma once

#include "Buildables/KRShardClipboard.h"
#include "KRResourceExtractorClipboard.generated.h"

class AKRBuildableResourceExtractorBase;

/** The copied settings of a resource extractor. */
UCLASS()
class TESSELLARIS_API UKRResourceExtractorClipboardSettings : public UKRShardClipboardSettings
{
	GENERATED_BODY()
};

/** Carries a player's paste onto a resource extractor to the server. */
UCLASS()
class TESSELLARIS_API UKRResourceExtractorClipboardRCO : public UKRShardClipboardRCO
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Moves the shards and sets the values that they reach. A paste that AcceptPaste refuses changes nothing. */
	UFUNCTION( Server, Reliable )
	void Server_PasteSettings( AKRBuildableResourceExtractorBase* extractor, AKRCharacterPlayer* player, float overclock, float productionBoost,
		TSubclassOf<UKRPowerShardDescriptor> overclockingShard, TSubclassOf<UKRPowerShardDescriptor> productionBoostShard );

private:
	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRResourceExtractorClipboardRCO = false;
};
