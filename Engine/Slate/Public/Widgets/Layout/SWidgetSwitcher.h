/*
 * Holds the pages in its own array and makes only the active one a child widget; each change ends
 * in ShowActivePage, which brings the children in line.
 */
#pragma once

#include "Widgets/DeclarativeSyntaxSupport.h"
#include "Widgets/SWidget.h"

/** Shows one of several widgets. The others are kept, but are not on the screen. */
class SLATE_API SWidgetSwitcher : public SWidget
{
	SLATE_BEGIN_ARGS(SWidgetSwitcher) {}
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs) {}

	void AddPage(const TSharedRef<SWidget>& Page)
	{
		Pages.Add(Page);
		ShowActivePage();
	}
	void RemovePage(const TSharedRef<SWidget>& Page)
	{
		/* ActiveIndex stays as it is: with pages A, B, C and index 1, removing A shows C. */
		Pages.Remove(Page);
		RemoveChildWidget(Page);
		ShowActivePage();
	}

	void SetActiveWidgetIndex(int32 Index)
	{
		ActiveIndex = Index;
		ShowActivePage();
	}

private:
	void ShowActivePage()
	{
		/* Without a page at the index, the child is removed and none is added. */
		const TSharedPtr<SWidget> Active = Pages.IsValidIndex(ActiveIndex) ? Pages[ActiveIndex].ToSharedPtr() : nullptr;
		while (!GetChildWidgets().IsEmpty() && GetChildWidgets()[0] != Active)
		{
			RemoveChildWidget(GetChildWidgets()[0]);
		}
		if (Active && GetChildWidgets().IsEmpty())
		{
			AddChildWidget(Active.ToSharedRef());
		}
	}

	TArray<TSharedRef<SWidget>> Pages;
	int32 ActiveIndex = 0;
};
