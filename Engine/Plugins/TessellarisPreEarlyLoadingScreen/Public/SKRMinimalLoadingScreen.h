#pragma once

#include "Widgets/SWidget.h"

/** One line of text on an empty screen. */
class TESSELLARISPREEARLYLOADINGSCREEN_API SKRMinimalLoadingScreen : public SWidget
{
public:
	SKRMinimalLoadingScreen();
	explicit SKRMinimalLoadingScreen(const FText& InText)
		: Text(InText)
	{}

	const FText& GetText() const { return Text; }
	virtual bool OutlivesWorld() const override { return true; }

private:
	FText Text;
};
