#pragma once

#include "Widgets/SWidget.h"

/** A line of text that the player edits. A shell: keys do not change it. */
class SLATE_API SEditableText : public SWidget
{
public:
	virtual bool SupportsKeyboardFocus() const override { return true; }

	const FText& GetText() const { return Text; }
	/** Replaces the text, and selects nothing. */
	void SetText(const FText& InText)
	{
		Text = InText;
		bIsAllSelected = false;
	}
	void SelectAllText() { bIsAllSelected = true; }
	FText GetSelectedText() const { return bIsAllSelected ? Text : FText::GetEmpty(); }

private:
	FText Text;
	bool bIsAllSelected = false;
};
