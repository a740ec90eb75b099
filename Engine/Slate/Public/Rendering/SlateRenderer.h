#pragma once

#include "Fonts/FontCache.h"

/** Would draw the windows of the application. A shell: it only has the font cache. */
class FSlateRenderer
{
public:
	TSharedRef<FSlateFontCache> GetFontCache() const { return FontCache; }

private:
	TSharedRef<FSlateFontCache> FontCache = MakeShared<FSlateFontCache>();
};
