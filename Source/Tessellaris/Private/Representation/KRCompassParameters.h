#pragma once

#include "CoreMinimal.h"

/** The names of the parameters that representations set on the materials of their compass entries. */
namespace KRCompassParameters
{
	inline const FName Icon( TEXT( "Icon" ) );
	inline const FName ColorPrimary( TEXT( "ColorPrimary" ) );
	inline const FName ColorSecondary( TEXT( "ColorSecondary" ) );
	inline const FName BorderColor( TEXT( "BorderColor" ) );
	inline const FName IsHighlighted( TEXT( "IsHighlighted" ) );
	inline const FName HighlightColor( TEXT( "HighlightColor" ) );
	inline const FName IsBlinking( TEXT( "IsBlinking" ) );
	inline const FName IsClaimed( TEXT( "IsClaimed" ) );
	inline const FName WellSegments( TEXT( "WellSegments" ) );
	inline const FName WellValue( TEXT( "WellValue" ) );
	inline const FName EffectAlpha( TEXT( "EffectAlpha" ) );
}
