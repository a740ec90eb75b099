#pragma once

#include "Styling/SlateBrush.h"

/** A box of one colour with round corners. */
struct FSlateRoundedBoxBrush : public FSlateBrush
{
	FSlateRoundedBoxBrush(const FLinearColor& InColor, float InRadius)
	{
		DrawAs = ESlateBrushDrawType::RoundedBox;
		TintColor = InColor;
		OutlineSettings.CornerRadii = FVector4(InRadius, InRadius, InRadius, InRadius);
	}
};
