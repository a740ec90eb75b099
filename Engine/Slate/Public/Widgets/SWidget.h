#pragma once

#include "CoreMinimal.h"
#include "Input/Reply.h"
#include "Layout/Geometry.h"
#include "Layout/Visibility.h"

class FPaintArgs;
class FSlateRect;
class FSlateWindowElementList;
class FWidgetStyle;
struct FFocusEvent;
struct FKeyEvent;
struct FPointerEvent;
struct FWeakWidgetPath;
struct FWidgetPath;

/**
 * A part of the user interface below the level of objects.
 *
 * Nothing is laid out. Each widget keeps its children in the order of their addition, and the geometry that a test gives it.
 */
class SLATE_API SWidget : public TSharedFromThis<SWidget>
{
public:
	SWidget() = default;
	SWidget(const SWidget&) = delete;
	SWidget& operator=(const SWidget&) = delete;
	virtual ~SWidget();

	/** Adds the widget's elements to the list, from LayerId upward, and returns the highest layer that it used. */
	int32 Paint(const FPaintArgs& Args, const FGeometry& AllottedGeometry, const FSlateRect& MyCullingRect, FSlateWindowElementList& OutDrawElements,
		int32 LayerId, const FWidgetStyle& InWidgetStyle, bool bParentEnabled) const
	{
		return OnPaint(Args, AllottedGeometry, MyCullingRect, OutDrawElements, LayerId, InWidgetStyle, bParentEnabled);
	}
	FVector2D GetDesiredSize() const { return ComputeDesiredSize(1.f); }

	/** Returns the name of the type that SNew was given; none for a widget that was made without it. */
	FName GetType() const { return TypeOfWidget; }
	FString GetTypeAsString() const { return TypeOfWidget.ToString(); }
	virtual FString ToString() const { return GetTypeAsString(); }
	void SetTypeName(FName InType) { TypeOfWidget = InType; }

	EVisibility GetVisibility() const { return Visibility; }
	void SetVisibility(EVisibility InVisibility) { Visibility = InVisibility; }

	const FGeometry& GetTickSpaceGeometry() const { return Geometry; }
	const FGeometry& GetCachedGeometry() const { return Geometry; }
	/** Takes the place of the layout. */
	void SetCachedGeometry(const FGeometry& InGeometry) { Geometry = InGeometry; }

	// --- The tree ---

	TSharedPtr<SWidget> GetParentWidget() const { return ParentWidget.Pin(); }
	const TArray<TSharedRef<SWidget>>& GetChildWidgets() const { return ChildWidgets; }
	/** Moves a widget here from its old parent, to the index or behind the others. */
	void AddChildWidget(const TSharedRef<SWidget>& Child, int32 Index = INDEX_NONE);
	void RemoveChildWidget(const TSharedRef<SWidget>& Child);
	virtual bool Advanced_IsWindow() const { return false; }
	/** Returns whether the widget stays in the viewport while one world gives way to the next. */
	virtual bool OutlivesWorld() const { return false; }
	/** Returns whether the widget shows a game, which gets the mouse buttons that are pressed over no other widget. */
	virtual bool IsGameViewport() const { return false; }

	/** Ticks this widget and its descendants, from the root downward, as far as they are visible. */
	void TickTree(double InCurrentTime, float InDeltaTime);

	// --- Focus and input. Without an application, no widget has the focus ---

	virtual bool SupportsKeyboardFocus() const { return false; }
	bool HasKeyboardFocus() const;
	/** Returns whether a widget inside this one has the focus. */
	bool HasFocusedDescendants() const;

	virtual void Tick(const FGeometry& AllottedGeometry, const double InCurrentTime, const float InDeltaTime) {}
	virtual void OnFocusReceived(const FGeometry& MyGeometry, const FFocusEvent& InFocusEvent) {}
	virtual void OnFocusLost(const FFocusEvent& InFocusEvent) {}
	/** Called for each widget on the old or on the new path. */
	virtual void OnFocusChanging(const FWeakWidgetPath& PreviousFocusPath, const FWidgetPath& NewWidgetPath, const FFocusEvent& InFocusEvent) {}
	virtual FReply OnPreviewKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) { return FReply::Unhandled(); }
	virtual FReply OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) { return FReply::Unhandled(); }
	virtual FReply OnKeyUp(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) { return FReply::Unhandled(); }
	virtual FReply OnPreviewMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) { return FReply::Unhandled(); }
	virtual FReply OnMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) { return FReply::Unhandled(); }
	virtual FReply OnMouseButtonUp(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) { return FReply::Unhandled(); }

protected:
	virtual int32 OnPaint(const FPaintArgs& Args, const FGeometry& AllottedGeometry, const FSlateRect& MyCullingRect, FSlateWindowElementList& OutDrawElements,
		int32 LayerId, const FWidgetStyle& InWidgetStyle, bool bParentEnabled) const
	{
		return LayerId;
	}
	virtual FVector2D ComputeDesiredSize(float LayoutScaleMultiplier) const { return FVector2D::ZeroVector; }

private:
	TWeakPtr<SWidget> ParentWidget;
	TArray<TSharedRef<SWidget>> ChildWidgets;
	FGeometry Geometry;
	FName TypeOfWidget;
	EVisibility Visibility;
};
