#pragma once

#include "UObject/NameTypes.h"

/** The parameters of the materials that the proxies of a build effect actor show. */
namespace BuildEffectParameter
{
	inline const FName Index( TEXT( "Index" ) );
	inline const FName NumInstances( TEXT( "NumInstances" ) );
	inline const FName Materialize( TEXT( "Materialize" ) );
	inline const FName HeatGlow( TEXT( "HeatGlow" ) );
	inline const FName Volume( TEXT( "Volume" ) );
	inline const FName GlowLineWidth( TEXT( "GlowLineWidth" ) );
	inline const FName FinalizeGlow( TEXT( "FinalizeGlow" ) );
	inline const FName Displacement( TEXT( "Displacement" ) );
	inline const FName Opacity( TEXT( "Opacity" ) );
	inline const FName Begin( TEXT( "Begin" ) );
	inline const FName End( TEXT( "End" ) );
}
