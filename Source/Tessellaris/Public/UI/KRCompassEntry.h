#pragma once

#include "Styling/SlateBrush.h"
#include "KRCompassEntry.generated.h"

class FShapedGlyphSequence;
class UKRActorRepresentation;

/** A representation or a cardinal direction on the compass. The HUD updates it in every frame, and SCompassWidget draws it. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FCompassEntry
{
	GENERATED_BODY()

	/** The position along the strip, from 0 at its left end to 1 at its right end. Other values are drawn at the ends. */
	UPROPERTY( BlueprintReadOnly, Category = "Compass" )
	float Offset = 0.f;

	/** The opacity. An entry at 0.001 or less is not drawn. */
	UPROPERTY( BlueprintReadOnly, Category = "Compass" )
	float Alpha = 0.f;

	/** The vertical offset, in heights of the scaled icon. */
	UPROPERTY( BlueprintReadOnly, Category = "Compass" )
	float HeightAlignment = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Compass" )
	float Scale = 1.f;

	/** The label. Whoever changes it must clear bTextRenderDataValid. */
	UPROPERTY( BlueprintReadOnly, Category = "Compass" )
	FText Text;

	/** The icon. */
	UPROPERTY( BlueprintReadOnly, Category = "Compass" )
	FSlateBrush Brush;

	/** The effect behind the icon, which is drawn while bHasEffect and bEffectVisible are both set. */
	UPROPERTY( BlueprintReadOnly, Category = "Compass" )
	FSlateBrush EffectBrush;

	// The HUD sets these from the representation.
	bool bVisible = true;
	bool bCanShowName = true;
	bool bDynamicScale = false;
	bool bHasEffect = false;
	bool bDynamicText = false;
	bool bImportant = false;
	bool bFilteredOut = false;
	bool bEffectVisible = true;

	/** Seconds for which the effect has run. */
	float EffectTime = 0.f;

	// The widget keeps the shaped label here, with its size in pixels and the geometry scale that it was shaped for.
	bool bTextRenderDataValid = false;
	FVector2f CachedTextSize = FVector2f::ZeroVector;
	float CachedTextScale = 0.f;
	TSharedPtr<const FShapedGlyphSequence> CachedGlyphs;

	/** The distance from the camera. */
	float Distance = 0.f;
	/** The entry is hidden beyond this distance. A negative one means no limit. */
	float ViewDistance = -1.f;

	// These stand in for the location of an entry without a representation.
	FVector2f CardinalDirection = FVector2f::ZeroVector;
	float CardinalDistance = 0.f;

	/** The HUD sets this on the entry nearest to the centre. */
	UPROPERTY( BlueprintReadOnly, Category = "Compass" )
	bool bShouldShowName = false;

	/** Null for a cardinal direction. */
	UPROPERTY( BlueprintReadOnly, Category = "Compass" )
	TObjectPtr<UKRActorRepresentation> RepresentingActor;
};
