#include "Fonts/FontMeasure.h"

FVector2D FSlateFontMeasure::Measure(const FString& Text, const FSlateFontInfo& InFontInfo, float FontScale) const
{
	const double Height = InFontInfo.Size * FontScale;
	return FVector2D(Text.Len() * Height / 2.0, Height);
}

int32 FSlateFontMeasure::FindLastWholeCharacterIndexBeforeOffset(
	const FString& Text, const FSlateFontInfo& InFontInfo, int32 HorizontalOffset, float FontScale) const
{
	const double CharacterWidth = Measure(TEXT(" "), InFontInfo, FontScale).X;
	const double NumFitting = CharacterWidth > 0.0 ? HorizontalOffset / CharacterWidth : Text.Len();
	return int32(FMath::Clamp<double>(NumFitting, 0.0, Text.Len())) - 1;
}
