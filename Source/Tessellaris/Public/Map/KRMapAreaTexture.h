#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRMapAreaTexture.generated.h"

class AKRGameState;
class AKRMinimapCaptureActor;
class UKRMapArea;
class UTexture2D;

/** The area that one value of the area image stands for, and the box of pixels around all of its pixels. */
USTRUCT()
struct TESSELLARIS_API FColorMapAreaPair
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Map Area" )
	TSubclassOf<UKRMapArea> MapArea;

	// The box includes its last row and column.
	UPROPERTY( EditAnywhere, Category = "Map Area" )
	int32 MinX = 0;
	UPROPERTY( EditAnywhere, Category = "Map Area" )
	int32 MinY = 0;
	UPROPERTY( EditAnywhere, Category = "Map Area" )
	int32 MaxX = 0;
	UPROPERTY( EditAnywhere, Category = "Map Area" )
	int32 MaxY = 0;
};

/**
 * An image of the map that tells the area of each location. It is stored in the level, with the minimap capture actor.
 *
 * From the image and the areas that players have visited, it also makes a texture for the map, which is clear over the visited areas.
 */
UCLASS( EditInlineNew )
class TESSELLARIS_API UKRMapAreaTexture : public UObject
{
	GENERATED_BODY()

public:
	/** Lays the image over the square of the world that the actor captures. */
	void InitMapAreaTexture( AKRMinimapCaptureActor* captureActor );
	/** Returns null before InitMapAreaTexture, and where the image has no area. */
	TSubclassOf<UKRMapArea> GetMapAreaForWorldLocation( FVector location ) const;
	/** Appends the area of each value of the image. An area may occur several times, and some may be null. */
	UFUNCTION( BlueprintCallable, Category = "Map Area" )
	void GetAllMapAreas( TArray<TSubclassOf<UKRMapArea>>& out_mapAreas ) const;

	// --- The texture of the visited areas. A map widget creates it ---

	/** Creates the texture, and clears an area when a player enters it for the first time. Does nothing before the game state exists. */
	UFUNCTION( BlueprintCallable, Category = "Map Area", meta=(WorldContext="worldContext") )
	void InitFogOfWarTexture( const UObject* worldContext );
	/** Returns a texture with one byte for each pixel of the image: 0 where the area is visited, else 255. It is null before InitFogOfWarTexture. */
	UFUNCTION( BlueprintPure, Category = "Map Area" )
	UTexture2D* GetFogOfWarTexture() const { return mFogOfWarTexture; }
	/** Clears the area in the texture. */
	void UpdateFogOfWarTexture( TSubclassOf<UKRMapArea> mapArea );

private:
	UFUNCTION()
	void OnNewMapAreaVisisted( TSubclassOf<UKRMapArea> mapArea ) { UpdateFogOfWarTexture( mapArea ); }

	/** Returns null where the image has no area, and for a pixel beyond it. */
	UClass* GetMapAreaOfPixel( int32 index ) const;

	UPROPERTY( Transient )
	TObjectPtr<UTexture2D> mFogOfWarTexture;

	/** For each pixel, row by row, an index into mColorToArea. */
	UPROPERTY()
	TArray<uint8> mAreaData;

	/** The colours of the image that the data was made from. */
	UPROPERTY()
	TArray<FColor> mColorPalette;

	UPROPERTY( EditAnywhere, Category = "Map Area" )
	TArray<FColorMapAreaPair> mColorToArea;

	UPROPERTY( Transient )
	TObjectPtr<AKRMinimapCaptureActor> mCaptureActor;

	/** The width and the height of the image, in pixels. */
	UPROPERTY()
	int32 mDataWidth = 0;

	UPROPERTY( Transient )
	TObjectPtr<AKRGameState> mCachedGameState;

	FVector2D mWorldOrigin = FVector2D::ZeroVector;
	float mPixelsPerWorldUnit = 0.f;
};
