#include "Blueprints/KRBlueprintDescriptor.h"

#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintDescriptor )

UKRBlueprintDescriptor* UKRBlueprintDescriptor::RequireBuildable( UKRBlueprintDescriptor* descriptor )
{
	if( descriptor && descriptor->mRecipeRequirementsAreMet )
	{
		return descriptor;
	}
	UE_LOG( LogGame, Warning, TEXT( "Cannot load blueprint, missing Recipe Requirements!" ) );
	return nullptr;
}
