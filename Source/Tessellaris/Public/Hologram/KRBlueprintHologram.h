#pragma once

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Hologram/KRFactoryHologram.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"

#include "KRBlueprintHologram.generated.h"

/** The preview of a whole blueprint. */
UCLASS()
class TESSELLARIS_API AKRBlueprintHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	// TODO(Blueprints): showing, pricing and building the blueprint's buildings.
	void SetBlueprintDescriptor( UKRBlueprintDescriptor* descriptor ) { mBlueprintDescriptor = descriptor; }
	UKRBlueprintDescriptor* GetBlueprintDescriptor() const { return mBlueprintDescriptor; }

	/** Returns whether the hologram is in the mode in which it snaps to other blueprints. */
	bool ShouldBuildGunHitProxies() const { return IsCurrentBuildMode( mBlueprintSnapBuildMode ); }

	bool CanSpawnPendingConstructionHologram() const override { return false; }

private:
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mBlueprintSnapBuildMode;

	UPROPERTY()
	TObjectPtr<UKRBlueprintDescriptor> mBlueprintDescriptor;
};
