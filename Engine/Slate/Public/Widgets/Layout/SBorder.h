#pragma once

#include "Styling/CoreStyle.h"
#include "Widgets/SCompoundWidget.h"

/** Draws a brush behind its content. A shell: the brush and its colour are ignored. */
class SLATE_API SBorder : public SCompoundWidget
{
	SLATE_BEGIN_ARGS(SBorder) {}
	SLATE_DEFAULT_SLOT(FArguments, Content)
	SLATE_ARGUMENT(FMargin, Padding)
	SLATE_ARGUMENT(EHorizontalAlignment, HAlign)
	SLATE_ARGUMENT(EVerticalAlignment, VAlign)
	/** The brush must live as long as the widget. */
	SLATE_ARGUMENT(const FSlateBrush*, BorderImage)
	SLATE_ATTRIBUTE(FSlateColor, BorderBackgroundColor)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs)
	{
		ChildSlot.Padding(InArgs._Padding).HAlign(InArgs._HAlign).VAlign(InArgs._VAlign);
		SetContent(InArgs._Content ? InArgs._Content.ToSharedRef() : SNullWidget::NullWidget);
	}

	void SetContent(TSharedRef<SWidget> InContent) { ChildSlot.AttachWidget(InContent); }
	const TSharedRef<SWidget>& GetContent() const { return ChildSlot.GetWidget(); }
};
