#pragma once

#include "Settings/KRSettings.h"
#include "KRFactorySettings.generated.h"

class UMaterialParameterCollection;

/** What all buildings and holograms have in common. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRFactorySettings : public UKRSettings
{
	GENERATED_BODY()

public:
	/** Its "Scale" bends the picture of what a player holds in his hands. */
	UPROPERTY( EditDefaultsOnly, Category = "Rendering" )
	TObjectPtr<UMaterialParameterCollection> mPaniniProjectionCollection;
};
