/*
 * Converts between world locations and positions on the minimap image, using the location and
 * orthographic width of the minimap capture. The image is taken as a square centred on the
 * capture, and values outside it are clamped to its edge. The conversions assert that they are
 * given a capture actor, whereas GetWorldBounds finds it through the world settings and copes
 * without one.
 */
#include "Map/KRMapFunctionLibrary.h"

#include "Components/SceneCaptureComponent2D.h"
#include "KRWorldSettings.h"
#include "Map/KRMinimapCaptureActor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMapFunctionLibrary )

AKRMinimapCaptureActor* UKRMapFunctionLibrary::GetMinimapCaptureActor( const UObject* worldContext )
{
	const AKRWorldSettings* const Settings = AKRWorldSettings::Get( worldContext );
	return Settings ? Settings->mMinimapCaptureActor.Get() : nullptr;
}

void UKRMapFunctionLibrary::GetWorldBounds( const UObject* worldContext, FVector2D& min, FVector2D& max )
{
	// Without a capture the caller gets this unit square, whose size is not zero.
	min = FVector2D( 0.0, 0.0 );
	max = FVector2D( 1.0, 1.0 );
	const AKRMinimapCaptureActor* const CaptureActor = GetMinimapCaptureActor( worldContext );
	const USceneCaptureComponent2D* const Capture = CaptureActor ? CaptureActor->GetCaptureComponent2D() : nullptr;
	if( !Capture )
	{
		return;
	}
	// The capture looks down: its Y and Z are the world's X and Y.
	const float HalfWidth = 0.5f * Capture->OrthoWidth;
	// The rotation can turn the signs around; the absolute values keep min below max on both axes.
	const FVector Extent = CaptureActor->GetActorRotation().UnrotateVector( FVector( HalfWidth, -HalfWidth, 0.0 ) ).GetAbs();
	const FVector Location = CaptureActor->GetActorLocation();
	min = FVector2D( Location.X - Extent.Y, Location.Y - Extent.Z );
	max = FVector2D( Location.X + Extent.Y, Location.Y + Extent.Z );
}

FVector2D UKRMapFunctionLibrary::GetMapPosition( AKRMinimapCaptureActor* minimapCaptureActor, const FVector& worldLocation, float mapResolution )
{
	check( minimapCaptureActor );
	const USceneCaptureComponent2D* const Capture = minimapCaptureActor->GetCaptureComponent2D();
	const auto ToMap = [ Width = Capture->OrthoWidth, mapResolution ]( double center, double value )
	{
		// With a width of 1000 around a center of 0, the value 250 is 0.75 of the way from -500 to
		// 500, so a resolution of 512 gives 384.
		const double Min = center - 0.5f * Width;
		return static_cast<float>( FMath::Clamp( FMath::GetRangePct( Min, Min + Width, value ), 0.0, 1.0 ) * mapResolution );
	};
	const FVector Center = Capture->GetComponentLocation();
	return FVector2D( ToMap( Center.X, worldLocation.X ), ToMap( Center.Y, worldLocation.Y ) );
}

FVector2D UKRMapFunctionLibrary::GetNormalizedPosition( AKRMinimapCaptureActor* minimapCaptureActor, const FVector& worldLocation )
{
	return GetMapPosition( minimapCaptureActor, worldLocation, 1.f );
}

FVector UKRMapFunctionLibrary::GetWorldPosition( AKRMinimapCaptureActor* minimapCaptureActor, FVector2D normalizedLocation )
{
	check( minimapCaptureActor );
	const USceneCaptureComponent2D* const Capture = minimapCaptureActor->GetCaptureComponent2D();
	const auto ToWorld = [ Width = Capture->OrthoWidth ]( double center, double fraction )
	{ return static_cast<float>( center - 0.5f * Width + FMath::Clamp( fraction, 0.0, 1.0 ) * Width ); };
	const FVector Center = Capture->GetComponentLocation();
	// Inside the image this reverses GetNormalizedPosition for X and Y. The height is not known
	// from the map, so Z is 0.
	return FVector( ToWorld( Center.X, normalizedLocation.X ), ToWorld( Center.Y, normalizedLocation.Y ), 0.0 );
}

float UKRMapFunctionLibrary::GetMapDistance( AKRMinimapCaptureActor* minimapCaptureActor, float worldDistance, float mapResolution )
{
	check( minimapCaptureActor );
	const float Width = minimapCaptureActor->GetCaptureComponent2D()->OrthoWidth;
	// A length has no center to subtract. Whatever is as long as the capture is wide, or longer,
	// gives the full mapResolution.
	return FMath::Clamp( FMath::GetRangePct( 0.f, Width, worldDistance ), 0.f, 1.f ) * mapResolution;
}
