#pragma once

#include "GameFramework/WorldSettings.h"
#include "KRWorldSettings.generated.h"

/** What a map of the game says about its world. */
UCLASS()
class TESSELLARIS_API AKRWorldSettings : public AWorldSettings
{
	GENERATED_BODY()

public:
	/** Gives the bounds of the map to the materials that draw it. After every map load. */
	void UpdateWorldBounds();
};
