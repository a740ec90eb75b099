/*
 * Searches widget paths and converts them between strong and weak form. A weak path does not keep
 * its widgets alive, so it is checked again when converted back.
 */
#include "Layout/WidgetPath.h"

bool FWidgetPath::ContainsWidget(const SWidget* WidgetToFind) const
{
	return Widgets.ContainsByPredicate([WidgetToFind](const FArrangedWidget& Step) { return &Step.Widget.Get() == WidgetToFind; });
}

FWeakWidgetPath::FWeakWidgetPath(const FWidgetPath& InWidgetPath)
{
	for (const FArrangedWidget& Step : InWidgetPath.Widgets)
	{
		Widgets.Add(Step.Widget);
	}
}

bool FWeakWidgetPath::ContainsWidget(const SWidget* SomeWidget) const
{
	// Without the null check, a null argument would match any step whose widget is gone.
	return SomeWidget && Widgets.ContainsByPredicate([SomeWidget](const TWeakPtr<SWidget>& Step) { return Step.Pin().Get() == SomeWidget; });
}

FWidgetPath FWeakWidgetPath::ToWidgetPath() const
{
	FWidgetPath Path;
	for (const TWeakPtr<SWidget>& Step : Widgets)
	{
		const TSharedPtr<SWidget> Widget = Step.Pin();
		// Cuts the path at the first widget that is gone, not visible or no longer a child of the
		// previous one.
		if (!Widget || !Widget->GetVisibility().IsVisible() || (Path.IsValid() && Widget->GetParentWidget() != Path.GetLastWidget()))
		{
			break;
		}
		Path.Widgets.Add({ Widget.ToSharedRef(), Widget->GetTickSpaceGeometry() });
	}
	return Path;
}
