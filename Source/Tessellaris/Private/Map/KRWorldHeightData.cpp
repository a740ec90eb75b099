/*
 * Looks up a height in a square grid that is stored row by row.
 */
#include "Map/KRWorldHeightData.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWorldHeightData )

float UKRWorldHeightData::GetZValueFromNormalizedPosition( FVector2D normalizedPosition ) const
{
	const auto ToSample = [ this ]( double fraction ) { return static_cast<int32>( FMath::Clamp( fraction, 0.0, 1.0 ) * mHeightDataResolution ); };
	// With a resolution of 4, X 0.5 and Y 0.25 give column 2 in row 1, so index 6.
	const int32 Index = ToSample( normalizedPosition.Y ) * mHeightDataResolution + ToSample( normalizedPosition.X );
	return mHeightData.IsValidIndex( Index ) ? mHeightData[ Index ] : 0.f;
}
