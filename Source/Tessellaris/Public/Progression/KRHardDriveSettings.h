#pragma once

#include "Inventory/ItemAmount.h"
#include "Settings/KRSettings.h"
#include "KRHardDriveSettings.generated.h"

class AKRSchematicManager;
class UKRSchematic;
class UWorld;

/** What hard drives offer when they are researched. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRHardDriveSettings : public UKRSettings
{
	GENERATED_BODY()

public:
	/** Returns the configured settings. It is a fatal error if there are none. */
	static const UKRHardDriveSettings& GetChecked();

	UFUNCTION( BlueprintPure, Category = "Hard Drive" )
	static TSubclassOf<UKRSchematic> GetHardDriveResearchSchematic() { return GetChecked().mHardDriveResearchSchematic; }
	FItemAmount GetFallbackReturnItem() const { return mFallbackReturnItem; }

	/** Draws a reward package from the alternates that the world can still buy. The world must have a schematic manager. */
	static TArray<TSubclassOf<UKRSchematic>> GetResearchRewardPackages( UWorld* world );
	/** Appends the alternates that are not purchased and whose dependencies are met. */
	void GetValidSchematicRewardDrops( AKRSchematicManager* schematicManager, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const;
	/** Draws up to mUniqueItemCount of the schematics. The last one is almost never drawn while others are left. */
	TArray<TSubclassOf<UKRSchematic>> GetFinalSchematicRewards( const TArray<TSubclassOf<UKRSchematic>>& schematics ) const;

protected:
	/** The number of schematics in a reward package. */
	UPROPERTY( EditDefaultsOnly, Category = "Hard Drive" )
	int32 mUniqueItemCount = 0;

	/** What the player gets back when the research of a hard drive has nothing to offer. */
	UPROPERTY( EditDefaultsOnly, Category = "Hard Drive" )
	FItemAmount mFallbackReturnItem;

	UPROPERTY( EditDefaultsOnly, Category = "Hard Drive" )
	TSubclassOf<UKRSchematic> mHardDriveResearchSchematic;
};
