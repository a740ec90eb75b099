#pragma once

#include "CoreMinimal.h"
#include "Input/NavigationReply.h"
#include "Input/Reply.h"
#include "Layout/Geometry.h"
#include "Layout/Visibility.h"
#include "Misc/Attribute.h"

class FPaintArgs;
class FSlateRect;
class FSlateWindowElementList;
class FSlotBase;
class FWidgetStyle;
struct FCharacterEvent;
struct FFocusEvent;
struct FKeyEvent;
struct FNavigationEvent;
struct FPointerEvent;
struct FWeakWidgetPath;
struct FWidgetPath;

/**
 * A part of the user interface that is not a UObject.
 *
 * Nothing is laid out. Each widget keeps its children in the order in which they were added, and the geometry that a test sets.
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

	/** Returns the name of the type that was passed to SNew, or None if the widget was created in another way. */
	FName GetType() const { return TypeOfWidget; }
	FString GetTypeAsString() const { return TypeOfWidget.ToString(); }
	virtual FString ToString() const { return GetTypeAsString(); }
	void SetTypeName(FName InType) { TypeOfWidget = InType; }

	EVisibility GetVisibility() const { return Visibility.Get(); }
	void SetVisibility(TAttribute<EVisibility> InVisibility) { Visibility = InVisibility; }
	/** A disabled widget and those inside it take no input. */
	bool IsEnabled() const { return EnabledState.Get(true); }
	void SetEnabled(const TAttribute<bool>& InEnabledState) { EnabledState = InEnabledState; }

	/** These three return the same geometry, because a shell is not painted. */
	const FGeometry& GetTickSpaceGeometry() const { return Geometry; }
	const FGeometry& GetPaintSpaceGeometry() const { return Geometry; }
	const FGeometry& GetCachedGeometry() const { return Geometry; }
	/** Sets the geometry, because there is no layout that could compute it. */
	void SetCachedGeometry(const FGeometry& InGeometry) { Geometry = InGeometry; }

	// --- The tree ---

	TSharedPtr<SWidget> GetParentWidget() const { return ParentWidget.Pin(); }
	const TArray<TSharedRef<SWidget>>& GetChildWidgets() const { return ChildWidgets; }
	/** Moves a widget here from its old parent, to the index or behind the others. */
	void AddChildWidget(const TSharedRef<SWidget>& Child, int32 Index = INDEX_NONE);
	void RemoveChildWidget(const TSharedRef<SWidget>& Child);
	/** Returns the index that the widget of a slot has, or would have, among the children. */
	virtual int32 GetChildIndexOfSlot(const FSlotBase& Slot) const { return INDEX_NONE; }
	virtual bool Advanced_IsWindow() const { return false; }
	/** Returns whether the widget stays in the viewport when the world is replaced by the next one. */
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
	/** The reply may name another widget that gets the focus instead. */
	virtual FReply OnFocusReceived(const FGeometry& MyGeometry, const FFocusEvent& InFocusEvent) { return FReply::Unhandled(); }
	virtual void OnFocusLost(const FFocusEvent& InFocusEvent) {}
	/** Called for each widget on the path of the old focus or on that of the new one. */
	virtual void OnFocusChanging(const FWeakWidgetPath& PreviousFocusPath, const FWidgetPath& NewWidgetPath, const FFocusEvent& InFocusEvent) {}
	virtual FReply OnPreviewKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) { return FReply::Unhandled(); }
	/** A widget that can have the focus takes the keys that move it, such as the arrow keys. */
	virtual FReply OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent);
	virtual FReply OnKeyUp(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) { return FReply::Unhandled(); }
	virtual FReply OnKeyChar(const FGeometry& MyGeometry, const FCharacterEvent& InCharacterEvent) { return FReply::Unhandled(); }
	/** Says what happens when a key would move the focus out of this widget. By default, its navigation rules do. */
	virtual FNavigationReply OnNavigation(const FGeometry& MyGeometry, const FNavigationEvent& InNavigationEvent);
	/** Replaces the rule for one direction. */
	void SetNavigationRule(EUINavigation Direction, const FNavigationReply& Rule) { NavigationRules.Add(Direction, Rule); }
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
	TAttribute<EVisibility> Visibility;
	TAttribute<bool> EnabledState;
	TMap<EUINavigation, FNavigationReply> NavigationRules;
};
