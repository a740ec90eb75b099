#pragma once

#include "Fonts/SlateFontInfo.h"

/** Measures texts, in pixels. A shell with the fixed measure of the font cache: every character is as high as the font's size and half as wide. */
class SLATE_API FSlateFontMeasure
{
public:
	FVector2D Measure(const FString& Text, const FSlateFontInfo& InFontInfo, float FontScale = 1.f) const;
	/** Returns the index of the last character that ends at or before the offset; -1 if there is none. */
	int32 FindLastWholeCharacterIndexBeforeOffset(const FString& Text, const FSlateFontInfo& InFontInfo, int32 HorizontalOffset, float FontScale = 1.f) const;
};
