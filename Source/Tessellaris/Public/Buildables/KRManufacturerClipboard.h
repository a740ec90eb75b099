#pragma once

#include "Buildables/KRFactoryClipboard.h"
#include "KRRemoteCallObject.h"
#include "KRManufacturerClipboard.generated.h"

class AKRBuildableManufacturer;
class UKRPowerShardDescriptor;
class UKRRecipe;

/** The copied settings of a manufacturer. */
UCLASS()
class TESSELLARIS_API UKRManufacturerClipboardSettings : public UKRFactoryClipboardSettings
{
	GENERATED_BODY()

public:
	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	TSubclassOf<UKRRecipe> mRecipe;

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

/** Carries a player's paste onto a manufacturer to the server. */
UCLASS()
class TESSELLARIS_API UKRManufacturerClipboardRCO : public UKRRemoteCallObject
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
	/** Returns why a paste must be refused, or null if it is in order. */
	const TCHAR* FindReasonToRefuse( const AKRBuildableManufacturer& manufacturer, const AKRCharacterPlayer& player, TSubclassOf<UKRRecipe> recipe,
		float overclock, float productionBoost ) const;

	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRManufacturerClipboardRCO = false;
};
