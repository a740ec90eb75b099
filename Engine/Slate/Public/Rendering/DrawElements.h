#pragma once

#include "Fonts/FontCache.h"
#include "Layout/Geometry.h"
#include "Styling/SlateBrush.h"

enum class ESlateDrawEffect : uint8
{
	None,
};

/** A box or a text that a widget has painted. */
struct FRecordedDrawElement
{
	int32 Layer = 0;
	FPaintGeometry Geometry;
	FLinearColor Tint = FLinearColor::White;
	/** Set for a box. */
	TOptional<FSlateBrush> Brush;
	/** Set for a text. */
	FShapedGlyphSequencePtr Glyphs;
	FLinearColor OutlineTint = FLinearColor::Transparent;
};

/** All that is to be drawn in a window. A shell: it keeps the elements, in the order in which they were added. */
class FSlateWindowElementList
{
public:
	TArray<FRecordedDrawElement> RecordedElements;
};

/** Adds elements to a list. */
class SLATE_API FSlateDrawElement
{
public:
	static void MakeBox(FSlateWindowElementList& ElementList, uint32 InLayer, const FPaintGeometry& PaintGeometry, const FSlateBrush* InBrush,
		ESlateDrawEffect InDrawEffects = ESlateDrawEffect::None, const FLinearColor& InTint = FLinearColor::White);
	static void MakeShapedText(FSlateWindowElementList& ElementList, uint32 InLayer, const FPaintGeometry& PaintGeometry,
		const FShapedGlyphSequenceRef& InShapedGlyphSequence, ESlateDrawEffect InDrawEffects, const FLinearColor& BaseTint, const FLinearColor& OutlineTint);
};
