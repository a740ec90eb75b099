/*
 * Draws the queued discs one after another into the red bytes of the fog image, each with its
 * pixels in parallel, and then empties the queue.
 */
#include "Map/KRFogOfWarTask.h"

#include "Async/ParallelFor.h"
#include "Map/KRFogOfWarBox.h"

void FFogOfWarTask::DoWork()
{
	for( const FFogOfWarCircle& Circle : Circles )
	{
		DrawCircle( Circle );
	}
	Circles.Empty();
}

void FFogOfWarTask::DrawCircle( const FFogOfWarCircle& circle )
{
	// With a range of 100 to 200 and a height of 0.5, the strength is 150.
	const float Strength = UpperRangeMin + ( UpperRangeMax - UpperRangeMin ) * circle.HeightPercent;
	const float OuterRadius = circle.Radius * GradientExpandValue;
	const FFogOfWarBox Box( circle.Center, OuterRadius );
	const auto GetValue = [ & ]( float distance )
	{
		if( distance < circle.Radius )
		{
			return circle.UseGradient ? Strength : UpperRangeMax;
		}
		const float Fraction = FMath::Clamp( FMath::GetRangePct( circle.Radius, OuterRadius, distance ), 0.f, 1.f );
		// Falls by 255 across the rim: a strength of 150 is 22.5 halfway and negative further out,
		// which the clamp below absorbs.
		return circle.UseGradient ? FMath::Lerp( Strength, Strength - 255.f, Fraction ) : 0.f;
	};
	ParallelFor(
		TEXT( "ParallelFor Task" ), Box.Num(), 1,
		[ & ]( int32 index )
		{
			const int32 X = Box.MinX + index % Box.Width;
			const int32 Y = Box.MinY + index / Box.Width;
			if( X >= 0 && X < TextureSize && Y >= 0 && Y < TextureSize )
			{
				const float Distance = static_cast<float>( FVector2D::Distance( FVector2D( X, Y ), circle.Center ) );
				uint8& Red = RawData[ FFogOfWarBox::GetRedByte( X, Y, TextureSize ) ];
				// The old value is the lower limit, so overlapping discs never darken a pixel.
				Red = static_cast<uint8>( FMath::Clamp( FMath::RoundToInt( GetValue( Distance ) ), static_cast<int32>( Red ), 255 ) );
			}
		},
		ForceSingleThreaded ? EParallelForFlags::ForceSingleThread : EParallelForFlags::None );
}
