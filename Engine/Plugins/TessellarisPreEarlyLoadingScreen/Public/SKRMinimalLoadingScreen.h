#pragma once

#include "Widgets/DeclarativeSyntaxSupport.h"
#include "Widgets/SWidget.h"

/** One line of text on an empty screen. */
class TESSELLARISPREEARLYLOADINGSCREEN_API SKRMinimalLoadingScreen : public SWidget
{
	SLATE_BEGIN_ARGS(SKRMinimalLoadingScreen)
		: _LoadingText(NSLOCTEXT("LoadingScreen", "LoadingsScreenDefaultText", "Loading..."))
	{}
	SLATE_ARGUMENT(FText, LoadingText)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs) { SetLoadingText(InArgs._LoadingText); }

	const FText& GetText() const { return Text; }
	virtual bool OutlivesWorld() const override { return true; }
	void SetLoadingText(const FText& InText) { Text = InText; }

private:
	FText Text;
};
