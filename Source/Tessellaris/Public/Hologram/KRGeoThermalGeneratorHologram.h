#pragma once

#include "Hologram/KRResourceExtractorHologram.h"

#include "KRGeoThermalGeneratorHologram.generated.h"

/** The preview of a geothermal generator. It snaps onto a free source of heat. A generator is no extractor, so it replaces nothing. */
UCLASS()
class TESSELLARIS_API AKRGeoThermalGeneratorHologram : public AKRResourceExtractorHologram
{
	GENERATED_BODY()

protected:
	void ConfigureActor( AKRBuildable* inBuildable ) const override;
	bool CanOccupyResource( const TScriptInterface<IKRExtractableResourceInterface>& resource ) const override;
};
