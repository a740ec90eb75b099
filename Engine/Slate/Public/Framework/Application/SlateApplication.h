#pragma once

#include "CoreMinimal.h"
#include "Framework/Application/IInputProcessor.h"
#include "Framework/Application/NavigationConfig.h"
#include "Framework/Application/SlateUser.h"
#include "GenericPlatform/IVirtualKeyboardEntry.h"
#include "GenericPlatform/InputDeviceType.h"
#include "Layout/WidgetPath.h"
#include "Rendering/SlateRenderer.h"
#include "Widgets/SWidget.h"

/**
 * The user interface of a process that has one. A dedicated server has none, so call IsInitialized first.
 *
 * It draws nothing. An input event goes to the pre-processors, then as a preview from the window down to the focused widget, and
 * then up again. The viewport of the game contains all its widgets, so the game receives only the events that they do not handle.
 */
class SLATE_API FSlateApplication
{
public:
	static void Create();
	static void Shutdown();
	static bool IsInitialized() { return CurrentApplication.IsValid(); }
	static FSlateApplication& Get()
	{
		check(IsInitialized());
		return *CurrentApplication;
	}

	/** Ticks the pre-processors. */
	void TickPreProcessors(float DeltaTime);
	FSlateRenderer* GetRenderer() { return &Renderer; }

	// --- Navigation and devices ---

	void SetNavigationConfig(TSharedRef<FNavigationConfig> InNavigationConfig) { NavigationConfig = InNavigationConfig; }
	TSharedRef<FNavigationConfig> GetNavigationConfig() const { return NavigationConfig; }
	/** Returns whether the key accepts or goes back, or Invalid for any other key. */
	EUINavigationAction GetNavigationActionFromKey(const FKeyEvent& InKeyEvent) const { return NavigationConfig->GetNavigationActionFromKey(InKeyEvent); }
	/** Returns where the key moves the focus, or Invalid for any other key. */
	EUINavigation GetNavigationDirectionFromKey(const FKeyEvent& InKeyEvent) const { return NavigationConfig->GetNavigationDirectionFromKey(InKeyEvent); }

	EInputDeviceType GetLastInputDeviceType() const { return LastInputDeviceType; }
	void SetLastInputDeviceType(EInputDeviceType InType);
	DECLARE_EVENT_OneParam(FSlateApplication, FOnLastInputDeviceTypeChanged, EInputDeviceType);
	FOnLastInputDeviceTypeChanged& OnLastInputDeviceTypeChanged() { return LastInputDeviceTypeChanged; }

	/** Sets whether widgets receive events when the pointer moves over them. */
	void SetMouseHoverEventsEnabled(bool bEnabled) { bMouseHoverEvents = bEnabled; }
	bool AreMouseHoverEventsEnabled() const { return bMouseHoverEvents; }

	/** Sets the size of the pointer in pixels; 0 makes it a point. */
	void SetCursorRadius(float NewRadius) { CursorRadius = NewRadius; }
	float GetCursorRadius() const { return CursorRadius; }

	// --- Input ---

	/** Adds a pre-processor at the index, or behind the others. Returns false if it is null or already registered. */
	bool RegisterInputPreProcessor(TSharedPtr<IInputProcessor> InputProcessor, const int32 Index = INDEX_NONE);
	void UnregisterInputPreProcessor(TSharedPtr<IInputProcessor> InputProcessor) { InputPreProcessors.Remove(InputProcessor); }

	/** Each of these passes on an event of a device, and returns whether anybody has handled it. */
	bool ProcessKeyDownEvent(const FKeyEvent& InKeyEvent);
	bool ProcessKeyUpEvent(const FKeyEvent& InKeyEvent);
	bool ProcessKeyCharEvent(const FCharacterEvent& InCharacterEvent);
	bool ProcessAnalogInputEvent(const FAnalogInputEvent& InAnalogInputEvent);
	/** A mouse button acts on what is under the pointer. If no widget takes the press, it focuses the innermost one there that can have the focus. */
	bool ProcessMouseButtonDownEvent(const FPointerEvent& InMouseEvent);
	bool ProcessMouseButtonUpEvent(const FPointerEvent& InMouseEvent);

	/** Returns whether a key or a mouse button is held, even if a widget has handled the event. */
	bool IsKeyHeld(const FKey& Key) const { return HeldKeys.Contains(Key); }

	// --- Focus ---

	/** The user who moves the pointer. */
	TSharedPtr<FSlateUser> GetCursorUser() const { return Users[0]; }
	TSharedPtr<FSlateUser> GetUser(int32 UserIndex) const { return Users.IsValidIndex(UserIndex) ? Users[UserIndex].ToSharedPtr() : nullptr; }
	TSharedRef<FSlateUser> GetOrCreateUser(int32 UserIndex);
	void ForEachUser(TFunctionRef<void(FSlateUser&)> Visitor);

	/**
	 * Focuses the widget or, if it cannot have the focus, the nearest one around it that can. Returns whether the focus has moved. It does not if a
	 * widget on the way is not visible, or if the widget is not in a window.
	 */
	bool SetUserFocus(uint32 UserIndex, const TSharedPtr<SWidget>& WidgetToFocus, EFocusCause ReasonFocusIsChanging = EFocusCause::SetDirectly);
	bool SetUserFocus(const uint32 InUserIndex, const FWidgetPath& InFocusPath, const EFocusCause InCause);
	bool SetKeyboardFocus(const TSharedPtr<SWidget>& OptionalWidgetToFocus, EFocusCause ReasonFocusIsChanging = EFocusCause::SetDirectly)
	{
		return SetUserFocus(0, OptionalWidgetToFocus, ReasonFocusIsChanging);
	}
	void ClearUserFocus(uint32 UserIndex, EFocusCause ReasonFocusIsChanging = EFocusCause::SetDirectly);
	void ClearKeyboardFocus(const EFocusCause ReasonFocusIsChanging = EFocusCause::SetDirectly) { ClearUserFocus(0, ReasonFocusIsChanging); }

	/** These return null if nothing has the focus. */
	TSharedPtr<SWidget> GetUserFocusedWidget(uint32 UserIndex) const;
	TSharedPtr<SWidget> GetKeyboardFocusedWidget() const { return GetUserFocusedWidget(0); }
	/** Returns whether any user's focus is on a widget inside this one. */
	bool HasFocusedDescendants(const TSharedRef<const SWidget>& Widget) const;

	/** Finds the widgets from the window down to this one. Returns false if it is not in a window, or if one of them does not pass the filter. */
	bool FindPathToWidget(TSharedRef<const SWidget> InWidget, FWidgetPath& OutWidgetPath, EVisibility VisibilityFilter = EVisibility::Visible) const;

	/** Called when a widget has lost its parent. Focus inside it goes to the nearest widget around it that can have the focus. */
	void NotifyWidgetRemoved(const SWidget& Widget);

	/** Broadcast before any widget hears of a change. */
	DECLARE_EVENT_FiveParams(FSlateApplication, FOnFocusChanging, const FFocusEvent&, const FWeakWidgetPath& /*Old*/, const TSharedPtr<SWidget>& /*Old*/,
		const FWidgetPath& /*New*/, const TSharedPtr<SWidget>& /*New*/);
	FOnFocusChanging& OnFocusChanging() { return FocusChanging; }

	/** Shows or hides the on-screen keyboard. */
	void ShowVirtualKeyboard(bool bShow, int32 UserIndex, TSharedPtr<IVirtualKeyboardEntry> TextEntryWidget = nullptr)
	{
		VirtualKeyboardEntry = bShow ? TextEntryWidget : nullptr;
	}
	TSharedPtr<IVirtualKeyboardEntry> GetVirtualKeyboardEntry() const { return VirtualKeyboardEntry; }

private:
	static TSharedPtr<FSlateApplication> CurrentApplication;

	template<class EventType> using THandler = FReply (SWidget::*)(const FGeometry&, const EventType&);

	template<class EventType> bool PreProcess(bool (IInputProcessor::*Handler)(FSlateApplication&, const EventType&), const EventType& Event);
	/** Offers the event to the widgets of the path, down as a preview and then up, and carries out the reply of the one that handles it. */
	template<class EventType> bool Route(const FWidgetPath& Path, THandler<EventType> Preview, THandler<EventType> Handler, const EventType& Event);
	/** Returns the path to what is under the pointer, or else to the viewport around the focused widget. */
	FWidgetPath FindPathUnderCursor() const;
	/** Moves the focus in a direction. The rules of the widgets on the path decide, from the innermost to the window. */
	void AttemptNavigation(FSlateUser& User, const FWidgetPath& Path, EUINavigation Direction);
	void ChangeFocus(FSlateUser& User, const FWidgetPath& NewPath, EFocusCause Cause);

	TArray<TSharedPtr<IInputProcessor>> InputPreProcessors;
	TSharedRef<FNavigationConfig> NavigationConfig = MakeShared<FNavigationConfig>();
	TArray<TSharedRef<FSlateUser>> Users = { MakeShared<FSlateUser>(0) };
	TSet<FKey> HeldKeys;
	TSharedPtr<IVirtualKeyboardEntry> VirtualKeyboardEntry;
	FOnLastInputDeviceTypeChanged LastInputDeviceTypeChanged;
	FOnFocusChanging FocusChanging;
	FSlateRenderer Renderer;
	TSharedRef<ICursor> Cursor = MakeShared<ICursor>();
	float CursorRadius = 0.f;
	EInputDeviceType LastInputDeviceType = EInputDeviceType::MouseAndKeyboard;
	bool bMouseHoverEvents = true;
};
