#pragma once

#include "CoreMinimal.h"
#include "Framework/Application/IInputProcessor.h"
#include "Framework/Application/NavigationConfig.h"
#include "GenericPlatform/IVirtualKeyboardEntry.h"
#include "GenericPlatform/InputDeviceType.h"
#include "Rendering/SlateRenderer.h"
#include "Widgets/SWidget.h"

/** What has moved the focus. */
enum class EFocusCause : uint8
{
	Mouse,
	Navigation,
	SetDirectly,
};

/** Why the focus moves. */
struct FFocusEvent
{
	uint32 UserIndex = 0;
};

/** The widgets from the window down to one of them. */
struct FWidgetPath
{
	TArray<TSharedRef<SWidget>> Widgets;
};

struct FWeakWidgetPath
{
	TArray<TWeakPtr<SWidget>> Widgets;
};

/** A player's pointer and focus. */
class SLATE_API FSlateUser
{
public:
	bool IsCursorVisible() const { return bCursorVisible; }
	void SetCursorVisibility(bool bVisible) { bCursorVisible = bVisible; }

	TSharedPtr<SWidget> GetFocusedWidget() const;
	/** Returns whether the focus is on a widget inside this one. */
	bool HasFocusedDescendants(const TSharedRef<const SWidget>& Widget) const;
	/** Focuses a widget. Widgets have no parents here, so its ancestors are known only if it lies on the path of the old focus. */
	void SetFocus(const TSharedRef<SWidget>& Widget, EFocusCause Cause = EFocusCause::SetDirectly);
	void SetFocusPath(const FWeakWidgetPath& Path) { FocusPath = Path.Widgets; }

private:
	int32 FindInFocusPath(const SWidget& Widget) const;

	TArray<TWeakPtr<SWidget>> FocusPath;
	bool bCursorVisible = true;
};

/**
 * The user interface of a process that has one. A dedicated server has none: ask IsInitialized first.
 *
 * It draws nothing; it remembers what it was told.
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

	FSlateRenderer* GetRenderer() { return &Renderer; }

	void SetNavigationConfig(TSharedRef<FNavigationConfig> InNavigationConfig) { NavigationConfig = InNavigationConfig; }
	TSharedRef<FNavigationConfig> GetNavigationConfig() const { return NavigationConfig; }

	EInputDeviceType GetLastInputDeviceType() const { return LastInputDeviceType; }
	void SetLastInputDeviceType(EInputDeviceType InType);
	DECLARE_EVENT_OneParam(FSlateApplication, FOnLastInputDeviceTypeChanged, EInputDeviceType);
	FOnLastInputDeviceTypeChanged& OnLastInputDeviceTypeChanged() { return LastInputDeviceTypeChanged; }

	/** Whether widgets hear of the pointer that moves over them. */
	void SetMouseHoverEventsEnabled(bool bEnabled) { bMouseHoverEvents = bEnabled; }
	bool AreMouseHoverEventsEnabled() const { return bMouseHoverEvents; }

	/** Adds a pre-processor at the index, or behind the others. Returns false if it is null or already registered. */
	bool RegisterInputPreProcessor(TSharedPtr<IInputProcessor> InputProcessor, const int32 Index = INDEX_NONE);
	void UnregisterInputPreProcessor(TSharedPtr<IInputProcessor> InputProcessor) { InputPreProcessors.Remove(InputProcessor); }

	/** Each of these offers an event to the pre-processors in their order, and returns whether one of them consumed it. */
	// TODO(UI): pass an event that nobody consumed on to the focused widget.
	bool ProcessKeyDownEvent(const FKeyEvent& InKeyEvent);
	bool ProcessKeyUpEvent(const FKeyEvent& InKeyEvent);
	bool ProcessAnalogInputEvent(const FAnalogInputEvent& InAnalogInputEvent);
	bool ProcessMouseButtonDownEvent(const FPointerEvent& InMouseEvent);
	bool ProcessMouseButtonUpEvent(const FPointerEvent& InMouseEvent);

	/** The user who moves the pointer. */
	TSharedPtr<FSlateUser> GetCursorUser() const { return Users[0]; }
	TSharedRef<FSlateUser> GetOrCreateUser(int32 UserIndex);
	void ForEachUser(TFunctionRef<void(FSlateUser&)> Visitor);

	DECLARE_EVENT_FiveParams(FSlateApplication, FOnFocusChanging, const FFocusEvent&, const FWeakWidgetPath& /*Old*/, const TSharedPtr<SWidget>& /*Old*/,
		const FWidgetPath& /*New*/, const TSharedPtr<SWidget>& /*New*/);
	FOnFocusChanging& OnFocusChanging() { return FocusChanging; }

	/** The keyboard stays until its entry is told how it was closed. */
	void ShowVirtualKeyboard(bool bShow, int32 UserIndex, TSharedPtr<IVirtualKeyboardEntry> TextEntryWidget = nullptr)
	{
		VirtualKeyboardEntry = bShow ? TextEntryWidget : nullptr;
	}
	TSharedPtr<IVirtualKeyboardEntry> GetVirtualKeyboardEntry() const { return VirtualKeyboardEntry; }

private:
	static TSharedPtr<FSlateApplication> CurrentApplication;

	template<class EventType> bool PreProcess(bool (IInputProcessor::*Handler)(FSlateApplication&, const EventType&), const EventType& Event);

	TArray<TSharedPtr<IInputProcessor>> InputPreProcessors;
	TSharedRef<FNavigationConfig> NavigationConfig = MakeShared<FNavigationConfig>();
	TArray<TSharedRef<FSlateUser>> Users = { MakeShared<FSlateUser>() };
	TSharedPtr<IVirtualKeyboardEntry> VirtualKeyboardEntry;
	FOnLastInputDeviceTypeChanged LastInputDeviceTypeChanged;
	FOnFocusChanging FocusChanging;
	FSlateRenderer Renderer;
	EInputDeviceType LastInputDeviceType = EInputDeviceType::MouseAndKeyboard;
	bool bMouseHoverEvents = true;
};
