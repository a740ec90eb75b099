/*
 * Limits the hologram to free resources whose form is heat, and hands the one it snapped to over
 * to the building when that is configured.
 */
#include "Hologram/KRGeoThermalGeneratorHologram.h"

#include "Buildables/KRBuildableGeneratorGeoThermal.h"
#include "Resources/KRResourceDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGeoThermalGeneratorHologram )

bool AKRGeoThermalGeneratorHologram::CanOccupyResource( const TScriptInterface<IKRExtractableResourceInterface>& resource ) const
{
	return !resource->IsOccupied() && UKRItemDescriptor::GetForm( resource->GetResourceClass() ) == EResourceForm::RF_HEAT;
}

void AKRGeoThermalGeneratorHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	// CastChecked asserts that the building is a geothermal generator.
	CastChecked<AKRBuildableGeneratorGeoThermal>( inBuildable )->SetExtractableResource( mSnappedExtractableResource );
}
