#pragma once

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Hologram/KRFactoryHologram.h"

#include "KRBlueprintHologram.generated.h"

/** The preview of a whole blueprint. */
UCLASS()
class TESSELLARIS_API AKRBlueprintHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	// TODO(Blueprints): showing, pricing and building the blueprint's buildings.
	void SetBlueprintDescriptor( UKRBlueprintDescriptor* descriptor ) { mBlueprintDescriptor = descriptor; }

	bool CanSpawnPendingConstructionHologram() const override { return false; }

private:
	UPROPERTY()
	TObjectPtr<UKRBlueprintDescriptor> mBlueprintDescriptor;
};
