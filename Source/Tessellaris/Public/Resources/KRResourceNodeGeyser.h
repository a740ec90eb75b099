#pragma once

#include "Resources/KRResourceNode.h"
#include "KRResourceNodeGeyser.generated.h"

class AKRBuildableGeneratorGeoThermal;

/** The node that a geothermal generator stands on. */
UCLASS()
class TESSELLARIS_API AKRResourceNodeGeyser : public AKRResourceNode
{
	GENERATED_BODY()

public:
	AKRResourceNodeGeyser();

	/** Unbinds all generators if the save holds more than one on this geyser. */
	void BeginPlay() override;

	/** The generators that were loaded bound to this geyser. */
	UPROPERTY()
	TArray<TObjectPtr<AKRBuildableGeneratorGeoThermal>> mAttachedGeoThermals;
};
