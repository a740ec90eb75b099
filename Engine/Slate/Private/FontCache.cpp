#include "Fonts/FontCache.h"

#include <unicode/ubidi.h>

TextBiDi::ETextDirection TextBiDi::ComputeBaseDirection(const FString& InString)
{
	const bool bIsRightToLeft = ubidi_getBaseDirection(reinterpret_cast<const UChar*>(*InString), InString.Len()) == UBIDI_RTL;
	return bIsRightToLeft ? ETextDirection::RightToLeft : ETextDirection::LeftToRight;
}

FShapedGlyphSequenceRef FSlateFontCache::ShapeBidirectionalText(const FString& InText, const FSlateFontInfo& InFontInfo, float InFontScale,
	TextBiDi::ETextDirection InBaseDirection, ETextShapingMethod InTextShapingMethod) const
{
	const float Height = InFontInfo.Size * InFontScale;
	return MakeShared<FShapedGlyphSequence>(InText, FMath::RoundToInt(float(InText.Len()) * Height / 2.f), uint16(FMath::RoundToInt(Height)));
}
