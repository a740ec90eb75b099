#pragma once

#include "Settings/KRSettings.h"
#include "KRFactorySettings.generated.h"

class AKRCrate;
class UMaterialParameterCollection;

/** Settings shared by all buildings and holograms. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRFactorySettings : public UKRSettings
{
	GENERATED_BODY()

public:
	/** The collection whose "Scale" parameter sets the Panini projection of the equipment in the player's hands. */
	UPROPERTY( EditDefaultsOnly, Category = "Rendering" )
	TObjectPtr<UMaterialParameterCollection> mPaniniProjectionCollection;

	/** The crate for items that have no other place. */
	UPROPERTY( EditDefaultsOnly, Category = "Inventory" )
	TSubclassOf<AKRCrate> mInventoryDropCrate;
};
