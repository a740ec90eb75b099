#pragma once

#include "Async/AsyncWork.h"
#include "CoreMinimal.h"

/** A disc that is to be cleared in the fog of war. The centre and the radius are in pixels. */
struct FFogOfWarCircle
{
	FVector2D Center = FVector2D::ZeroVector;
	float Radius = 0.f;
	/** How high the revealing actor stands, from 0 for the lowest location of the world to 1 for the highest. */
	float HeightPercent = 0.f;
	/** Whether the disc fades out beyond its radius. */
	bool UseGradient = false;
};

/** Clears discs in the background, in an image of its own. The owner may touch the members only while the task does not run. */
struct TESSELLARIS_API FFogOfWarTask : public FNonAbandonableTask
{
	void DoWork();

	/** The image, in the form of AKRMapManager's. */
	TArray<uint8> RawData;
	int32 TextureSize = 0;
	float UpperRangeMin = 0.f;
	float UpperRangeMax = 0.f;
	float GradientExpandValue = 0.f;
	bool ForceSingleThreaded = false;
	/** The discs to clear. DoWork empties the list. */
	TArray<FFogOfWarCircle> Circles;

private:
	void DrawCircle( const FFogOfWarCircle& circle );
};
