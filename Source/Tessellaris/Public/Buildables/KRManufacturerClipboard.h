#pragma once

#include "Buildables/KRShardClipboard.h"
#include "KRManufacturerClipboard.generated.h"

class AKRBuildableManufacturer;
class UKRRecipe;

/** The copied settings of a manufacturer. */
UCLASS()
class TESSELLARIS_API UKRManufacturerClipboardSettings : public UKRShardClipboardSettings
{
	GENERATED_BODY()

public:
	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	TSubclassOf<UKRRecipe> mRecipe;
};

/** Carries a player's paste onto a manufacturer to the server. */
UCLASS()
class TESSELLARIS_API UKRManufacturerClipboardRCO : public UKRShardClipboardRCO
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/**
	 * Hands the machine's items to the player, sets the recipe, moves the shards and sets the values that they reach.
	 *
	 * The player must be the caller's own character, the recipe null or both available and made in this machine, and the values finite. Otherwise the
	 * call is logged and changes nothing.
	 */
	UFUNCTION( Server, Reliable )
	void Server_PasteSettings( AKRBuildableManufacturer* manufacturer, AKRCharacterPlayer* player, TSubclassOf<UKRRecipe> recipe, float overclock,
		float productionBoost, TSubclassOf<UKRPowerShardDescriptor> overclockingShard, TSubclassOf<UKRPowerShardDescriptor> productionBoostShard );

private:
	/** Returns whether the recipe is null, or both available and made in this machine. A refusal is logged. */
	bool AcceptRecipe( const AKRBuildableManufacturer& manufacturer, TSubclassOf<UKRRecipe> recipe ) const;

	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRManufacturerClipboardRCO = false;
};
