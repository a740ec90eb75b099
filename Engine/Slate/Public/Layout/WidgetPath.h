#pragma once

#include "Layout/Geometry.h"
#include "Widgets/SWidget.h"

/** A widget with its place in the window. */
struct FArrangedWidget
{
	TSharedRef<SWidget> Widget;
	FGeometry Geometry;
};

/** The widgets from the window down to one of them. */
struct SLATE_API FWidgetPath
{
	bool IsValid() const { return !Widgets.IsEmpty(); }
	bool ContainsWidget(const SWidget* WidgetToFind) const;
	TSharedRef<SWidget> GetLastWidget() const { return Widgets.Last().Widget; }

	TArray<FArrangedWidget> Widgets;
};

/** A path that keeps none of its widgets alive. */
struct SLATE_API FWeakWidgetPath
{
	FWeakWidgetPath() = default;
	FWeakWidgetPath(const FWidgetPath& InWidgetPath);

	bool IsValid() const { return !Widgets.IsEmpty(); }
	bool ContainsWidget(const SWidget* SomeWidget) const;
	/** Returns the last widget of the path; null if it is gone. */
	TWeakPtr<SWidget> GetLastWidget() const { return Widgets.IsEmpty() ? TWeakPtr<SWidget>() : Widgets.Last(); }
	/** Returns the path as far as its widgets still exist, are visible and lie inside each other. */
	FWidgetPath ToWidgetPath() const;

	TArray<TWeakPtr<SWidget>> Widgets;
};
