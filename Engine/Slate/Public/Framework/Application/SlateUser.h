#pragma once

#include "CoreMinimal.h"
#include "Layout/WidgetPath.h"
#include "Types/SlateEnums.h"

/** A player's pointer and focus. */
class SLATE_API FSlateUser
{
public:
	explicit FSlateUser(int32 InUserIndex)
		: UserIndex(InUserIndex)
	{}

	int32 GetUserIndex() const { return UserIndex; }

	bool IsCursorVisible() const { return bCursorVisible; }
	void SetCursorVisibility(bool bVisible) { bCursorVisible = bVisible; }
	/** Returns whether the pointer is over the widget, or over one inside it. */
	bool IsWidgetUnderCursor(TSharedPtr<const SWidget> Widget) const;
	/** Sets the widget under the pointer, because there is no layout that could find it. Null puts the pointer over the game. */
	void SetWidgetUnderCursor(const TSharedPtr<SWidget>& Widget) { WidgetUnderCursor = Widget; }
	TSharedPtr<SWidget> GetWidgetUnderCursor() const { return WidgetUnderCursor.Pin(); }

	TSharedPtr<SWidget> GetFocusedWidget() const { return FocusPath.GetLastWidget().Pin(); }
	/** Returns whether the focus is on a widget inside this one. */
	bool HasFocusedDescendants(const TSharedRef<const SWidget>& Widget) const;
	/** Moves the focus as FSlateApplication::SetUserFocus does. */
	bool SetFocus(const TSharedRef<SWidget>& Widget, EFocusCause Cause = EFocusCause::SetDirectly);
	/** Returns the widget that gets the events of the mouse, wherever the pointer is; null if there is none. */
	TSharedPtr<SWidget> GetCursorCaptor() const { return MouseCaptor.Pin(); }
	const FWeakWidgetPath& GetWeakFocusPath() const { return FocusPath; }

private:
	friend class FSlateApplication;

	FWeakWidgetPath FocusPath;
	TWeakPtr<SWidget> WidgetUnderCursor;
	TWeakPtr<SWidget> MouseCaptor;
	/** The number of changes of the focus so far. */
	uint32 FocusVersion = 0;
	int32 UserIndex;
	bool bCursorVisible = true;
};
