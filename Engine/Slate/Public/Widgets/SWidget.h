#pragma once

#include "CoreMinimal.h"

class FPaintArgs;
class FSlateRect;
class FSlateWindowElementList;
class FWidgetStyle;
struct FGeometry;

/** A part of the user interface below the level of objects. */
class SLATE_API SWidget : public TSharedFromThis<SWidget>
{
public:
	virtual ~SWidget() = default;

	/** Adds the widget's elements to the list, from LayerId upward, and returns the highest layer that it used. */
	int32 Paint(const FPaintArgs& Args, const FGeometry& AllottedGeometry, const FSlateRect& MyCullingRect, FSlateWindowElementList& OutDrawElements,
		int32 LayerId, const FWidgetStyle& InWidgetStyle, bool bParentEnabled) const
	{
		return OnPaint(Args, AllottedGeometry, MyCullingRect, OutDrawElements, LayerId, InWidgetStyle, bParentEnabled);
	}
	FVector2D GetDesiredSize() const { return ComputeDesiredSize(1.f); }

protected:
	virtual int32 OnPaint(const FPaintArgs& Args, const FGeometry& AllottedGeometry, const FSlateRect& MyCullingRect, FSlateWindowElementList& OutDrawElements,
		int32 LayerId, const FWidgetStyle& InWidgetStyle, bool bParentEnabled) const
	{
		return LayerId;
	}
	virtual FVector2D ComputeDesiredSize(float LayoutScaleMultiplier) const { return FVector2D::ZeroVector; }
};
