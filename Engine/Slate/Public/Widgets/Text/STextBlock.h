#pragma once

#include "Styling/CoreStyle.h"
#include "Widgets/DeclarativeSyntaxSupport.h"
#include "Widgets/SLeafWidget.h"

/** Shows a text. A shell: it keeps only the text, not its looks. */
class SLATE_API STextBlock : public SLeafWidget
{
	SLATE_BEGIN_ARGS(STextBlock) {}
	SLATE_ATTRIBUTE(FText, Text)
	/** The style must live as long as the widget. */
	SLATE_STYLE_ARGUMENT(FTextBlockStyle, TextStyle)
	/** These arguments replace the values of the style. */
	SLATE_ATTRIBUTE(FSlateFontInfo, Font)
	SLATE_ATTRIBUTE(FSlateColor, ColorAndOpacity)
	SLATE_ATTRIBUTE(FVector2D, ShadowOffset)
	SLATE_ATTRIBUTE(FLinearColor, ShadowColorAndOpacity)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs) { Text = InArgs._Text; }

	FText GetText() const { return Text.Get(); }
	void SetText(const TAttribute<FText>& InText) { Text = InText; }

private:
	TAttribute<FText> Text;
};
