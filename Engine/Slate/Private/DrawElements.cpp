#include "Rendering/DrawElements.h"

void FSlateDrawElement::MakeBox(FSlateWindowElementList& ElementList, uint32 InLayer, const FPaintGeometry& PaintGeometry, const FSlateBrush* InBrush,
	ESlateDrawEffect InDrawEffects, const FLinearColor& InTint)
{
	ElementList.RecordedElements.Add({ .Layer = int32(InLayer), .Geometry = PaintGeometry, .Tint = InTint, .Brush = *InBrush, .Glyphs = nullptr });
}

void FSlateDrawElement::MakeShapedText(FSlateWindowElementList& ElementList, uint32 InLayer, const FPaintGeometry& PaintGeometry,
	const FShapedGlyphSequenceRef& InShapedGlyphSequence, ESlateDrawEffect InDrawEffects, const FLinearColor& BaseTint, const FLinearColor& OutlineTint)
{
	ElementList.RecordedElements.Add(
		{ .Layer = int32(InLayer), .Geometry = PaintGeometry, .Tint = BaseTint, .Brush = {}, .Glyphs = InShapedGlyphSequence, .OutlineTint = OutlineTint });
}
