#pragma once

#include "Fonts/FontCache.h"
#include "Fonts/FontMeasure.h"

/** Would draw the windows of the application. A shell: it only has the font services. */
class FSlateRenderer
{
public:
	TSharedRef<FSlateFontCache> GetFontCache() const { return FontCache; }
	TSharedRef<FSlateFontMeasure> GetFontMeasureService() const { return FontMeasure; }

private:
	TSharedRef<FSlateFontCache> FontCache = MakeShared<FSlateFontCache>();
	TSharedRef<FSlateFontMeasure> FontMeasure = MakeShared<FSlateFontMeasure>();
};
