#pragma once

#include "Styling/CoreStyle.h"
#include "Widgets/DeclarativeSyntaxSupport.h"
#include "Widgets/SLeafWidget.h"

/** Shows a text. */
class SLATE_API STextBlock : public SLeafWidget
{
	SLATE_BEGIN_ARGS(STextBlock)
		: _TextStyle(&FCoreStyle::Get().GetWidgetStyle<FTextBlockStyle>(TEXT("NormalText")))
	{}
	SLATE_ATTRIBUTE(FText, Text)
	/** Must live as long as the widget. */
	SLATE_STYLE_ARGUMENT(FTextBlockStyle, TextStyle)
	/** These take the place of the style's own values. */
	SLATE_ATTRIBUTE(FSlateFontInfo, Font)
	SLATE_ATTRIBUTE(FSlateColor, ColorAndOpacity)
	SLATE_ATTRIBUTE(FVector2D, ShadowOffset)
	SLATE_ATTRIBUTE(FLinearColor, ShadowColorAndOpacity)
	/** The part of the text that is drawn in the highlight colour. */
	SLATE_ATTRIBUTE(FText, HighlightText)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs) { Arguments = InArgs; }

	FText GetText() const { return Arguments._Text.Get(); }
	void SetText(const TAttribute<FText>& InText) { Arguments._Text = InText; }
	FSlateFontInfo GetFont() const { return Arguments._Font.Get(Arguments._TextStyle->Font); }
	void SetFont(const TAttribute<FSlateFontInfo>& InFont) { Arguments._Font = InFont; }
	FSlateColor GetColorAndOpacity() const { return Arguments._ColorAndOpacity.Get(Arguments._TextStyle->ColorAndOpacity); }
	void SetColorAndOpacity(const TAttribute<FSlateColor>& InColorAndOpacity) { Arguments._ColorAndOpacity = InColorAndOpacity; }
	void SetShadowOffset(const TAttribute<FVector2D>& InShadowOffset) { Arguments._ShadowOffset = InShadowOffset; }
	void SetShadowColorAndOpacity(const TAttribute<FLinearColor>& InColor) { Arguments._ShadowColorAndOpacity = InColor; }
	void SetHighlightText(TAttribute<FText> InText) { Arguments._HighlightText = InText; }

private:
	FArguments Arguments;
};
