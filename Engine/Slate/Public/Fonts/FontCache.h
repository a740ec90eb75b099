#pragma once

#include "Fonts/SlateFontInfo.h"
#include "Internationalization/TextBiDi.h"

enum class ETextShapingMethod : uint8
{
	Auto,
	KerningOnly,
	FullShaping,
};

/** A text that is ready to be drawn. A shell: it keeps the text and its measure, in pixels. */
class FShapedGlyphSequence
{
public:
	FShapedGlyphSequence(const FString& InText, int32 InWidth, uint16 InHeight)
		: Text(InText)
		, Width(InWidth)
		, Height(InHeight)
	{}

	const FString& GetShapedText() const { return Text; }
	int32 GetMeasuredWidth() const { return Width; }
	uint16 GetMaxTextHeight() const { return Height; }

private:
	FString Text;
	int32 Width;
	uint16 Height;
};

using FShapedGlyphSequencePtr = TSharedPtr<const FShapedGlyphSequence>;
using FShapedGlyphSequenceRef = TSharedRef<const FShapedGlyphSequence>;

/** Shapes texts. A shell with a fixed measure: every character is as high as the font's size and half as wide. */
class SLATE_API FSlateFontCache
{
public:
	FShapedGlyphSequenceRef ShapeBidirectionalText(const FString& InText, const FSlateFontInfo& InFontInfo, float InFontScale,
		TextBiDi::ETextDirection InBaseDirection, ETextShapingMethod InTextShapingMethod) const;
};
