#pragma once

#include "CoreMinimal.h"

/** Returns whether all channels of the colours are finite. Colours that a client has sent must be, before they are saved. */
inline bool AreColorsFinite( std::initializer_list<FLinearColor> colors )
{
	for( const FLinearColor& Color : colors )
	{
		if( !FMath::IsFinite( Color.R ) || !FMath::IsFinite( Color.G ) || !FMath::IsFinite( Color.B ) || !FMath::IsFinite( Color.A ) )
		{
			return false;
		}
	}
	return true;
}
