#pragma once

#include "Widgets/SWidget.h"

/** A window of the desktop. Only a widget inside one can have the focus. */
class SLATE_API SWindow : public SWidget
{
public:
	virtual bool Advanced_IsWindow() const override { return true; }
	void SetContent(const TSharedRef<SWidget>& InContent) { AddChildWidget(InContent); }
};
