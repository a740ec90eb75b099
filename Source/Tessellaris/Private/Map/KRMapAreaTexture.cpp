#include "Map/KRMapAreaTexture.h"

#include "Components/SceneCaptureComponent2D.h"
#include "Map/KRMapArea.h"
#include "Map/KRMinimapCaptureActor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMapAreaTexture )

void UKRMapAreaTexture::InitMapAreaTexture( AKRMinimapCaptureActor* captureActor )
{
	check( captureActor );
	mCaptureActor = captureActor;

	// The capture looks down: its Y and Z are the world's X and Y.
	const USceneCaptureComponent2D* const Capture = captureActor->GetCaptureComponent2D();
	const float HalfWidth = 0.5f * Capture->OrthoWidth;
	const FVector Extent = Capture->GetComponentRotation().UnrotateVector( FVector( HalfWidth, -HalfWidth, 0.0 ) );
	mWorldOrigin = FVector2D( Capture->GetComponentLocation() ) - FVector2D( Extent.Y, Extent.Z );
	mPixelsPerWorldUnit = mDataWidth / Capture->OrthoWidth;
}

TSubclassOf<UKRMapArea> UKRMapAreaTexture::GetMapAreaForWorldLocation( FVector location ) const
{
	if( !mCaptureActor || mAreaData.IsEmpty() )
	{
		return nullptr;
	}
	const USceneCaptureComponent2D* const Capture = mCaptureActor->GetCaptureComponent2D();
	const FVector2D Offset = FVector2D( location ) - mWorldOrigin;
	const FVector Along = Offset.Y * Capture->GetUpVector() - Offset.X * Capture->GetRightVector();
	const double Column = FMath::FloorToDouble( FMath::Abs( Along.X * mPixelsPerWorldUnit ) + 0.5 );
	const double Row = FMath::FloorToDouble( FMath::Abs( Along.Y * mPixelsPerWorldUnit ) + 0.5 );
	const int32 Value = mAreaData[ static_cast<int32>( FMath::Clamp<double>( Row * mDataWidth + Column, 0.0, mAreaData.Num() - 1 ) ) ];
	return mColorToArea.IsValidIndex( Value ) ? mColorToArea[ Value ].MapArea : nullptr;
}
