#pragma once

#include "CoreMinimal.h"

/** The pixels around a disc of the fog of war. The box may reach beyond the image. */
struct FFogOfWarBox
{
	FFogOfWarBox( const FVector2D& center, double radius )
		: MinX( FMath::FloorToInt32( center.X - radius ) )
		, MinY( FMath::FloorToInt32( center.Y - radius ) )
		, Width( FMath::CeilToInt32( center.X + radius ) - MinX )
		, Height( FMath::CeilToInt32( center.Y + radius ) - MinY )
	{}

	int32 Num() const { return Width * Height; }
	/** Returns where the image keeps a pixel's red byte, which is the only one that counts. */
	static int32 GetRedByte( int32 x, int32 y, int32 textureSize ) { return ( y * textureSize + x ) * 4 + 2; }

	int32 MinX, MinY, Width, Height;
};
