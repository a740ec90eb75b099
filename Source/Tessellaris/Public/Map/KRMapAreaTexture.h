#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRMapAreaTexture.generated.h"

class AKRMinimapCaptureActor;
class UKRMapArea;

/** The area that one value of the area image stands for. */
USTRUCT()
struct TESSELLARIS_API FColorMapAreaPair
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Map Area" )
	TSubclassOf<UKRMapArea> MapArea;
};

/** An image of the map that tells the area of each location. It is stored in the level, with the minimap capture actor. */
// TODO(Map): the palette, the pixel boxes of the areas, and their fog of war.
UCLASS( EditInlineNew )
class TESSELLARIS_API UKRMapAreaTexture : public UObject
{
	GENERATED_BODY()

public:
	/** Lays the image over the square of the world that the actor captures. */
	void InitMapAreaTexture( AKRMinimapCaptureActor* captureActor );
	/** Returns null before InitMapAreaTexture, and where the image has no area. */
	TSubclassOf<UKRMapArea> GetMapAreaForWorldLocation( FVector location ) const;

private:
	/** For each pixel, row by row, an index into mColorToArea. */
	UPROPERTY()
	TArray<uint8> mAreaData;

	UPROPERTY( EditAnywhere, Category = "Map Area" )
	TArray<FColorMapAreaPair> mColorToArea;

	/** The width and the height of the image, in pixels. */
	UPROPERTY()
	int32 mDataWidth = 0;

	UPROPERTY( Transient )
	TObjectPtr<AKRMinimapCaptureActor> mCaptureActor;

	FVector2D mWorldOrigin = FVector2D::ZeroVector;
	float mPixelsPerWorldUnit = 0.f;
};
