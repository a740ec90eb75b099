#pragma once

#include "GameFramework/Actor.h"
#include "KRHologram.generated.h"

class AKRBuildableBlueprintDesigner;

/** The preview that shows where something will stand once it is built. */
UCLASS( Abstract )
class TESSELLARIS_API AKRHologram : public AActor
{
	GENERATED_BODY()

public:
	/** Returns the blueprint designer in which the hologram stands, or null in the open world. */
	AKRBuildableBlueprintDesigner* GetBlueprintDesigner() const { return mBlueprintDesigner; }
	void SetInsideBlueprintDesigner( AKRBuildableBlueprintDesigner* designer ) { mBlueprintDesigner = designer; }

protected:
	UPROPERTY()
	TObjectPtr<AKRBuildableBlueprintDesigner> mBlueprintDesigner;
};
