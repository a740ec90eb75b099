#pragma once

#include "Styling/ISlateStyle.h"

/** The styles that every application has. */
class SLATE_API FCoreStyle
{
public:
	static const ISlateStyle& Get();
	static FSlateFontInfo GetDefaultFontStyle(const FName InTypefaceFontName, const float InSize);
};
