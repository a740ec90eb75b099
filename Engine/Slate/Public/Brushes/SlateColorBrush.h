#pragma once

#include "Styling/SlateBrush.h"

/** A plain area of one colour. */
struct FSlateColorBrush : public FSlateBrush
{
	explicit FSlateColorBrush(const FLinearColor& InColor) { TintColor = InColor; }
};
