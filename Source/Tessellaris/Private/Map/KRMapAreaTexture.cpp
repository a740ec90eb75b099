/*
 * Finds the map area at a world location and keeps a fog texture that shows which areas were
 * visited. mAreaData holds one value per pixel, row by row, and that value is an index into
 * mColorToArea. InitMapAreaTexture ties pixels to world units, so it must run before a location is
 * looked up. InitFogOfWarTexture paints the whole texture from the visited areas of the game
 * state, and UpdateFogOfWarTexture later clears a single area in it.
 */
#include "Map/KRMapAreaTexture.h"

#include "Components/SceneCaptureComponent2D.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Map/KRMapArea.h"
#include "Map/KRMinimapCaptureActor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMapAreaTexture )

static constexpr uint8 VisitedAreaPixel = 0;
static constexpr uint8 UnvisitedAreaPixel = 255;

/** Lets write change the pixels of the texture, and hands the result to the renderer. */
static void WriteAreaPixels( UTexture2D& texture, TFunctionRef<void( uint8* )> write )
{
	FByteBulkData& Pixels = texture.GetPlatformData()->Mips[ 0 ].BulkData;
	write( static_cast<uint8*>( Pixels.Lock( LOCK_READ_WRITE ) ) );
	// The mip must be unlocked before UpdateResource, which reads it to build the render resource.
	Pixels.Unlock();
	texture.UpdateResource();
}

void UKRMapAreaTexture::InitMapAreaTexture( AKRMinimapCaptureActor* captureActor )
{
	check( captureActor );
	mCaptureActor = captureActor;

	// The capture looks down: its Y and Z are the world's X and Y.
	const USceneCaptureComponent2D* const Capture = captureActor->GetCaptureComponent2D();
	const float HalfWidth = 0.5f * Capture->OrthoWidth;
	const FVector Extent = Capture->GetComponentRotation().UnrotateVector( FVector( HalfWidth, -HalfWidth, 0.0 ) );
	mWorldOrigin = FVector2D( Capture->GetComponentLocation() ) - FVector2D( Extent.Y, Extent.Z );
	// For example, 2048 pixels across 4096 world units give 0.5 pixels per unit.
	mPixelsPerWorldUnit = mDataWidth / Capture->OrthoWidth;
}

TSubclassOf<UKRMapArea> UKRMapAreaTexture::GetMapAreaForWorldLocation( FVector location ) const
{
	if( !mCaptureActor || mAreaData.IsEmpty() )
	{
		return nullptr;
	}
	const USceneCaptureComponent2D* const Capture = mCaptureActor->GetCaptureComponent2D();

	// A location beyond the image gets the area at its edge.
	const FVector2D Span = 2.0 * ( FVector2D( Capture->GetComponentLocation() ) - mWorldOrigin );
	// The span is negative on an axis where the origin is the higher corner, so the limits are
	// sorted before clamping.
	const auto ClampToSpan = []( double value, double span ) { return FMath::Clamp( value, FMath::Min( span, 0.0 ), FMath::Max( span, 0.0 ) ); };
	const FVector2D Offset( ClampToSpan( location.X - mWorldOrigin.X, Span.X ), ClampToSpan( location.Y - mWorldOrigin.Y, Span.Y ) );

	const FVector Along = Offset.Y * Capture->GetUpVector() - Offset.X * Capture->GetRightVector();
	const auto ToPixel = [ this ]( double distance )
	{ return static_cast<int32>( FMath::Clamp( FMath::FloorToDouble( FMath::Abs( distance * mPixelsPerWorldUnit ) + 0.5 ), 0.0, mDataWidth - 1.0 ) ); };
	// Take 2048 pixels a row, 0.5 pixels per unit and a capture whose right is world X and whose
	// up is world -Y. The offset (1000, 3000) is then pixel 500 of row 1500, at index 1500 * 2048
	// + 500 = 3072500. The far edge would be pixel 2048 and is clamped to 2047.
	return GetMapAreaOfPixel( ToPixel( Along.Y ) * mDataWidth + ToPixel( Along.X ) );
}

UClass* UKRMapAreaTexture::GetMapAreaOfPixel( int32 index ) const
{
	// INDEX_NONE fails the next range test as well, so a pixel outside the data and a value
	// without an area both end as null.
	const int32 Value = mAreaData.IsValidIndex( index ) ? mAreaData[ index ] : INDEX_NONE;
	return mColorToArea.IsValidIndex( Value ) ? mColorToArea[ Value ].MapArea.Get() : nullptr;
}

void UKRMapAreaTexture::GetAllMapAreas( TArray<TSubclassOf<UKRMapArea>>& out_mapAreas ) const
{
	for( const FColorMapAreaPair& Pair : mColorToArea )
	{
		out_mapAreas.Add( Pair.MapArea );
	}
}

void UKRMapAreaTexture::InitFogOfWarTexture( const UObject* worldContext )
{
	const UWorld* const World = worldContext ? worldContext->GetWorld() : nullptr;
	mCachedGameState = World ? World->GetGameState<AKRGameState>() : nullptr;
	if( !mCachedGameState )
	{
		return;
	}
	// AddUnique keeps a repeated call from binding this object twice.
	mCachedGameState->MapAreaVisistedDelegate.AddUniqueDynamic( this, &UKRMapAreaTexture::OnNewMapAreaVisisted );
	mFogOfWarTexture = UTexture2D::CreateTransient( mDataWidth, mDataWidth, PF_A8 );
	if( !mFogOfWarTexture )
	{
		UE_LOG( LogGame, Warning, TEXT( "Couldn't create Fog of War Texture with size %i" ), mDataWidth );
		return;
	}

	TArray<TSubclassOf<UKRMapArea>> VisitedAreas;
	mCachedGameState->GetVisitedMapAreas( VisitedAreas );
	WriteAreaPixels( *mFogOfWarTexture,
		[ & ]( uint8* pixels )
		{
			for( int32 Index = 0; Index < mDataWidth * mDataWidth; ++Index )
			{
				pixels[ Index ] = VisitedAreas.Contains( GetMapAreaOfPixel( Index ) ) ? VisitedAreaPixel : UnvisitedAreaPixel;
			}
		} );
}

void UKRMapAreaTexture::UpdateFogOfWarTexture( TSubclassOf<UKRMapArea> mapArea )
{
	const auto IsOfArea = [ mapArea ]( const FColorMapAreaPair& pair ) { return pair.MapArea == mapArea; };
	const FColorMapAreaPair* const Pair = mFogOfWarTexture && mapArea ? mColorToArea.FindByPredicate( IsOfArea ) : nullptr;
	if( !Pair )
	{
		return;
	}
	WriteAreaPixels( *mFogOfWarTexture,
		[ & ]( uint8* pixels )
		{
			// The bounds of the pair are inclusive, so they are clamped to the last pixel and not
			// to the width.
			for( int32 Y = FMath::Max( Pair->MinY, 0 ); Y <= FMath::Min( Pair->MaxY, mDataWidth - 1 ); ++Y )
			{
				for( int32 X = FMath::Max( Pair->MinX, 0 ); X <= FMath::Min( Pair->MaxX, mDataWidth - 1 ); ++X )
				{
					const int32 Index = Y * mDataWidth + X;
					// The box can also cover pixels of neighbouring areas, which must keep their
					// fog.
					if( GetMapAreaOfPixel( Index ) == mapArea )
					{
						pixels[ Index ] = VisitedAreaPixel;
					}
				}
			}
		} );
}
