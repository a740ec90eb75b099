#pragma once

#include "Widgets/SCompoundWidget.h"

/** Limits the size of its content. A shell: the limit is ignored. */
class SLATE_API SBox : public SCompoundWidget
{
	SLATE_BEGIN_ARGS(SBox) {}
	SLATE_DEFAULT_SLOT(FArguments, Content)
	SLATE_ARGUMENT(TOptional<float>, MaxDesiredHeight)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs) { SetContent(InArgs._Content ? InArgs._Content.ToSharedRef() : SNullWidget::NullWidget); }

	void SetContent(const TSharedRef<SWidget>& InContent) { ChildSlot.AttachWidget(InContent); }
};
