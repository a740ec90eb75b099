#pragma once

#include "Widgets/SCompoundWidget.h"

/** Gives its content a size. A shell: it only keeps the size. */
class SLATE_API SBox : public SCompoundWidget
{
	SLATE_BEGIN_ARGS(SBox) {}
	SLATE_DEFAULT_SLOT(FArguments, Content)
	SLATE_ARGUMENT(FMargin, Padding)
	SLATE_ARGUMENT(TOptional<float>, WidthOverride)
	SLATE_ARGUMENT(TOptional<float>, HeightOverride)
	SLATE_ARGUMENT(TOptional<float>, MinDesiredWidth)
	SLATE_ARGUMENT(TOptional<float>, MinDesiredHeight)
	SLATE_ARGUMENT(TOptional<float>, MaxDesiredWidth)
	SLATE_ARGUMENT(TOptional<float>, MaxDesiredHeight)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs)
	{
		Limits = InArgs;
		SetContent(InArgs._Content ? InArgs._Content.ToSharedRef() : SNullWidget::NullWidget);
		Limits._Content.Reset();
	}

	void SetContent(const TSharedRef<SWidget>& InContent) { ChildSlot.AttachWidget(InContent); }
	/** For tests; the real engine has no such functions. */
	TSharedRef<SWidget> GetRecordedContent() const { return ChildSlot.GetWidget(); }
	const FArguments& GetRecordedLimits() const { return Limits; }

private:
	FArguments Limits;
};
