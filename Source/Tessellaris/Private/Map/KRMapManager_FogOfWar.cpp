/*
 * Keeps the fog of war as an image in mFogOfWarRawData, clears circles in it around actors, and
 * copies it to a texture. UpdateFogOfWar turns an actor's location, radius and height into a
 * circle for DrawCircle. That either draws into the image at once or, with the async console
 * variable on, queues the circle for a background task. The task draws into its own copy, which
 * UpdateFogOfWarTask merges back on the game thread, so the two threads never write the same
 * image.
 */
#include "Map/KRMapManager.h"

#include "Async/ParallelFor.h"
#include "Engine/Texture2D.h"
#include "HAL/IConsoleManager.h"
#include "KRLogCategories.h"
#include "Kernels/KRFogOfWarKernels.h"
#include "Map/KRFogOfWarBox.h"
#include "Map/KRMapFunctionLibrary.h"
#include "Map/KRMinimapCaptureActor.h"
#include "Representation/KRActorRepresentation.h"
#include "UObject/Package.h"

// Read for each circle, so a change takes effect with the next one drawn.
static TAutoConsoleVariable<bool> CVarEnableASyncFOWCalculations(
	TEXT( "Map.EnableASyncFOWCalculations" ), false, TEXT( "Controls if the fog of war calculations is done in an async task or not" ) );

// Handed to the background task when it starts; circles that DrawCircle draws at once use
// ParallelFor either way.
static TAutoConsoleVariable<bool> CVarForceSingleThreadedFOWCalculations(
	TEXT( "Map.ForceSingleThreadedFOWCalculations" ), false, TEXT( "Controls if fog of war pixel by pixel calculations are done in a parallellFor or not" ) );

static constexpr int32 FogBytesPerPixel = 4;

// ---------------------------------------------------------------------------------------------------------------------
// The image

void AKRMapManager::SetupFogOfWarTexture()
{
	const FName Name = MakeUniqueObjectName( GetTransientPackage(), UTexture2D::StaticClass(), TEXT( "FogOfWarTexture" ) );
	mFogOfWarTexture = UTexture2D::CreateTransient( mFogOfWarTextureSize, mFogOfWarTextureSize, PF_B8G8R8A8, Name );
	// The bytes are amounts of fog and not colours, so they must not go through the sRGB
	// conversion.
	mFogOfWarTexture->SRGB = false;
	mFogOfWarTexture->CompressionSettings = TC_Grayscale;
	mFogOfWarTexture->UpdateResource();
	mFogOfWarUpdateRegion.Width = mFogOfWarUpdateRegion.Height = mFogOfWarTextureSize;

	mFogOfWarRawDataSize = mFogOfWarTextureSize * mFogOfWarTextureSize * FogBytesPerPixel;
	// An image of the right size that is already present, such as a saved one, is kept. Size 512
	// needs 512 * 512 * 4 = 1048576 bytes.
	if( mFogOfWarRawData.Num() == mFogOfWarRawDataSize )
	{
		return;
	}
	UE_CLOG( !mFogOfWarRawData.IsEmpty(), LogMapManager, Warning, TEXT( "The saved fog of war has %d bytes instead of %d, so the map starts unrevealed" ),
		mFogOfWarRawData.Num(), mFogOfWarRawDataSize );
	mFogOfWarRawData.Empty();
	mFogOfWarRawData.SetNumZeroed( mFogOfWarRawDataSize );
	// Alpha is the last of the four bytes, so the loop starts at byte 3 and moves on by a whole
	// pixel. The other bytes stay 0, which is full fog.
	for( int32 Alpha = FogBytesPerPixel - 1; Alpha < mFogOfWarRawDataSize; Alpha += FogBytesPerPixel )
	{
		mFogOfWarRawData[ Alpha ] = 255;
	}
}

void AKRMapManager::MergeFogOfWar( const TArray<uint8>& image )
{
	check( image.Num() == mFogOfWarRawData.Num() );
	uint8* const Pixels = mFogOfWarRawData.GetData();
	for( int32 Red = FFogOfWarBox::GetRedByte( 0, 0, mFogOfWarTextureSize ); Red < image.Num(); Red += FogBytesPerPixel )
	{
		// The higher value wins, so merging never brings fog back: 200 here and 120 in the image
		// stay 200. This also keeps circles drawn here while the task was running.
		Pixels[ Red ] = FMath::Max( Pixels[ Red ], image[ Red ] );
	}
}

void AKRMapManager::UploadFogOfWarTexture()
{
	if( mEnableFogOfWarTextureUpdates && mFogOfWarTexture )
	{
		// The render thread reads the pixels and the region after this call returns, so both are
		// members and the array must not be freed or resized in the meantime.
		mFogOfWarTexture->UpdateTextureRegions(
			0, 1, &mFogOfWarUpdateRegion, mFogOfWarTextureSize * FogBytesPerPixel, FogBytesPerPixel, mFogOfWarRawData.GetData() );
	}
}

AKRMinimapCaptureActor* AKRMapManager::GetMinimapCaptureActor()
{
	// While no capture actor is found, the search is repeated on the next call.
	if( !mCachedMinimapCaptureActor )
	{
		mCachedMinimapCaptureActor = UKRMapFunctionLibrary::GetMinimapCaptureActor( this );
	}
	return mCachedMinimapCaptureActor;
}

FVector2D AKRMapManager::GetMapPositionFromWorldLocation( const FVector& worldLocation )
{
	AKRMinimapCaptureActor* const Capture = GetMinimapCaptureActor();
	return Capture ? UKRMapFunctionLibrary::GetMapPosition( Capture, worldLocation, mFogOfWarTextureSize ) : FVector2D::ZeroVector;
}

float AKRMapManager::GetMapDistanceFromWorldDistance( float worldDistance )
{
	AKRMinimapCaptureActor* const Capture = GetMinimapCaptureActor();
	return Capture ? UKRMapFunctionLibrary::GetMapDistance( Capture, worldDistance, mFogOfWarTextureSize ) : 0.f;
}

// ---------------------------------------------------------------------------------------------------------------------
// Clearing

void AKRMapManager::UpdateDynamicFogOfWar()
{
	if( !mEnableFogOfWarRevealCalculations || mDynamicFogOfWarRevealActors.IsEmpty() )
	{
		return;
	}
	// Removing an actor can leave the index past the end, so it is checked before use and not only
	// after the increment. One actor has its turn per call: at ten ticks a second, 20 actors are
	// each visited about every two seconds.
	if( mDynamicRevealIndex >= mDynamicFogOfWarRevealActors.Num() )
	{
		mDynamicRevealIndex = 0;
	}
	if( UKRActorRepresentation* const Representation = mDynamicFogOfWarRevealActors[ mDynamicRevealIndex ] )
	{
		UpdateFogOfWar( Representation );
	}
	++mDynamicRevealIndex;
}

void AKRMapManager::UpdateFogOfWar( UKRActorRepresentation* representation )
{
	constexpr double MinMoveDistance = 750.0;

	const EFogOfWarRevealType RevealType = representation->GetFogOfWarRevealType();
	if( RevealType == EFogOfWarRevealType::FOWRT_None )
	{
		return;
	}
	const FVector Location = representation->GetActorLocation();
	const FVector* const LastLocation = mActorMapToLocation.Find( representation );
	// The stored location is that of the last drawn circle, so small moves add up: an actor going
	// from 0 to 700 draws nothing, but at 800 it does.
	if( LastLocation && FVector::Distance( *LastLocation, Location ) <= MinMoveDistance )
	{
		return;
	}
	mActorMapToLocation.Add( representation, Location );

	const float Radius = GetMapDistanceFromWorldDistance( representation->GetFogOfWarRevealRadius() );
	// With heights from -1000 to 3000, a Z of 0 gives 0.25; heights outside the range count as its
	// nearest end.
	const double HeightPercent = FMath::Clamp( FMath::GetRangePct( double( mLowestWorldLocation ), double( mHighestWorldLocation ), Location.Z ), 0.0, 1.0 );
	DrawCircle( GetMapPositionFromWorldLocation( Location ), FMath::Clamp( Radius, 1.f, float( mFogOfWarTextureSize ) ), float( HeightPercent ),
		RevealType != EFogOfWarRevealType::FOWRT_StaticNoGradient );
}

void AKRMapManager::DrawCircle( FVector2D center, float radius, float heightPercent, bool useGradient )
{
	constexpr int32 NumSlices = 16;
	constexpr uint8 FullyRevealed = 255;

	if( CVarEnableASyncFOWCalculations.GetValueOnGameThread() )
	{
		mPendingFogOfWarDraws.Add( { center, radius, heightPercent, useGradient } );
		return;
	}
	// With a range from 0.4 to 1.0, a height percent of 0.25 gives 0.4 + 0.6 * 0.25 = 0.55.
	const float Strength = mFogOfWarUpperRangeMin + ( mFogOfWarUpperRangeMax - mFogOfWarUpperRangeMin ) * heightPercent;
	const float OuterRadius = radius * mFogOfWarGradientExpandValue;
	const FFogOfWarBox Box( center, OuterRadius );
	// Rounded up so that no pixel of the box is left over: 1000 pixels make slices of 63, and the
	// last one runs from 945 to 1000.
	const int32 SliceSize = ( Box.Num() + NumSlices - 1 ) / NumSlices;
	const float CenterX = float( center.X );
	const float CenterY = float( center.Y );
	const int32 Size = mFogOfWarTextureSize;
	uint8* const Pixels = mFogOfWarRawData.GetData();
	// ParallelFor returns when all slices are done, which is why the lambda may capture locals by
	// reference.
	ParallelFor( TEXT( "ParallelFor Task" ), NumSlices, 1,
		[ & ]( int32 slice )
		{
			const int32 Start = slice * SliceSize;
			const int32 End = FMath::Min( Start + SliceSize, Box.Num() );
			if( useGradient )
			{
				ComputeFOVGradiant( Pixels, Start, End, Strength, Size, Size * Size, Box.Width, Box.Height, Box.MinX, Box.MinY, CenterX, CenterY,
					radius * radius, radius, OuterRadius, FullyRevealed );
			}
			else
			{
				ComputeFOVNoGradiant( Pixels, Start, End, Strength, Size, Size * Size, Box.Width, Box.Height, Box.MinX, Box.MinY, CenterX, CenterY,
					radius * radius, FullyRevealed );
			}
		} );
}

// ---------------------------------------------------------------------------------------------------------------------
// Clearing in the background

void AKRMapManager::CreateFogOfWarTask()
{
	mFogOfWarTask = MakeUnique<FAsyncTask<FFogOfWarTask>>();
	FFogOfWarTask& Task = mFogOfWarTask->GetTask();
	// This is a copy that the task keeps between runs, so it can draw while the game thread
	// changes the original.
	Task.RawData = mFogOfWarRawData;
	Task.TextureSize = mFogOfWarTextureSize;
	Task.UpperRangeMin = mFogOfWarUpperRangeMin;
	Task.UpperRangeMax = mFogOfWarUpperRangeMax;
	Task.GradientExpandValue = mFogOfWarGradientExpandValue;
}

void AKRMapManager::UpdateFogOfWarTask()
{
	// IsDone is also true for a task that was never started, so mHasStartedFogOfWarTask tells
	// whether there is a result to merge.
	if( !mFogOfWarTask || !mFogOfWarTask->IsDone() )
	{
		return;
	}
	if( mHasStartedFogOfWarTask )
	{
		// The task object is used again, and it has to be fully completed before its data is read
		// or it is started anew.
		mFogOfWarTask->EnsureCompletion();
		MergeFogOfWar( mFogOfWarTask->GetTask().RawData );
		mHasStartedFogOfWarTask = false;
	}
	if( !mPendingFogOfWarDraws.IsEmpty() )
	{
		// Moving the list leaves it empty, so circles drawn from now on gather for the next run.
		mFogOfWarTask->GetTask().Circles = MoveTemp( mPendingFogOfWarDraws );
		mFogOfWarTask->GetTask().ForceSingleThreaded = CVarForceSingleThreadedFOWCalculations.GetValueOnGameThread();
		mFogOfWarTask->StartBackgroundTask();
		mHasStartedFogOfWarTask = true;
	}
}
