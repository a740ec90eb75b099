#pragma once

#include "Styling/CoreStyle.h"
#include "Widgets/SCompoundWidget.h"

/** The bar at the side of a list. A shell: nobody can drag it. */
class SLATE_API SScrollBar : public SCompoundWidget
{
	SLATE_BEGIN_ARGS(SScrollBar)
		: _Style(&FCoreStyle::Get().GetWidgetStyle<FScrollBarStyle>(TEXT("ScrollBar")))
	{}
	SLATE_STYLE_ARGUMENT(FScrollBarStyle, Style)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs) { SetStyle(InArgs._Style); }

	/** The style must live as long as the widget. */
	void SetStyle(const FScrollBarStyle* InStyle) { Style = InStyle; }
	/** For tests; the real engine has no such function. */
	const FScrollBarStyle* GetRecordedStyle() const { return Style; }

private:
	const FScrollBarStyle* Style = nullptr;
};
